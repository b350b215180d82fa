import { useState } from 'react';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { buildMonthGrid } from '../../../base/Utils/calendar';
import { dayToStopAt, moveInDays } from '../../core/views/calendarKeys';
import { isValidCalendarDate, monthOfDate, shiftMonth } from '../periods';
import './financeMonthPanel.css';

interface FinanceMonthPanelProps {
  kind: '开始' | '结束';
  date: string;
  disabled: boolean;
  /** The last day that can be chosen. */
  maxDate: string;
  onChange: (date: string) => void;
}

const weekdays = ['日', '一', '二', '三', '四', '五', '六'];

/** One end of a range of whole days. */
export function FinanceMonthPanel({ kind, date, disabled, maxDate, onChange }: FinanceMonthPanelProps) {
  const [shown, setShown] = useState({ date, month: monthOfDate(date) });
  if (shown.date !== date) setShown({ date, month: monthOfDate(date) });
  const { month } = shown;
  const [year, monthNumber] = month.split('-').map(Number);
  const time = kind === '开始' ? '00:00' : '23:59';
  const stop = dayToStopAt(date, month);
  const turn = (months: number) => setShown({ date, month: shiftMonth(month, months) });
  return (
    <fieldset className="zr-finance-month" aria-label={`${kind}日期`}>
      <div className="zr-finance-month-calendar">
        <div className="zr-finance-month-head">
          <IconButton
            icon="left"
            small
            label={`${kind}日期查看上个月`}
            disabled={disabled || month === '0001-01'}
            onClick={() => turn(-1)}
          />
          <strong>{`${year}年\u00a0\u00a0${monthNumber}月`}</strong>
          <IconButton
            icon="right"
            small
            label={`${kind}日期查看下个月`}
            disabled={disabled || month >= maxDate.slice(0, 7)}
            onClick={() => turn(1)}
          />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its days */}
        <div className="zr-finance-month-days" onKeyDown={moveInDays}>
          {weekdays.map((weekday) => (
            <span key={weekday}>{weekday}</span>
          ))}
          {buildMonthGrid(month).map(({ value, day, inMonth }) => (
            <button
              key={value}
              type="button"
              aria-label={`${kind}日期 ${value}`}
              aria-pressed={value === date}
              tabIndex={value === stop ? 0 : -1}
              className={inMonth ? undefined : 'is-outside'}
              disabled={disabled || !isValidCalendarDate(value) || value > maxDate}
              onClick={() => onChange(value)}
            >
              {day}
            </button>
          ))}
        </div>
      </div>
      <div className="zr-finance-month-time" role="note" aria-label={`${kind}时间固定为${time}`}>
        <strong>{time}</strong>
        <span>整日统计</span>
      </div>
    </fieldset>
  );
}
