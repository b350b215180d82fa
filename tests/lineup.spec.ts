import type { Page } from '@playwright/test';
import { type Corvale, expect, test } from './fixture.ts';

/** Four of six places are taken in the round from 21:00 on, for which people sign up from 20:00 to 21:00. */
const at = (clock: string) => Date.parse(`2026-03-04T${clock}+08:00`);

test.use({ halls: true, serviceOptions: { controlled: true, startAt: at('20:35:00') } });

const lineup = (page: Page) => page.getByRole('region', { name: '麦序' });

async function openHall(corvale: Corvale, name: '知夏' | '阿鹿' | '南栖', options = {}) {
  const page = await corvale.open(name, options);
  await page.getByText('晚风电台').first().click();
  await expect(lineup(page)).toBeVisible();
  return page;
}

/** The bodies of the lineup's writes, in their order. */
const writes = (corvale: Corvale, part: string) =>
  corvale.control!.requests.filter(({ method, path }) => method !== 'GET' && path.includes(part));

test('a place taken once is seen by everybody within a second', async ({ corvale }) => {
  const mine = await openHall(corvale, '知夏');
  const theirs = await openHall(corvale, '阿鹿');
  await expect(lineup(theirs).getByRole('listitem')).toHaveCount(6);
  await lineup(mine).getByRole('button', { name: '普通排档' }).dblclick();
  await expect(mine.getByText('普通排麦成功')).toBeVisible();
  await expect(lineup(theirs).getByText('知夏', { exact: true })).toBeVisible({ timeout: 1500 });
  await expect(lineup(mine).getByText('你已排在第 5 位')).toBeVisible();
  expect(writes(corvale, '/memberships')).toHaveLength(1);

  await lineup(mine).getByRole('button', { name: '取消排麦' }).click();
  await mine.getByRole('button', { name: '确认' }).click();
  await expect(mine.getByText('麦序已取消')).toBeVisible();
  await expect(lineup(theirs).getByText('知夏', { exact: true })).toBeHidden();
});
