/*
 * Lets the user pick a task value, for signing up, for taking somebody's place or for raising an
 * own task. TaskValueDialog is the shared view and keeps no choice of its own: the checked key
 * comes in, presses go out through onCheck, and confirming is a separate step. OwnTaskDialog and
 * TaskAgainstDialog connect it to the model, where the open dialog carries the chosen option. The
 * two differ mainly in that the second one can refuse single options.
 */
import { useEffect, useRef } from 'react';
import { chooseAlong } from '../../../base/Components/ContextMenus/moveAlong';
import { describesDialog } from '../../../base/Components/Look/dialogTexts';
import { useModel } from '../../../base/Service/useModel';
import type { HallTaskOption } from '../../core/records/runtime';
import { formatTaskValueText } from '../../core/runtime/lineup';
import { HallDialog } from '../../core/views/HallDialog';
import { isCycleFull } from '../rules/places';
import type { DialogOf } from './dialogs';
import type { LineupProps } from './LineupPanel';
import './taskDialogs.css';

interface TaskValueDialogProps {
  title?: string;
  /** What the value beside it stands for. */
  caption: string;
  /**
   * The value of the caption, not of the checked option; undefined or empty is drawn as "--".
   */
  value: string | undefined;
  label: string;
  options: HallTaskOption[];
  /**
   * The key of the chosen option, or an empty text for none.
   */
  checked: string;
  nameOf?: (option: HallTaskOption) => string;
  /** Why an option can't be chosen; "" without a word. Options that can be chosen have none. */
  refusalOf?: (option: HallTaskOption) => string | undefined;
  /**
   * Hidden from sight and meant for screen readers, as a description of the dialog.
   */
  description?: string;
  confirmText?: string;
  confirmDisabled: boolean;
  /** It is being sent. */
  busy?: boolean;
  onCheck: (key: string) => void;
  onConfirm: () => void;
  onClose: () => void;
}

/** Chooses one of the round's task values. */
export function TaskValueDialog(props: TaskValueDialogProps) {
  const { title = '任务值选择', caption, value, label, options, checked, busy = false } = props;
  const { nameOf, refusalOf, description, confirmText = busy ? '处理中…' : '确认' } = props;
  // Compared with undefined because "" is a refusal too, one without a reason.
  const possible = options.filter((option) => refusalOf?.(option) === undefined);
  // A radio group is one stop for the Tab key, so a single option gets tabIndex 0. It is the
  // checked one if it can be chosen, otherwise the first that can: with B checked but refused and
  // A and C possible, it is A. Without this fallback the group could not be reached by keyboard.
  const stop = possible.find(({ key }) => key === checked) ?? possible[0];
  const listRef = useCheckedOptionScroll(checked);
  // The ref object stays the same, so this runs on opening and not on each new choice.
  // preventScroll leaves the position set by useCheckedOptionScroll alone. With nothing checked
  // the focus isn't moved here.
  useEffect(() => {
    listRef.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus({ preventScroll: true });
  }, [listRef]);
  return (
    <HallDialog
      title={title}
      confirmText={confirmText}
      confirmDisabled={props.confirmDisabled}
      closeDisabled={busy}
      onCancel={props.onClose}
      onConfirm={props.onConfirm}
    >
      <p className="zr-hall-task-caption">
        任务值 <span>{caption}</span> <strong>{value ? formatTaskValueText(value) : '--'}</strong>
      </p>
      {description && (
        <p ref={describesDialog} className="zr-visually-hidden">
          {description}
        </p>
      )}
      <div
        ref={listRef}
        className="zr-hall-task-options"
        role="radiogroup"
        aria-label={label}
        onKeyDown={chooseAlong}
      >
        {options.map((option) => {
          // An empty refusal disables the option as well but gives it no title, hence the separate
          // tests for undefined and for an empty text.
          const refusal = refusalOf?.(option);
          return (
            // biome-ignore lint/a11y/useSemanticElements: a drawn option, not a field of a form
            <button
              key={option.key}
              type="button"
              role="radio"
              aria-checked={option.key === checked}
              aria-label={nameOf?.(option)}
              title={refusal || undefined}
              tabIndex={option === stop ? 0 : -1}
              disabled={busy || refusal !== undefined}
              onClick={() => props.onCheck(option.key)}
            >
              {formatTaskValueText(option.value)}
            </button>
          );
        })}
      </div>
    </HallDialog>
  );
}

/** Keeps the checked option of a long list in its middle. */
function useCheckedOptionScroll(checked: string) {
  // The checked option is found through its aria-checked attribute, so the list has to keep
  // setting that attribute for both this hook and the first focus to work.
  const listRef = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another checked option is another place
  useEffect(() => {
    // Half of the space left over goes above the option: at offset 300, with a list 200 high and
    // an option 40 high, scrollTop becomes 300 - 160 / 2 = 220. Near the ends the browser limits
    // the value. offsetTop counts from the nearest positioned ancestor, so the list must be that
    // ancestor.
    const scroll = () => {
      const list = listRef.current;
      const option = list?.querySelector<HTMLElement>('[aria-checked="true"]');
      // A list without height isn't laid out yet, and centring in it would give a wrong position.
      if (!list?.clientHeight || !option) return;
      list.scrollTop = option.offsetTop - (list.clientHeight - option.offsetHeight) / 2;
    };
    // Scrolls at once and again in the next frame, in case the layout wasn't ready the first time.
    // A resize changes the height of the list and so the middle.
    scroll();
    const frame = requestAnimationFrame(scroll);
    window.addEventListener('resize', scroll);
    // Runs before the next checked option takes over and on closing, so no frame or listener
    // outlives its dialog.
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener('resize', scroll);
    };
  }, [checked]);
  return listRef;
}

