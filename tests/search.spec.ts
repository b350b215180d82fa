import type { Page } from '@playwright/test';
import { uidOf } from '../service/seed/people.ts';
import { message } from './chat.ts';
import { type Corvale, expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

const me = uidOf('知夏');
const name = '搜索对话或工会框';
const field = (page: Page) => page.getByRole('textbox', { name });
const hits = (page: Page) => page.locator('.zr-globalsearch-item');
const chat = (page: Page, text: string) => page.locator('.zr-conversationlist-item', { hasText: text });
const say = (corvale: Corvale, text: string) => corvale.control!.sendMessage(uidOf('白榆'), me, 1, text);

async function openSearch(corvale: Corvale): Promise<Page> {
  const page = await corvale.open('知夏');
  await expect(chat(page, '小满').first()).toBeVisible();
  await page.getByRole('button', { name }).click();
  return page;
}

test('a late answer never replaces a newer one', async ({ corvale }) => {
  const page = await openSearch(corvale);
  const first = corvale.control!.next('POST search/global', 'hold');
  await field(page).fill('协议');
  await first.matched;
  await field(page).fill('防喷罩');
  await expect(hits(page)).toHaveCount(1);
  const late = page.waitForResponse((response) => response.request().postDataJSON()?.keyword === '协议');
  first.release();
  await (await late).finished();
  // Time enough to draw it.
  await page.evaluate(() => new Promise((done) => setTimeout(() => requestAnimationFrame(done))));
  await expect(hits(page)).toHaveText(/防喷罩/);
});

test('what people wrote is drawn as text, and the hits in it are marked', async ({ corvale }) => {
  say(corvale, '<img src=x onerror="window.hacked=1"> <mark>假的</mark> 真的');
  const page = await openSearch(corvale);
  await field(page).fill('IMG');
  await expect(hits(page)).toContainText('<img src=x onerror="window.hacked=1"> 假的 真的');
  await expect(page.locator('mark')).toHaveText(['img']);
  expect(await page.evaluate(() => 'hacked' in window)).toBe(false);
});

test('what one has written oneself isn’t shown as the other’s', async ({ corvale }) => {
  say(corvale, '暗号一');
  corvale.control!.sendMessage(me, uidOf('白榆'), 1, '暗号二');
  const page = await openSearch(corvale);
  await field(page).fill('暗号');
  await expect(hits(page).locator('.zr-globalsearch-item-digest')).toHaveText(['知夏: 暗号二', '暗号一']);
});

test('a page that fails is asked for again by the next scroll', async ({ corvale }) => {
  for (let number = 1; number <= 45; number += 1) say(corvale, `暗号第${number}条`);
  const page = await openSearch(corvale);
  await field(page).fill('暗号');
  await expect(hits(page)).toHaveCount(20);
  await hits(page).first().hover();
  corvale.control!.next('POST search/global', { fail: 500 });
  await page.mouse.wheel(0, 5_000);
  await expect(page.getByText('搜索失败，请稍后重试')).toBeVisible();
  await expect(hits(page)).toHaveCount(20);
  await page.mouse.wheel(0, 5_000);
  await expect(hits(page)).toHaveCount(40);
  await page.mouse.wheel(0, 5_000);
  await expect(hits(page)).toHaveCount(45);
  await expect(hits(page).last()).toContainText('暗号第1条');
});

test('a message that was found opens its chat where it stands, as often as it is chosen', async ({
  corvale,
}) => {
  say(corvale, '很久以前的约定');
  for (let number = 1; number <= 80; number += 1) say(corvale, `后来的第${number}条`);
  const page = await openSearch(corvale);
  await field(page).fill('约定');
  await hits(page).click();
  await expect(message(page, '很久以前的约定')).toBeInViewport();
  await expect(field(page)).toHaveCount(0);
  await expect(chat(page, '白榆').first()).toBeVisible();

  await page.getByRole('button', { name: '回到最新消息' }).click();
  await expect(message(page, '后来的第51条')).toBeAttached();
  await expect(message(page, '后来的第80条')).toBeInViewport();
  await page.getByRole('button', { name: '搜索对话或工会框' }).click();
  await field(page).fill('约定');
  await hits(page).click();
  await expect(message(page, '很久以前的约定')).toBeInViewport();
});

test('the conversations stay as they are while the search opens, closes and is left by a click', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏', { context: { viewport: { width: 960, height: 600 } } });
  const list = page.locator('.zr-conversationlist');
  await expect(chat(page, '小满').first()).toBeVisible();
  await chat(page, '临川').last().scrollIntoViewIfNeeded();
  const top = await list.evaluate((element) => element.scrollTop);
  expect(top).toBeGreaterThan(0);
  await page.getByRole('button', { name }).click();
  await field(page).fill('夜');
  await expect(hits(page).first()).toBeVisible();
  await expect(list).toBeHidden();
  await page.getByRole('button', { name: '清空' }).click();
  await expect(field(page)).toBeFocused();
  expect(await list.evaluate((element) => element.scrollTop)).toBe(top);
  await chat(page, '临川').last().click();
  await expect(field(page)).toHaveCount(0);
  await expect(chat(page, '临川').last()).toHaveAttribute('aria-selected', 'true');
});

