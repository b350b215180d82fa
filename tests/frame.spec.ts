import type { Page } from '@playwright/test';
import { expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true, ...(process.env.BUILT ? { page: { built: process.env.BUILT } } : {}) } });

const sidebar = (page: Page) => page.locator('.zr-main-sider');
const badge = (page: Page, menu: string) =>
  sidebar(page).getByRole('button', { name: menu }).locator('.zr-main-sider-item-badge');

test('the badge of the chats follows new messages without a click', async ({ corvale }) => {
  const page = await corvale.open('半夏');
  await expect(sidebar(page).getByRole('button', { name: '消息' })).toBeVisible();
  await expect.poll(() => corvale.control!.requests.some(({ path }) => path === 'conversation/sync')).toBe(true);
  const { uid } = await corvale.token('半夏');
  const before = Number((await badge(page, '消息').count()) && (await badge(page, '消息').textContent()));
  corvale.control!.sendMessage('u_1012', uid, 1, '在吗');
  await expect(badge(page, '消息')).toHaveText(String(before + 1));
});

test('theme, font size and narrow sidebar survive a reload, and no frame shows the wrong theme', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏', { context: { colorScheme: 'light' } });
  await sidebar(page).getByRole('button', { name: '收起导航' }).click();
  await page.evaluate(() => {
    localStorage.setItem('zr-web-appearance-mode', 'dark');
    localStorage.setItem('zr-web-font-scale-step', '4');
  });

  // Notes the ground's colour in each frame from the first on.
  await page.addInitScript(() => {
    const grounds: string[] = [];
    Object.assign(window, { grounds });
    const look = () => {
      if (document.body) grounds.push(getComputedStyle(document.body).backgroundColor);
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await page.reload();
  await expect(sidebar(page)).toHaveClass(/is-collapsed/);
  const grounds = await page.evaluate(() => [...new Set((window as unknown as { grounds: string[] }).grounds)]);
  expect(grounds).toEqual(['rgb(18, 20, 29)']);
  const scale = await page.evaluate(() =>
    document.documentElement.style.getPropertyValue('--zr-font-scale'),
  );
  expect(scale).toBe('1.15');
});
