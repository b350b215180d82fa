import type { Page } from '@playwright/test';
import type { Control } from '../service/control/Control.ts';
import { uidOf } from '../service/seed/people.ts';
import { box, chat, message, messages, openChat, say, told } from './chat.ts';
import { type Corvale, expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

/** Nobody has written to each other here yet, so sequences start at 1. */
const friend = '白榆';
const friendUID = uidOf(friend);
const me = uidOf('知夏');
const pages = 'message/channel/sync';

const controlOf = (corvale: Corvale): Control => corvale.control!;

/** Text, or every fifth a picture. */
function fill(corvale: Corvale, from: number, to: number): void {
  for (let n = from; n <= to; n += 1) {
    const picture = { type: 2, url: `users/${me}/avatar`, width: 300, height: 100 + (n % 7) * 40 };
    const text = `第${n}条 ${'这一条写得长一点。'.repeat(n % 9)}`;
    controlOf(corvale).sendMessage(friendUID, me, 1, n % 5 === 0 ? picture : text);
  }
}

/** The first row in sight, or the given one, and where it stands, once it stands still. */
async function place(page: Page, given?: string): Promise<{ id: string; top: number }> {
  return page.evaluate(async (given) => {
    const list = document.getElementById('viewport')!;
    const read = () => {
      const edge = list.getBoundingClientRect().top;
      const rows = [...document.querySelectorAll('.zr-message-item')];
      const row = rows.find((one) =>
        given ? one.id === given : one.getBoundingClientRect().bottom - edge > 1,
      );
      return { id: row?.id ?? '', top: Math.round((row?.getBoundingClientRect().top ?? 0) - edge) + 0 };
    };
    let last = read();
    for (let still = 0; still < 6; ) {
      await new Promise(requestAnimationFrame);
      const now = read();
      still = now.id === last.id && now.top === last.top ? still + 1 : 0;
      last = now;
    }
    return last;
  }, given);
}

/** The row in the middle of the list: those at its ends look different once others stand beside them. */
const middleRow = (page: Page) =>
  page.locator('#viewport').evaluate((list) => {
    const { left, top, width, height } = list.getBoundingClientRect();
    const at = document.elementFromPoint(left + width / 2, top + height / 2);
    return at?.closest('.zr-message-item')?.id;
  });

const count = (page: Page) => messages(page).count();

/** All loaded messages by their sequence, read from the texts. */
async function numbers(page: Page): Promise<number[]> {
  const texts = await page.locator('.zr-message-item .zr-message-text-content').allTextContents();
  return texts.flatMap((text) => text.match(/^第(\d+)条/)?.[1] ?? []).map(Number);
}

/** Scrolls to an end of the loaded rows while the next page is slow; its arrival must not move what is read. */
async function extend(corvale: Corvale, page: Page, direction: 'up' | 'down'): Promise<void> {
  const slow = controlOf(corvale).next(pages, 'hold');
  const before = await count(page);
  await page.locator('#viewport').hover();
  await page.mouse.wheel(0, direction === 'up' ? -20_000 : 20_000);
  await slow.matched;
  await place(page);
  const held = await place(page, await middleRow(page));
  slow.release();
  await expect.poll(() => count(page)).not.toBe(before);
  expect(await place(page, held.id)).toEqual(held);
}

/** The chat of this test: `total` messages, the last `unread` of them new. */
async function history(corvale: Corvale, total: number, unread = 0): Promise<void> {
  fill(corvale, 1, total - unread);
  const read = { channel_id: friendUID, channel_type: 1, unread: 0 };
  await corvale.request('知夏', 'PUT', 'coversation/clearUnread', read);
  fill(corvale, total - unread + 1, total);
}

const texts = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => from + index).filter((n) => n % 5);

