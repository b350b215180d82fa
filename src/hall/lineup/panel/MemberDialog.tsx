import { Modal } from 'antd';
import type { ReactNode } from 'react';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { useModel } from '../../../base/Service/useModel';
import type { LineupProps } from './LineupPanel';

interface MemberDialogProps extends LineupProps {
  title: string;
  /** What the button beside the title does. */
  backLabel: string;
  /** Something is being sent: the dialog waits for it. */
  busy: boolean;
  onBack: () => void;
  onClose: () => void;
  children: ReactNode;
  footer?: ReactNode;
}

/** Chooses somebody over the chat, which stays in sight. */
export function MemberDialog(props: MemberDialogProps) {
  const { title, backLabel, busy, onBack, onClose, children, footer = null } = props;
  return (
    <Modal
      className="zr-hall-lineup-members"
      open
      centered
      width={434}
      mask={false}
      closable={false}
      keyboard={!busy}
      onCancel={(event) => {
        // A press beside the dialog doesn't answer it.
        if (!busy && 'key' in event) onClose();
      }}
      title={
        <>
          <IconButton icon="back" iconSize={18} label={backLabel} disabled={busy} onClick={onBack} />
          {title}
        </>
      }
      footer={footer}
    >
      {children}
    </Modal>
  );
}

/** The members of the group, once they are there. */
export function WhenMembersLoaded({ vm, children }: LineupProps & { children: ReactNode }) {
  const { loading, error } = useModel(vm, ({ members: { reading } }) => ({
    loading: reading.loading,
    error: reading.error,
  }));
  if (loading) return <Loading text="正在加载群成员…" />;
  return error ? <Failed message={error} onRetry={() => vm.members.load()} /> : children;
}
