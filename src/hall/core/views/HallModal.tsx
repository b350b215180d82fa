import { Modal } from 'antd';
import { type ReactNode, useEffect, useRef } from 'react';
import { focusable } from '../../../base/Components/Layer/holdTab';
import { namesDialog } from '../../../base/Components/Look/dialogTexts';
import type { IconName } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import './hallModal.css';

export interface HallModalProps {
  title: string;
  width?: number;
  /** A button before the title. */
  back?: { label: string; icon?: IconName; onClick: () => void };
  /** Beside the title. */
  extra?: ReactNode;
  /** Without a close button, the foot has one that leaves. */
  closable?: boolean;
  /** Whether a press beside the dialog closes it. */
  maskClosable?: boolean;
  /** Whether the page behind is dimmed. */
  mask?: boolean;
  /** A write runs, or another dialog is open over this one: nothing closes it. */
  busy?: boolean;
  className?: string;
  /** Buttons of equal width, the main one last. */
  footer?: ReactNode;
  onClose: () => void;
  children: ReactNode;
}

/** Without any mask the Tab key would leave the dialog. */
const unseenMask = { mask: { background: 'transparent' } };

/** A dialog over a hall's chat, there for as long as it is drawn. Only its body scrolls. */
export function HallModal(props: HallModalProps) {
  const { title, width = 434, back, extra, closable = true, maskClosable = true, mask = true } = props;
  const { busy = false, className = '', footer, onClose, children } = props;
  const heading = useRef<HTMLHeadingElement>(null);
  useFocusReturn();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new title tells that other content has come
  useEffect(() => {
    const body = heading.current?.closest('[role="dialog"]')?.querySelector<HTMLElement>('.ant-modal-body');
    // What had the focus went with the content before.
    if (body && document.activeElement === document.body) focusable(body)[0]?.focus();
  }, [title]);
  return (
    <Modal
      className={`zr-hall-modal ${className}`}
      open
      centered
      width={width}
      closable={false}
      keyboard={!busy}
      mask={{ closable: maskClosable && !busy }}
      styles={mask ? undefined : unseenMask}
      onCancel={onClose}
      title={
        <>
          {back && <IconButton icon="back" iconSize={18} small disabled={busy} {...back} />}
          <h2
            ref={(element) => {
              heading.current = element;
              // The kit would name the dialog after all that stands in its head, buttons too.
              namesDialog(element);
            }}
          >
            {title}
          </h2>
          {extra}
          {closable && (
            <IconButton icon="close" iconSize={18} label={`关闭${title}`} disabled={busy} onClick={onClose} />
          )}
        </>
      }
      footer={footer ? <div className="zr-hall-modal-foot">{footer}</div> : null}
    >
      {children}
    </Modal>
  );
}
