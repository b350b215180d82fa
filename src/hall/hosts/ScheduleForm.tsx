/*
 * Draws the form for one schedule from the view model's `view` and `form`, and hands each choice
 * straight back, so the fields keep no copy of a value. A new schedule takes two steps: hours and
 * type in `create-time`, then the people in `create`. An existing one shows everything at once in
 * `schedule`. Hours and type come from menus run by `useChoiceMenu`, while people are chosen in
 * the parent's pickers.
 */
import { Button } from 'antd';
import { useLayoutEffect, useRef } from 'react';
import { Layer } from '../../base/Components/Layer/Layer';
import { Icon } from '../../base/Components/Look/Icon';
import { useLeave } from '../../base/Service/unsent';
import type { HallGearType } from '../core/records/reports';
import { HallPortalMenu } from '../core/views/HallPortalMenu';
import { useChoiceMenu } from '../core/views/useChoiceMenu';
import type { HostSettingsVM } from './HostSettingsVM';
import {
  gearTypeNames,
  hourLabelOfClock,
  hourMenuPlace,
  insertDeadlineText,
  latestRuleDeadlineMinute,
  SCHEDULE_HOUR_OPTIONS,
} from './schedules';
import './menus.css';
import './scheduleForm.css';

interface ScheduleFormProps {
  vm: HostSettingsVM;
  /** Saving, or the rules aren't known. */
  off: boolean;
  /**
   * Only asks the parent to open a picker; the people chosen arrive later through the view model's
   * form.
   */
  onPick: (picker: 'hosts' | 'fixed') => void;
}

/** One schedule: first its hours, then its people; or both, for one that is there already. */
export function ScheduleForm({ vm, off, onPick }: ScheduleFormProps) {
  const { view, form, saving, settingsError } = vm;
  // Is told whether the form was edited and how to get back, so 取消 goes through it instead of
  // calling `backToList` itself.
  const leave = useLeave(vm.isChanged, () => vm.backToList());
  // In `create` the hours and type are plain text, since they passed their check in the step
  // before; 上一步 leads back to them.
  const editsTime = view !== 'create';
  const type = <TypeField type={form.type} off={off} onChange={(next) => vm.edit({ type: next })} />;
  // Fields and confirming buttons obey `off`, but 取消 and 上一步 wait only for a running save, so the
  // form can still be left when the settings failed to load. 上一步 changes nothing but the view, and
  // the people already chosen stay in the form.
  return (
    <div className="zr-hall-schedule">
      {settingsError && (
        <p className="zr-hall-schedule-failure" role="alert">
          {settingsError}
        </p>
      )}
      {editsTime && (
        <fieldset className="zr-hall-schedule-hours" aria-label="时间段">
          <span>时间段</span>
          {(['start', 'end'] as const).map((side) => (
            <HourField
              key={side}
              side={side}
              clock={form[side]}
              off={off}
              onChange={(clock) => vm.edit({ [side]: clock })}
            />
          ))}
        </fieldset>
      )}
      <div className="zr-hall-schedule-rows">
        {view === 'create' && (
          <>
            <p>
              时间段
              <span>
                {form.start}-{form.end}
              </span>
            </p>
            <p>
              排档类型<span>{gearTypeNames[form.type]}</span>
            </p>
          </>
        )}
        {editsTime && type}
        {view !== 'create-time' && (
          <>
            <button type="button" disabled={off} onClick={() => onPick('hosts')}>
              主持人<span>{vm.namesOf(form.hosts) || '选择主持人'}</span>
              <Icon name="right" size={16} />
            </button>
            <button type="button" aria-label="选择固定档成员" disabled={off} onClick={() => onPick('fixed')}>
              固定档成员<span>{vm.namesOf(form.fixed) || '选择群成员'}</span>
              <small>
                {form.fixed.length}/{vm.limit}
              </small>
              <Icon name="right" size={16} />
            </button>
          </>
        )}
      </div>
      {view === 'create' && <p className="zr-hall-schedule-hint">{createHint(vm)}</p>}
      {view === 'schedule' && (
        <p className="zr-hall-schedule-hint">
          时段或类型修改只影响尚未生成的新日期场次；已经生成或开始运行的场次保持原设置。
        </p>
      )}
      <div className="zr-hall-schedule-buttons">
        {view === 'create' ? (
          <Button disabled={saving} onClick={() => vm.change({ view: 'create-time' })}>
            上一步
          </Button>
        ) : (
          <Button disabled={saving} onClick={leave}>
            取消
          </Button>
        )}
        {view === 'create-time' ? (
          <Button type="primary" disabled={off} onClick={() => vm.confirmTime()}>
            确定
          </Button>
        ) : (
          <Button
            type="primary"
            disabled={off}
            onClick={() => void (view === 'create' ? vm.create() : vm.update())}
          >
            {saving ? '保存中…' : '确认'}
          </Button>
        )}
      </div>
    </div>
  );
}