test.describe('paging', () => {
  test('to the first message never moves what is being read', async ({ corvale }) => {
    await history(corvale, 200);
    const page = await corvale.open('知夏');
    await openChat(page, friend);
    await expect(message(page, '第199条')).toBeInViewport();
    while (!(await message(page, '第1条').count())) await extend(corvale, page, 'up');
    expect(await numbers(page)).toEqual(texts(1, 200));
  });

  test('fills a window higher than a page from below', async ({ corvale }) => {
    for (let n = 1; n <= 150; n += 1) controlOf(corvale).sendMessage(friendUID, me, 1, `第${n}条`);
    const read = { channel_id: friendUID, channel_type: 1, unread: 0 };
    await corvale.request('知夏', 'PUT', 'coversation/clearUnread', read);
    const page = await corvale.open('知夏', { context: { viewport: { width: 1200, height: 2100 } } });
    await openChat(page, friend);
    await expect.poll(() => count(page)).toBeGreaterThan(60);
    await place(page);
    await expect(message(page, '第150条')).toBeInViewport();
    expect(await count(page)).toBeLessThan(100);
  });

  test('leaves the menu of a message open until the message moves', async ({ corvale }) => {
    await history(corvale, 60);
    const page = await corvale.open('知夏');
    await openChat(page, friend);
    const slow = controlOf(corvale).next(pages, 'hold');
    await page.locator('#viewport').hover();
    await page.mouse.wheel(0, -20_000);
    await slow.matched;
    await message(page, '第33条').locator('.zr-message-base-bubble').click({ button: 'right' });
    slow.release();
    await expect(message(page, '第1条')).toBeAttached();
    await expect(page.getByRole('menuitem', { name: '回复' })).toBeVisible();
    await page.locator('#viewport').evaluate((list) => list.scrollBy(0, 100));
    await expect(page.getByRole('menuitem', { name: '回复' })).toBeHidden();
  });

  test('goes on from a quoted message to the last one', async ({ corvale }) => {
    await history(corvale, 160);
    const quoted = {
      message_id: '1',
      message_seq: 61,
      from_uid: me,
      from_name: '知夏',
      payload: { type: 1 },
    };
    controlOf(corvale).sendMessage(friendUID, me, 1, { type: 1, content: '看这里', reply: quoted });
    const page = await corvale.open('知夏');
    await openChat(page, friend);
    await message(page, '看这里').locator('.zr-message-text-reply').click();
    await expect(message(page, '第61条')).toHaveClass(/zr-message-item-reminder/);
    expect((await place(page)).id).toBe(await message(page, '第61条').getAttribute('id'));
    while (!(await message(page, '看这里').count())) await extend(corvale, page, 'down');
    const loaded = await numbers(page);
    expect(loaded).toEqual(texts(loaded[0]!, 160));
  });

  test('goes on after a page that could not be had, past a message that was refused', async ({ corvale }) => {
    await history(corvale, 70);
    await corvale.request(friend, 'POST', `user/blacklist/${me}`);
    const page = await corvale.open('知夏');
    await openChat(page, friend);
    await say(page, '不会到');
    await expect(message(page, '不会到')).toContainText('你们还不是好友');
    await openChat(page, '南栖');
    await openChat(page, friend);
    await expect(message(page, '不会到')).toBeInViewport();

    controlOf(corvale).next(pages, { fail: 500 });
    await page.locator('#viewport').hover();
    await page.mouse.wheel(0, -20_000);
    await expect(message(page, '第11条')).toBeAttached();
    await page.mouse.wheel(0, -20_000);
    await expect(message(page, '第1条')).toBeAttached();
    expect(await numbers(page)).toEqual(texts(1, 70));
    await expect(messages(page).last()).toContainText('不会到');
  });

  test('begins at the last message that was read, however many are new', async ({ corvale }) => {
    await history(corvale, 61, 30);
    const page = await corvale.open('知夏');
    await openChat(page, friend);
    expect((await place(page)).id).toBe(await message(page, '第31条').getAttribute('id'));
    const divider = message(page, '以上为历史消息');
    await expect(divider).toBeInViewport();
    const badge = page.getByRole('button', { name: '回到最新消息' });
    const left = Number(await badge.innerText());
    expect(left).toBeGreaterThan(15);
    expect(left).toBeLessThan(30);
    await badge.click();
    await expect(message(page, '第61条')).toBeInViewport();
    await expect(badge).toBeHidden();
  });

  test('says why the first page is missing, and asks again', async ({ corvale }) => {
    await history(corvale, 3);
    const page = await corvale.open('知夏');
    controlOf(corvale).next(pages, { fail: 400, msg: '服务正在升级' });
    await openChat(page, friend);
    await expect(page.getByRole('alert')).toContainText('服务正在升级');
    await page.getByRole('button', { name: '重试' }).click();
    await expect(message(page, '第3条')).toBeInViewport();
  });
});

