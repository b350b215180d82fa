/*
 * Turns command messages into a dialog that stays until it is confirmed. A listener added on mount
 * parses each message for the active user, and a reminder that fits becomes the one shown, in
 * place of any before it. One without a text is shown at once, and the hall's usual text is
 * fetched and filled in afterwards. The key remounts the overlay for a new reminder, so its hold
 * on early key presses begins anew.
 */
import { Button, Modal } from 'antd';
import { useEffect, useState } from 'react';
import { ABOVE_ALL } from '../../../base/Components/Look/aboveAll';
import { ZRApp } from '../../../base/Service/ZRApp';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import { im } from '../../../im';
import type { Message } from '../../../im/Message';
import { HallApiClient } from '../../core/api/HallApiClient';
import { Megaphone } from './Megaphone';
import { clipReminderText, type HallReturnReminder, parseReturnReminder } from './returnReminder';
import './returnReminder.css';

interface Shown extends HallReturnReminder {
  /** Another one for each reminder, also for those without an id. */
  key: string;
}

/** Hears the reminders of all halls, whichever chat is open. */
export function HallReturnReminderLayer({ repository }: { repository?: HallApiClient }) {
  const [shown, setShown] = useState<Shown>();
  // Held in state so that it stays the same object across renders. The effect depends on it, and
  // running again would forget the ids already seen. A `repository` passed later is not taken up.
  const [client] = useState(() => repository ?? new HallApiClient());
  useEffect(() => {
    const seen = new Set<string>();
    let gone = false;
    const heard = async ({ channel, content }: Message) => {
      const reminder = parseReturnReminder({ channel, content }, ZRApp.loginInfo.activeUID);
      if (!reminder) return;
      const { eventID, groupNo } = reminder;
      // An id heard before is dropped even when its dialog has been confirmed, so a message
      // delivered twice doesn't reopen it. Reminders without an id skip this check.
      if (eventID && seen.has(eventID)) return;
      if (eventID) seen.add(eventID);
      const key = eventID || `${groupNo}:${Date.now()}`;
      setShown({ ...reminder, key });
      if (reminder.reminderText) return;
      const text = await usualText(client, groupNo);
      // Another hall's reminder may have taken its place.
      if (text && !gone) setShown((now) => (now?.key === key ? { ...now, reminderText: text } : now));
    };
    im.chatManager.addCMDListener(heard);
    return () => {
      // Keeps a fetch that ends after the cleanup from setting state.
      gone = true;
      im.chatManager.removeCMDListener(heard);
    };
  }, [client]);
  return (
    shown && (
      <HallReturnReminderOverlay
        key={shown.key}
        description={shown.reminderText}
        onConfirm={() => setShown(undefined)}
      />
    )
  );
}

async function usualText(client: HallApiClient, groupNo: string): Promise<string> {
  try {
    const { active_away, leave_capability } = await client.getRuntimeOverview(groupNo);
    // An empty text counts as none, so the away text comes first and the leave text is used only
    // when that one is missing or blank.
    return clipReminderText(active_away?.reminder_text) || clipReminderText(leave_capability?.reminder_text);
  } catch {
    return '';
  }
}

interface HallReturnReminderOverlayProps {
  description?: string;
  onConfirm: () => void;
}

/** Whoever is writing as it comes would close it unseen with the next key. */
const UNSEEN_MS = 1000;

/** Nothing but its button closes it: whoever is called has to see it. */
export function HallReturnReminderOverlay({ description = '', onConfirm }: HallReturnReminderOverlayProps) {
  const text = description.trim();
  // The lazy initial value is taken once per mount, so a text that arrives later doesn't restart
  // the hold.
  const [since] = useState(() => Date.now());
  useFocusReturn();
  return (
    <Modal
      className="zr-hall-return"
      open
      width={340}
      centered
      closable={false}
      keyboard={false}
      mask={{ closable: false }}
      footer={null}
      zIndex={ABOVE_ALL}
      title={
        <>
          <Megaphone />
          <h2 ref={(heading) => heading?.closest('[role="dialog"]')?.setAttribute('role', 'alertdialog')}>
            回厅提醒
          </h2>
        </>
      }
    >
      <strong>管理员喊你回厅啦！</strong>
      {text && <p>{text}</p>}
      <Button
        type="primary"
        size="large"
        block
        autoFocus
        onKeyDown={(event) => {
          // Preventing the keydown keeps Enter from turning into a click on the focused button.
          // Mouse clicks are not held back.
          if (Date.now() - since < UNSEEN_MS) event.preventDefault();
        }}
        onClick={onConfirm}
      >
        我知道了
      </Button>
    </Modal>
  );
}
