// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { Channel } from '../../../im/Channel';
import { Reminder } from '../../../im/Conversation';
import { ReminderType } from '../../../im/wire';
import { toast } from '../Look/toast';
import { ConversationPositionView } from './ConversationPositionView';

const reminder = (messageSeq: number, reminderType: number) =>
  Object.assign(new Reminder(), { messageSeq, reminderType });

it('has a button for each kind of reminder, which runs one jump at a time', async () => {
  // React expects this flag wherever act is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const failed = vi.spyOn(toast, 'error').mockImplementation(() => {});
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Holds the reject function of the latest jump, so the test decides when that jump fails.
  let fail = (_: unknown) => {};
  const onReminder = vi.fn(
    () =>
      new Promise<void>((_, reject) => {
        fail = reject;
      }),
  );
  const { mentionMe, joinGroupApply } = ReminderType;
  const reminders = [reminder(3, mentionMe), reminder(5, joinGroupApply), reminder(8, mentionMe)];
  await act(() =>
    root.render(
      <ConversationPositionView
        channel={new Channel('g', 2)}
        showScrollToBottom
        unreadCount={0}
        reminders={reminders}
        onScrollToBottom={async () => {}}
        onReminder={onReminder}
      />,
    ),
  );
  // Buttons are counted, not reminders: two kinds and the way down make 3, as both mentions share
  // one button.
  expect(document.querySelector('[data-visible-actions="3"]')).not.toBeNull();
  const labels = [...document.querySelectorAll('button[aria-label]')].map((one) =>
    one.getAttribute('aria-label'),
  );
  expect(labels).toEqual(['查看下一条 @ 我的消息（2 条）', '查看下一条群申请提醒（1 条）', '回到最新消息']);

  const button = document.querySelector<HTMLButtonElement>('button[aria-label*="@"]')!;
  await act(() => button.click());
  // The first jump is still pending here, so this click must not start another. The single call
  // got the mention at 3, the first of its kind in the list.
  await act(() => button.click());
  expect(onReminder.mock.calls).toEqual([[reminders[0]]]);
  expect(button.getAttribute('aria-busy')).toBe('true');
  // An empty msg leaves nothing to show, so the fallback text is expected. The failure also has to
  // end the busy state, or the next click would do nothing.
  await act(async () => fail({ msg: '' }));
  expect(failed).toHaveBeenCalledWith('消息定位失败，请重试');
  expect(button.getAttribute('aria-busy')).toBe('false');

  // What comes of a jump in a chat that was left is nobody's concern.
  await act(() => button.click());
  // The new jump is still pending when the view goes. The one toast counted below is that of the
  // first failure.
  await act(() => root.unmount());
  fail({ msg: '太晚了' });
  expect(failed).toHaveBeenCalledTimes(1);
});
