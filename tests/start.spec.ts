import { expect, test } from './fixture.ts';

test('somebody who is logged in finds the main page', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await expect(page.locator('.zr-main-sider')).toBeVisible();
  await expect(page.getByText('消息', { exact: true })).toBeVisible();
});
