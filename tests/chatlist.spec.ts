import type { Page } from '@playwright/test';
import { chatPwdDigest } from '../src/base/Utils/chatPwdDigest.ts';
import { box, chat, messages, openChat } from './chat.ts';
import { expect, test } from './fixture.ts';
import { drawnRows, watchRowDraws } from './pages/rowDraws.ts';

test.use({ serviceOptions: { controlled: true } });

const names = (page: Page) => page.locator('.zr-conversationlist-title');
const choose = async (page: Page, name: string, entry: string) => {
  await chat(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
};

test('the list follows messages, counts them, and shows who is writing', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const { uid } = await corvale.token('知夏');
  const friend = chat(page, '临川');
  await expect(friend).toBeVisible();
  const pinned = await page.locator('.zr-conversationlist-item-top').count();

  corvale.control!.typing('u_1009', uid);
  await expect(friend).toContainText('正在输入');
  corvale.control!.sendMessage('u_1009', uid, 1, '今晚来吗');
  await expect(friend).toContainText('今晚来吗');
  await expect(friend).not.toContainText('正在输入');
  await expect(friend.getByRole('img', { name: '条未读消息' })).toBeVisible();
  await expect(names(page).nth(pinned)).toHaveText('临川');

  await friend.click();
  await expect(messages(page).filter({ hasText: '今晚来吗' })).toBeVisible();
  await expect(friend).toHaveAttribute('aria-selected', 'true');
  await expect(friend.getByRole('img', { name: '条未读消息' })).toBeHidden();
});

test('a list that was scrolled stays there while rows move in it', async ({ corvale }) => {
  const page = await corvale.open('知夏', { context: { viewport: { width: 960, height: 600 } } });
  const list = page.getByRole('listbox', { name: '会话' });
  await expect(chat(page, '临川')).toBeVisible();
  await list.evaluate((element) => element.scrollTo({ top: 200 }));
  corvale.control!.sendMessage('u_1009', 'u_1001', 1, '今晚来吗');
  await expect(chat(page, '临川')).toContainText('今晚来吗');
  expect(await list.evaluate((element) => element.scrollTop)).toBe(200);
});

test('rows that come into sight by a new order are there', async ({ corvale }) => {
  const page = await corvale.open('知夏', { context: { viewport: { width: 960, height: 600 } } });
  await expect(chat(page, '临川')).toBeVisible();
  for (let n = 0; n < 30; n += 1) corvale.control!.sendMessage(`v_${n}`, 'u_1001', 3, `访客${n}`);
  const all = page.locator('.zr-conversationlist-item');
  await expect.poll(() => all.count()).toBeGreaterThan(35);
  await page.getByRole('listbox', { name: '会话' }).evaluate((list) => list.scrollTo({ top: 1200 }));
  await expect(page.getByText('访客10', { exact: true })).toBeInViewport();
  for (let n = 0; n < 12; n += 1) corvale.control!.sendMessage(`v_${n}`, 'u_1001', 3, `又来${n}`);
  await expect(chat(page, '临川').or(all.first())).toBeAttached();
  const blank = () =>
    all.evaluateAll(
      (rows) =>
        rows.filter((one) => {
          const { top, bottom } = one.getBoundingClientRect();
          return bottom > 120 && top < innerHeight && !one.textContent;
        }).length,
    );
  await expect.poll(blank).toBe(0);
});

test('what was read in the open chat stays read after a lost connection', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const { uid } = await corvale.token('知夏');
  const friend = chat(page, '临川');
  await friend.click();
  await expect(messages(page).first()).toBeVisible();
  corvale.control!.sendMessage('u_1009', uid, 1, '今晚来吗');
  await expect(messages(page).filter({ hasText: '今晚来吗' })).toBeVisible();

  const answers = () =>
    corvale.control!.requests.filter(({ path, status }) => path === 'conversation/sync' && status === 200)
      .length;
  const before = answers();
  corvale.control!.dropConnections(uid);
  await expect.poll(answers, { timeout: 20_000 }).toBeGreaterThan(before);
  corvale.control!.sendMessage('u_1006', uid, 1, '我到了');
  await expect(chat(page, '江晚')).toContainText('我到了');
  await expect(friend.getByRole('img', { name: '条未读消息' })).toHaveCount(0);
});

