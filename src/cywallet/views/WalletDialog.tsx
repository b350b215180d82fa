/*
 * Wraps antd's Modal in a fixed look: centered, without footer or close icon. destroyOnHidden
 * unmounts the children on closing, so state kept inside them starts afresh next time.
 */
import { Modal } from 'antd';
import type { ReactNode } from 'react';
import './walletDialog.css';

interface WalletDialogProps {
  open: boolean;
  title: string;
  onClose: () => void;
  children: ReactNode;
}

/** Closes by a press beside it. */
export function WalletDialog({ open, title, onClose, children }: WalletDialogProps) {
  return (
    <Modal
      className="zr-wallet-dialog"
      open={open}
      title={title}
      width={480}
      centered
      closable={false}
      destroyOnHidden
      footer={null}
      onCancel={onClose}
    >
      {children}
    </Modal>
  );
}
