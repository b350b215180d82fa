import type { Page } from '@playwright/test';
import { type Corvale, expect, test } from './fixture.ts';

const EVENING = 'g_880367';

test.use({
  serviceOptions: {
    controlled: true,
    samples: ['hall', 'guild'],
    startAt: Date.parse('2026-03-04T20:35:00+08:00'),
  },
});

async function openSettings(corvale: Corvale, name: '阿鹿' | '知夏', group: string): Promise<Page> {
  const page = await corvale.open(name);
  await page.getByText(group).first().click();
  await page.getByRole('button', { name: '设置', exact: true }).last().click();
  return page;
}

const line = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });

test('what is typed into a room profile outlives the changes of another manager', async ({ corvale }) => {
  const page = await openSettings(corvale, '阿鹿', '晚风电台');
  const card = page.getByRole('button', { name: '编辑厅信息' });
  await expect(card).toContainText('苍屿公会');
  await card.click();
  const room = page.getByRole('textbox', { name: 'ID', exact: true });
  await expect(room).toHaveValue('880367');
  await room.fill('99');
  const path = `hall/groups/${EVENING}/profile`;
  const { version } = (await corvale.request('江晚', 'GET', path)) as { version: string };
  const change = { schema_version: 1, request_id: 'other', base_version: version };
  await corvale.request('江晚', 'PUT', path, { ...change, changes: { room_type_code: 'male' } });
  await expect(line(page, '房间类型')).toContainText('男神厅');
  await expect(room).toHaveValue('99');
  await room.press('Enter');
  await expect(page.getByText('厅资料已保存')).toBeVisible();

  // A new name is no new version of the profile.
  await page.getByRole('textbox', { name: '厅名称' }).fill('晚风电台 · 九点档');
  await page.getByRole('textbox', { name: '厅名称' }).press('Enter');
  await expect(page.getByText('厅名称已保存')).toBeVisible();
  await line(page, '房间类型').click();
  await page.getByRole('option', { name: '点唱厅' }).click();
  await expect(line(page, '房间类型')).toContainText('点唱厅');
  await expect(page.getByText('已被其他人更新')).toBeHidden();

  await line(page, '平台').click();
  await page.getByRole('option', { name: '回声' }).click();
  await expect(line(page, '平台')).toContainText('回声');
  await expect(room).toHaveValue('');
});

test('a refused guild is handed in again, and its badge comes with the approval', async ({ corvale }) => {
  const page = await openSettings(corvale, '知夏', '潮汐练声房');
  await page.getByRole('button', { name: '编辑厅信息' }).click();
  await page.getByRole('button', { name: /去认证/ }).click();
  await page.getByRole('button', { name: '重新认证' }).click();
  await page.getByRole('textbox', { name: '公会名称' }).fill('潮汐声音社');
  await page.getByRole('button', { name: '下一步' }).click();
  const number = page.getByRole('textbox', { name: '法人身份证号' });
  await number.fill('33020319900101271x');
  // The answer is lost: the same request goes out again.
  corvale.control!.next('/submit', 'lose');
  await page.getByRole('button', { name: '认证', exact: true }).click();
  await expect(page.locator('.zr-guild-form-error')).toBeVisible();
  await page.getByRole('button', { name: '认证', exact: true }).click();
  await expect(page.getByText('认证资料已提交，正在审核中。')).toBeVisible();

  const sent = corvale.control!.requests.filter(({ path }) => path.endsWith('/submit'));
  expect(sent[0]!.body).toEqual(sent[1]!.body);
  const id = sent[0]!.path.split('/').at(-2)!;
  corvale.control!.errands.act('guild', id, '通过');
  await page.getByRole('button', { name: '返回' }).first().click();
  await expect(page.getByRole('button', { name: '公会：潮汐声音社，已认证' })).toBeVisible();
});
