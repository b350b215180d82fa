/*
 * Draws a fixed row of slots and puts into each the control that the chatToolbarEntries endpoint
 * gives for this conversation under the slot's id. Order, label and icon come from the slots and
 * only the node from the entry, so an entry with an unlisted id isn't drawn.
 */
import type { ConversationContext } from '../../Service/ConversationContext';
import { ZRApp } from '../../Service/ZRApp';
import { Icon, type IconName } from '../Look/Icon';
import './chatToolbar.css';

/** The fixed places of the strip. Features fill them under these ids. */
const slots: { id: string; label: string; icon: IconName }[] = [
  { id: 'chattoolbar.emoji', label: '表情', icon: 'emoji' },
  { id: 'chattoolbar.voice', label: '语音', icon: 'mic' },
  { id: 'chattoolbar.image', label: '图片', icon: 'image' },
  { id: 'chattoolbar.card', label: '名片', icon: 'card' },
  { id: 'chattoolbar.file', label: '文件', icon: 'file' },
  { id: 'chattoolbar.screenshot', label: '截屏', icon: 'crop' },
  { id: 'chattoolbar.favorite', label: '收藏', icon: 'star' },
];

/** The strip of tools above the text box. */
export function ChatToolbar({ context }: { context: ConversationContext }) {
  const entries = ZRApp.endpoints.chatToolbarEntries(context);
  return (
    <div className="zr-chat-toolbar">
      {slots.map(({ id, label, icon }) => {
        // The first entry with the id wins. Without a node the slot keeps its place and icon, but
        // is marked disabled and says so in its title.
        const control = entries.find((entry) => entry.id === id)?.node;
        return (
          <div
            key={id}
            className={control ? 'zr-chat-toolbar-slot' : 'zr-chat-toolbar-slot is-disabled'}
            title={control ? label : `${label}（暂不可用）`}
          >
            <Icon name={icon} size={24} />
            {control}
          </div>
        );
      })}
    </div>
  );
}