test('drafts stand in the list, from here and from another device', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await chat(page, '江晚').click();
  await box(page).fill('半句');
  await chat(page, '小满').click();
  await expect(chat(page, '江晚')).toContainText('[草稿]半句');

  await corvale.request('知夏', 'POST', 'conversations/u_1009/1/extra', { draft: '路上写的' });
  corvale.control!.sendCommand({ uids: ['u_1001'] }, 'syncConversationExtra');
  await expect(chat(page, '临川')).toContainText('[草稿]路上写的');

  await chat(page, '临川').click();
  await expect(box(page)).toHaveValue('路上写的');
  await page.keyboard.press('Enter');
  await expect(chat(page, '临川')).not.toContainText('[草稿]');
});

test('pin, mute, clear and close', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const friend = chat(page, '临川');
  await choose(page, '临川', '置顶');
  await expect(names(page).first()).not.toHaveText('临川');
  await expect(friend).toHaveClass(/zr-conversationlist-item-top/);
  await choose(page, '临川', '开启免打扰');
  await expect(friend.locator('.zr-conversationlist-mute svg')).toBeVisible();
  await choose(page, '临川', '取消置顶');
  await expect(friend).not.toHaveClass(/zr-conversationlist-item-top/);

  const other = await page.context().newPage();
  await other.goto(corvale.address);
  await openChat(other, '临川');
  await expect(messages(other)).not.toHaveCount(0);
  const question = page.getByRole('dialog', { name: '清空聊天记录' });
  await choose(page, '临川', '清空聊天记录');
  await question.getByRole('button', { name: '取消' }).click();
  await expect(question).toBeHidden();
  corvale.control!.next('POST message/offset', { fail: 500 });
  await choose(page, '临川', '清空聊天记录');
  await question.getByRole('button', { name: '确定' }).click();
  await expect(page.getByText('清空聊天记录失败，请重试')).toBeVisible();
  await expect(friend.locator('.zr-conversationlist-time')).toBeVisible();
  await question.getByRole('button', { name: '确定' }).click();
  await expect(friend.locator('.zr-conversationlist-time')).toBeHidden();
  await expect(messages(other)).toHaveCount(0);
  await expect(chat(other, '临川').locator('.zr-conversationlist-time')).toBeHidden();
  await friend.click();
  await expect(friend).toHaveAttribute('aria-selected', 'true');
  await expect(messages(page)).toHaveCount(0);

  await choose(page, '临川', '关闭聊天窗口');
  await expect(friend).toHaveCount(0);
  await choose(page, '小满', '关闭窗口并清空聊天记录');
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click();
  await expect(chat(page, '小满')).toHaveCount(0);
  await page.reload();
  await expect(chat(page, '江晚')).toBeVisible();
  await expect(friend.or(chat(page, '小满'))).toHaveCount(0);
});

test('the tabs filter, and a group becomes a favourite by its menu', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await expect(chat(page, '临川')).toBeVisible();
  await page.getByRole('tab', { name: '单聊' }).click();
  await expect(chat(page, '周末团建筹备')).toHaveCount(0);
  await page.getByRole('tab', { name: '公会群聊' }).click();
  await expect(chat(page, '临川')).toHaveCount(0);
  await choose(page, '周末团建筹备', '添加到排档收藏');
  await expect(page.getByText('已添加到排档收藏')).toBeVisible();
  await page.getByRole('tab', { name: '排档收藏' }).click();
  await expect(chat(page, '周末团建筹备')).toBeVisible();
  await expect(page.getByRole('button', { name: '一键排档' })).toBeEnabled();
});

