// @vitest-environment happy-dom
import { message } from 'antd';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { dialog } from './dialog';

// Without motion a closed dialog is gone at once: this document plays no animations.
vi.hoisted(() => vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true })));

/**
 * Waits until the button is drawn. The whole text has to match, so a blank between the characters
 * would make it time out.
 */
const button = (text: string) =>
  vi.waitUntil(() =>
    [...document.querySelectorAll<HTMLButtonElement>('.zr-confirm button')].find(
      (one) => one.textContent === text,
    ),
  );

// The next test must not find the buttons of a dialog that is still closing.
afterEach(() => vi.waitUntil(() => !document.querySelector('.zr-confirm')));

// A toast would go by itself seconds later, when its document is gone.
afterAll(() => message.destroy());

it('resolves with the answer', async () => {
  const agreed = dialog.confirm({ title: '删除好友？' });
  (await button('确定')).click();
  expect(await agreed).toBe(true);
  await vi.waitUntil(() => !document.querySelector('.zr-confirm'));

  const refused = dialog.confirm({ title: '删除好友？' });
  (await button('取消')).click();
  expect(await refused).toBe(false);
});

it('stays open and says why when the action fails, and can be tried again', async () => {
  // The first run rejects with an object whose `msg` the toast has to show; the second succeeds.
  const onOk = vi.fn().mockRejectedValueOnce({ msg: '群主不能退出' }).mockResolvedValueOnce(undefined);
  const agreed = dialog.confirm({ content: '退出群聊？', onOk });
  (await button('确定')).click();
  await vi.waitUntil(() => document.querySelector('.zr-toast.is-error')?.textContent === '群主不能退出');
  // The same dialog is still open and its promise still pending, so this press runs the action
  // again.
  (await button('确定')).click();
  expect(await agreed).toBe(true);
  expect(onOk).toHaveBeenCalledTimes(2);
});

it('waits no longer for an action that nobody answers', async () => {
  vi.useFakeTimers();
  // This action never settles, so only a time limit can free the buttons.
  const answer = dialog.confirm({ content: '清空聊天记录？', onOk: () => new Promise(() => {}) });
  (await button('确定')).click();
  // Moves the fake clock past that limit; the async form also lets pending promises run on the
  // way.
  await vi.advanceTimersByTimeAsync(20_000);
  const cancel = await button('取消');
  await vi.waitUntil(() => !cancel.disabled);
  vi.useRealTimers();
  // The action was given up, not completed, so the user can still cancel and the answer is false.
  cancel.click();
  expect(await answer).toBe(false);
});
