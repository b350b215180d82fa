import { ConversationClass } from '../../Messages/styleNames';
import { Icon, type IconName } from '../Look/Icon';
import { IconButton } from '../Look/IconButton';

interface MultiplePanelProps {
  open: boolean;
  onClose: () => void;
  onForward: () => void;
  onMergeForward: () => void;
  onDelete: () => void;
}

/** What can be done with the chosen messages. It slides over the composer. */
export function MultiplePanel({ open, onClose, onForward, onMergeForward, onDelete }: MultiplePanelProps) {
  const { multiplePanel, multiplePanelShow } = ConversationClass;
  return (
    <div className={open ? `${multiplePanel} ${multiplePanelShow}` : multiplePanel} inert={!open}>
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
