import type { Page } from '@playwright/test';
import { expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

const openChat = (page: Page, name: string) =>
  page.locator('.zr-conversationlist').getByText(name, { exact: true }).click();
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const view = (page: Page) => page.locator('.zr-call-modal');
const results = (page: Page) => page.locator('.zr-message-call');

/** Pictures that have arrived in the last seconds, of everybody else. */
const framesOf = (page: Page) =>
  view(page).evaluate(async (modal) => {
    const videos = [...modal.querySelectorAll('video')].filter((video) => !video.muted);
    const count = () => videos.map((video) => video.getVideoPlaybackQuality().totalVideoFrames);
    const before = count();
    await new Promise((resolve) => setTimeout(resolve, 2_000));
    return count().map((now, index) => (videos[index]!.videoWidth ? now - before[index]! : 0));
  });

test('two friends call each other by picture', async ({ corvale }) => {
  const a = await corvale.open('知夏');
  const b = await corvale.open('南栖');
  await openChat(a, '南栖');
  await openChat(b, '知夏');
  await press(a, '视频通话');
  await expect(view(a)).toContainText('正在等待对方接听');
  await expect(view(b)).toContainText('知夏邀请你视频通话');
  await press(b, '接听');
  await expect(view(a).locator('.zr-p2pcall.is-talking')).toBeVisible();
  await expect(view(b).locator('.zr-p2pcall.is-talking')).toBeVisible();
  for (const frames of await Promise.all([framesOf(a), framesOf(b)])) {
    expect(frames).toEqual([expect.any(Number)]);
    expect(frames[0]).toBeGreaterThan(10);
  }
  await view(a).hover();
  await press(a, '挂断');
  await expect(view(a)).toBeHidden();
  await expect(view(b)).toBeHidden();
  await expect(results(a)).toHaveText([/^通话时长 00:0\d$/]);
  await expect(results(b)).toHaveText([/^通话时长 00:0\d$/]);
});
