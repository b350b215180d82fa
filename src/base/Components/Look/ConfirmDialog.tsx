import './ConfirmDialog.css';
import { Button, Modal } from 'antd';
import type { ReactNode } from 'react';
import { Icon, type IconName } from './Icon';

export interface ConfirmDialogProps {
  open: boolean;
  title?: ReactNode;
  /** Names the dialog for screen readers when it has no title. */
  label?: string;
  children?: ReactNode;
  icon?: IconName;
  okText?: string;
  /** Empty for a dialog with one button. */
  cancelText?: string;
  /** The action destroys something: its button says so, and Enter alone does not press it. */
  danger?: boolean;
  /** The action runs: both buttons and Escape wait for it. */
  busy?: boolean;
  className?: string;
  /** A click beside the dialog cancels it; by default it answers nothing. */
  maskCancels?: boolean;
  /** 320 px for the usual one or two lines. */
  width?: number;
  onOk(): void;
  onCancel(): void;
  afterClose?(): void;
}

/** A question or notice in the middle of the page. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { open, title, children, danger = false, busy = false, onOk, onCancel, afterClose } = props;
  const { icon = danger ? 'alert' : 'shield', okText = '确定', cancelText = '取消' } = props;
  const { className = '', width = 320, label, maskCancels = false } = props;
  return (
    <Modal
      className={`zr-confirm${danger ? ' is-danger' : ''} ${className}`}
      open={open}
      width={width}
      centered
      closable={false}
      footer={null}
      keyboard={!busy}
      mask={{ closable: maskCancels && !busy }}
      onCancel={onCancel}
      afterClose={afterClose}
      // The kit names the dialog after this for screen readers; the icon is silent.
      title={
        <>
          <span className="zr-confirm-icon">
            <Icon name={icon} size={22} />
            {label && <span role="img" aria-label={label} />}
          </span>
          {title && <h2 className="zr-confirm-title">{title}</h2>}
        </>
      }
    >
      {children && (
        <div className={title ? 'zr-confirm-text' : 'zr-confirm-text is-question'}>{children}</div>
      )}
      <div className="zr-confirm-buttons">
        {cancelText && (
          <Button autoFocus={danger} disabled={busy} onClick={onCancel}>
            {cancelText}
          </Button>
        )}
        <Button type="primary" danger={danger} autoFocus={!danger} loading={busy} onClick={onOk}>
          {okText}
        </Button>
      </div>
    </Modal>
  );
}
