/*
 * Lets a user leave a hall for a while and come back, working from the overview that the store
 * holds. The active leave is derived from that overview on each render, and both actions go
 * through one helper that sends the write, reloads the store and then reports by toast. No state
 * is patched locally: a leave begins or ends on the screen once a reloaded overview says so. A
 * timer and the end of the countdown cause further reloads.
 */
import { useEffect } from 'react';
import { toast } from '../../base/Components/Look/toast';
import { useBusy } from '../../base/Utils/useBusy';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError, hallWriteErrorText } from '../core/api/HallApiError';
import { HallErrorCode } from '../core/records/common';
import {
  awayRefusalText,
  type HallActiveAway,
  overdueCheckDelay,
  resolveActiveAway,
} from '../core/runtime/away';
import type { useHallRuntimeOverview } from '../core/stores/useHallRuntime';
import { untilAnswered } from '../core/untilAnswered';

const CHANGED = '离场状态已变化，已刷新';

interface Move {
  send: (requestId: string) => Promise<unknown>;
  /** Whether somebody who is away like this has done it. */
  isDone: (now: HallActiveAway | undefined) => boolean;
  done: () => void;
  /** When the state was another one; the service may say which. */
  conflicted: (reason: string) => string;
  failed: string;
}

/** Leaving a hall for a while, and coming back. */
export function useAway(
  { store, state }: ReturnType<typeof useHallRuntimeOverview>,
  repository: HallApiClient,
) {
  const { groupNo, overview, overviewReceivedAt } = state;
  const { leave_capability: capability, server_time: serverTime = '' } = overview ?? {};
  const active = resolveActiveAway(overview);
  const [acting, run] = useBusy();

  // The service alone says that a leave is overdue: it is asked right after the deadline.
  const { session } = active ?? {};
  const deadline = session?.status === 'active' ? session.deadline_at : '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: another leave may have the same deadline
  useEffect(() => {
    // Without a deadline or a server time the chain yields an empty string, which the type test
    // turns away. A delay of 0 is still a number and starts the timer.
    const delay = deadline && serverTime && overdueCheckDelay(deadline, serverTime, overviewReceivedAt);
    if (typeof delay !== 'number') return;
    const timer = setTimeout(() => void store.load(true), delay);
    return () => clearTimeout(timer);
  }, [session?.away_id, deadline, serverTime, overviewReceivedAt, store]);

  /** Then reads what the service made of it. */
  const move = ({ send, isDone, done, conflicted, failed }: Move) =>
    void run(
      async () => {
        try {
          await untilAnswered(send);
        } catch (failure) {
          // With an open outcome the write may have taken effect although it seemed to fail, so
          // the state is read before anything is told. A conflict is read again too, because the
          // overview at hand is outdated. Other failures go on without a reload.
          const lost = HallApiError.from(failure).isOutcomeOpen;
          if (!lost && !isConflict(failure)) throw failure;
          const now = await store.load(true);
          // If the reload gives nothing, there is no proof of success and the failure stands.
          if (lost && now && isDone(resolveActiveAway(now))) return;
          throw failure;
        }
        await store.load(true);
      },
      done,
      (failure) => {
        const { msg } = HallApiError.from(failure);
        if (isConflict(failure)) toast.warning(conflicted(msg));
        else toast.error(hallWriteErrorText(failure, failed));
      },
    );

  return {
    active,
    acting,

    leave(left: () => void): void {
      if (acting) return;
      if (!capability?.can_leave) {
        toast.warning(awayRefusalText(capability));
        // The refusal rests on an overview that may be outdated, so it is read anew for the next
        // try.
        void store.load(true);
        return;
      }
      move({
        send: (requestId) => repository.createAwaySession(groupNo, requestId),
        // After a lost answer, any active leave counts as the one asked for.
        isDone: (now) => !!now,
        done: () => {
          left();
          toast.success('已离场');
        },
        conflicted: (reason) => reason || CHANGED,
        failed: '离场失败，请稍后重试',
      });
    },

    comeBack(): void {
      if (!active) return;
      const { away_id, version } = active.session;
      move({
        send: (requestId) =>
          active.source === 'away'
            ? repository.returnAwaySession(groupNo, away_id, version, requestId)
            : repository.returnReport(groupNo, away_id, version, requestId),
        // No leave at all gives undefined, which differs from the id and so counts as being back;
        // a different leave does too.
        isDone: (now) => now?.session.away_id !== away_id,
        done: () => toast.success('已返场'),
        conflicted: () => CHANGED,
        failed: '返场失败，请稍后重试',
      });
    },

    /** The countdown on the screen is over. */
    expired(): void {
      // The difference is NaN as soon as one of the two times can't be parsed, such as the empty
      // server time of a missing overview.
      const isRead = deadline && !Number.isNaN(Date.parse(deadline) - Date.parse(serverTime));
      // Else the timer above asks.
      if (!isRead) void store.load(true);
    },
  };
}

function isConflict(failure: unknown): boolean {
  const { status, code } = HallApiError.from(failure);
  const codes: string[] = [HallErrorCode.awayConflict, HallErrorCode.runtimeConflict];
  return status === 409 || codes.includes(code);
}
