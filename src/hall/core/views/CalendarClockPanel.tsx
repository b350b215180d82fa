/*
 * Shows a month calendar with a list of hours and one of minutes, and holds no value itself. Date
 * and time come in as texts, each choice goes out through a callback, and the panel changes once
 * the parent passes the new value back. The time is split for the two lists and joined again on a
 * choice. Both lists share one key handler, which is exported for other lists built the same way.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { clockOptionValues } from '../../../base/Utils/calendar';
import { padTwoDigits } from '../../../base/Utils/timeText';
import { MonthCalendar } from './MonthCalendar';
import './calendarClockPanel.css';

export interface CalendarClockPanelProps {
  /** "开始" or "结束" where there are two. */
  kind?: string;
  /** "YYYY-MM-DD" */
  date: string;
  /** "HH:MM", or "" as long as none is chosen. */
  time: string;
  /** The last day that can be chosen. */
  maxDate?: string;
  onDateChange: (date: string) => void;
  /**
   * Gets a full "HH:MM" even if only one half was chosen: the other half becomes 00.
   */
  onTimeChange: (time: string) => void;
}

/** A day and a time of Beijing's calendar. */
export function CalendarClockPanel(props: CalendarClockPanelProps) {
  const { kind = '', date, time, maxDate, onDateChange, onTimeChange } = props;
  // An empty time gives an empty hour and minute, so neither list marks an option. Choosing minute
  // 30 first then gives "00:30".
  const [hour, minute = ''] = time.split(':');
  return (
    <fieldset className="zr-hall-calendar-clock" aria-label={`${kind}日期和时间`}>
      <MonthCalendar
        name={`${kind}日期`}
        turnName={`${kind}时间`}
        date={date}
        maxDate={maxDate}
        onChange={onDateChange}
      />
      <div className="zr-hall-clock">
        <strong>{time || '选择时间'}</strong>
        <ClockList
          label={`${kind}小时`}
          count={24}
          value={hour}
          onChange={(value) => onTimeChange(`${value}:${minute || '00'}`)}
        />
        <ClockList
          label={`${kind}分钟`}
          count={60}
          value={minute}
          onChange={(value) => onTimeChange(`${hour || '00'}:${value}`)}
        />
      </div>
    </fieldset>
  );
}

interface ClockListProps {
  label: string;
  count: number;
  /**
   * Two digits as in the options, or empty while nothing is chosen.
   */
  value: string;
  onChange: (value: string) => void;
}

function ClockList({ label, count, value, onChange }: ClockListProps) {
  const listRef = useRef<HTMLDivElement>(null);
  // Puts the chosen option in the middle: in a list 200 high, an option 30 high at 600 gives 600 -
  // 85 = 515. This counts on offsetTop being measured from the list.
  useEffect(() => {
    const list = listRef.current;
    const option = list?.querySelector<HTMLElement>(`[data-value="${value}"]`);
    // Not by scrollIntoView, which would move the dialog along.
    if (list && option) list.scrollTop = option.offsetTop - (list.clientHeight - option.offsetHeight) / 2;
  }, [value]);
  // Only one option can be reached by Tab, the chosen one or 00 while there is none; the arrow
  // keys lead to the others.
  return (
    <div ref={listRef} className="zr-hall-clock-list" role="listbox" aria-label={label}>
      {clockOptionValues(count).map((option) => (
        <button
          key={option}
          type="button"
          role="option"
          data-value={option}
          aria-selected={option === value}
          tabIndex={option === (value || '00') ? 0 : -1}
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
  // Adding count keeps the remainder from going below zero: up from 0 of 24 gives 23, and down
  // from 59 of 60 gives 0.
  const next = {
    ArrowUp: (number - 1 + count) % count,
    ArrowDown: (number + 1) % count,
    Home: 0,
    End: count - 1,
  }[event.key];
  // Compared with undefined because 0 is a valid target. Other keys, such as Tab, keep their usual
  // effect.
  if (next === undefined) return;
  // Otherwise these keys would scroll the list as well.
  event.preventDefault();
  const text = padTwoDigits(next);
  onChange(text);
  // Focus moves at once, without waiting for the new value to be drawn. The options must therefore
  // be children of one parent and carry data-value.
  event.currentTarget.parentElement?.querySelector<HTMLElement>(`[data-value="${text}"]`)?.focus();
}