test('nothing of a locked chat is in the document before its password', async ({ corvale }) => {
  const { uid } = await corvale.token('知夏');
  const digest = chatPwdDigest('123456', uid);
  await corvale.request('知夏', 'POST', 'user/chatpwd', {
    login_pwd: corvale.password,
    chat_pwd: digest,
  });
  await corvale.request('知夏', 'PUT', 'groups/g_880367/setting', { chat_pwd_on: 1 });
  const page = await corvale.open('知夏');
  await expect(chat(page, '晚风电台 · 八点档')).toContainText('还差两个位置');
  const place = (await names(page).allTextContents()).indexOf('晚风电台 · 八点档');
  await page.evaluate((digest) => localStorage.setItem('chat_pwd', digest), digest);
  // The list comes without names, so that the page has to ask for them one by one.
  await page.route('**/conversation/sync', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), groups: [] } });
  });
  const info = corvale.control!.next('GET channels/g_880367/2', 'hold', 9);
  await page.reload();
  await info.matched;
  await page.evaluate(() => {
    new MutationObserver(() => {
      const isShown = document.body.textContent?.includes('还差两个位置');
      if (isShown || document.querySelector('.zr-message-item')) Object.assign(window, { leaked: true });
    }).observe(document.body, { childList: true, subtree: true });
  });

  const locked = page.locator('.zr-conversationlist-item').nth(place);
  await expect(locked).toContainText('聊天内容已隐藏');
  await locked.click();
  await expect(page.locator('.zr-chat-content-right')).toBeEmpty();
  info.release();
  const code = page.getByPlaceholder('请输入 6 位数字聊天密码');
  await code.fill('654321');
  await page.getByRole('button', { name: '解锁' }).click();
  await expect(page.getByText('聊天密码错误，请重试')).toBeVisible();
  expect(await page.evaluate(() => 'leaked' in window)).toBe(false);
  // Left for another page, it is as closed as any chat.
  await page.getByRole('button', { name: '通讯录' }).click();
  await page.getByRole('button', { name: '消息' }).first().click();
  await expect(locked).toHaveAttribute('aria-selected', 'false');
  await locked.click();
  await code.fill('123456');
  await page.getByRole('button', { name: '解锁' }).click();
  await expect(messages(page).first()).toBeVisible();
  await expect(locked).toContainText('还差两个位置');
});

test('a chat that another device locks while it is open closes, and stays marked in the list', async ({
  corvale,
}) => {
  const chat_pwd = chatPwdDigest('123456', (await corvale.token('知夏')).uid);
  await corvale.request('知夏', 'POST', 'user/chatpwd', { login_pwd: corvale.password, chat_pwd });
  const page = await corvale.open('知夏');
  await page.evaluate((digest) => localStorage.setItem('chat_pwd', digest), chat_pwd);
  await page.reload();
  await openChat(page, '晚风电台 · 八点档');
  await expect(messages(page).first()).toBeVisible();
  await corvale.request('知夏', 'PUT', 'groups/g_880367/setting', { chat_pwd_on: 1 });
  await expect(page.getByPlaceholder('请输入 6 位数字聊天密码')).toBeVisible();
  await expect(messages(page)).toHaveCount(0);
  // The list is drawn again.
  corvale.control!.sendMessage('u_1006', 'u_1001', 1, '在吗');
  await expect(chat(page, '江晚')).toContainText('在吗');
  await expect(chat(page, '晚风电台 · 八点档')).toHaveAttribute('aria-selected', 'true');
});

