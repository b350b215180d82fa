import { Button } from 'antd';
import { type ReactNode, useEffect, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { focusable, holdTab } from '../../../base/Components/Layer/holdTab';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { isComposing } from '../../../base/Utils/isComposing';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import './hallDialog.css';

export interface HallDialogProps {
  title: string;
  children?: ReactNode;
  size?:
    | 'default'
    | 'hall'
    | 'manual-statistic'
    | 'time'
    | 'host'
    | 'records'
    | 'benefit-rule'
    | 'benefit-template'
    | 'benefit-delete';
  /** No title line at all; the title still names the dialog. */
  hideHeader?: boolean;
  hideClose?: boolean;
  hideFooter?: boolean;
  confirmText?: string;
  confirmDisabled?: boolean;
  /** Confirming destroys something. */
  danger?: boolean;
  /** Nothing closes it: a write is running, or nobody knows yet how it ended. */
  closeDisabled?: boolean;
  onCancel: () => void;
  onConfirm?: () => void;
}

/** The dialogs that are open, the top one last: only that one hears the keyboard. */
const openDialogs: string[] = [];

/** The dialog of the business pages. Whoever draws it takes it away again; it never closes itself. */
export function HallDialog(props: HallDialogProps) {
  const { title, children, size = 'default', hideHeader = false, hideClose = false } = props;
  const { hideFooter = false, confirmText = '确认', confirmDisabled = false } = props;
  const { danger = false, closeDisabled = false, onCancel, onConfirm } = props;
  const id = useId();
  const panelRef = useRef<HTMLDivElement>(null);
  const cancelRef = useRef(onCancel);
  useEffect(() => {
    cancelRef.current = closeDisabled ? () => {} : onCancel;
  });

  useFocusReturn();
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      const panel = panelRef.current;
      if (panel && !panel.contains(document.activeElement)) (focusable(panel)[0] ?? panel).focus();
    });
    const onKeyDown = (event: KeyboardEvent) => {
      const panel = panelRef.current;
      // The Escape that takes back a word of the input method must not take the whole form with it.
      if (!panel || openDialogs.at(-1) !== id || isComposing(event)) return;
      // A call or a question may have come above it, and the key is meant for that.
      const focused = document.activeElement?.closest('.ant-modal-root, [aria-modal="true"]');
      if (focused && focused !== panel) return;
      if (event.key === 'Escape') {
        event.preventDefault();
        // Going on, it would close the question that this may raise.
        event.stopPropagation();
        cancelRef.current();
      }
      holdTab(event, panel);
    };
    openDialogs.push(id);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('keydown', onKeyDown);
      openDialogs.splice(openDialogs.indexOf(id), 1);
    };
  }, [id]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: closing has its buttons, the mask is a short way
    <div
      className="zr-hall-data-center-dialog-mask"
      onMouseDown={(event) => {
        if (event.target === event.currentTarget && !closeDisabled) onCancel();
      }}
    >
      <div
        ref={panelRef}
        className={`zr-hall-data-center-dialog size-${size}`}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
      >
        {!hideHeader && (
          <header className="zr-hall-data-center-dialog-head">
            <h2>{title}</h2>
            {!hideClose && (
              <IconButton
                icon="close"
                iconSize={18}
                label={`关闭${title}`}
                disabled={closeDisabled}
                onClick={onCancel}
              />
            )}
          </header>
        )}
        <div className="zr-hall-data-center-dialog-body">{children}</div>
        {!hideFooter && (
          <footer className="zr-hall-data-center-dialog-foot">
            <Button disabled={closeDisabled} onClick={onCancel}>
              取消
            </Button>
            <Button type="primary" danger={danger} disabled={confirmDisabled} onClick={onConfirm}>
              {confirmText}
            </Button>
          </footer>
        )}
      </div>
    </div>,
    document.body,
  );
}
