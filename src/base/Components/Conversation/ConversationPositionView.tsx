/*
 * Groups the open reminders by type and draws one button per type, then the button that leads down
 * if it's asked for. A press calls back to the owner with the first reminder of that type; the
 * view itself neither scrolls nor marks anything as done, so a button goes only when new props no
 * longer hold its type. Each button keeps its own busy state and reports a failed jump as a toast.
 * In groups the mention row also has actions, whose chosen target opens a confirmation.
 */
import { type ReactNode, useState } from 'react';
import type { Channel } from '../../../im/Channel';
import type { Reminder } from '../../../im/Conversation';
import { ChannelTypeGroup, ReminderType } from '../../../im/wire';
import { PositionViewClass, VISIBLE_ACTIONS_ATTRIBUTE } from '../../Messages/styleNames';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage } from '../../Utils/Failure';
import { useBusy } from '../../Utils/useBusy';
import { CountBadge } from '../Form/CountBadge';
import { Icon } from '../Look/Icon';
import { toast } from '../Look/toast';
import {
  ClearMentionReminderConfirm,
  type MentionClearTarget,
  MentionReminderActions,
} from './MentionReminderActions';
import './conversationPositionView.css';

interface ConversationPositionViewProps {
  channel: Channel;
  showScrollToBottom: boolean;
  unreadCount: number;
  /** Those that aren't done. */
  reminders: Reminder[];
  onScrollToBottom: () => Promise<void>;
  onReminder: (reminder: Reminder) => Promise<void>;
}

/** The round buttons over the message list: to the next reminder of each kind, and back to the newest message. */
export function ConversationPositionView(props: ConversationPositionViewProps) {
  const { channel, showScrollToBottom, unreadCount, reminders, onScrollToBottom, onReminder } = props;
  // Kept here and not in the mention row, so the confirmation stays open even if that row goes
  // with its last reminder.
  const [clearing, setClearing] = useState<MentionClearTarget>();
  // A Set keeps the order of first appearance: mention, application, mention gives two types,
  // mention first.
  const types = [...new Set(reminders.map(({ reminderType }) => reminderType))];
  const visible = { [VISIBLE_ACTIONS_ATTRIBUTE]: types.length + (showScrollToBottom ? 1 : 0) };
  return (
    <div className={PositionViewClass.root} {...visible}>
      {types.map((type) => {
        // Never empty, since the type was taken from the same list; that is why the first element
        // can be asserted below. The order is the caller's, so whoever passes the reminders
        // decides which one is next.
        const ofType = reminders.filter(({ reminderType }) => reminderType === type);
        const count = ofType.length;
        const isMention = type === ReminderType.mentionMe;
        return (
          <div key={type} className={isMention ? PositionViewClass.mentionRow : undefined}>
            {isMention && channel.channelType === ChannelTypeGroup && (
              <MentionReminderActions channel={channel} onClear={setClearing} />
            )}
            <PositionButton
              label={
                isMention ? `查看下一条 @ 我的消息（${count} 条）` : `查看下一条群申请提醒（${count} 条）`
              }
              icon={iconOf(type)}
              count={count}
              action={() => onReminder(ofType[0]!)}
            />
          </div>
        );
      })}
      {showScrollToBottom && (
        <PositionButton
          label="回到最新消息"
          icon={<Icon name="down" size={20} />}
          count={unreadCount}
          action={onScrollToBottom}
        />
      )}
      {clearing && <ClearMentionReminderConfirm target={clearing} onClose={() => setClearing(undefined)} />}
    </div>
  );
}

/**
 * A type other than these two still gets a button with its count, but no icon.
 */
function iconOf(reminderType: number): ReactNode {
  if (reminderType === ReminderType.mentionMe) return <span aria-hidden="true">@</span>;
  return reminderType === ReminderType.joinGroupApply ? <Icon name="userplus" size={20} /> : undefined;
}

interface PositionButtonProps {
  label: string;
  icon: ReactNode;
  count: number;
  /**
   * Has to return a promise, as its end or failure settles the busy state.
   */
  action: () => Promise<void>;
}

/** What comes of an action that was left behind is nobody's concern. */
function PositionButton({ label, icon, count, action }: PositionButtonProps) {
  const [busy, run] = useBusy();
  const press = () => {
    // Taken at the press, to be compared when the jump fails: if someone else is logged in by
    // then, or nobody, the toast is left out.
    const { uid } = ZRApp.loginInfo;
    const failed = (failure: unknown) => {
      if (ZRApp.loginInfo.uid === uid) toast.error(failureMessage(failure, '消息定位失败，请重试'));
    };
    // Success needs no step of its own, because the jump itself is what the user sees.
    run(action, () => {}, failed);
  };

  return (
    <button type="button" aria-label={label} title={label} aria-busy={busy} onClick={press}>
      {busy ? <i className="zr-conversationpositionview-busy" /> : icon}
      <CountBadge count={count} className={PositionViewClass.count} />
    </button>
  );
}
