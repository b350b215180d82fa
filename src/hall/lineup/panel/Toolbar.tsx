/*
 * Shows the closing time of the target round, the countdowns for insertion and repair, and the
 * buttons that reopen or clear it. Everything here is read from vm.target, not from the round on
 * show in the lists. HallCountdown works out its remaining time from the model's clock, and
 * CycleButton asks vm.cycles both for the permission and for the action itself.
 */
import { IconButton } from '../../../base/Components/Look/IconButton';
import { useModel } from '../../../base/Service/useModel';
import { formatBeijingTime } from '../../../base/Utils/beijingTime';
import { type Countdown, deadlineCountdown } from '../rules/labels';
import type { CycleQuestion } from './dialogs';
import type { LineupProps } from './LineupPanel';

/** The deadlines of a round, and what empties it. */
export function Toolbar({ vm }: LineupProps) {
  // Insertion counts as off only when the round says false outright; a missing round or field
  // leaves the countdown in place. Repair is the other way round and needs a closing time to count
  // as open.
  const { close, insertOff, repair } = useModel(vm, ({ target: { cycle } }) => ({
    close: cycle ? formatBeijingTime(cycle.collection_close_at) : '--:--',
    insertOff: cycle?.insert_enabled === false,
    repair: !!cycle?.repair_close_at,
  }));
  return (
    <div className="zr-hall-lineup-toolbar" tabIndex={-1}>
      <span className="zr-hall-lineup-metric" title="当前麦序截止时间">
        麦序 <b>{close}</b>
      </span>
      <span className="zr-hall-lineup-metric">
        插队 {insertOff ? <b title="当前轮次未开启插队">关闭</b> : <HallCountdown vm={vm} name="插队" />}
      </span>
      <span className="zr-hall-lineup-metric">
        补排 {repair ? <HallCountdown vm={vm} name="补排" /> : <b title="本轮未开放补排">关闭</b>}
      </span>
      <span className="zr-hall-lineup-actions">
        <CycleButton vm={vm} kind="requeue" label="重开本轮排麦" />
        <CycleButton vm={vm} kind="clear" label="清空麦序" />
      </span>
    </div>
  );
}

function HallCountdown({ vm, name }: LineupProps & { name: '插队' | '补排' }) {
  // The time comes from the model's clock, so no timer runs here, and a change of that clock is
  // what moves the countdown on.
  const countdown = useModel(vm, ({ target, clock }): Countdown => {
    const { cycle, gear } = target;
    // An insertion deadline missing from the round is taken from the gear. Repair has no such
    // fallback, since it is shown only if the round has a time for it.
    const insertEnd = cycle?.insert_deadline_at || gear?.insert_deadline_at;
    const deadline = name === '插队' ? insertEnd : cycle?.repair_close_at;
    return deadlineCountdown(deadline, cycle?.collection_open_at, clock);
  });
  const { state, minutes, seconds, label, displayText } = countdown;
  // Only a running countdown has digits worth drawing; the other states show their displayText.
  // The spoken text follows the same split, and the state also goes into the class name.
  const running = state === 'running';
  const text = running ? `距离${name}截止的剩余时间：${label}` : `${name}${label}`;
  return (
    <b className={`zr-hall-lineup-countdown is-${state}`} role="timer" aria-label={text} title={text}>
      {running ? `${minutes}：${seconds}` : displayText}
    </b>
  );
}

interface CycleButtonProps extends LineupProps {
  kind: CycleQuestion['kind'];
  label: string;
}

/** Also answers those who may not, with the reason. */
function CycleButton({ vm, kind, label }: CycleButtonProps) {
  // An open check gives a title naming the target, a closed one gives its reason. The button isn't
  // disabled by a refusal, only by a running write, so vm.cycles.ask also gets presses from those
  // who may not.
  const { title, busy } = useModel(vm, ({ cycles, target, busy }) => {
    const { open, reason } = cycles.check(kind);
    const does = kind === 'clear' ? `清空${target.label}` : `重开${target.label}排麦`;
    return { title: open ? does : reason, busy: !!busy };
  });
  return (
    <IconButton
      icon={kind === 'clear' ? 'broom' : 'roster'}
      iconSize={18}
      small
      label={label}
      title={title}
      disabled={busy}
      onClick={() => vm.cycles.ask(kind)}
    />
  );
}
