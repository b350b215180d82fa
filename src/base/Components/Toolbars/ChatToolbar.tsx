/*
 * Draws the strip of tools at fixed places, ordered by CHAT_TOOLBAR_SORT. Each drawing collects
 * the controls that are registered for the conversation and matches them to the places by id. A
 * place without a control keeps its plain icon and is marked as unavailable.
 */
import { memo } from 'react';
import { CHAT_TOOLBAR_SORT, type ChatTool } from '../../Service/Const';
import type { ConversationContext } from '../../Service/ConversationContext';
import { ZRApp } from '../../Service/ZRApp';
import { Icon, type IconName } from '../Look/Icon';
import './chatToolbar.css';

/** The fixed places of the strip, which features fill. */
const slots: Record<ChatTool, { label: string; icon: IconName }> = {
  emoji: { label: '表情', icon: 'emoji' },
  voice: { label: '语音', icon: 'mic' },
  image: { label: '图片', icon: 'image' },
  card: { label: '名片', icon: 'card' },
  file: { label: '文件', icon: 'file' },
  screenshot: { label: '截屏', icon: 'crop' },
  favorite: { label: '收藏', icon: 'star' },
};
/**
 * Sorted once, when the module loads; the lowest number comes first.
 */
const tools = (Object.keys(slots) as ChatTool[]).sort((a, b) => CHAT_TOOLBAR_SORT[a] - CHAT_TOOLBAR_SORT[b]);

/** The strip of tools above the text. */
export const ChatToolbar = memo(function ChatToolbar({ context }: { context: ConversationContext }) {
  // If two entries share an id, the later one wins.
  const controls = new Map(ZRApp.endpoints.chatToolbarEntries(context).map(({ id, node }) => [id, node]));
  return (
    <div className="zr-chat-toolbar">
      {tools.map((tool) => {
        const { label, icon } = slots[tool];
        // An entry with the id "chattoolbar.emoji" fills the place "emoji". Entries whose id
        // matches no place are not drawn.
        const control = controls.get(`chattoolbar.${tool}`);
        return (
          <div
            key={tool}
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
