/*
 * Draws the footer for joining the shown round, or for leaving it once the user has a place. Each
 * part reads what it needs from the shared view model through useModel and hands presses back to
 * vm.signUp or vm.entries, so no write is made here directly. One text, vm.busy, runs through the
 * parts: while it is non-empty the write buttons are disabled, and its prefix or middle tells
 * which of them shows progress. Refusals from the rule checks go into titles and do not disable a
 * button, so a press still reaches the model.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { useModel } from '../../../base/Service/useModel';
import { formatBeijingTime } from '../../../base/Utils/beijingTime';
import type { HallBoughtSlotRule, HallQueueMembership } from '../../core/records/runtime';
import { buySlotLabel, formatTaskValueText } from '../../core/runtime/lineup';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import {
  boughtSlotCheck,
  insertRefusal,
  joinKind,
  joinRefusal,
  membershipCancelCheck,
  ownPlaces,
  syncText,
} from '../rules/checks';
import { isCycleFull } from '../rules/places';
import {
  isLateRepair,
  isRepairPhase,
  lineupInsertWindow,
  lineupJoinWindow,
  lineupTransferWindow,
} from '../rules/windows';
import type { LineupProps } from './LineupPanel';
import type { LineupVM } from './LineupVM';
import './signUpBar.css';

/** The way into the round on show, or out of it. */
export function SignUpBar({ vm }: LineupProps) {
  // An active place wins over a standby one. The standby flag is also true when the user has
  // neither, so it means something only where own is set, which is the one case in which OwnPlace
  // gets it.
  const { own, standby } = useModel(vm, (vm) => {
    const { active, standby } = ownPlaces(vm.situation, vm.scene.shown);
    return { own: active ?? standby, standby: !active };
  });
  return (
    <>
      <footer className="zr-hall-lineup-signup zr-hall-lineup-signup-row" tabIndex={-1}>
        <MoreMenu vm={vm} />
        <OwnLine vm={vm} />
        {own ? <OwnPlace vm={vm} own={own} standby={standby} /> : <Joining vm={vm} />}
      </footer>
      <div className="zr-hall-lineup-signup-more" tabIndex={-1}>
        {!own && <BoughtPlaces vm={vm} />}
        {!own && <Hint vm={vm} />}
      </div>
    </>
  );
}

function MoreMenu({ vm }: LineupProps) {
  const menu = useChoiceMenu();
  // A refusal comes back as text and an empty one means none, so || falls through to the normal
  // title. The same pattern carries the titles in the rest of the bar.
  const { proxyTitle, transferTitle, busy } = useModel(vm, (vm) => ({
    proxyTitle: joinRefusal(vm.situation, 'task', true) || '为群成员代排',
    transferTitle: transferTitleOf(vm),
    busy: !!vm.busy,
  }));
  // The order matters: the menu closes and focus returns to its trigger before the action runs.
  // Were the action first, a dialog opened by it could lose the focus to the trigger, or remember
  // a menu item that is about to vanish.
  const run = (action: () => Promise<void>) => {
    menu.close();
    // A dialog that it opens gives the focus back there.
    menu.anchorRef.current?.focus();
    // The promise is dropped on purpose, since the menu has nothing to wait for. Progress shows
    // through vm.busy instead.
    void action();
  };
  return (
    <>
      <Button
        ref={menu.anchorRef}
        aria-label="更多排麦操作"
        aria-haspopup="menu"
        aria-expanded={menu.open}
        onClick={menu.toggle}
      >
        代排
        <Icon name="down" size={12} />
      </Button>
      {menu.open && (
        <HallPortalMenu
          anchorRef={menu.anchorRef}
          menuRef={menu.menuRef}
          className="zr-hall-lineup-menu"
          role="menu"
          ariaLabel="代排与转麦序"
          width={100}
          crossOffset={12}
        >
          <button
            type="button"
            role="menuitem"
            title={proxyTitle}
            disabled={busy}
            onClick={() => run(() => vm.signUp.openProxy())}
          >
            代排
          </button>
          <button
            type="button"
            role="menuitem"
            title={transferTitle}
            disabled={busy}
            onClick={() => run(() => vm.entries.openTransfer())}
          >
            转麦序
          </button>
        </HallPortalMenu>
      )}
    </>
  );
}

/**
 * Picks the title by precedence: a closed transfer window gives its own reason, then a manager of
 * a round with members may move others, then the user's own active place counts. A standby place
 * alone does not, so it ends at the text for nothing to transfer.
 */
function transferTitleOf({ situation, scene, now }: LineupVM): string {
  const { cycle, members } = scene.shown;
  const window = lineupTransferWindow(cycle, now);
  if (!window.open) return window.reason;
  const manages = !!cycle?.permissions.can_manage_queue;
  if (manages && members.length) return '选择当前麦序成员并转给群成员';
  return ownPlaces(situation, scene.shown).active ? '把自己的当前麦序转给群成员' : '当前麦序没有可转移的成员';
}

