import './ConfirmDialog.css';
import { Button, type ButtonProps, Modal } from 'antd';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { describesDialog, namesDialog } from './dialogTexts';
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

/** Whoever leaves more time has seen the question. */
const HASTE_MS = 300;

/**
 * The button that Enter alone presses. It gets the focus a moment late, or the second press of quick hands would answer
 * the question that the first one has opened. Until then the dialog itself has it.
 */
function AnswerButton(props: ButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const dialog = button.current?.closest<HTMLElement>('[role="dialog"]');
    if (!dialog) return;
    // The kit leads the focus to the first that Tab reaches, also when another dialog ends meanwhile.
    dialog.tabIndex = 0;
    dialog.focus({ preventScroll: true });
    const timer = setTimeout(() => {
      dialog.tabIndex = -1;
      if (document.activeElement === dialog) button.current?.focus({ preventScroll: true });
    }, HASTE_MS);
    return () => clearTimeout(timer);
  }, []);
  return <Button ref={button} {...props} />;
}

/** A question or notice in the middle of the page. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { open, title, children, danger = false, busy = false, onOk, onCancel, afterClose } = props;
  const { icon = danger ? 'alert' : 'shield', okText = '确定', cancelText = '取消' } = props;
  const { className = '', width = 320, label, maskCancels = false } = props;
  const [turn, setTurn] = useState(0);
  const Ok = danger ? Button : AnswerButton;
  return (
    <Modal
      // A new one for each opening: in an old one no button gets the focus. With `destroyOnHidden` the kit may look too
      // late where the focus was, and doesn't return it.
      key={turn}
      className={`zr-confirm${danger ? ' is-danger' : ''} ${className}`}
      open={open}
      width={width}
      centered
      closable={false}
      footer={null}
      keyboard={!busy}
      mask={{ closable: maskCancels && !busy }}
      onCancel={onCancel}
      afterClose={() => {
        setTurn(turn + 1);
        afterClose?.();
      }}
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
        <div
          ref={title || label ? describesDialog : namesDialog}
          className={title ? 'zr-confirm-text' : 'zr-confirm-text is-question'}
        >
          {children}
        </div>
      )}
      <div className="zr-confirm-buttons">
        {cancelText && (
          <Button autoFocus={danger} disabled={busy} onClick={onCancel}>
            {cancelText}
          </Button>
        )}
        <Ok type="primary" danger={danger} loading={busy} onClick={onOk}>
          {okText}
        </Ok>
      </div>
    </Modal>
  );
}
