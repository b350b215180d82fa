import { box, message, openChat, say } from './chat.ts';
import { expect, test } from './fixture.ts';

test('replies, takes back and chooses without a pointer, and says who wrote what', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const row = (text: string) => message(page, text);
  await openChat(page, '小满');
  await say(page, '第一句');
  await say(page, '第二句');
  await expect(row('第二句').getByRole('img', { name: '已发送' })).toBeVisible();
  const log = page.getByRole('log', { name: '聊天记录' });
  // An unseen name is read before the text, and stays out of what is copied.
  await expect(log).toMatchAriaSnapshot('- text: 我：\n- paragraph: /第二句/');
  await expect(row('第二句')).not.toContainText('我');

  const choose = async (entry: string) => {
    await page.keyboard.press('Enter');
    await expect(page.getByRole('menu')).toBeFocused();
    const item = page.getByRole('menuitem', { name: entry });
    for (let step = 0; step < 9 && !(await item.evaluate((one) => one.matches(':focus'))); step += 1) {
      await page.keyboard.press('ArrowDown');
    }
    await page.keyboard.press('Enter');
  };
  await row('第二句').focus();
  await page.keyboard.press('ArrowUp');
  await expect(row('第一句')).toBeFocused();
  await choose('回复');
  await expect(box(page)).toBeFocused();
  await page.keyboard.type('答第一句');
  await page.keyboard.press('Enter');
  await expect(row('答第一句').locator('.zr-message-text-reply')).toContainText('第一句');

  await row('答第一句').focus();
  // A pointer finds this at the sender's picture.
  await choose('查看用户信息');
  await expect(page.getByRole('dialog', { name: '个人资料' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(row('答第一句')).toBeFocused();
  await choose('撤回');
  await expect(row('你撤回了一条消息')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await choose('多选');
  await expect(page.getByRole('checkbox', { name: '选择知夏：第二句' })).toBeChecked();
  await page.keyboard.press('Escape');
  await expect(box(page)).toBeFocused();
});

test('explains a button to whoever rests on it, by pointer or keyboard', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await openChat(page, '小满');
  const tip = page.getByRole('tooltip');
  const settings = page.getByRole('button', { name: '设置', exact: true });
  await settings.hover();
  await expect(tip).toHaveText('设置');
  await settings.click();
  await expect(tip).toBeHidden();
  await page.mouse.move(0, 0);
  await page.keyboard.press('Tab');
  await expect(page.getByRole('button', { name: '关闭', exact: true })).toBeFocused();
  await expect(tip).toHaveText('关闭');
  await page.keyboard.press('Escape');
  await expect(tip).toBeHidden();

  // The view may say something else meanwhile, or nothing any more.
  await settings.hover();
  for (const text of ['还有 9 秒', '还有 8 秒']) {
    await settings.evaluate((one, title) => one.setAttribute('title', title), text);
    await expect(tip).toHaveText(text);
  }
  await settings.evaluate((one) => one.setAttribute('title', ''));
  await expect(tip).toBeHidden();
});

test('Escape leaves a page of the left pane', async ({ corvale }) => {
  const page = await corvale.open('知夏', { path: '/' });
  await page.getByRole('button', { name: '通讯录' }).click();
  await page.getByRole('button', { name: '新的朋友' }).click();
  const add = page.getByPlaceholder('搜索苍屿号或者手机号');
  await page.getByRole('button', { name: '添加好友' }).click();
  await expect(add).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(add).toBeHidden();
  await expect(page.getByText('新的朋友').last()).toBeVisible();
});

test('Escape closes the panel around a field that Enter has stored', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await openChat(page, '苍屿公会 · 运营群');
  await page.getByRole('button', { name: '设置', exact: true }).press('Enter');
  const panel = page.getByRole('region', { name: '聊天信息' });
  await panel.getByLabel('我在本群的昵称').fill('小夏');
  await page.keyboard.press('Enter');
  await expect(page.getByText('我在本群的昵称已保存')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(panel).toBeHidden();
  await expect(page.getByRole('button', { name: '设置', exact: true })).toBeFocused();
});

test('a key that is held too long answers no question that it has opened', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await page.getByRole('button', { name: /^通讯录/ }).click();
  await page.locator('.zr-contactrow').filter({ hasText: '南栖' }).click();
  await page.getByRole('button', { name: '更多操作' }).focus();
  const entry = page.getByRole('menuitem', { name: '解除好友关系' });
  await page.keyboard.down('Enter');
  await expect(entry).toBeFocused();
  for (let times = 0; times < 3; times += 1) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  await expect(entry).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog').getByRole('button', { name: '取消' })).toBeFocused();
  await expect(page.getByRole('dialog', { name: '解除好友关系' })).toHaveAccessibleDescription(
    '删除“南栖”？',
  );
});

test('Enter agrees to a question also where it came over another dialog', async ({ corvale }) => {
  const other = await corvale.open('南栖');
  await openChat(other, '知夏');
  await say(other, '在吗');
  const page = await corvale.open('知夏');
  await openChat(page, '南栖');
  await message(page, '在吗').press('Enter');
  await page.getByRole('menuitem', { name: '查看用户信息' }).press('Enter');
  // A click waits until the card stands still.
  await page.getByRole('dialog', { name: '个人资料' }).getByRole('button', { name: '更多操作' }).click();
  await page.getByRole('menuitem', { name: '拉入黑名单' }).press('Enter');
  await expect(page.getByRole('dialog').getByRole('button', { name: '确定' })).toBeFocused();
});
