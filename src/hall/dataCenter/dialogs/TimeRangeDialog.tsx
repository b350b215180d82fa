/*
 * Lets the reader choose a start and an end, each with date and time, and hands the result to the
 * view model. The choice is a draft in local state, begun as a copy of the model's range. A preset
 * button replaces the draft whole, the two panels change one field at a time, and confirming
 * passes it to vm.applyRange. Cancelling calls vm.open without applying anything.
 */
import { useState } from 'react';
import { addShanghaiDays, dateTimeRangeToInstants } from '../../../base/Utils/calendar';
import { CalendarClockPanel } from '../../core/views/CalendarClockPanel';
import { HallDialog } from '../../core/views/HallDialog';
import { DATA_CENTER_PERIOD_PRESETS } from '../metrics';
import { type DataCenterVM, type PickedRange, presetRange } from '../view/DataCenterVM';
import './timeRangeDialog.css';

function isValidRange({ startDate, endDate, startTime, endTime }: PickedRange): boolean {
  if (!startDate || !endDate || !startTime || !endTime) return false;
  const { startAt, endAt } = dateTimeRangeToInstants(startDate, endDate, startTime, endTime);
  // The start must come strictly first: equal instants are refused as well.
  return startAt < endAt;
}

export function TimeRangeDialog({ vm }: { vm: DataCenterVM }) {
  const [picked, setPicked] = useState({ ...vm.range, preset: vm.preset });
  const { startDate, endDate, startTime, endTime, preset: current } = picked;
  const isValid = isValidRange(picked);
  // A change by hand turns the preset into 'custom', even if the dates still match those of a
  // preset.
  const pick = (change: Partial<PickedRange>) => setPicked({ ...picked, ...change, preset: 'custom' });
  const confirm = () => {
    // On one day an end before the start means the next day, which is written out from now on.
    const isNextDay = startDate === endDate && endTime < startTime;
    // With 1 May 22:00 to 1 May 02:00, '02:00' < '22:00' holds as text, so the end date goes out
    // as 2 May. Comparing as text needs both times zero-padded.
    vm.applyRange({ ...picked, endDate: isNextDay ? addShanghaiDays(endDate, 1) : endDate });
  };
  return (
    <HallDialog
      title="选择时间"
      size="time"
      hideClose
      confirmDisabled={!isValid}
      onCancel={() => vm.open()}
      onConfirm={confirm}
    >
      <div className="zr-hall-time-range">
        <div className="zr-hall-time-range-head">
          {DATA_CENTER_PERIOD_PRESETS.map(([preset, label]) => (
            <button
              key={preset}
              type="button"
              aria-pressed={preset === current}
              onClick={() => setPicked(presetRange(preset, vm.today))}
            >
              {label}
            </button>
          ))}
          <strong className={isValid ? '' : 'is-invalid'}>
            {startDate} {startTime} 至 {endDate} {endTime}
          </strong>
        </div>
        <div className="zr-hall-time-range-panels">
          <CalendarClockPanel
            kind="开始"
            date={startDate}
            time={startTime}
            onDateChange={(date) => pick({ startDate: date })}
            onTimeChange={(time) => pick({ startTime: time })}
          />
          <CalendarClockPanel
            kind="结束"
            date={endDate}
            time={endTime}
            onDateChange={(date) => pick({ endDate: date })}
            onTimeChange={(time) => pick({ endTime: time })}
          />
        </div>
        {!isValid && <p role="alert">结束时间不能早于开始时间</p>}
      </div>
    </HallDialog>
  );
}
