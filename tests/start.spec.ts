import { expect, test } from './fixture.ts';

test('somebody who is logged in finds the main page', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await expect(page.locator('.zr-main-sider')).toBeVisible();
  await expect(page.getByRole('button', { name: /^消息/ })).toBeVisible();
});

test('a page whose application does not arrive says so and can be loaded again', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const application = '**/assets/loggedIn-*.js';
  await page.route(application, (route) => route.abort());
  await page.reload();
  await expect(page.getByRole('alert')).toContainText('页面加载失败');
  await page.unroute(application);
  await page.getByRole('button', { name: '重试' }).click();
  await expect(page.locator('.zr-main-sider')).toBeVisible();
});

test('a page whose very first script does not arrive says so, and lost styles are fetched again', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  const script = '**/assets/index-*.js';
  await page.route(script, (route) => route.abort());
  await page.reload();
  await expect(page.getByRole('alert')).toContainText('页面加载失败');
  await page.unroute(script);
  await page.route('**/assets/index-*.css', (route) => route.abort(), { times: 2 });
  await page.route('**/assets/loggedIn-*.css', (route) => route.abort(), { times: 1 });
  await page.getByRole('button', { name: '重试' }).click();
  await expect(page.locator('.zr-main-sider')).toBeVisible();
  await expect(page.locator('body')).toHaveCSS('margin', '0px');
});

test('a page that an update has replaced says so, and trying again loads the new one', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  await page.route('**/assets/WalletPage-*.js', (route) => route.fulfill({ status: 404 }));
  await page.route('**/index.html', (route) =>
    route.fulfill({ body: '<script type="module" src="./assets/index-newer.js"></script>' }),
  );
  await page.getByRole('button', { name: '我的钱包' }).click();
  await expect(page.getByText('Corvale已更新，请刷新页面后继续使用')).toBeVisible();
  await expect(page.getByRole('alert').getByText('页面加载失败')).toBeVisible();
  const loaded = page.waitForEvent('load');
  await page.getByRole('button', { name: '重试' }).click();
  await loaded;
  await expect(page.locator('.zr-main-sider')).toBeVisible();
});

test.describe('served from its sources', () => {
  test.use({ serviceOptions: { page: { source: '.' } } });

  test('the page runs, and the service stops while it is open', async ({ corvale }) => {
    const page = await corvale.open('知夏');
    await expect(page.locator('.zr-main-sider')).toBeVisible({ timeout: 40_000 });
    await corvale.restart();
  });
});
