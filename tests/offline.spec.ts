import type { Page } from '@playwright/test';
import { uidOf } from '../service/seed/people.ts';
import { box, chat, message, say } from './chat.ts';
import { type Corvale, expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

const me = uidOf('知夏');
const friend = uidOf('白榆');

/** Lets a page lose the service, though not the files that it is made of. */
async function withLine(corvale: Corvale, page: Page): Promise<(online: boolean) => void> {
  let isOnline = true;
  await page.route('**/api/v1/**', (route) => (isOnline ? route.fallback() : route.abort()));
  await page.routeWebSocket(/\/ws$/, (socket) => {
    if (isOnline) socket.connectToServer();
    else socket.close();
  });
  await page.reload();
  return (online) => {
    isOnline = online;
    if (!online) corvale.control!.dropConnections(me);
  };
}

test.beforeEach(({ corvale }) => {
  corvale.control!.sendMessage(friend, me, 1, '在吗');
});

test('what was written without a network outlives the page', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const connect = await withLine(corvale, page);
  await chat(page, '白榆').click();
  await expect(message(page, '在吗')).toBeVisible();
  connect(false);
  await say(page, '马上到');
  await expect(message(page, '马上到')).toBeVisible();
  await box(page).fill('顺便'.repeat(10_000));
  await page.reload();
  connect(true);

  await expect(chat(page, '白榆')).toContainText('[草稿]顺便');
  await chat(page, '白榆').click();
  await expect(message(page, '马上到')).toHaveCount(1);
  await expect(page.locator('.icon-message-pending')).toHaveCount(0);
  await expect(box(page)).toHaveValue('顺便'.repeat(10_000));
  const held = async () => {
    const reply = await corvale.request('知夏', 'POST', 'conversation/extra/sync', { version: 0 });
    return (reply as { draft: string }[]).map(({ draft }) => draft.length);
  };
  await expect.poll(held).toContain(20_000);
  expect(
    await page.evaluate(() => Object.keys(localStorage).filter((key) => /unsent|unsaved/.test(key))),
  ).toEqual([]);
});

test('a tab that merely has the chat open leaves the draft of another alone', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const other = await page.context().newPage();
  await other.goto(corvale.address);
  for (const tab of [page, other]) await chat(tab, '白榆').click();
  await box(page).fill('写到一半');
  await chat(page, '南栖').click();
  await expect(chat(other, '白榆')).toContainText('[草稿]写到一半');
  await chat(other, '南栖').click();
  await chat(page, '白榆').click();
  await expect(box(page)).toHaveValue('写到一半');
  // Emptied by hand it is gone everywhere.
  await box(page).fill('');
  await chat(page, '南栖').click();
  await expect(chat(other, '白榆')).not.toContainText('[草稿]');
});
