/*
 * Shows somebody who is away the time left and a button to come back. The seconds are worked out
 * at each drawing from the deadline, the server's time and the moment the overview arrived; the
 * timer merely causes the drawings. When the time is up a notice replaces the countdown and the
 * caller is told.
 */
import { Button } from 'antd';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { lengthText } from '../../base/Messages/clockTexts';
import { ConversationClass } from '../../base/Messages/styleNames';
import type { HallAwaySession } from '../core/records/reports';
import { awayRemainingSeconds, chineseOrdinal } from '../core/runtime/away';
import './awayBanner.css';

interface HallAwayBannerProps {
  session: HallAwaySession;
  serverTime: string;
  overviewReceivedAt: number | null;
  capabilityReminderText?: string;
  returning: boolean;
  onReturn: () => void;
  /** Called once when the time is up. */
  onExpired: () => void;
}

/**
 * Slack for a reader who is almost, but not quite, at the end of the list.
 */
const NEAR_END_PX = 24;
/** How much room the messages leave for it. */
const ROOM_PX = 93;

/** Tells somebody who left how long they may stay away, above the text box. */
export function HallAwayBanner(props: HallAwayBannerProps) {
  const { session, serverTime, overviewReceivedAt, capabilityReminderText = '', returning } = props;
  const { away_id, deadline_at, status, leave_ordinal, reminder_text } = session;
  const left = useRemaining(session, serverTime, overviewReceivedAt);
  // Either is enough: the status may turn first, or the countdown may reach 0 before a new status
  // is read.
  const isOverdue = status === 'overdue' || left === 0;
  const onExpired = useRef(props.onExpired);
  useEffect(() => {
    // Keeps the latest callback without making it a dependency below. This effect stands first
    // because effects run in order, and the next one calls what is stored here.
    onExpired.current = props.onExpired;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each state of each leave
  useEffect(() => {
    // Runs again if the leave, status or deadline changes while overdue: a countdown at 0 calls
    // it, and a later status of "overdue" calls it once more, so the callback must bear
    // repetition.
    if (isOverdue) onExpired.current();
  }, [isOverdue, away_id, status, deadline_at]);

  const root = useRef<HTMLDivElement>(null);
  // A layout effect, so the list is moved before the browser paints and no jump is seen.
  useLayoutEffect(() => {
    const conversation = root.current?.closest(`.${ConversationClass.root}`);
    const list = conversation?.querySelector(`.${ConversationClass.messages}`);
    // The last messages would lie behind it.
    if (!list) return;
    const beyond = list.scrollHeight - list.clientHeight - list.scrollTop;
    // The limit is 117 px: with 100 px left below, the list goes to its end; with 200 px the
    // reader is among older messages and isn't moved.
    if (beyond <= ROOM_PX + NEAR_END_PX) list.scrollTop = list.scrollHeight;
  }, []);

  // A blank reminder in the session falls through to the capability's.
  const reminder = reminder_text?.trim() || capabilityReminderText.trim();
  const [minutes, seconds] = [Math.floor(left / 60), left % 60];
  return (
    <section
      ref={root}
      className={isOverdue ? 'zr-hall-away is-overdue' : 'zr-hall-away'}
      aria-label="当前离场状态"
      aria-live="polite"
    >
      <span className="zr-hall-away-disc">
        <Icon name="leave" size={18} />
      </span>
      <div>
        <strong>你已离场{chineseOrdinal(leave_ordinal)}次</strong>
        {isOverdue ? (
          <em>已超时，请立即返场</em>
        ) : (
          <em role="timer" aria-live="off" aria-label={`倒计时 ${minutes} 分 ${seconds} 秒`}>
            倒计时
            <b>{lengthText(left)}</b>
          </em>
        )}
        {reminder && <p title={reminder}>{reminder}</p>}
      </div>
      <Button
        type="primary"
        disabled={returning}
        aria-label={returning ? '正在返场' : undefined}
        onClick={props.onReturn}
      >
        {returning ? '返场中…' : '立即返场'}
      </Button>
    </section>
  );
}

function useRemaining(session: HallAwaySession, serverTime: string, receivedAt: number | null): number {
  const { deadline_at, status } = session;
  const read = () => awayRemainingSeconds(deadline_at, serverTime, receivedAt);
  // The count itself is never read, only the redrawing it brings.
  const [, tick] = useState(0);
  const left = read();
  const runs = status === 'active' && left > 0;
  // Depends on runs and not on the seconds, so one interval lasts the whole countdown and stops at
  // 0.
  useEffect(() => {
    if (!runs) return;
    const timer = setInterval(() => tick((count) => count + 1), 1000);
    return () => clearInterval(timer);
  }, [runs]);
  return left;
}
