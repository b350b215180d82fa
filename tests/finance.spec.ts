import type { Page } from '@playwright/test';
import readXlsxFile from 'read-excel-file/node';
import { uidOf } from '../service/seed/people.ts';
import type { FinanceReport } from '../src/hall/core/records/finance.ts';
import { message, openChat } from './chat.ts';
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

test('the way back from a period leads to the page that was left, and a stale one is not replaced', async ({
  corvale,
}) => {
  const page = await open(corvale, '知夏', '财务中心');
  // Few people make many pages.
  await page.route(/hall\/finance\/report\?/, (route) =>
    route.continue({ url: route.request().url().replace('limit=20', 'limit=2') }),
  );
  const hall = page.getByRole('button', { name: '选择厅', exact: true });
  const second = page.getByRole('button', { name: '第 2 页' });
  // The overview asks for all halls together.
  const reports = () =>
    corvale
      .control!.requests.filter(({ path }) => path === 'hall/finance/report')
      .map(({ query }) => new URLSearchParams(query))
      .filter((query) => query.get('group_nos') === SONGS);
  await page.getByText('所有数据').click();
  await expect(hall).toContainText('潮汐练声房');
  await hall.click();
  await page.getByRole('button', { name: '选择厅 星野点歌厅' }).click();
  await page.getByRole('button', { name: '确定' }).click();
  await page.getByRole('button', { name: '选择时间' }).click();
  await page.getByRole('button', { name: '本周', exact: true }).click();
  await page.getByRole('button', { name: '确认' }).click();
  await second.click();
  await expect(second).toHaveAttribute('aria-current', 'page');

  await page.getByText('查看明细').first().click();
  await page
    .getByRole('button', { name: /^2026-11-17 日结/ })
    .first()
    .click();
  await expect(page.getByText('正在查看计算记录 #1（只读）')).toBeVisible();
  await expect(page.locator('.zr-settlement-halls')).toContainText('星野点歌厅');
  await page.getByRole('button', { name: '返回范围报表' }).click();
  await expect(second).toHaveAttribute('aria-current', 'page');
  await expect(hall).toContainText('星野点歌厅');
  await expect(page.getByRole('button', { name: '选择时间' })).toContainText('2026-11-16 00:00');
  const restored = reports().at(-1)!;
  expect([restored.get('page'), restored.get('snapshot'), restored.get('scope')]).toEqual(['2', null, 'all']);

  await corvale.request('知夏', 'POST', `hall/data-center/groups/${SONGS}/records`, {
    ...{ schema_version: 1, request_id: 'fact', uid: uidOf('知夏'), metric_key: 'black_mic' },
    ...{ value: '99999', reason: '补录', occurred_at: '2026-11-18T20:30:00+08:00' },
  });
  await page.getByRole('button', { name: '第 1 页' }).click();
  const stale = page.getByText('报表数据已变更，请刷新后重新查询；系统没有替换为新快照。');
  await expect(stale).toBeVisible();
  await expect(page.getByRole('table', { name: '人民币福利明细' })).toBeHidden();
  const asked = reports().length;
  await page.getByRole('button', { name: '重新查询' }).click();
  await expect(page.getByRole('table', { name: '人民币福利明细' })).toBeVisible();
  await expect(stale).toBeHidden();
  expect(reports()).toHaveLength(asked + 1);
});

test('amounts of any size stay exact, and those below zero grow to the left', async ({ corvale }) => {
  const page = await open(corvale, '知夏', '财务中心');
  let amounts = ['9007199254740993.10', '20.00'];
  await page.route(/hall\/finance\/report\?.*group_nos=[^&]*(,|%2C)/, async (route) => {
    const response = await route.fetch();
    const json = (await response.json()) as FinanceReport;
    for (const [index, group] of json.groups.entries()) group.totals.calculated = amounts[index];
    await route.fulfill({ response, json });
  });
  await page.getByText('所有数据').click();
  const rows = page.locator('.zr-finance-bar');
  await expect(rows.first()).toContainText('¥ 9,007,199,254,740,993.1');
  amounts = ['-3.50', '20.00'];
  await page.getByRole('button', { name: '刷新人民币范围报表' }).click();
  await expect(rows.first()).toContainText('¥ -3.5');
  const [below, above] = await Promise.all(
    [0, 1].map((index) => rows.nth(index).locator('.is-amount').boundingBox()),
  );
  expect(below!.width).toBeGreaterThan(0);
  expect(Math.abs(below!.x + below!.width - above!.x)).toBeLessThan(1);
});

test('a chat that was opened after the finance centre stays', async ({ corvale }) => {
  const page = await open(corvale, '知夏', '财务中心');
  const title = page.getByRole('heading', { name: '财务中心' });
  await expect(title).toBeVisible();
  await page.getByRole('button', { name: '消息' }).click();
  await openChat(page, '南栖');
  for (const text of ['在吗', '今晚来吗']) {
    corvale.control!.sendMessage(uidOf('南栖'), uidOf('知夏'), 1, text);
    await expect(message(page, text)).toBeVisible();
  }
  await expect(title).toBeHidden();
});

test('exported workbooks hold what the page shows', async ({ corvale }) => {
  const path = `hall/groups/${EVENING}/benefit-rules`;
  const set = (await corvale.request('江晚', 'GET', path)) as { version: string; rules: object[] };
  const rules = set.rules.map((rule, index) =>
    index === 0 ? { ...rule, item_name: '时薪 & <八点>"档"\uffff' } : rule,
  );
  const body = { schema_version: 1, request_id: 'r-1', base_version: set.version, rules };
  await corvale.request('江晚', 'PUT', path, body);
  const page = await open(corvale, '江晚', '福利规则');
  const download = async (name: string) => {
    const saved = page.waitForEvent('download');
    await page.getByRole('button', { name }).click();
    const file = await saved;
    const [sheet] = await readXlsxFile(await file.path());
    return { name: file.suggestedFilename(), rows: sheet!.data };
  };
  await expect(page.getByText('时薪 & <八点>')).toBeVisible();
  const exported = await download('导出 Excel');
  expect(exported.name).toBe('晚风电台 · 八点档-福利规则.xlsx');
  expect(exported.rows).toHaveLength(rules.length + 1);
  expect(exported.rows[1]!.slice(0, 2)).toEqual(['普通麦序福利', '时薪 & <八点>"档"']);

  await page.getByRole('button', { name: '财务中心' }).click();
  await page.getByText('所有数据').click();
  const people = await page.getByText(/^共 \d+ 条数据$/).textContent();
  const report = await download('导出范围 Excel');
  expect(report.name).toBe('人民币福利报表-2026-11-12-2026-11-18.xlsx');
  expect(report.rows).toHaveLength(Number(/\d+/.exec(people!)![0]) + 2);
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
