/*
 * Lets people choose a range of whole days, by preset or in two calendars. Two forms of the end
 * meet here: the props and `onChange` carry the day after the last one, the dialog's state carries
 * the last day itself. The control turns the first into the second for the dialog, and the dialog
 * turns it back before it checks and confirms. A range reaches `onChange` only after it has passed
 * `validateFinanceDateRange`.
 */
import { useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { addShanghaiDays, presetDateRange, shanghaiToday } from '../../../base/Utils/calendar';
import { HallDialog } from '../../core/views/HallDialog';
import { FINANCE_PERIOD_PRESETS } from '../labels';
import { isValidCalendarDate, nextMonthStart, previousDay, validateFinanceDateRange } from '../periods';
import { FinanceMonthPanel } from './FinanceMonthPanel';
import './financeRangeControl.css';

interface FinanceRangeControlProps {
  startDate: string;
  /** The day after the last one, as in `onChange`. */
  endDate: string;
  disabled?: boolean;
  compact?: boolean;
  ariaLabel?: string;
  onChange: (startDate: string, endDate: string) => void;
}

/** A range of whole days. People see its last day, everything else counts to the day after it. */
export function FinanceRangeControl(props: FinanceRangeControlProps) {
  const { startDate, endDate, disabled = false, compact = false, ariaLabel = '选择时间', onChange } = props;
  const [open, setOpen] = useState(false);
  // A dialog that is open when the control gets disabled is closed during this very render, and
  // stays closed afterwards.
  if (open && disabled) setOpen(false);
  const lastDay = previousDay(endDate);
  // Days written as YYYY-MM-DD sort as text, so `<` can compare them. For 2026-10-12 and
  // 2026-10-19 the button reads 2026-10-12 00:00 to 2026-10-18 23:59; an invalid or empty range
  // shows the two placeholders.
  const isRange = isValidCalendarDate(startDate) && lastDay !== '' && startDate < endDate;
  const [from, to] = isRange ? [`${startDate} 00:00`, `${lastDay} 23:59`] : ['开始时间', '结束时间'];
  return (
    <>
      <button
        type="button"
        className={`zr-finance-range${compact ? ' is-compact' : ''}`}
        aria-label={`${ariaLabel}：${from} 至 ${to}`}
        aria-haspopup="dialog"
        disabled={disabled}
        onClick={() => setOpen(true)}
      >
        <span title={from}>{from}</span>
        <span className="zr-finance-range-to">至</span>
        <span title={to}>{to}</span>
        <Icon name="calendar" size={14} />
      </button>
      {open && (
        <RangeDialog
          startDate={startDate}
          lastDay={lastDay}
          onCancel={() => setOpen(false)}
          onConfirm={(start, end) => {
            setOpen(false);
            onChange(start, end);
          }}
        />
      )}
    </>
  );
}

interface RangeDialogProps {
  startDate: string;
  /**
   * The last day that counts; "" if the given end wasn't a valid day.
   */
  lastDay: string;
  onCancel: () => void;
  onConfirm: (startDate: string, endDate: string) => void;
}

function RangeDialog({ onCancel, onConfirm, ...given }: RangeDialogProps) {
  const [start, setStart] = useState(given.startDate);
  const [last, setLast] = useState(given.lastDay);
  const today = shanghaiToday();
  // Without a valid last day this is "", which the validation below answers with its message for
  // invalid dates.
  const end = isValidCalendarDate(last) ? addShanghaiDays(last, 1) : '';
  // Compares the days as people see them: the same day twice isn't reversed but makes a range of
  // one day, since `end` is a day later. This goes before the validator because the validator's
  // message speaks of an end that isn't included.
  const isReversed = isValidCalendarDate(start) && end !== '' && start > last;
  const error = isReversed
    ? '结束日期不能早于开始日期，请选择有效范围'
    : validateFinanceDateRange(start, end, today);
  const confirm = () => {
    // Midnight may have passed since the dialog was drawn.
    if (!error && !validateFinanceDateRange(start, end, shanghaiToday())) onConfirm(start, end);
  };
  return (
    <HallDialog
      title="选择时间"
      size="time"
      hideClose
      confirmDisabled={error !== ''}
      onCancel={onCancel}
      onConfirm={confirm}
    >
      <fieldset className="zr-finance-range-presets" aria-label="快捷日期范围">
        {FINANCE_PERIOD_PRESETS.map(([preset, label]) => {
          // A preset's `endDate` is used as a last day, so it goes into `last` as it is, without
          // the shift that the `endDate` prop needs.
          const range = presetDateRange(preset, today);
          return (
            <button
              key={preset}
              type="button"
              aria-pressed={range.startDate === start && range.endDate === last}
              onClick={() => {
                setStart(range.startDate);
                setLast(range.endDate);
              }}
            >
              {label}
            </button>
          );
        })}
      </fieldset>
      <p className={`zr-finance-range-summary${error ? ' is-invalid' : ''}`} aria-live="polite">
        <span>{start ? `${start} 00:00` : '请选择开始日期'}</span>
        <span>至</span>
        <span>{last ? `${last} 23:59` : '请选择结束日期'}</span>
      </p>
      <div className="zr-finance-range-months">
        <FinanceMonthPanel kind="开始" date={start} disabled={false} maxDate={today} onChange={setStart} />
        <FinanceMonthPanel
          kind="结束"
          date={last}
          disabled={false}
          maxDate={previousDay(nextMonthStart(today))}
          onChange={setLast}
        />
      </div>
      <p className="zr-finance-range-error" role="alert">
        {error}
      </p>
    </HallDialog>
  );
}