test('half a sentence and the place are there again after leaving and after a reload', async ({
  corvale,
}) => {
  await history(corvale, 80);
  const page = await corvale.open('知夏');
  await openChat(page, friend);
  await box(page).fill('半句');
  await openChat(page, friend);
  await openChat(page, '南栖');
  await expect(box(page)).toHaveValue('');
  await openChat(page, friend);
  await expect(box(page)).toHaveValue('半句');

  await page.locator('#viewport').hover();
  await page.mouse.wheel(0, -1500);
  const { id } = await place(page);
  await openChat(page, '南栖');
  await openChat(page, friend);
  await expect(message(page, '第79条')).toBeAttached();
  expect(await place(page)).toEqual({ id, top: 0 });
  await page.reload();
  await openChat(page, friend);
  await expect(box(page)).toHaveValue('半句');
  expect(await place(page)).toEqual({ id, top: 0 });
});

test.describe('sending', () => {
  test('shows a message once, whatever is opened before it is acknowledged', async ({ corvale }) => {
    await history(corvale, 3);
    const page = await corvale.open('知夏');
    controlOf(corvale).delayAcks(2000);
    await openChat(page, friend);
    await say(page, '在吗');
    await expect(message(page, '在吗').locator('.icon-message-pending')).toBeVisible();
    await openChat(page, '南栖');
    await openChat(page, friend);
    await expect(message(page, '在吗')).toHaveCount(1);

    await message(page, '在吗').locator('.zr-message-base-bubble').click({ button: 'right' });
    await page.getByRole('menuitem', { name: '转发' }).click();
    await page.getByRole('dialog').getByText('南栖').first().click();
    await page.getByRole('button', { name: /^确认/ }).click();
    await openChat(page, '南栖');
    await expect(message(page, '在吗')).toHaveCount(1);
    await expect(message(page, '在吗').locator('.icon-message-succeeded')).toBeVisible();
    await expect(messages(page).last()).toContainText('在吗');

    const other = await corvale.open('南栖');
    await openChat(other, '知夏');
    await expect(message(other, '在吗')).toHaveCount(1);
    await message(page, '在吗').locator('.zr-message-base-bubble').click({ button: 'right' });
    await page.getByRole('menuitem', { name: '撤回' }).click();
    await expect(message(page, '你撤回了一条消息')).toBeVisible();
    await expect(message(other, '在吗')).toHaveCount(0);
  });

  test('shows when a message was read that asks for it', async ({ corvale }) => {
    await history(corvale, 2);
    await corvale.request('知夏', 'PUT', `users/${friendUID}/setting`, { receipt: 1 });
    const [page, other] = await Promise.all([corvale.open('知夏'), corvale.open(friend)]);
    await openChat(page, friend);
    await say(page, '在吗');
    await expect(message(page, '在吗').locator('.icon-message-succeeded')).toBeVisible();
    await openChat(other, '知夏');
    await expect(message(page, '在吗').locator('.icon-message-read')).toBeVisible();
    // Everything fits here, so the list never scrolls.
    await say(page, '好的');
    await expect(message(page, '好的').locator('.icon-message-read')).toBeVisible();
  });

  test('a refused message says why, and goes out again as one row', async ({ corvale }) => {
    await history(corvale, 3);
    await corvale.request(friend, 'POST', `user/blacklist/${me}`);
    const page = await corvale.open('知夏');
    await openChat(page, friend);
    await say(page, '听得到吗');
    await expect(message(page, '听得到吗')).toContainText('你们还不是好友');
    await page.reload();
    await openChat(page, friend);
    await expect(message(page, '听得到吗')).toContainText('你们还不是好友');
    await corvale.request(friend, 'DELETE', `user/blacklist/${me}`);
    await page.getByRole('button', { name: '发送失败，重新发送' }).press('Enter');
    await expect(page.getByRole('button', { name: '是', exact: true })).toBeFocused();
    await page.keyboard.press('Enter');
    await expect(box(page)).toBeFocused();
    await expect(message(page, '听得到吗').locator('.icon-message-succeeded')).toBeVisible();
    await expect(message(page, '听得到吗')).toHaveCount(1);
  });
});

