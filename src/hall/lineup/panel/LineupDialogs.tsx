/*
 * Shows what the model wants answered or read: a choice dialog, a yes-or-no question, or a notice.
 * The three are separate fields of the model, drawn independently, so one does not replace another
 * here. Answers go back to the model, to vm.entries for a single membership and to vm.cycles for a
 * whole round, and a dialog goes away when the model clears its field.
 */
import { ConfirmDialog } from '../../../base/Components/Look/ConfirmDialog';
import { useModel } from '../../../base/Service/useModel';
import { formatHundredths } from '../../../base/Utils/hundredths';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import { remainingTaskHundredths } from '../../core/runtime/lineup';
import { membershipSourceLabel } from '../rules/labels';
import type { Confirmation, LineupDialog } from './dialogs';
import type { LineupProps } from './LineupPanel';
import { ProxyDialog } from './ProxyDialog';
import { OwnTaskDialog, TaskAgainstDialog } from './TaskDialogs';
import { TransferDialog } from './TransferDialog';

/** What the panel asks and tells, in every mode. */
export function LineupDialogs({ vm }: LineupProps) {
  const { dialog, confirmation, notice } = useModel(vm, ({ dialog, confirmation, notice }) => ({
    dialog,
    confirmation,
    notice,
  }));
  return (
    <>
      {dialog && <ChoiceDialog vm={vm} dialog={dialog} />}
      {confirmation && <Question vm={vm} confirmation={confirmation} />}
      <ConfirmDialog
        open={!!notice}
        icon="shield"
        title="温馨提示"
        okText="知道了"
        cancelText=""
        onOk={() => vm.closeNotice()}
        onCancel={() => vm.closeNotice()}
      >
        {notice}
      </ConfirmDialog>
    </>
  );
}

function ChoiceDialog({ vm, dialog }: LineupProps & { dialog: LineupDialog }) {
  switch (dialog.kind) {
    case 'task':
      return <OwnTaskDialog vm={vm} dialog={dialog} />;
    case 'proxy':
      return <ProxyDialog vm={vm} dialog={dialog} />;
    case 'transfer':
      return <TransferDialog vm={vm} dialog={dialog} />;
    default:
      // The remaining kinds share this dialog, so a new kind added to LineupDialog lands here
      // unless it gets its own case.
      return <TaskAgainstDialog vm={vm} dialog={dialog} />;
  }
}

/**
 * Keyed by the kind of confirmation: Question looks its text up here, so each kind needs an entry.
 */
const questions = {
  cancel: '您确认要取消排档吗？',
  pass: '您确认要帮 TA 过完当前任务吗？',
  requeue: '您确认要重开本轮排麦吗？将清空当前名单并顺延排麦时间。',
  clear: '您确认要清空麦序吗？',
};

function Question({ vm, confirmation }: LineupProps & { confirmation: Confirmation }) {
  const busy = useModel(vm, (vm) => !!vm.busy);
  useFocusReturn();
  const confirm = () => {
    if (confirmation.kind === 'cancel') vm.entries.cancel(confirmation.cycle, confirmation.membership);
    else if (confirmation.kind === 'pass') void vm.entries.pass(confirmation.membership);
    else vm.cycles.confirm(confirmation);
  };
  const details = detailsOf(vm, confirmation);
  const destroys = confirmation.kind === 'clear' || confirmation.kind === 'requeue';
  return (
    <ConfirmDialog
      open
      danger={destroys}
      icon="shield"
      title="温馨提示"
      okText={busy ? '处理中…' : '确认'}
      busy={busy}
      onOk={confirm}
      onCancel={() => vm.confirm(undefined)}
    >
      {questions[confirmation.kind]}
      {details && <p className="zr-hall-lineup-impact">{details}</p>}
      {'range' in confirmation && (
        <span className="zr-visually-hidden">
          目标：{confirmation.label}，{confirmation.range}
        </span>
      )}
    </ConfirmDialog>
  );
}

/**
 * Spells out what a yes will affect. Cancel has nothing to add, and its empty string keeps
 * Question from drawing the paragraph.
 */
function detailsOf(vm: LineupProps['vm'], confirmation: Confirmation): string {
  if (confirmation.kind === 'cancel') return '';
  if (confirmation.kind === 'pass') {
    const { membership } = confirmation;
    const left = formatHundredths(remainingTaskHundredths(membership));
    return `成员：${vm.entries.nameOf(membership)} · 来源：${membershipSourceLabel(membership)} · 剩余：${left}`;
  }
  const { impact, nextCollection } = confirmation;
  const { memberCount, taskCount, cardCount } = impact;
  // With 3 members, 2 tasks and 1 card this names 3 people cancelled, 2 unfinished tasks voided
  // and 1 card returned; the new sign-up time follows only when nextCollection is set.
  const lost = `将取消 ${memberCount} 人、作废 ${taskCount} 条未完成任务、返还 ${cardCount} 张置顶卡`;
  return nextCollection ? `${lost}；新的报名时间 ${nextCollection}` : lost;
}
