/*
 * Lets a day be picked from a calendar that opens under a read-only input, and reports it only on
 * confirmation. While the calendar is open the pick lives in a draft, which the input shows in
 * place of the confirmed value. The calendar, the 今天 button and the confirm button all work on
 * that draft. Cancelling just closes the calendar, and the clear button reports an empty string at
 * once.
 */
import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import {
  addMonths,
  addShanghaiDays,
  buildMonthGrid,
  calendarMonthOf,
  shanghaiToday,
} from '../../../base/Utils/calendar';
import { dayToStopAt, moveInDays } from '../../core/views/calendarKeys';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useMenu } from '../../core/views/useMenu';
import './expiryField.css';

interface ExpiryFieldProps {
  /** A day in Beijing, or "". */
  value: string;
  disabled: boolean;
  /**
   * Gets the confirmed day, or "" when the field is cleared.
   */
  onChange: (date: string) => void;
  /** Whether its calendar is open, over the dialog that holds the field. */
  onOpenChange: (open: boolean) => void;
}

/** The day on which something ends. A picked day counts once it is confirmed. */
export function ExpiryField({ value, disabled, onChange, onOpenChange }: ExpiryFieldProps) {
  const menu = useMenu<HTMLSpanElement>(onOpenChange);
  const { open, menuRef } = menu;
  // Runs once the menu is in the page and puts the focus on its first element with tabindex 0.
  // Calendar gives that to one day, so the arrow keys work without a click first.
  useEffect(() => {
    if (open) menuRef.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  }, [open, menuRef]);
  const [pending, setPending] = useState('');
  const show = () => {
    // The draft starts from the confirmed value at each opening, so a pick that was cancelled
    // earlier doesn't come back.
    setPending(value);
    menu.show();
  };
  return (
    <span ref={menu.anchorRef} className="zr-hall-expiry">
      <input
        readOnly
        value={open ? pending : value}
        placeholder="请选择日期"
        aria-label="置顶卡到期时间"
        aria-haspopup="dialog"
        disabled={disabled}
        onClick={show}
        onKeyDown={({ key }) => {
          // The input can't be typed in, so these keys open the calendar as a click does.
          if (key === 'Enter' || key === 'ArrowDown') show();
        }}
      />
      {value ? (
        <IconButton
          icon="close"
          iconSize={14}
          small
          label="清除日期"
          disabled={disabled}
          onClick={() => {
            // Clearing needs no confirmation. The calendar is closed too, since its draft was
            // begun from the value that now goes.
            menu.close();
            onChange('');
          }}
        />
      ) : (
        <Icon name="calendar" size={16} />
      )}
      {open && (
        <HallPortalMenu
          anchorRef={menu.anchorRef}
          menuRef={menuRef}
          className="zr-hall-expiry-calendar"
          role="dialog"
          ariaLabel="选择时间"
          holdTab
          align="end"
          width={320}
        >
          <Calendar date={pending} onPick={setPending} />
          <footer>
            <Button type="link" onClick={() => setPending(shanghaiToday())}>
              今天
            </Button>
            <Button onClick={menu.close}>取消</Button>
            <Button
              type="primary"
              disabled={!pending}
              onClick={() => {
                // The button is disabled while the draft is empty, so a real day is reported from
                // here.
                onChange(pending);
                menu.close();
              }}
            >
              确定
            </Button>
          </footer>
        </HallPortalMenu>
      )}
    </span>
  );
}

/**
 * Mounted only while the menu is open, so the month shown is taken anew from the draft at each
 * opening. After that just the two arrow buttons change it; picking a day outside the month leaves
 * it.
 */
function Calendar({ date, onPick }: { date: string; onPick: (date: string) => void }) {
  const [month, setMonth] = useState(() => calendarMonthOf(date));
  // Number drops the leading zero: "2025-06" gives 2025 and 6 for the heading.
  const [year, number] = month.split('-').map(Number);
  const today = shanghaiToday();
  // The single day that Tab reaches, looked for from the picked day or else today. The other days
  // get tabindex -1 and are left to moveInDays.
  const stop = dayToStopAt(date || today, month);
  // The grid begins on Sundays, weeks here on Mondays: a month that begins on a Sunday needs the week before.
  const [first] = buildMonthGrid(month);
  // June 2025 begins on a Sunday, so its grid begins with 1 June, and six days back is Monday 26
  // May. July 2025 begins on a Tuesday, so its grid begins with Sunday 29 June, and one day on is
  // Monday 30 June.
  const start = addShanghaiDays(first.value, first.inMonth ? -6 : 1);
  // Six full weeks hold every month: at most 6 days come before the first, and 6 + 31 is 37. The
  // height also stays the same from month to month.
  const days = Array.from({ length: 42 }, (_, index) => addShanghaiDays(start, index));
  return (
    <>
      <h3>选择时间</h3>
      <div className="zr-hall-expiry-month">
        <IconButton
          icon="left"
          iconSize={16}
          small
          label="上个月"
          onClick={() => setMonth(addMonths(month, -1))}
        />
        <strong>
          {year}年 {number}月
        </strong>
        <IconButton
          icon="right"
          iconSize={16}
          small
          label="下个月"
          onClick={() => setMonth(addMonths(month, 1))}
        />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its days */}
      <div className="zr-hall-expiry-days" onKeyDown={moveInDays}>
        {[...'一二三四五六日'].map((day) => (
          <small key={day}>{day}</small>
        ))}
        {days.map((day) => (
          <button
            key={day}
            type="button"
            aria-label={day}
            aria-pressed={day === date}
            tabIndex={day === stop ? 0 : -1}
            className={day.startsWith(month) ? '' : 'is-outside'}
            onClick={() => onPick(day)}
          >
            {day === today ? <b>今</b> : Number(day.slice(8))}
          </button>
        ))}
      </div>
    </>
  );
}
