import type { Page } from '@playwright/test';
import { uidOf } from '../service/seed/people.ts';
import { box, chat, message, messages, openChat, say } from './chat.ts';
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

test('what waits for the line leaves with it, and what had to wait too long says so until it is sent again', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  await page.clock.install();
  const connect = await withLine(corvale, page);
  const pass = async (minutes: number) => {
    corvale.control!.advanceClock(minutes * 60_000);
    await page.clock.fastForward(minutes * 60_000);
  };
  const retry = page.getByRole('button', { name: '发送失败，重新发送' });
  const writeAndLeave = async (text: string) => {
    await openChat(page, '白榆');
    await expect(message(page, '在吗')).toBeVisible();
    connect(false);
    await say(page, text);
    await openChat(page, '南栖');
  };
  await writeAndLeave('马上到');
  await pass(3);
  connect(true);
  await pass(1);
  await openChat(page, '白榆');
  await expect(message(page, '马上到').locator('.icon-message-succeeded')).toBeVisible();

  await writeAndLeave('还等我吗');
  await pass(3);
  await pass(8);
  await expect(chat(page, '白榆')).toContainText('[发送失败]还等我吗');
  corvale.control!.sendMessage(friend, me, 1, '先走了');
  connect(true);
  await pass(60);
  await page.reload();
  await openChat(page, '白榆');
  // Where it was written, not below the answer that it never had.
  await expect(messages(page).filter({ hasText: /还等我吗|先走了/ })).toContainText([/还等我吗/, /先走了/]);
  await retry.click();
  await page.getByRole('button', { name: '是', exact: true }).click();
  await expect(messages(page).last()).toContainText('还等我吗');
  await expect(messages(page).last().locator('.icon-message-succeeded')).toBeVisible();
  await expect(retry).toHaveCount(0);
});

test('what waits for the line leaves from another tab if its own is closed, and nobody loses it to a full storage', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  const other = await page.context().newPage();
  await other.goto(corvale.address);
  const connects = [await withLine(corvale, page), await withLine(corvale, other)];
  await openChat(page, '白榆');
  await expect(message(page, '在吗')).toBeVisible();
  await expect(chat(other, '白榆')).toBeVisible();
  for (const connect of connects) connect(false);
  await say(page, '马上到');
  await expect(message(page, '马上到')).toBeVisible();
  await page.close({ runBeforeUnload: true });
  await expect(chat(other, '白榆')).toContainText('马上到');
  connects[1]!(true);
  await openChat(other, '白榆');
  const sent = (text: string) => message(other, text).locator('.icon-message-succeeded');
  await expect(sent('马上到')).toBeVisible();

  await other.evaluate(() => {
    for (let size = 2 ** 22; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`full${size}`, 'x'.repeat(size));
      } catch {
        // Half of it may fit.
      }
    }
  });
  connects[1]!(false);
  await say(other, '五分钟');
  await expect(message(other, '五分钟')).toBeVisible();
  const asked = other.waitForEvent('dialog');
  // It never ends when the user stays.
  other.reload().catch(() => {});
  await (await asked).dismiss();
  connects[1]!(true);
  await expect(sent('五分钟')).toBeVisible();
});

test('a voice message that waits for the line holds up no dialog, and nobody loses it unasked', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  const connect = await withLine(corvale, page);
  const logOut = async () => {
    await page.getByRole('button', { name: '打开账号菜单' }).click();
    await page.getByRole('menuitem', { name: '退出登录' }).click();
  };
  await openChat(page, '白榆');
  await page.getByRole('button', { name: '发送语音' }).click();
  const recorder = page.getByRole('dialog', { name: '发送语音' });
  await recorder.getByRole('button', { name: '开始录音' }).click();
  await expect(recorder.getByRole('timer')).toHaveText('00:01');
  await recorder.getByRole('button', { name: '停止录音' }).click();
  connect(false);
  await recorder.getByRole('button', { name: '发送' }).click();
  await expect(recorder).toBeHidden();
  await logOut();
  await page.getByRole('dialog', { name: '退出登录？' }).getByRole('button', { name: '取消' }).click();
  connect(true);
  await expect(messages(page).last().locator('.icon-message-succeeded')).toBeVisible({ timeout: 60_000 });
  await logOut();
  await expect(page.getByRole('tab', { name: '密码登录' })).toBeVisible();
});

test('what is deleted unsent goes from all tabs', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await corvale.request('白榆', 'POST', `user/blacklist/${me}`);
  await openChat(page, '白榆');
  await say(page, '收不到的');
  await expect(chat(page, '白榆')).toContainText('[发送失败]收不到的');
  const [open, closed] = [await page.context().newPage(), await page.context().newPage()];
  for (const tab of [open, closed]) await tab.goto(corvale.address);
  await openChat(open, '白榆');
  await message(page, '收不到的').locator('.zr-message-base-bubble').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '多选' }).click();
  await page.locator('.zr-conversation-multiplepanel').getByRole('button', { name: '删除' }).click();
  await expect(message(open, '收不到的')).toHaveCount(0);
  for (const tab of [page, open, closed])
    await expect(chat(tab, '白榆')).toContainText(/(刚刚|:\d\d)\s*在吗/);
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
