import { MonthCalendar } from '../../core/views/MonthCalendar';
import './financeMonthPanel.css';

interface FinanceMonthPanelProps {
  kind: '开始' | '结束';
  date: string;
  disabled: boolean;
  /** The last day that can be chosen. */
  maxDate: string;
  onChange: (date: string) => void;
}

/** One end of a range of whole days. */
export function FinanceMonthPanel({ kind, ...calendar }: FinanceMonthPanelProps) {
  const time = kind === '开始' ? '00:00' : '23:59';
  return (
    <fieldset className="zr-finance-month" aria-label={`${kind}日期`}>
      <MonthCalendar name={`${kind}日期`} {...calendar} />
      <div className="zr-finance-month-time" role="note" aria-label={`${kind}时间固定为${time}`}>
        <strong>{time}</strong>
        <span>整日统计</span>
      </div>
    </fieldset>
  );
}
