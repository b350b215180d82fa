/*
 * Lets a manager pick members of the serving round and sends them a reminder. Opening loads the
 * round and the group's members together; the choice is kept as membership ids and narrowed to
 * those still eligible. Sending first reads the round again and stops if a chosen member has left
 * it. What is sent is kept in a ref with its request id, so that a press after an unclear outcome
 * repeats the same request instead of making a second one.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { useReading } from '../../../base/Service/useReading';
import { useBusy } from '../../../base/Utils/useBusy';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText, hallWriteErrorText } from '../../core/api/HallApiError';
import { type HallGroupMember, loadHallGroupMembers } from '../../core/groupMembers';
import { HallErrorCode } from '../../core/records/common';
import type { HallQueueCycle, HallQueueMembership } from '../../core/records/runtime';
import { createHallRequestId } from '../../core/requestIds';
import { pickHallBinding } from '../../core/runtime/bindings';
import { readRuntimeContext } from '../../core/runtime/readContext';
import { untilAnswered } from '../../core/untilAnswered';
import { HallDualMemberPicker } from '../../core/views/HallDualMemberPicker';
import { HallModal } from '../../core/views/HallModal';

interface HallMicReminderModalProps {
  visible: boolean;
  groupNo: string;
  repository: HallApiClient;
  onClose: () => void;
}

/** Calls members of the round now served to the mic. Each opening starts afresh. */
export function HallMicReminderModal({ visible, ...props }: HallMicReminderModalProps) {
  // Hiding unmounts the reminder, which drops choice, keyword and attempt. The key does the same
  // when the group changes while it is open.
  return visible && <MicReminder key={props.groupNo} {...props} />;
}

/** One reminder, as it is sent again while nobody knows whether it arrived. */
interface Attempt {
  cycleId: string;
  queueVersion: string;
  membershipIds: string[];
  requestId: string;
}

/**
 * The state is compared without regard to case, and no round gives an empty list.
 */
const eligible = (cycle: HallQueueCycle | null | undefined): HallQueueMembership[] =>
  (cycle?.memberships ?? []).filter(({ state }) => state.toLowerCase() === 'eligible');