/** Stays while the place goes, so that whoever is taken out of the round hears it. */
function OwnLine({ vm }: LineupProps) {
  // The round is read beside the text because an empty text alone can't tell a lost place from a
  // switch to another round.
  const { round, text, busy } = useModel(vm, ({ situation, scene, busy }) => {
    const { active, number, standby } = ownPlaces(situation, scene.shown);
    // The standby wording is used only if there is no active place, since the text below tests
    // active first.
    const waiting = standby ? '你已在本轮预备补排队列中' : '';
    return {
      round: scene.shown.cycle?.cycle_id,
      text: active ? `你已排在第 ${number} 位` : waiting,
      busy: !!busy,
    };
  });
  // Holds what the last render saw, so that a change can be told apart from a first look. It
  // starts with isOut false: a user who never had a place hears nothing.
  const [last, setLast] = useState({ round, text, isOut: false });
  // Setting state while rendering makes React render this component again at once, before its
  // children, and the comparison keeps that from looping. For example, "你已排在第 3 位" turning to ""
  // in the same round with nothing busy gives isOut true; the same change along with a new round
  // gives false. The flag then stays until the round or the text changes again.
  if (last.round !== round || last.text !== text) {
    // Who leaves by a write of their own is told by its outcome.
    setLast({ round, text, isOut: last.round === round && !text && !busy });
  }
  // The span stays mounted and changes its class and text, because a live region is announced
  // reliably only when it was there before its content changed. Without a place it is hidden from
  // sight but still read out.
  return (
    <span role="status" className={text ? 'zr-hall-lineup-own' : 'zr-visually-hidden'}>
      {last.isOut ? '你已不在本轮麦序中' : text}
    </span>
  );
}

interface OwnPlaceProps extends LineupProps {
  own: HallQueueMembership;
  standby: boolean;
}

/**
 * Leaves an active or a standby place through the same askCancel, with only the wording differing.
 * The round is read from vm at the press, not at the render.
 */
function OwnPlace({ vm, own, standby }: OwnPlaceProps) {
  // Only the reason of the check is kept. It replaces the title when cancelling is refused, while
  // the button itself is disabled just by a running write.
  const { refusal, busy } = useModel(vm, ({ situation, busy }) => ({
    refusal: membershipCancelCheck(situation, situation.scene.shown.cycle, own).reason,
    busy: !!busy,
  }));
  const label = standby ? '退出预备补排' : '取消排麦';
  return (
    <Button
      title={refusal || label}
      disabled={busy}
      onClick={() => vm.entries.askCancel(vm.scene.shown.cycle, own)}
    >
      {label}
    </Button>
  );
}

/**
 * Offers the ways in while the user has no place: task, normal and, while the insert window is
 * open, insertion. In the repair phase the task button explains itself by a notice and the normal
 * button stands for the repair sign-up.
 */
function Joining({ vm }: LineupProps) {
  const { busy, repairing, kind, inserting, taskTitle, normalTitle, insertTitle } = useModel(vm, (vm) => {
    // The repair phase is settled first because both the titles and the busy text to look for
    // depend on it. In that phase the task title skips joinRefusal altogether.
    const { situation, now, scene } = vm;
    const repairing = isRepairPhase(scene.shown.cycle, now);
    const plain = repairing ? '当前为补排阶段，按普通排档加入' : '立即普通排档';
    return {
      busy: vm.busy,
      repairing,
      kind: vm.chosenKind,
      inserting: lineupInsertWindow(scene.shown.cycle, now).open,
      taskTitle: repairing
        ? '当前为补排阶段，请使用普通排档'
        : joinRefusal(situation, 'task') || '立即任务排档',
      normalTitle: joinRefusal(situation, 'normal') || plain,
      insertTitle: insertRefusal(situation) || '在排麦截止后按所选任务插队',
    };
  });
  // Looks for the kind between two colons inside the busy text, so a busy text holding ":task:"
  // marks the task button alone. The normal button asks for "repair" in the repair phase, as its
  // write then goes under that name.
  const joining = (as: string) => (busy.includes(`:${as}:`) ? '排麦中…' : '');
  const pressTask = () => {
    if (repairing) vm.showNotice('当前为补排阶段，请使用普通排档');
    else vm.signUp.press('task');
  };
  return (
    <>
      <TaskValue vm={vm} />
      <Button
        type="primary"
        title={taskTitle}
        aria-pressed={kind === 'task'}
        disabled={!!busy}
        onClick={pressTask}
      >
        {joining('task') || '任务排档'}
      </Button>
      <Button
        title={normalTitle}
        aria-pressed={kind === 'normal'}
        disabled={!!busy}
        onClick={() => vm.signUp.press('normal')}
      >
        {joining(repairing ? 'repair' : 'normal') || '普通排档'}
      </Button>
      {inserting && (
        <Button title={insertTitle} disabled={!!busy} onClick={() => vm.signUp.insert()}>
          {busy.startsWith('insert:') ? '插队中…' : '插队'}
        </Button>
      )}
    </>
  );
}

