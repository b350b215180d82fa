import type { Page } from '@playwright/test';
import { uidOf } from '../service/seed/people.ts';
import type { Payload } from '../src/im/wire.ts';
import { expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

const sample = (name: string) => `file/sample/${name}`;
const originals: Payload[] = [
  { type: 1, content: '先报厅名' },
  { type: 2, url: sample('tea.jpg'), width: 960, height: 960 },
  { type: 4, url: sample('voice-short.amr'), timeTrad: 3, waveform: 'AQIDBA==' },
  { type: 8, url: sample('agreement.pdf'), name: '协议.pdf', size: 83_938 },
  {
    type: 11,
    channel_type: 1,
    users: [{ uid: 'u_1003', name: '南栖' }],
    msgs: [
      { message_id: '1', from_uid: 'u_1003', timestamp: 1_790_000_000, payload: { type: 1, content: '一' } },
    ],
  },
];

const openChat = (page: Page, name: string) =>
  page
    .locator('.zr-conversationlist-item')
    .filter({ has: page.getByText(name, { exact: true }) })
    .click();
const openFavorites = (page: Page) => page.getByRole('button', { name: /^收藏/ }).first().click();

test('what was kept from a chat goes on to others as it was, without another upload', async ({ corvale }) => {
  const control = corvale.control!;
  for (const payload of originals) control.sendMessage(uidOf('半夏'), uidOf('知夏'), 1, payload);
  const page = await corvale.open('知夏');
  await openChat(page, '半夏');
  const bubbles = page.locator('.zr-message-base-bubble');
  await expect(bubbles).toHaveCount(originals.length);
  for (let index = 0; index < originals.length; index += 1) {
    await bubbles.nth(index).click({ button: 'right', position: { x: 12, y: 12 } });
    await page.getByRole('menuitem', { name: '收藏' }).click();
    await expect
      .poll(() => control.requests.filter(({ path }) => path === 'favorites').length)
      .toBe(index + 1);
  }

  await openFavorites(page);
  const rows = page.locator('.zr-favorites-row');
  await rows.first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '多选' }).click();
  // The newest comes first; they leave in the order in which they are listed.
  for (let index = 1; index < originals.length; index += 1) await rows.nth(index).click();
  await page.getByRole('toolbar').getByRole('button', { name: '转发' }).click();
  const picker = page.getByRole('dialog');
  for (const name of ['小满', '江晚']) await picker.getByText(name, { exact: true }).first().click();
  await page.getByRole('button', { name: /^确认/ }).click();
  await expect(page.getByText('收藏已转发')).toBeVisible();

  for (const name of ['小满', '江晚'] as const) {
    const chat = { channel_id: uidOf(name), channel_type: 1, start_message_seq: 0, end_message_seq: 0 };
    const held = async () => {
      const reply = await corvale.request('知夏', 'POST', 'message/channel/sync', { ...chat, limit: 5 });
      return (reply as { messages: { payload: Payload }[] }).messages.map(({ payload }) => payload);
    };
    await expect.poll(held).toMatchObject(originals.toReversed());
  }
  expect(control.requests.filter(({ path }) => path.startsWith('file/upload'))).toEqual([]);

  const other = await corvale.open('小满');
  await openChat(other, '知夏');
  const picture = other.getByRole('button', { name: '查看图片' }).last().locator('img');
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  await other.getByRole('button', { name: '播放语音' }).last().click();
  await expect(other.getByRole('button', { name: '停止播放' })).toBeVisible();
  const saved = other.waitForEvent('download');
  await other.getByTitle('协议.pdf').click();
  expect((await saved).suggestedFilename()).toBe('协议.pdf');
});

test('one sent from the composer waits in the chat while the line is down', async ({ corvale }) => {
  const control = corvale.control!;
  const page = await corvale.open('知夏');
  await openChat(page, '南栖');
  await page.getByRole('button', { name: '发送收藏' }).click();
  const dialog = page.getByRole('dialog', { name: '发送收藏' });
  await dialog.getByRole('textbox', { name: '搜索收藏' }).fill('排班');
  await dialog.getByRole('button', { name: /^选择文件/ }).click();
  await page.context().setOffline(true);
  control.dropConnections(uidOf('知夏'));
  await dialog.getByRole('button', { name: '发送', exact: true }).click();
  await expect(dialog).toBeHidden();
  await expect(page.getByTitle('周五夜场-主持排班-v3.xlsx')).toBeVisible();
  await page.context().setOffline(false);
  const other = await corvale.open('南栖');
  await openChat(other, '知夏');
  await expect(other.getByTitle('周五夜场-主持排班-v3.xlsx')).toBeVisible({ timeout: 20_000 });
});

test('a hit of the global search opens the favourites with what was looked for', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await page.getByRole('button', { name: '搜索对话或工会框' }).click();
  await page.getByRole('textbox', { name: '搜索对话或工会框' }).fill('开场三句');
  await page.locator('.zr-globalsearch-item', { hasText: '开场三句' }).click();
  await expect(page.getByRole('textbox', { name: '搜索收藏' })).toHaveValue('开场三句');
  await expect(page.locator('.zr-favorites-row')).toHaveCount(1);
  await page.locator('.zr-favorites-row').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '删除' }).click();
  await expect(page.getByText('没有找到匹配的收藏')).toBeVisible();
});

test('chooses and deletes favourites without a pointer', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await openFavorites(page);
  const rows = page.locator('.zr-favorites-row');
  await expect(rows.first()).toBeVisible();
  const count = await rows.count();
  const choose = async (entry: string) => {
    await page.keyboard.press('Enter');
    await expect(page.getByRole('menu')).toBeFocused();
    await page.getByRole('menuitem', { name: entry }).press('Enter');
  };
  await page.getByRole('button', { name: '返回收藏分类' }).focus();
  await page.keyboard.press('Tab');
  await expect(rows.first()).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await choose('删除');
  await expect(rows).toHaveCount(count - 1);
  await expect(rows.nth(1)).toBeFocused();

  await choose('多选');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Space');
  await expect(page.getByRole('button', { name: /^取消选择/ })).toHaveCount(2);
  await page.keyboard.press('Tab');
  await expect(page.getByRole('toolbar').getByRole('button', { name: '转发' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('toolbar')).toBeHidden();
  await expect(page.getByRole('list', { name: '收藏' }).locator(':focus')).toBeVisible();
});

test('after the way back a category brings the list again', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await openFavorites(page);
  await page.getByRole('button', { name: '返回收藏分类' }).click();
  await page.getByRole('button', { name: '图片与视频' }).click();
  await expect(page.getByRole('heading', { name: '图片与视频' })).toBeVisible();
  await expect(page.locator('.zr-favorites-row').first()).toBeVisible();
});
