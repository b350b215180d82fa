import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { addMonths, buildMonthGrid, calendarMonthOf, clockOptionValues } from '../../../base/Utils/calendar';
import { padTwoDigits } from '../../../base/Utils/timeText';
import { dayToStopAt, moveInDays } from './calendarKeys';
import './calendarClockPanel.css';

export interface CalendarClockPanelProps {
  /** "开始" or "结束". */
  kind: string;
  /** "YYYY-MM-DD" */
  date: string;
  /** "HH:MM" */
  time: string;
  onDateChange: (date: string) => void;
  onTimeChange: (time: string) => void;
}

const weekdays = ['日', '一', '二', '三', '四', '五', '六'];

/** A day and a time of Beijing's calendar. */
export function CalendarClockPanel(props: CalendarClockPanelProps) {
  const { kind, date, time, onDateChange, onTimeChange } = props;
  const [shown, setShown] = useState({ date, month: calendarMonthOf(date) });
  if (shown.date !== date) setShown({ date, month: calendarMonthOf(date) });
  const { month } = shown;
  const [year, monthNumber] = month.split('-').map(Number);
  const [hour = '00', minute = '00'] = time.split(':');
  const stop = dayToStopAt(date, month);
  const turn = (months: number) => setShown({ date, month: addMonths(month, months) });

  return (
    <fieldset className="zr-hall-calendar-clock" aria-label={`${kind}日期和时间`}>
      <div className="zr-hall-calendar">
        <div className="zr-hall-calendar-head">
          <IconButton icon="left" small label={`${kind}时间查看上个月`} onClick={() => turn(-1)} />
          <strong>{`${year}年\u00a0\u00a0${monthNumber}月`}</strong>
          <IconButton icon="right" small label={`${kind}时间查看下个月`} onClick={() => turn(1)} />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its days */}
        <div className="zr-hall-calendar-days" onKeyDown={moveInDays}>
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
              className={`${inMonth ? '' : 'is-outside'}${value === date ? ' is-selected' : ''}`}
              onClick={() => onDateChange(value)}
            >
              {day}
            </button>
          ))}
        </div>
      </div>
      <div className="zr-hall-clock">
        <strong>{time}</strong>
        <ClockList
          label={`${kind}小时`}
          count={24}
          value={hour}
          onChange={(value) => onTimeChange(`${value}:${minute}`)}
        />
        <ClockList
          label={`${kind}分钟`}
          count={60}
          value={minute}
          onChange={(value) => onTimeChange(`${hour}:${value}`)}
        />
      </div>
    </fieldset>
  );
}

interface ClockListProps {
  label: string;
  count: number;
  value: string;
  onChange: (value: string) => void;
}

function ClockList({ label, count, value, onChange }: ClockListProps) {
  const listRef = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const list = listRef.current;
    const option = list?.querySelector<HTMLElement>(`[data-value="${value}"]`);
    // Not by scrollIntoView, which would move the dialog along.
    if (list && option) list.scrollTop = option.offsetTop - (list.clientHeight - option.offsetHeight) / 2;
  }, [value]);
  return (
    <div ref={listRef} className="zr-hall-clock-list" role="listbox" aria-label={label}>
      {clockOptionValues(count).map((option) => (
        <button
          key={option}
          type="button"
          role="option"
          data-value={option}
          aria-selected={option === value}
          tabIndex={option === value ? 0 : -1}
          onClick={() => onChange(option)}
          onKeyDown={(event) => clockListKeyHandler(event, option, count, onChange)}
        >
          {option}
        </button>
      ))}
    </div>
  );
}

/** The keys of one option in a list of clock values, which go round at both ends. */
export function clockListKeyHandler(
  event: KeyboardEvent<HTMLElement>,
  value: string,
  count: number,
  onChange: (value: string) => void,
): void {
  const number = Number(value);
  const next = {
    ArrowUp: (number - 1 + count) % count,
    ArrowDown: (number + 1) % count,
    Home: 0,
    End: count - 1,
  }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  const text = padTwoDigits(next);
  onChange(text);
  event.currentTarget.parentElement?.querySelector<HTMLElement>(`[data-value="${text}"]`)?.focus();
}
