import { useEffect, useRef } from 'react';
import { ConversationClass } from '../../Messages/styleNames';
import { Icon, type IconName } from '../Look/Icon';
import { IconButton } from '../Look/IconButton';

interface MultiplePanelProps {
  open: boolean;
  onClose: () => void;
  onForward: () => void;
  onMergeForward: () => void;
  onDelete: () => void;
  onClosed: () => void;
}

/** What can be done with the chosen messages. It slides over the composer. */
export function MultiplePanel(props: MultiplePanelProps) {
  const { open, onClose, onForward, onMergeForward, onDelete, onClosed } = props;
  const panel = useRef<HTMLDivElement>(null);
  const wasOpen = useRef(false);
  // Takes the focus along with the place of the text. It isn't given back in the clean-up of this effect: the
  // dialog that picks conversations still holds it then.
  useEffect(() => {
    if (open) panel.current?.focus({ preventScroll: true });
    else if (wasOpen.current) onClosed();
    wasOpen.current = open;
  }, [open, onClosed]);

  const { multiplePanel, multiplePanelShow } = ConversationClass;
  return (
    <div
      ref={panel}
      className={open ? `${multiplePanel} ${multiplePanelShow}` : multiplePanel}
      tabIndex={-1}
      inert={!open}
    >
      <Action icon="reply" title="逐条转发" className="is-forward" onClick={onForward} />
      <Action icon="copy" title="合并转发" onClick={onMergeForward} />
      <Action icon="trash" title="删除" onClick={onDelete} />
      <IconButton icon="close" label="退出多选" onClick={onClose} />
    </div>
  );
}

interface ActionProps {
  icon: IconName;
  title: string;
  className?: string;
  onClick: () => void;
}

function Action({ icon, title, className = '', onClick }: ActionProps) {
  return (
    <button type="button" className={`zr-conversation-multiple-action ${className}`} onClick={onClick}>
      <span>
        <Icon name={icon} size={22} />
      </span>
      {title}
    </button>
  );
}
