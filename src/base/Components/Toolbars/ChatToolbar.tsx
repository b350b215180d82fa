import { memo } from 'react';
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

/** The strip of tools above the text. */
export const ChatToolbar = memo(function ChatToolbar({ context }: { context: ConversationContext }) {
  const controls = new Map(ZRApp.endpoints.chatToolbarEntries(context).map(({ id, node }) => [id, node]));
  return (
    <div className="zr-chat-toolbar">
      {slots.map(({ id, label, icon }) => {
        const control = controls.get(id);
        return (
          <div
            key={id}
            className={control ? 'zr-chat-toolbar-slot' : 'zr-chat-toolbar-slot is-disabled'}
            title={control ? label : `${label}（暂不可用）`}
          >
            {control ?? <Icon name={icon} size={24} />}
          </div>
        );
      })}
    </div>
  );
});
