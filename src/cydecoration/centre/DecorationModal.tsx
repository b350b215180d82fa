import { Modal } from 'antd';
import type { ReactNode } from 'react';
import { useFocusReturn } from '../../base/Utils/useFocusReturn';
import './decorationModal.css';

interface ModalProps {
  /** The dialog's name. It stands at the top, except over a preview. */
  title: string;
  kind: 'preview' | 'success' | 'insufficient' | 'recharge';
  closeLabel: string;
  /** It has to stay until something is done. */
  busy?: boolean;
  onClose: () => void;
  children: ReactNode;
}

export function DecorationModal({ title, kind, closeLabel, busy = false, onClose, children }: ModalProps) {
  useFocusReturn();
  return (
    <Modal
      className={`zr-decoration-modal is-${kind}`}
      open
      title={title}
      width={kind === 'preview' ? 520 : 420}
      centered
      closable={{ 'aria-label': closeLabel, disabled: busy }}
      keyboard={!busy}
      mask={{ closable: !busy }}
      footer={null}
      onCancel={onClose}
    >
      {children}
    </Modal>
  );
}
