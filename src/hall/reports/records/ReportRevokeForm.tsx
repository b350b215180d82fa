/*
 * Draws the form that asks why a record is revoked, and keeps no state of its own. The reason
 * comes down from the caller and each keystroke goes back up through `onReasonChange`, while
 * `saving` locks the field and both buttons. `ReportRevokeForm` joins the field and the buttons
 * under a summary of the record.
 */
import { Button } from 'antd';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import '../panel/reportDraftForm.css';
import './reportReason.css';

interface ReportReasonProps {
  label: string;
  placeholder: string;
  reason: string;
  saving: boolean;
  autoFocus?: boolean;
  onReasonChange: (reason: string) => void;
}

/**
 * `maxLength` and `reason.length` both count UTF-16 units, so the counter agrees with the limit;
 * an emoji such as 😀 takes two. The limit holds back typing only: a longer reason handed in is
 * shown whole.
 */
export function ReportReason(props: ReportReasonProps) {
  const { label, placeholder, reason, saving, autoFocus, onReasonChange } = props;
  // To the row that asked for it.
  useFocusReturn();
  return (
    <span className="zr-hall-report-input is-long">
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the form has taken the place of what was pressed
        autoFocus={autoFocus}
        aria-label={label}
        placeholder={placeholder}
        maxLength={255}
        value={reason}
        disabled={saving}
        onChange={(event) => onReasonChange(event.target.value)}
      />
      <small>{reason.length}/255</small>
    </span>
  );
}

interface ReasonButtonsProps {
  reason: string;
  saving: boolean;
  danger?: boolean;
  onCancel: () => void;
  onConfirm: () => void;
}

/**
 * A reason of blanks alone can't be confirmed. `onConfirm` carries no text: the caller holds the
 * reason, outer blanks included.
 */
export function ReasonButtons({ reason, saving, danger = false, onCancel, onConfirm }: ReasonButtonsProps) {
  return (
    <div className="zr-hall-report-buttons">
      <Button disabled={saving} onClick={onCancel}>
        取消
      </Button>
      <Button type="primary" danger={danger} disabled={saving || !reason.trim()} onClick={onConfirm}>
        {saving ? '提交中…' : '确认'}
      </Button>
    </div>
  );
}

interface ReportRevokeFormProps extends Omit<ReasonButtonsProps, 'danger'> {
  summary: string;
  time: string;
  status: string;
  onReasonChange: (reason: string) => void;
}

/**
 * `rest` is just what the buttons take; the field picks `reason` and `saving` out of it.
 */
export function ReportRevokeForm({ summary, time, status, onReasonChange, ...rest }: ReportRevokeFormProps) {
  return (
    <div className="zr-hall-report-revoke">
      <strong title={summary}>{summary}</strong>
      <small>
        {time}·{status}
      </small>
      <ReportReason
        autoFocus
        label="撤销原因"
        placeholder="请填写撤销原因"
        reason={rest.reason}
        saving={rest.saving}
        onReasonChange={onReasonChange}
      />
      <ReasonButtons danger {...rest} />
    </div>
  );
}
