import { useState } from 'react';
import type { Channel } from '../../../im/Channel';
import { PositionViewClass } from '../../Messages/styleNames';
import { captureMentionClearBoundary, clearMentionReminders } from '../../Service/MentionReminders';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage } from '../../Utils/Failure';
import { heardSoon } from '../../Utils/heardSoon';
import { useBusy } from '../../Utils/useBusy';
import { ConfirmDialog } from '../Look/ConfirmDialog';
import { toast } from '../Look/toast';

/** What a clearing reaches: fixed when it is asked for, so that later mentions stay. */
export interface MentionClearTarget {
  channel: Channel;
  uid: string;
  upToMessageSeq: number;
}

/** Nothing, with a word to the user, while the newest message isn't known. */
export function createMentionClearTarget(channel: Channel): MentionClearTarget | undefined {
  const upToMessageSeq = captureMentionClearBoundary(channel);
  if (upToMessageSeq) return { channel, uid: ZRApp.loginInfo.uid, upToMessageSeq };
  toast.error('还未取得最新消息，请稍后再清除 @ 提醒');
  return undefined;
}

interface MentionReminderActionsProps {
  channel: Channel;
  /** The question is up to the owner: this button goes with the last mention. */
  onClear: (target?: MentionClearTarget) => void;
}

/** The button that clears the user's mentions in a group. */
export function MentionReminderActions({ channel, onClear }: MentionReminderActionsProps) {
  return (
    <button
      type="button"
      className={PositionViewClass.clearMentions}
      onClick={() => onClear(createMentionClearTarget(channel))}
    >
      清除 @ 提醒
    </button>
  );
}

interface ClearMentionReminderConfirmProps {
  target: MentionClearTarget;
  /** The dialog has gone. */
  onClose: () => void;
}

export function ClearMentionReminderConfirm({ target, onClose }: ClearMentionReminderConfirmProps) {
  const [open, setOpen] = useState(true);
  const [busy, run] = useBusy();

  const isCurrent = () => ZRApp.loginInfo.uid === target.uid;
  const cleared = (reply: Awaited<ReturnType<typeof clearMentionReminders>>) => {
    if (!isCurrent()) return;
    if (reply.sync_pending) toast.warning('@ 提醒已清除，其他设备将在重连时补同步');
    else if (reply.cleared_count > 0)
      toast.success(`已清除 ${reply.cleared_count} 条 @ 提醒，聊天消息仍保留`);
    else toast.success('该范围内已没有待清除的 @ 提醒');
    setOpen(false);
  };
  const failed = (failure: unknown) => {
    if (isCurrent()) toast.error(failureMessage(failure, '清除 @ 提醒失败，请重试'));
  };
  const clear = () => {
    if (isCurrent())
      run(() => heardSoon(clearMentionReminders(target.channel, target.upToMessageSeq)), cleared, failed);
  };

  return (
    <ConfirmDialog
      className={PositionViewClass.clearConfirm}
      width={360}
      open={open && isCurrent()}
      title="清除 @ 提醒"
      okText="清除提醒"
      busy={busy}
      onOk={clear}
      onCancel={() => setOpen(false)}
      afterClose={onClose}
    >
      <p>只清除本群中你的 @ 提醒，不删除聊天消息，也不清除普通未读消息。</p>
      <p>操作开始后收到的新 @ 提醒仍会保留。</p>
    </ConfirmDialog>
  );
}
