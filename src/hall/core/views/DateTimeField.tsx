/*
 * Shows a day and time as a button that opens a dialog for changing them. Opening copies the props
 * into a draft, the panel changes only that draft, and confirming hands it to onChange. Cancelling
 * or dismissing the dialog drops it, so the parent hears nothing of unfinished choices.
 */
import { Button } from 'antd';
import { useEffect, useRef, useState } from 'react';
import { beside } from '../../../base/Components/Layer/beside';
import { Layer } from '../../../base/Components/Layer/Layer';
import { Icon } from '../../../base/Components/Look/Icon';
import { shanghaiToday } from '../../../base/Utils/calendar';
import { CalendarClockPanel } from './CalendarClockPanel';
import './dateTimeField.css';

interface DateTimeFieldProps {
  label: string;
  title?: string;
  /** What the field says, which may be a part of it only. */
  text: string;
  placeholder?: string;
  /**
   * If empty, the dialog starts from today in Shanghai, but the parent gets that day only on
   * confirming.
   */
  date: string;
  /**
   * May be empty; the dialog then can't be confirmed until a time is chosen.
   */
  time: string;
  maxDate?: string;
  disabled?: boolean;
  /**
   * Called only on confirming, with both values together.
   */
  onChange: (date: string, time: string) => void;
}

/**
 * Made once outside the component, so each render passes the same value to the layer.
 */
const below = beside({ side: 'bottom' });

/** A day and a time in Beijing, whatever language and zone the computer has. They count once they are confirmed. */
export function DateTimeField(props: DateTimeFieldProps) {
  const { label, title, text, placeholder, date, time, maxDate, disabled, onChange } = props;
  // The draft exists only while the dialog is open, and its presence is what makes it open.
  const [picked, setPicked] = useState<{ date: string; time: string }>();
  const button = useRef<HTMLButtonElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  const open = picked !== undefined;
  const close = () => setPicked(undefined);
  // The layer is told not to set the focus, so it goes to the calendar's tabbable day here. The
  // effect depends on open and not on the draft; otherwise each choice of an hour or minute would
  // pull the focus back to the calendar.
  useEffect(() => {
    if (open) layer.current?.querySelector<HTMLElement>('.zr-hall-calendar-days [tabindex="0"]')?.focus();
  }, [open]);
  return (
    <>
      <button
        ref={button}
        type="button"
        className={`zr-hall-date-time${text ? '' : ' is-empty'}`}
        aria-label={text ? `${label} ${text}` : label}
        aria-haspopup="dialog"
        aria-expanded={open}
        title={title}
        disabled={disabled}
        onClick={() => setPicked({ date: date || shanghaiToday(), time })}
      >
        <span>{text || placeholder}</span>
        <Icon name="calendar" size={14} />
      </button>
      {picked && (
        <Layer
          anchor={button}
          layer={layer}
          place={below}
          focus="none"
          holdTab
          role="dialog"
          label="选择时间"
          className="zr-hall-date-time-layer"
          mask="zr-hall-date-time-mask"
          onDismiss={close}
        >
          <CalendarClockPanel
            date={picked.date}
            time={picked.time}
            maxDate={maxDate}
            onDateChange={(date) => setPicked({ ...picked, date })}
            onTimeChange={(time) => setPicked({ ...picked, time })}
          />
          <footer>
            <Button onClick={close}>取消</Button>
            <Button
              type="primary"
              disabled={!picked.time}
              onClick={() => {
                // Closing first loses nothing: picked is the value from this render and keeps its
                // date and time after the state is cleared.
                close();
                onChange(picked.date, picked.time);
              }}
            >
              确定
            </Button>
          </footer>
        </Layer>
      )}
    </>
  );
}