test('Escape belongs to the input method first, then it closes the search', async ({ corvale }) => {
  const page = await openSearch(corvale);
  const keyboard = await page.context().newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'ye', selectionStart: 2, selectionEnd: 2 });
  await expect(field(page)).toHaveValue('ye');
  const asked = () => corvale.control!.requests.filter(({ path }) => path === 'search/global').length;
  await field(page).dispatchEvent('keydown', { key: 'Escape', keyCode: 229, bubbles: true });
  await keyboard.send('Input.insertText', { text: '夜场' });
  await expect(hits(page).first()).toBeVisible();
  expect(asked()).toBe(1);
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name })).toBeFocused();
  await expect(chat(page, '小满').first()).toBeVisible();
});

test('results are reached and opened by keyboard', async ({ corvale }) => {
  say(corvale, '约定的地方');
  say(corvale, '约定的时间');
  const page = await openSearch(corvale);
  await field(page).fill('约定');
  await expect(hits(page)).toHaveCount(2);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await expect(hits(page).last()).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  await expect(field(page)).toBeFocused();

  // What is still shown of another keyword isn't what one asked for.
  const answer = corvale.control!.next('POST search/global', 'hold');
  await field(page).fill('约定的地');
  await answer.matched;
  await page.keyboard.press('Enter');
  await expect(field(page)).toBeFocused();
  answer.release();
  await expect(hits(page)).toHaveCount(1);
  await page.keyboard.press('Enter');
  await expect(message(page, '约定的地方')).toBeInViewport();
});

test('one chat is searched from its settings, with its pictures and files', async ({ corvale }) => {
  for (let number = 0; number < 45; number += 1) {
    corvale.control!.sendMessage(uidOf('顾北'), 'g_880214', 2, { type: 2, url: `users/${me}/avatar` });
  }
  const page = await corvale.open('知夏');
  await chat(page, '运营群').click();
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByRole('button', { name: '查看聊天内容' }).click();
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('与“苍屿公会 · 运营群”的聊天记录');
  await dialog.getByRole('tab', { name: '图片/视频' }).click();
  // The first page is too short to be scrolled, so the second one comes by itself.
  const pictures = dialog.getByRole('button', { name: '图片' });
  await expect(pictures).toHaveCount(40);
  await pictures.first().hover();
  await page.mouse.wheel(0, 5_000);
  await expect(pictures).toHaveCount(46);
  await dialog.getByRole('tab', { name: '文件' }).click();
  await expect(hits(page)).toHaveCount(2);
  await dialog.getByRole('tab', { name: '聊天' }).click();
  await dialog.getByRole('textbox').fill('防喷罩');
  await expect(hits(page)).toHaveCount(1);
  await hits(page).click();
  await expect(dialog).toBeHidden();
  await expect(message(page, '防喷罩')).toBeInViewport();
});
