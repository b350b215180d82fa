/*
 * Draws one conversation of the list, or an empty place that keeps its position until the list
 * wants it drawn. `RowState` turns the conversation into a `RowView`, which `Name` and `Preview`
 * merely lay out. A row is drawn again when that view changes or the list passes other properties.
 * Clicks and context menus go up to the list, which also moves the focus and reads `data-key` to
 * know which rows are near.
 */
import { type MouseEvent, memo, useMemo, useSyncExternalStore } from 'react';
import { ConversationListClass as Class } from '../../Messages/styleNames';
import type { ConversationWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { assetURL } from '../../Utils/assetURL';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { CountBadge } from '../Form/CountBadge';
import { Icon } from '../Look/Icon';
import { OnlineStatusBadge } from './OnlineStatusBadge';
import { RowState, type RowView } from './RowState';

interface ConversationRowProps {
  conversation: ConversationWrap;
  selected: boolean;
  /** The list's filter, for the badges of features. */
  filter: string;
  /**
   * Gets the conversation as an argument, so the list can pass one function to all rows. A new one
   * at each drawing would defeat `memo`. Enter and the space bar end up here too, as the list
   * turns them into a click.
   */
  onOpen: (conversation: ConversationWrap) => void;
  onMenu: (conversation: ConversationWrap, event: MouseEvent) => void;
}

/** Stands for a row that nobody has looked at yet, and of which no facts are known. */
export const RowPlace = memo(function RowPlace({ channelKey }: { channelKey: string }) {
  // The list reads this key when the place comes near and then draws the real row; without it the
  // place would stay empty.
  return <div data-key={channelKey} className={Class.item} />;
});

/** Its properties stay the same while its conversation does, so that a change elsewhere doesn't draw it. */
export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { conversation, selected, filter, onOpen, onMenu } = props;
  const { channel } = conversation;
  // Kept from one drawing to the next, so that `subscribe` stays the same function and React
  // doesn't subscribe anew each time. Another conversation object gets a state of its own.
  const state = useMemo(() => new RowState(conversation), [conversation]);
  // `read` has to return the same object until something changes: React compares the results by
  // identity and would otherwise keep drawing.
  const row = useSyncExternalStore(state.subscribe, state.read);
  const metadata = ZRApp.endpoints.conversationListMetadata(channel);
  // The outer element must stay a direct child of the list, which looks for the focused row among
  // its children. `tabIndex` -1 lets the list focus it without making it a Tab stop, and
  // `aria-selected` is how Tab finds the open conversation.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list hears the keys of all rows
    <div
      data-key={channel.getChannelKey()}
      className={row.isTop ? `${Class.item} ${Class.top}` : Class.item}
      role="option"
      aria-selected={selected}
      tabIndex={-1}
      onClick={() => onOpen(conversation)}
      onContextMenu={(event) => onMenu(conversation, event)}
    >
      <div className={selected ? `${Class.content} ${Class.selected}` : Class.content}>
        <div className="zr-conversationlist-avatar">
          <ZRAvatar channel={channel} />
          {row.online !== undefined && <OnlineStatusBadge tip={row.online} />}
          {ZRApp.endpoints.conversationListAvatarBadges(channel, { filter })}
        </div>
        <div className="zr-conversationlist-text">
          <div className="zr-conversationlist-line">
            <Name row={row} />
            {row.time && <span className="zr-conversationlist-time">{row.time}</span>}
          </div>
          {metadata.length > 0 && <div className={Class.metadata}>{metadata}</div>}
          <div className="zr-conversationlist-line is-second">
            <Preview row={row} />
            {row.unread > 0 && (
              <span role="img" aria-label={`${row.unread}条未读消息`}>
                <CountBadge count={row.unread} />
              </span>
            )}
          </div>
        </div>
      </div>
    </div>
  );
});

function Name({ row }: { row: RowView }) {
  return (
    <span className="zr-conversationlist-name">
      <span className="zr-conversationlist-title">{row.name}</span>
      {row.identityIcon && <img src={assetURL(row.identityIcon)} alt="" style={row.identitySize} />}
      <span className="zr-conversationlist-mute">{row.isMuted && <Icon name="mute" size={14} />}</span>
    </span>
  );
}

/**
 * Typing takes the place of everything else, drafts and failures included, until it is undefined
 * again.
 */
function Preview({ row }: { row: RowView }) {
  if (row.typing !== undefined) {
    return (
      <span className={`zr-conversationlist-preview ${Class.typing}`}>
        <span className="zr-conversationlist-writing" aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
        {'\u00a0\u00a0'}
        {row.typing}正在输入
      </span>
    );
  }
  // What needs attention stands before the digest. Each reminder's text is its key, so the texts
  // must differ within a row.
  return (
    <span className="zr-conversationlist-preview">
      {row.hasDraft && <span className={Class.reminder}>[草稿]</span>}
      {row.reminders.map((text) => (
        <span key={text} className={Class.reminder}>
          {text}
        </span>
      ))}
      {row.hasFailed && <span className={Class.reminder}>[发送失败]</span>}
      {row.digest}
    </span>
  );
}
