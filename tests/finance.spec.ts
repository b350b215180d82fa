import type { Page } from '@playwright/test';
import { type Corvale, expect, test } from './fixture.ts';

const EVENING = 'g_880367';
const SONGS = 'g_771960';
/** A Wednesday evening in Beijing. Browsers stand elsewhere: their own calendar must not matter. */
const startAt = Date.parse('2026-11-18T20:35:00+08:00');

test.use({
  serviceOptions: { controlled: true, startAt, samples: ['hall', 'hallHistory', 'reports', 'finance'] },
});

async function open(corvale: Corvale, name: '江晚' | '知夏', menu: string): Promise<Page> {
  const page = await corvale.open(name, { context: { timezoneId: 'America/Los_Angeles' } });
  await page.clock.setFixedTime(startAt);
  await page.getByRole('button', { name: menu }).click();
  return page;
}

const total = (page: Page) =>
  page.getByRole('region', { name: '总数据' }).locator('.zr-finance-total strong');

test('a recalculation whose answer was lost is repeated as it was, and happens once', async ({ corvale }) => {
  const page = await open(corvale, '江晚', '财务中心');
  const openLastWeek = async () => {
    await page.getByText('所有数据').click();
    await page.getByText('查看明细').first().click();
    await page
      .getByRole('button', { name: /^2026-11-15 周结/ })
      .first()
      .click();
    await page.getByRole('button', { name: '返回最新结果' }).click();
    await page.getByRole('button', { name: '重新计算' }).click();
  };
  const reason = page.getByLabel('重算原因');
  const confirm = page.getByRole('button', { name: '确认重新计算' });
  await openLastWeek();
  await reason.fill('补录两笔报备');
  const rule = corvale.control!.next('settlements/recalculate', 'lose');
  await confirm.dblclick();
  await rule.matched;
  await expect(page.getByText('本周期有结果待确认的重算')).toBeVisible();

  await page.reload();
  await page.getByRole('button', { name: '财务中心' }).click();
  await openLastWeek();
  await expect(reason).toHaveValue('补录两笔报备');
  await expect(reason).toBeDisabled();
  await confirm.click();
  await expect(page.getByRole('dialog')).toBeHidden();

  const sent = corvale.control!.requests.filter(({ path }) => path.includes('settlements/recalculate'));
  expect(sent).toHaveLength(2);
  expect(new Set(sent.map(({ body }) => (body as { request_id: string }).request_id)).size).toBe(1);
  const path = `hall/finance/groups/${EVENING}/settlements/history?cycle=weekly_monday&at=2026-11-11T04:00:00Z&scope=all`;
  const { items } = (await corvale.request('江晚', 'GET', path)) as { items: { reason: string }[] };
  expect(items.filter((item) => item.reason === '补录两笔报备')).toHaveLength(1);
  expect(
    await page.evaluate(() => Object.keys(sessionStorage).filter((key) => key.startsWith('hall.'))),
  ).toEqual([]);
});

test('only the hall that was chosen last is shown', async ({ corvale }) => {
  const page = await open(corvale, '知夏', '财务中心');
  const choose = async (name: string) => {
    await page.getByRole('button', { name: '选择厅' }).click();
    await page.getByRole('button', { name: `选择厅 ${name}` }).click();
    await page.getByRole('button', { name: '确定' }).click();
  };
  await expect(page.getByText('统计说明与周期明细')).toBeVisible();
  const late = corvale.control!.next('GET hall/finance/report', 'hold');
  await choose('星野点歌厅');
  await late.matched;
  await choose('晚风电台 · 八点档');
  await expect(total(page)).not.toHaveText('—');
  const shown = await total(page).textContent();
  const answered = page.waitForResponse((response) => response.url().includes(SONGS));
  late.release();
  await answered;
  await expect(total(page)).toHaveText(shown!);
  await expect(page.getByRole('button', { name: '选择厅' })).toContainText('晚风电台');
});

test('two managers, one set of rules: nothing is overwritten', async ({ corvale }) => {
  const page = await open(corvale, '江晚', '福利规则');
  await page.getByLabel('编辑周麦序前三').click();
  const editor = page.getByRole('dialog');
  const last = editor.getByLabel('名次至');
  await last.fill('');
  await last.pressSequentially('10');
  await last.blur();
  await expect(last).toHaveValue('10');

  const path = `hall/groups/${EVENING}/benefit-rules`;
  const set = (await corvale.request('阿鹿', 'GET', path)) as {
    version: string;
    rules: { item_name: string }[];
  };
  const rules = set.rules.map((rule) =>
    rule.item_name === '通宵整场' ? { ...rule, item_name: '通宵满场' } : rule,
  );
  const body = { schema_version: 1, request_id: 'r-1', base_version: set.version, rules };
  await corvale.request('阿鹿', 'PUT', path, body);
  await expect(page.getByText('通宵整场')).toBeVisible();
  await editor.getByRole('button', { name: '确认' }).click();
  await expect(page.getByText('规则已在其他设备更新，请刷新后重试')).toBeVisible();
  await expect(page.getByText('通宵满场')).toBeVisible();
  const after = (await corvale.request('阿鹿', 'GET', path)) as { version: string };
  expect(after.version).toBe(String(Number(set.version) + 1));
});

test('a list in the rule editor closes before the dialog does', async ({ corvale }) => {
  const page = await open(corvale, '江晚', '福利规则');
  await page.getByRole('button', { name: '新增福利规则' }).click();
  const editor = page.getByRole('dialog');
  await editor.getByRole('combobox', { name: '结算周期' }).click();
  const list = page.getByRole('listbox', { name: '结算周期' });
  await expect(list.getByText('月结')).toBeInViewport({ ratio: 1 });
  await page.keyboard.press('Escape');
  await expect(list).toBeHidden();
  await expect(editor).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(editor).toBeHidden();
});