function MicReminder({ groupNo, repository, onClose }: Omit<HallMicReminderModalProps, 'visible'>) {
  const [cycle, setCycle] = useState<HallQueueCycle | null>(null);
  const [members, setMembers] = useState<HallGroupMember[]>([]);
  const [chosen, setChosen] = useState<string[]>([]);
  const [keyword, setKeyword] = useState('');
  const [sending, run] = useBusy();
  // A ref, since nothing on screen depends on it and send must see a change at once, without
  // waiting for a new render.
  const attempt = useRef<Attempt>(undefined);
  const reading = useReading();

  const readCycle = useCallback(async () => {
    const context = await readRuntimeContext(repository, groupNo);
    return pickHallBinding(context, 'serving')?.cycle ?? null;
  }, [repository, groupNo]);
  const load = useCallback(
    () =>
      void reading.run(
        () => Promise.all([readCycle(), loadHallGroupMembers(groupNo)]),
        ([cycle, members]) => {
          // A list loaded afresh ends the old attempt, so the next press names the round as now
          // shown.
          attempt.current = undefined;
          setCycle(cycle);
          setMembers(members);
        },
        hallRequestErrorText,
      ),
    [reading, readCycle, groupNo],
  );
  useEffect(load, [load]);

  const places = eligible(cycle);
  const ids = places.map(({ membership_id }) => membership_id);
  // `chosen` may still hold ids that have left the round. Everything below uses this filtered
  // list, so they are neither counted nor sent.
  const selected = chosen.filter((id) => ids.includes(id));
  // Without the first test an empty round would count as fully selected, as 0 equals 0.
  const all = ids.length > 0 && selected.length === ids.length;
  // Another choice is another reminder: under the old attempt, the next press would send the
  // former members.
  const choose = (next: string[]) => {
    attempt.current = undefined;
    setChosen(next);
  };
  const toggle = (id: string) =>
    choose(selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]);

  /** The kept attempt, or a new one for the round as it is now; nothing when the choice no longer fits it. */
  const prepare = async (): Promise<Attempt | undefined> => {
    // Repeating means the same round, version, members and id, so the round isn't read again here.
    if (attempt.current) return attempt.current;
    const now = await readCycle();
    setCycle(now);
    if (!now) {
      toast.warning('当前没有正在服务的麦序，请刷新后重试');
      return undefined;
    }
    // With m1, m2 and m3 selected and m2 gone, `still` holds two of three: the choice shrinks to
    // m1 and m3, and nothing is sent until the manager presses again.
    const still = selected.filter((id) => eligible(now).some(({ membership_id }) => membership_id === id));
    if (still.length < selected.length) {
      setChosen(still);
      toast.warning('麦序已更新，已移除不在当前档名单的成员，请重新确认');
      return undefined;
    }
    // Kept before the request goes out, so it is there if no clear answer comes. The ids are
    // sorted in a copy, because sort works in place and `selected` belongs to this render.
    attempt.current = {
      cycleId: now.cycle_id,
      queueVersion: now.queue_version,
      membershipIds: [...selected].sort(),
      requestId: createHallRequestId(),
    };
    return attempt.current;
  };

  const send = () => {
    // Stops a press with nothing selected or while the list is still loading.
    if (!selected.length || reading.loading) return;
    void run(
      async () => {
        const sent = await prepare();
        if (!sent) return undefined;
        const { cycleId, queueVersion, membershipIds } = sent;
        return untilAnswered(
          (id) =>
            repository.remindQueueCycleMemberships(groupNo, cycleId, queueVersion, membershipIds, false, id),
          sent.requestId,
        );
      },
      (answer) => {
        // No answer means that prepare stopped and has already said why, so the dialog stays open.
        if (!answer) return;
        toast.success(`已提交 ${answer.target_count} 人的麦上提醒`);
        onClose();
      },
      (failure) => {
        const { isOutcomeOpen, code } = HallApiError.from(failure);
        // An open outcome keeps its id: pressed again, the reminder goes out once.
        if (!isOutcomeOpen) attempt.current = undefined;
        // A conflict gets its own text and a new look at the round; any other failure just shows
        // its reason.
        if (code !== HallErrorCode.runtimeConflict) {
          toast.error(hallWriteErrorText(failure, '提醒提交失败，请稍后重试'));
          return;
        }
        toast.warning('麦序刚刚发生变化，请确认最新名单后再次提醒');
        // If this reading fails, the list stays as it was; the next attempt reads the round again
        // anyway.
        readCycle().then(setCycle, () => {});
      },
    );
  };

  return (
    <HallModal title="提醒麦上" width={744} closable={false} busy={sending} onClose={onClose}>
      <HallDualMemberPicker
        items={places.map(({ membership_id, uid, display_name }) => {
          const member = members.find((one) => one.uid === uid);
          return {
            id: membership_id,
            uid,
            name: display_name || member?.name || uid,
            ownName: member?.ownName,
            avatar: member?.avatar,
          };
        })}
        selectedIDs={selected}
        keyword={keyword}
        groupByInitial
        disabled={sending}
        loading={reading.loading}
        error={reading.error}
        searchAriaLabel="搜索当前档名单成员"
        selectedTitle="提醒麦上"
        selectionAriaLabel={`已选择 ${selected.length} 位当前档名单成员`}
        loadingText="正在加载群成员和当前麦序..."
        emptyText={cycle ? '当前档名单暂无成员' : '当前 Hall 未运行或没有正在服务的麦序'}
        noMatchText="没有匹配的当前档名单成员"
        selectedEmptyText="尚未选择当前档名单成员"
        renderAvailableTitle={(count) => `当前档名单成员（${count}人）`}
        getToggleAriaLabel={({ name }, isChosen) => `${isChosen ? '取消选择' : '选择'}当前档名单成员 ${name}`}
        getRemoveAriaLabel={({ name }) => `移除当前档名单成员 ${name}`}
        onReload={load}
        onKeywordChange={setKeyword}
        onToggle={toggle}
        onRemove={toggle}
        secondaryAction={{
          label: all ? '取消全选' : `全选（共${ids.length}人）`,
          ariaLabel: all ? '取消全选当前档名单成员' : `全选当前档名单成员（共${ids.length}人）`,
          selectionControl: true,
          selected: all,
          disabled: reading.loading || !ids.length,
          // Going through choose drops the kept attempt here as well.
          onClick: () => choose(all ? [] : ids),
        }}
        primaryAction={{
          label: sending ? '提醒提交中…' : '立即提醒',
          ariaLabel: sending ? '提醒提交中' : `立即提醒（${selected.length}）`,
          disabled: reading.loading || !selected.length,
          onClick: send,
        }}
      />
    </HallModal>
  );
}