test('chosen messages are forwarded one by one or as one, and deleted for good', async ({ corvale }) => {
  await history(corvale, 4);
  const page = await corvale.open('知夏');
  const panel = page.locator('.zr-conversation-multiplepanel');
  const choose = async () => {
    await message(page, '第1条').locator('.zr-message-base-bubble').click({ button: 'right' });
    await page.getByRole('menuitem', { name: '多选' }).click();
    await message(page, '第3条').click();
  };
  const forward = async (how: string) => {
    await panel.getByRole('button', { name: how }).click();
    await page.getByRole('dialog').getByText('南栖').first().click();
    await page.getByRole('button', { name: /^确认/ }).click();
    await expect(panel).toBeHidden();
  };
  await openChat(page, friend);
  await choose();
  await forward('逐条转发');
  await choose();
  await forward('合并转发');
  await openChat(page, '南栖');
  const last = messages(page);
  await expect(last.nth(-3)).toContainText('第1条');
  await expect(last.nth(-2)).toContainText('第3条');
  await expect(last.nth(-1)).toContainText(/聊天记录.*第1条.*第3条/s);
  await expect(page.locator('.icon-message-pending')).toHaveCount(0);

  await openChat(page, friend);
  await choose();
  await panel.getByRole('button', { name: '删除' }).click();
  await expect(page.locator('.zr-message-base')).toHaveCount(2);
  await page.reload();
  await openChat(page, friend);
  await expect(message(page, '第4条')).toBeVisible();
  expect(await numbers(page)).toEqual([2, 4]);
});

test('whatever is done with messages, one goes on writing', async ({ corvale }) => {
  await history(corvale, 6);
  const page = await corvale.open('知夏');
  const menu = async (text: string, entry: string) => {
    await message(page, text).locator('.zr-message-base-bubble').click({ button: 'right' });
    await page.getByRole('menuitem', { name: entry }).click();
  };
  const forward = async () => {
    await page.getByRole('dialog').getByText('南栖').first().click();
    await page.getByRole('button', { name: /^确认/ }).click();
    await expect(page.getByRole('dialog')).toBeHidden();
  };
  const steps: Record<string, () => Promise<void>> = {
    'a message is copied': () => menu('第1条', '复制'),
    'one is forwarded': async () => {
      await menu('第1条', '转发');
      await forward();
    },
    'chosen ones are forwarded': async () => {
      await menu('第1条', '多选');
      await expect(box(page)).not.toBeFocused();
      await page.getByRole('button', { name: '逐条转发' }).click();
      await forward();
    },
    'chosen ones are deleted': async () => {
      await menu('第1条', '多选');
      await page.getByRole('button', { name: '删除' }).click();
    },
    'choosing is given up': async () => {
      await menu('第2条', '多选');
      await page.keyboard.press('Escape');
      await expect(page.getByRole('button', { name: '逐条转发' })).toBeHidden();
    },
    'an answer is given up': async () => {
      await menu('第2条', '回复');
      await expect(page.getByRole('button', { name: '取消回复' })).toBeVisible();
      await page.keyboard.press('Escape');
      await expect(page.getByRole('button', { name: '取消回复' })).toBeHidden();
    },
    'a picture is looked at': async () => {
      await page.getByRole('button', { name: '查看图片' }).click();
      await page.getByRole('button', { name: '放大' }).click();
      await page.keyboard.press('Escape');
      await expect(page.getByRole('button', { name: '放大' })).toBeHidden();
    },
    'the list is clicked': () => message(page, '第6条').click(),
  };
  await openChat(page, friend);
  for (const [name, act] of Object.entries(steps)) {
    await test.step(name, async () => {
      await act();
      await expect(box(page)).toBeFocused();
    });
  }
});