/** The chosen task value between its neighbours. */
function TaskValue({ vm }: LineupProps) {
  // The neighbours wrap around the ends of the list. Everything is reduced to texts and a flag,
  // which compare by value.
  const { before, value, after, title, busy } = useModel(vm, (vm) => {
    const { taskOptions: options, chosenOption } = vm;
    // indexOf compares by identity, so the chosen option must be the very object held in
    // taskOptions. If it isn't found, or none is chosen, at is -1 and both neighbours stay empty.
    const at = chosenOption ? options.indexOf(chosenOption) : -1;
    // Adding the length keeps the remainder from going negative: with 3 options and the first
    // chosen, step -1 gives (0 - 1 + 3) % 3 = 2, the last. With 2 options both sides show the same
    // other value; with 1 there are no neighbours.
    const beside = (step: number) =>
      at >= 0 && options.length > 1 ? options[(at + step + options.length) % options.length].value : '';
    return {
      before: beside(-1),
      value: chosenOption?.value ?? '',
      after: beside(1),
      title: vm.signUp.noTaskValues() || chosenOption?.name || '选择任务分值',
      busy: !!vm.busy,
    };
  });
  return (
    <button
      type="button"
      className="zr-hall-lineup-wheel"
      aria-label="任务值"
      aria-haspopup="dialog"
      title={title}
      disabled={busy}
      onClick={() => vm.signUp.openTaskValues()}
    >
      {before && <small>{formatTaskValueText(before)}</small>}
      <strong>{value ? formatTaskValueText(value) : '未设置'}</strong>
      {after && <small>{formatTaskValueText(after)}</small>}
    </button>
  );
}

/**
 * One shared array for rounds without rules. A literal [] inside the selector would be a new value
 * at each run and look like a change.
 */
const noRules: HallBoughtSlotRule[] = [];

function BoughtPlaces({ vm }: LineupProps) {
  const rules = useModel(vm, ({ scene }) => scene.shown.cycle?.features?.bought_slots ?? noRules);
  if (!rules.length) return null;
  return (
    <div className="zr-hall-lineup-signup-row">
      {rules.map((rule) => (
        <BuyButton key={rule.slot} vm={vm} rule={rule} />
      ))}
      <span className="zr-hall-lineup-hint">买位按任务档位记任务义务，不产生平台扣款</span>
    </div>
  );
}

function BuyButton({ vm, rule }: LineupProps & { rule: HallBoughtSlotRule }) {
  const label = buySlotLabel(rule.slot);
  // Without a round the reason is empty and the title falls back to the purchase text. The busy
  // text is matched by round and slot, so that a purchase marks the button of its own slot.
  const { reason, busy, buying } = useModel(vm, ({ situation, scene, chosenOption, busy }) => {
    const { cycle } = scene.shown;
    return {
      reason: cycle ? boughtSlotCheck(situation, cycle, rule, chosenOption).reason : '',
      busy: !!busy,
      buying: busy.startsWith(`buy-slot:${cycle?.cycle_id}:${rule.slot}`),
    };
  });
  return (
    <Button
      size="small"
      title={reason || `用当前任务分值买下${label}扩容位，最低 ${formatTaskValueText(rule.min_value)}`}
      disabled={busy}
      onClick={() => vm.signUp.buy(rule)}
    >
      {buying ? '买位中…' : label}
    </Button>
  );
}

function Hint({ vm }: LineupProps) {
  const text = useModel(vm, hintOf);
  return <p className="zr-hall-lineup-hint">{text}</p>;
}

/**
 * Goes from the strongest statement to the weakest: a full round, then missing data or a failed
 * sync, then a closed window, and last the time until which joining is possible. The later steps
 * rely on cycle being set, which the second test ensures.
 */
function hintOf({ situation, scene, now, syncError }: LineupVM): string {
  const { cycle, binding, members } = scene.shown;
  const kind = joinKind(situation);
  if (cycle && isCycleFull(cycle, members)) {
    // Displacing is mentioned only to those who would join by task and are not refused; others
    // just read that the round is full.
    const displaces = kind === 'task' && !joinRefusal(situation, 'task');
    return displaces ? '本轮麦序已满，任务排档可顶替任务档位更低的成员' : '本轮麦序已满';
  }
  if (!cycle || !binding?.cycle || syncError) return syncText(situation);
  // The task value owed is named for a late repair alone and ends up inside the repair wording, so
  // it has no effect on the other two kinds.
  const owed = isLateRepair(cycle, now) ? `（需完成 ${cycle.late_repair_task_value}）` : '';
  const word = { task: '任务麦序', repair: `补排${owed}`, normal: '普通麦序' }[kind];
  const { open, reason } = lineupJoinWindow(cycle, now, kind);
  if (!open) return `${word}：${reason}`;
  // A repair without a closing time of its own falls back to the time at which collection closes.
  const close = (kind === 'repair' && cycle.repair_close_at) || cycle.collection_close_at;
  // The earlier of the two times is the real end. With a close at 20:50 and coverage ending at
  // 20:40, the hint says 20:40. Date.parse compares moments, where comparing the raw strings could
  // go wrong with differing offsets.
  const end = [close, cycle.coverage_end_at].sort((a, b) => Date.parse(a) - Date.parse(b))[0];
  return `${word}可排至 ${formatBeijingTime(end)}，点击按钮即可排麦`;
}