/** The value with which the user signs up. */
export function OwnTaskDialog({ vm, dialog }: LineupProps & { dialog: DialogOf<'task'> }) {
  // The round behind options serves as a mere yes or no: without one the dialog offers nothing,
  // otherwise the list comes from vm.taskOptions. The value is the one already in force and
  // differs from dialog.option until the choice is confirmed.
  const { options, value } = useModel(vm, ({ scene, taskValue }) => ({
    options: scene.shown.binding?.cycle,
    value: taskValue,
  }));
  return (
    <TaskValueDialog
      caption="当前已选任务值"
      value={value}
      label="可选任务分值"
      options={options ? vm.taskOptions : []}
      checked={dialog.option}
      confirmDisabled={!dialog.option}
      onCheck={(option) => vm.amend({ option })}
      onConfirm={() => vm.signUp.chooseTaskValue(dialog.option)}
      onClose={() => vm.closeDialog()}
    />
  );
}

/**
 * Keyed by the kind of the dialog, so a new kind needs an entry here. The lower text is the
 * refusal for values that aren't high enough.
 */
const texts = {
  fight: {
    title: '任务值选择',
    caption: '当前可打最低值',
    label: '选择任务值',
    option: '选择打他任务',
    lower: '任务必须严格高于对方',
  },
  upgrade: {
    title: '升任务',
    caption: '当前任务值',
    label: '选择要提高到的任务值',
    option: '选择升任务档位',
    lower: '任务必须严格高于当前档位',
  },
};

interface TaskAgainstDialogProps extends LineupProps {
  dialog: DialogOf<'fight'> | DialogOf<'upgrade'>;
}

/** The task with which somebody's place is taken, or the user's own one raised. */
export function TaskAgainstDialog({ vm, dialog }: TaskAgainstDialogProps) {
  // The dialog carries the membership it was opened for, whereas the round is read live. Should
  // the round vanish meanwhile, nothing is drawn.
  const { kind, membership } = dialog;
  const { cycle, busy } = useModel(vm, ({ scene, busy }) => ({ cycle: scene.shown.cycle, busy }));
  if (!cycle) return null;
  const text = texts[kind];
  // The options allowed against this member. The first is shown as the lowest possible value,
  // which holds as long as optionsFor returns them in rising order; with none, the description
  // says 无.
  const possible = vm.entries.optionsFor(kind, cycle, membership);
  const full = isCycleFull(cycle);
  const least = possible[0]?.value;
  return (
    <TaskValueDialog
      title={text.title}
      caption={text.caption}
      value={kind === 'fight' ? least : membership.task_value}
      label={text.label}
      options={vm.taskOptions}
      checked={dialog.option}
      nameOf={({ name, value }) => `${text.option} ${name} ${formatTaskValueText(value)}`}
      refusalOf={({ key }) => {
        // Possible options must yield undefined, as any text, even "", disables them.
        if (possible.some((option) => option.key === key)) return undefined;
        // In a round with free places a fight displaces nobody, so being higher than the opponent
        // isn't the reason there and the option is disabled without a word. An upgrade has to be
        // higher in either case.
        return kind === 'upgrade' || full ? text.lower : '';
      }}
      description={kind === 'fight' ? fightDescription() : undefined}
      busy={busy.startsWith(`membership:${membership.membership_id}:`)}
      confirmDisabled={!dialog.option || !!busy}
      onCheck={(option) => vm.entries.chooseTask(option)}
      onConfirm={() => vm.entries.confirmAgainst()}
      onClose={() => vm.closeDialog()}
    />
  );

  // A function declaration is hoisted, so it can be called in the markup above it. The check for a
  // missing round does not narrow the type in here, hence the optional access to cycle.
  function fightDescription(): string {
    const target = `打他目标：${vm.entries.nameOf(membership)}。`;
    const lowest = `当前可打最低值：${least ? formatTaskValueText(least) : '无'}。`;
    const rule = '仅当任务优先级严格高于对方时才能成功；';
    // What becomes of the displaced member depends on the round: with the delay queue on they move
    // to standby, otherwise they leave the round. This is used only when the round is full; with
    // free places the text says that nobody is displaced.
    const displaced = cycle?.features.queue_delay_enabled
      ? `${rule}对方将进入预备补排队列，出现空位后自动补位。`
      : `${rule}当前未开启预备补排，对方会离开本轮麦序。`;
    const free = '当前主麦序仍有空位，确认后按所选任务正常排麦，对方不会离开麦序。';
    return target + lowest + (full ? displaced : free);
  }
}