test('mentions are cleared with a word, though the button goes with them', async ({ corvale }) => {
  const control = controlOf(corvale);
  const group = 'g_880214';
  const page = await corvale.open('知夏');
  await openChat(page, '苍屿公会 · 运营群');
  await page.locator('#viewport').hover();
  await page.mouse.wheel(0, -1500);
  await expect(page.getByRole('button', { name: '回到最新消息' })).toBeVisible();
  control.sendMessage(uidOf('顾北'), group, 2, { type: 1, content: '@知夏 在吗', mention: { uids: [me] } });
  await page.getByRole('button', { name: '清除 @ 提醒' }).click();
  const notice = told(page, '已清除 1 条 @ 提醒，聊天消息仍保留');
  await page.getByRole('button', { name: '清除提醒' }).click();
  await notice;
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(page.getByRole('button', { name: '清除 @ 提醒' })).toBeHidden();
});

test('who comes back to a hidden window goes on reading at the first new message', async ({ corvale }) => {
  const hide = (page: Page, hidden: boolean) =>
    page.evaluate((value) => {
      Object.defineProperty(document, 'hidden', { configurable: true, value });
      document.dispatchEvent(new Event('visibilitychange'));
    }, hidden);
  fill(corvale, 1, 20);
  const page = await corvale.open('知夏');
  await openChat(page, friend);
  await page.locator('#viewport').press('End');
  await expect(chat(page, friend).locator('.zr-badge')).toHaveCount(0);
  await hide(page, true);
  fill(corvale, 21, 81);
  await expect(message(page, '第81条')).toHaveCount(1);
  await hide(page, false);
  await expect(page.getByText('以上为历史消息')).toBeInViewport();
  await expect(message(page, '第21条')).toBeInViewport();
  await expect(chat(page, friend).locator('.zr-badge')).toHaveText(/^[45]\d$/);
});

test('what was missed while the line was cut comes in order and once', async ({ corvale }) => {
  const [page, other] = await Promise.all([corvale.open('知夏'), corvale.open('南栖')]);
  await openChat(page, '南栖');
  await openChat(other, '知夏');
  await say(other, '开始');
  await expect(message(page, '开始')).toBeInViewport();

  await page.context().setOffline(true);
  for (const text of ['一', '二', '三', '四', '五']) await say(other, `第${text}句`);
  await message(other, '第三句').locator('.zr-message-base-bubble').click({ button: 'right' });
  await other.getByRole('menuitem', { name: '撤回' }).click();
  await expect(message(other, '你撤回了一条消息')).toBeVisible();
  await expect(page.getByText('网络已断开，正在重新连接…')).toBeVisible();
  await page.context().setOffline(false);

  await expect(message(page, '第五句')).toBeInViewport({ timeout: 20_000 });
  const last = (await messages(page).allTextContents()).slice(-5);
  const expected = [/第一句/, /第二句/, /南栖撤回了一条消息/, /第四句/, /第五句/];
  for (const [index, text] of expected.entries()) expect(last[index]).toMatch(text);
  await expect(chat(page, '南栖').locator('.zr-badge')).toHaveCount(0);
  await expect(page.getByText('网络已断开，正在重新连接…')).toBeHidden();
});

test('whoever reads a newest message taller than the list is left there', async ({ corvale }) => {
  const control = controlOf(corvale);
  fill(corvale, 1, 30);
  const tall = Array.from({ length: 80 }, (_, line) => `行${line}`).join('\n');
  control.sendMessage(friendUID, me, 1, tall);
  const read = { channel_id: friendUID, channel_type: 1, unread: 0 };
  await corvale.request('知夏', 'PUT', 'coversation/clearUnread', read);
  const page = await corvale.open('知夏');
  await openChat(page, friend);
  await expect(message(page, '行79')).toBeInViewport();
  await place(page);
  const list = page.locator('#viewport');
  await list.hover();
  await page.mouse.wheel(0, -300);
  const held = await place(page);
  control.typing(friendUID, me);
  control.sendMessage(friendUID, me, 1, '新的');
  const button = page.getByRole('button', { name: '回到最新消息' });
  await expect(button).toBeVisible();
  expect(await place(page)).toEqual(held);
  // The wheel works over the button as well.
  await button.hover();
  await page.mouse.wheel(0, -100);
  await expect.poll(async () => (await place(page)).top).toBe(held.top + 100);
});
