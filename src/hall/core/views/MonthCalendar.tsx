/*
 * Shows one month as a grid of days and reports the day pressed. The chosen `date` belongs to the
 * caller; the only state here is the month on view, which the arrows turn without touching the
 * choice. When a new `date` comes in, the view jumps to its month.
 */
import { useState } from 'react';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { addMonths, buildMonthGrid, calendarMonthOf } from '../../../base/Utils/calendar';
import { dayToStopAt, moveInDays } from './calendarKeys';
import './monthCalendar.css';

interface MonthCalendarProps {
  /** Begins the names of its days, such as "开始日期". */
  name: string;
  /** The same for the way to other months. */
  turnName?: string;
  /** "YYYY-MM-DD" */
  date: string;
  disabled?: boolean;
  /** The last day that can be chosen. */
  maxDate?: string;
  onChange: (date: string) => void;
}

const weekdays = ['日', '一', '二', '三', '四', '五', '六'];
/**
 * Days compare as strings, which works because year, month and day are padded with zeros.
 */
const FIRST_DAY = '0001-01-01';

/** A month of Beijing's calendar, to choose a day from. */
export function MonthCalendar(props: MonthCalendarProps) {
  const { name, turnName = name, date, disabled = false, maxDate = '9999-12-31', onChange } = props;
  const [shown, setShown] = useState({ date, month: calendarMonthOf(date) });
  // Setting state while rendering makes React render again at once, before the old month is
  // painted. The new state holds the new date, so the test fails the next time and there is no
  // loop.
  if (shown.date !== date) setShown({ date, month: calendarMonthOf(date) });
  const { month } = shown;
  // Number drops the leading zero: '2024-05' is headed with 2024 and 5.
  const [year, monthNumber] = month.split('-').map(Number);
  // The one day the Tab key stops at; the others get -1 and are left to the keys that `moveInDays`
  // hears.
  const stop = dayToStopAt(date, month);
  // Keeps `date` as it is, or the check above would take the view back to the chosen month.
  const turn = (months: number) => setShown({ date, month: addMonths(month, months) });
  return (
    <div className="zr-hall-calendar">
      <div className="zr-hall-calendar-head">
        <IconButton
          icon="left"
          small
          label={`${turnName}查看上个月`}
          disabled={disabled || FIRST_DAY.startsWith(month)}
          onClick={() => turn(-1)}
        />
        <strong>{`${year}年\u00a0\u00a0${monthNumber}月`}</strong>
        <IconButton
          icon="right"
          small
          label={`${turnName}查看下个月`}
          disabled={disabled || month >= maxDate.slice(0, 7)}
          onClick={() => turn(1)}
        />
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
            aria-label={`${name} ${value}`}
            aria-pressed={value === date}
            tabIndex={value === stop ? 0 : -1}
            className={inMonth ? undefined : 'is-outside'}
            disabled={disabled || value < FIRST_DAY || value > maxDate}
            onClick={() => onChange(value)}
          >
            {day}
          </button>
        ))}
      </div>
    </div>
  );
}