function createHint({ settings, form }: HostSettingsVM): string {
  // The deadlines are worked out from the settings, so without them only the general sentence
  // remains.
  if (!settings) return '固定排档每天自动生效。';
  const insert = insertDeadlineText(settings, form.start);
  const latest = latestRuleDeadlineMinute(settings);
  // When `insert` is empty, the expression yields that empty text, and the clause about 插队
  // disappears together with its comma.
  return `固定排档每天自动生效，当前规则最晚截止为开始后 ${latest} 分钟${insert && `，插队截止 ${insert}`}。`;
}

interface HourFieldProps {
  side: 'start' | 'end';
  /**
   * Has to be spelt as in `SCHEDULE_HOUR_OPTIONS`: the menu finds the chosen hour by comparing
   * text, so 8:00 would not match 08:00.
   */
  clock: string;
  off: boolean;
  onChange: (clock: string) => void;
}

function HourField({ side, clock, off, onChange }: HourFieldProps) {
  const { open, anchorRef, menuRef, toggle, close } = useChoiceMenu();
  const label = side === 'start' ? '开始时间' : '结束时间';
  // The menu also needs `!off`, so one that is open disappears when a save begins, whatever `open`
  // says.
  return (
    <>
      <button
        ref={anchorRef}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={open}
        disabled={off}
        onClick={toggle}
      >
        <small>{label}</small>
        <strong>{hourLabelOfClock(clock)}</strong>
        <Icon name="down" size={14} />
      </button>
      {open && !off && (
        <HourMenu
          {...{ side, label, clock, anchorRef, menuRef }}
          onChoose={(chosen) => {
            onChange(chosen);
            close();
            // The pressed option vanishes with the menu, so focus goes back to the button;
            // otherwise keyboard users would lose their place.
            anchorRef.current?.focus();
          }}
        />
      )}
    </>
  );
}

interface HourMenuProps extends Pick<HourFieldProps, 'side' | 'clock'> {
  label: string;
  anchorRef: React.RefObject<HTMLButtonElement | null>;
  menuRef: React.RefObject<HTMLDivElement | null>;
  onChoose: (clock: string) => void;
}

function HourMenu({ side, clock, label, anchorRef, menuRef, onChoose }: HourMenuProps) {
  // Attached only to the option that equals `clock`. If none does, it stays null and the list
  // isn't scrolled.
  const chosen = useRef<HTMLButtonElement>(null);
  // A layout effect runs before the browser paints, so the menu appears with the chosen hour
  // already in the middle. It runs once per opening, as the menu is mounted anew each time, and
  // later renders don't move the list under the user.
  useLayoutEffect(() => {
    chosen.current?.scrollIntoView({ block: 'center' });
  }, []);
  // The place is worked out from the button, the side and the view; the menu's own measurements
  // are passed in but not used.
  return (
    <Layer
      anchor={anchorRef}
      layer={menuRef}
      place={(button, _menu, view) => hourMenuPlace(button, side, view)}
      focus="none"
      role="listbox"
      label={label}
      className="zr-hall-hour-menu"
    >
      {SCHEDULE_HOUR_OPTIONS.map((option) => (
        <button
          key={option.clock}
          ref={option.clock === clock ? chosen : undefined}
          type="button"
          role="option"
          aria-selected={option.clock === clock}
          onClick={() => onChoose(option.clock)}
        >
          {option.label}
        </button>
      ))}
    </Layer>
  );
}

interface TypeFieldProps {
  type: HallGearType;
  off: boolean;
  onChange: (type: HallGearType) => void;
}

function TypeField({ type, off, onChange }: TypeFieldProps) {
  const { open, anchorRef, menuRef, toggle, close } = useChoiceMenu();
  // The options are listed by hand, so a further gear type needs an entry in this menu besides its
  // name in `gearTypeNames`. As with the hours, `!off` takes an open menu away during a save.
  return (
    <>
      <button
        ref={anchorRef}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={open}
        disabled={off}
        onClick={toggle}
      >
        排档类型<span>{gearTypeNames[type]}</span>
        <Icon name="down" size={14} />
      </button>
      {open && !off && (
        <HallPortalMenu
          anchorRef={anchorRef}
          menuRef={menuRef}
          className="zr-hall-gear-type-menu"
          role="listbox"
          ariaLabel="排档类型"
          align="end"
          width={124}
          gap={4}
        >
          {(['normal', 'overnight'] as const).map((option) => (
            <button
              key={option}
              type="button"
              role="option"
              aria-selected={option === type}
              onClick={() => {
                onChange(option);
                close();
                // Focus must not be left on an option that is going away with the menu, so the
                // button gets it back.
                anchorRef.current?.focus();
              }}
            >
              {gearTypeNames[option]}
            </button>
          ))}
        </HallPortalMenu>
      )}
    </>
  );
}
