import { Input } from 'antd';
import { useEffect, useRef } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import type { IdempotentRequest } from '../../core/useIdempotentRequest';

/** Tells whoever shows a form whether it may be closed; one that has gone holds nothing. */
export function useReportLock(blocked: boolean, report?: (locked: boolean) => void): void {
  useEffect(() => {
    report?.(blocked);
    return () => report?.(false);
  }, [blocked, report]);
}

export function Alert({ text }: { text: string }) {
  const line = useRef<HTMLParagraphElement>(null);
  // Under a long form it would come unseen.
  useEffect(() => {
    if (text) line.current?.scrollIntoView({ block: 'nearest' });
  }, [text]);
  return text ? (
    <p ref={line} className="zr-hall-facts-alert" role="alert">
      {text}
    </p>
  ) : null;
}

/** What the button of a write says, also while its outcome is open. */
export const confirmLabel = ({ busy, locked }: IdempotentRequest, own: string) =>
  busy ? '处理中…' : locked ? '原样重试' : own;

/** Money that was paid for it stays as it is until somebody asks for it. */
export const tellCorrected = (done = '已修正') =>
  toast.success(`${done}；相关福利若已计算，请到财务中心重新计算`, 5);

export const FactState = ({ revoked }: { revoked: boolean }) => (
  <td className={revoked ? '' : 'is-valid'}>{revoked ? '已撤销' : '有效'}</td>
);

interface FieldProps {
  label: string;
  /** For those who hear the page, where the label alone says too little. */
  name?: string;
  value: string;
  longest?: number;
  disabled: boolean;
  onChange: (text: string) => void;
}

export function Field({ label, name = label, value, longest, disabled, onChange }: FieldProps) {
  return (
    <div className="zr-hall-facts-field">
      <span>{label}</span>
      <Input
        aria-label={name}
        value={value}
        maxLength={longest}
        disabled={disabled}
        onChange={({ target }) => onChange(target.value)}
      />
    </div>
  );
}