test('opening a chat draws two rows, a message to a closed one draws its own', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await watchRowDraws(page);
  await page.reload();
  await chat(page, '临川').click();
  await expect(messages(page).first()).toBeVisible();
  await page.waitForLoadState('networkidle');
  // Everybody in sight, so the count does count.
  expect((await drawnRows(page)).length).toBeGreaterThan(8);

  await chat(page, '小满').click();
  await expect(messages(page).filter({ hasText: '对一下词' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  expect(await drawnRows(page)).toEqual(['临川', '小满'].sort());

  const badge = page.locator('.zr-main-sider-item-badge').first();
  const before = await badge.textContent();
  corvale.control!.sendMessage('u_1006', 'u_1001', 1, '在吗');
  await expect(chat(page, '江晚')).toContainText('在吗');
  expect(await drawnRows(page)).toEqual(['江晚']);
  expect(before).toBeTruthy();
});

test('the picker finds chats and friends, and sends to each that was chosen', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await chat(page, '临川').click();
  corvale.control!.next('GET friend/sync', { fail: 500 });
  await messages(page).locator('.zr-message-base-bubble').last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '转发' }).click();
  const picker = page.locator('.zr-conversationselect');
  const entries = (name: string) => picker.locator('.zr-pickrow').filter({ hasText: name });
  await expect(picker.getByText('好友加载失败，请重试。')).toBeVisible();
  await picker.getByRole('button', { name: '重试' }).click();

  // A friend with a conversation stands in both lists, and is one choice.
  await picker.getByPlaceholder('搜索').fill('小满');
  await expect(entries('小满')).toHaveCount(2);
  await expect(entries('临川')).toHaveCount(0);
  const place = await entries('小满').first().boundingBox();
  await entries('小满').last().click();
  await expect(entries('小满').first()).toHaveAttribute('aria-pressed', 'true');
  // The next click goes where it was aimed.
  expect(await entries('小满').first().boundingBox()).toEqual(place);
  await picker.getByPlaceholder('搜索').fill('');
  await entries('周末团建筹备').click();
  await entries('江晚').first().click();
  await picker.getByRole('button', { name: '移除江晚' }).click();
  await picker.getByRole('button', { name: '确认(2)' }).click();
  await expect(picker).toBeHidden();
  await expect(chat(page, '周末团建筹备')).toContainText('刚刚');
  await expect(chat(page, '小满').locator('.zr-conversationlist-time')).toHaveText('刚刚');
});

test('without an answer the list says so and asks again', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await expect(chat(page, '临川')).toBeVisible();
  corvale.control!.next('POST conversation/sync', { fail: 500 });
  await page.reload();
  await page.getByRole('button', { name: '重试' }).click();
  await expect(chat(page, '临川')).toBeVisible();

  // By itself, too. Whoever writes meanwhile doesn't stand there as if nobody else did.
  corvale.control!.next('POST conversation/sync', { fail: 500 });
  await page.reload();
  await expect(page.getByText('会话列表加载失败')).toBeVisible();
  const list = corvale.control!.next('POST conversation/sync', 'hold');
  corvale.control!.sendMessage('u_1006', 'u_1001', 1, '在吗');
  await list.matched;
  await expect(page.getByText('会话列表加载失败')).toBeVisible();
  await expect(names(page)).toHaveCount(0);
  list.release();
  await expect(chat(page, '江晚')).toContainText('在吗');
  await expect(chat(page, '临川')).toBeVisible();

  corvale.control!.next(/^GET users\/[^/]+\/im$/, { fail: 500 }, 3);
  await page.reload();
  await expect(page.getByText('会话列表加载失败')).toBeVisible();
  await expect(chat(page, '临川')).toBeVisible();
});

test('the keyboard goes through the list, opens a chat, and its settings', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await expect(chat(page, '临川')).toBeVisible();
  await page.getByRole('tab', { name: '全部' }).focus();
  await page.keyboard.press('ArrowRight');
  await expect(page.getByRole('tab', { name: '单聊' })).toBeFocused();
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await expect(page.locator('.zr-conversationlist-item').nth(1)).toHaveAttribute('aria-selected', 'true');
  await expect(messages(page).first()).toBeVisible();
  await expect(box(page)).toBeFocused();

  const open = page.locator('.zr-chat-conversation-header').getByRole('button', { name: '设置' });
  await open.press('Enter');
  await expect(page.getByRole('region', { name: '聊天信息' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(open).toBeFocused();
});
