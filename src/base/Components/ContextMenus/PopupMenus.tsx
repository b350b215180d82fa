/*
 * Draws a row of message actions from a fixed list and leaves out those whose hidden flag is set.
 * The owner passes one callback for each action and decides when the component is shown, as it
 * keeps no state.
 */
import './contextMenus.css';

/**
 * A flag removes an entry, while a missing callback leaves it visible and without effect.
 * Forwarding and deleting have no flag.
 */
export interface PopupMenusProps {
  onCommentClick?: () => void;
  onForward?: () => void;
  onFavorites?: () => void;
  onMessageDelete?: () => void;
  onMultiple?: () => void;
  onMessageRevoke?: () => void;
  hiddenComment?: boolean;
  hiddenFavorites?: boolean;
  hiddenMulti?: boolean;
  hiddenRevoke?: boolean;
}

/** The menu that a message shows while the pointer is over it. */
export function PopupMenus(props: PopupMenusProps) {
  // The order here is the order on the page.
  const entries = [
    { title: '回复', onClick: props.onCommentClick, hidden: props.hiddenComment },
    { title: '转发', onClick: props.onForward },
    { title: '收藏', onClick: props.onFavorites, hidden: props.hiddenFavorites },
    { title: '删除', onClick: props.onMessageDelete },
    { title: '多选', onClick: props.onMultiple, hidden: props.hiddenMulti },
    { title: '撤回', onClick: props.onMessageRevoke, hidden: props.hiddenRevoke },
  ];
  return (
    <div className="zr-popupmenus" role="menu">
      {entries
        .filter((entry) => !entry.hidden)
        .map((entry) => (
          <button
            key={entry.title}
            type="button"
            role="menuitem"
            className="zr-contextmenus-item"
            onClick={() => entry.onClick?.()}
          >
            {entry.title}
          </button>
        ))}
    </div>
  );
}
