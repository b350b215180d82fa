/*
 * Asks about and carries out the emptying of a whole round, either for good or to open its sign-up
 * again. `ask` checks whether this is allowed and puts a question into the view model, together
 * with the round's id and list version; `confirm` takes that question back and sends it only if
 * the version is still the same. The class keeps nothing besides the view model, so the question
 * itself carries all that passes between the two.
 */
import { toast } from '../../../base/Components/Look/toast';
import { formatBeijingTimeRange } from '../../../base/Utils/beijingTime';
import { clearCheck, emptyingImpact, reopeningShift, requeueCheck } from '../rules/checks';
import { hourRange } from '../rules/labels';
import { heldCycle } from '../rules/scene';
import type { CycleQuestion } from './dialogs';
import type { LineupVM } from './LineupVM';
import { OVERTAKEN } from './persist';

const texts = {
  clear: {
    closed: '当前不可清空麦序',
    done: '麦序已清空',
    late: '已成功，最新名单同步中',
    failed: '清空麦序失败',
  },
  requeue: {
    closed: '当前不可重开本轮排麦',
    done: '已重开本轮排麦，原名单已清空，排麦时间已顺延',
    late: '已成功，最新麦序同步中',
    failed: '重开本轮排麦失败',
  },
};

/** Emptying a whole round, for good or to begin its sign-up anew. */
export class CycleActions {
  constructor(private readonly vm: LineupVM) {}

  check(kind: CycleQuestion['kind']) {
    const { situation, target } = this.vm;
    return (kind === 'clear' ? clearCheck : requeueCheck)(situation, target);
  }

  ask(kind: CycleQuestion['kind']): void {
    const { vm } = this;
    const { target, now } = vm;
    const { cycle, segment, label } = target;
    const { open, reason } = this.check(kind);
    if (!open || !cycle) {
      vm.showNotice(reason || texts[kind].closed);
      return;
    }
    // Worked out for both kinds, but passed on for a requeue alone, as the end of a sign-up that
    // begins now.
    const nextClose = Date.parse(cycle.collection_close_at) + reopeningShift(cycle, now);
    vm.confirm({
      kind,
      cycleId: cycle.cycle_id,
      queueVersion: cycle.queue_version,
      label,
      range: hourRange(segment, cycle),
      impact: emptyingImpact(target),
      ...(kind === 'requeue' && { nextCollection: formatBeijingTimeRange(now, nextClose) }),
    });
  }

  confirm({ kind, cycleId, queueVersion }: CycleQuestion): void {
    const { vm } = this;
    if (vm.busy) return;
    const text = texts[kind];
    const close = () => vm.confirm(undefined);
    // If the question was asked about version 7 and the list is now at 8, the user would be
    // emptying a list they haven't seen, so it has to be asked again. A round that is no longer
    // held fails the same test.
    const cycle = heldCycle(vm.scene, cycleId);
    if (cycle?.queue_version !== queueVersion) {
      close();
      toast.warning('麦序已更新，请重新确认');
      void vm.reload();
      return;
    }
    const { api, groupNo } = vm;
    void vm.write({
      key: `cycle:${cycleId}:${kind}`,
      // The list version and the request id that are sent come from the attempt, not from the
      // question.
      send: () =>
        vm.attempt(cycle, (seen, id) =>
          kind === 'clear'
            ? api.clearQueueCycleMemberships(groupNo, cycleId, seen, id)
            : api.requeueQueueCycleMemberships(groupNo, cycleId, seen, id),
        ),
      done: () => {
        close();
        toast.success(text.done);
      },
      close,
      late: text.late,
      tell: (reason) => vm.showNotice(reason),
      fallback: text.failed,
      // Never tried again: it's about everybody on the list, and those have changed.
      textOf: ({ status }) => (status === 409 ? OVERTAKEN : ''),
    });
  }
}
