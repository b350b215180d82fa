import './States.css';
import { Button } from 'antd';
import type { ReactNode } from 'react';
import { Icon } from './Icon';
import { Island } from './Island';

/** Nothing here: one line and at most one button. */
export function Empty({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div className="zr-state">
      <Island form="empty" />
      <p className="zr-state-line">{text}</p>
      {children}
    </div>
  );
}

/** Three capsules that take turns. Whoever shows them says what is being waited for. */
export function Capsules() {
  return (
    <span className="zr-state-capsules" aria-hidden="true">
      <span className="zr-state-capsule" />
      <span className="zr-state-capsule" />
      <span className="zr-state-capsule" />
    </span>
  );
}

/** Something is on its way. */
export function Loading({ text, inline = false }: { text?: string; inline?: boolean }) {
  return (
    <div
      className={inline ? 'zr-state is-inline' : 'zr-state'}
      role="status"
      aria-label={text ? undefined : '加载中'}
    >
      <Capsules />
      {text && <p className="zr-state-line">{text}</p>}
    </div>
  );
}

export interface FailedProps {
  message: string;
  /** Shows the button "重试", or what `retryText` says. */
  onRetry?(): void;
  retryText?: string;
  /** The button has to wait. */
  disabled?: boolean;
  /** One line above content that is still there, instead of a whole area. */
  inline?: boolean;
}

export function Failed({ message, onRetry, retryText = '重试', disabled, inline = false }: FailedProps) {
  return (
    <div className={inline ? 'zr-state is-inline' : 'zr-state'} role="alert">
      <Icon className="zr-state-alert" name="alert" size={inline ? 16 : 28} />
      <p className="zr-state-message">{message}</p>
      {onRetry && (
        <Button size="small" disabled={disabled} onClick={onRetry}>
          {retryText}
        </Button>
      )}
    </div>
  );
}

export interface SkeletonProps {
  rows?: number;
  /** Height of a row of the list that is being loaded. */
  height?: number;
  /** Side of the row's avatar; 0 for rows without one. */
  avatar?: number;
}

/** Still rows in the place of a list that is being loaded. */
export function Skeleton({ rows = 6, height = 62, avatar = 44 }: SkeletonProps) {
  return (
    <div className="zr-skeleton" role="status" aria-label="加载中">
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <div key={row} className="zr-skeleton-row" style={{ height }}>
          {avatar > 0 && <span className="zr-skeleton-avatar" style={{ width: avatar, height: avatar }} />}
          <span className="zr-skeleton-lines">
            <span className="zr-skeleton-line is-name" />
            {height >= 50 && <span className="zr-skeleton-line" />}
          </span>
        </div>
      ))}
    </div>
  );
}
