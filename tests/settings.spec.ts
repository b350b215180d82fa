import type { Page } from '@playwright/test';
import { openChat } from './chat.ts';
import { expect, test } from './fixture.ts';
import { bundle } from './pages/bundle.ts';

const settings = (page: Page) => page.getByRole('dialog', { name: '设置', exact: true });
const section = (page: Page, title: string) =>
  settings(page).getByRole('navigation').getByRole('button', { name: title }).click();
const dimArea = (page: Page) => page.mouse.click(20, 20);

async function openSettings(page: Page, title?: string): Promise<void> {
  await page.getByRole('button', { name: '打开账号菜单' }).click();
  await page.getByRole('menuitem', { name: '设置' }).click();
  if (title) await section(page, title);
}

test('theme and font size change at once and are still there after a reload', async ({ corvale }) => {
  const page = await corvale.open('知夏', { context: { colorScheme: 'light' } });
  const body = page.locator('body');
  const theme = () => settings(page).getByRole('combobox', { name: '外观设置' });
  const size = () => settings(page).getByRole('slider', { name: '字体大小' });

  await openSettings(page, '通用');
  await expect(body).toHaveCSS('font-size', '16px');
  await theme().click();
  await page.getByTitle('深色模式').click();
  await expect(body).toHaveAttribute('theme-mode', 'dark');
  await size().focus();
  for (const _ of [1, 2, 3]) await page.keyboard.press('ArrowRight');
  await expect(body).toHaveCSS('font-size', '18.4px');

  await page.reload();
  await expect(body).toHaveAttribute('theme-mode', 'dark');
  await expect(body).toHaveCSS('font-size', '18.4px');
  await openSettings(page, '通用');
  await expect(settings(page).getByTitle('深色模式')).toBeVisible();
  await expect(size()).toHaveValue('4');

  // Left to the system again, the page follows it while it is open.
  await theme().click();
  await page.getByTitle('跟随系统').click();
  await expect(body).not.toHaveAttribute('theme-mode');
  await page.emulateMedia({ colorScheme: 'dark' });
  await expect(body).toHaveAttribute('theme-mode', 'dark');
});

test('the system’s contrast colours leave the open chat and the switches to be seen', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await page.emulateMedia({ forcedColors: 'active' });
  await openChat(page, '临川');
  const open = page.locator('.zr-conversationlist-item-selected');
  await expect(open).toHaveCSS('background-color', 'rgb(93, 71, 191)');
  await openSettings(page, '通知');
  const on = settings(page).getByRole('switch', { checked: true, disabled: false }).first();
  await expect(on).toHaveCSS('background-color', 'rgb(119, 72, 228)');
});

test('the keyboard stays in the dialog until Escape, which closes one thing at a time', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  const dialog = settings(page);
  const close = dialog.getByRole('button', { name: '关闭设置' });
  const first = dialog.getByRole('button', { name: '网页端' });

  await openSettings(page);
  await expect(close).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(first).toBeFocused();
  await page.keyboard.press('Shift+Tab');
  await expect(close).toBeFocused();

  // An open list takes the key, and the first press beside the dialog, for itself.
  await section(page, '通用');
  const list = dialog.getByRole('combobox', { name: '外观设置' });
  await list.click();
  await page.keyboard.press('Escape');
  await expect(list).toHaveAttribute('aria-expanded', 'false');
  await list.click();
  await dimArea(page);
  await expect(list).toHaveAttribute('aria-expanded', 'false');
  await expect(dialog).toBeVisible();

  await page.keyboard.press('Escape');
  await expect(dialog).toBeHidden();
  await expect(page.getByRole('button', { name: '打开账号菜单' })).toBeFocused();

  await openSettings(page);
  await dimArea(page);
  await expect(dialog).toBeHidden();
  await expect(page.getByRole('button', { name: '打开账号菜单' })).toBeFocused();
});

test('a first chat password is set over the settings, which wait for it', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const dialog = settings(page);
  const password = page.getByRole('dialog', { name: '设置聊天密码' });
  await openSettings(page, '账号与存储');
  const button = dialog.getByRole('button', { name: '设置', exact: true });

  await button.click();
  await page.keyboard.press('Escape');
  await expect(password).toBeHidden();
  await expect(dialog).toBeVisible();
  await expect(button).toBeFocused();

  await button.click();
  await password.getByLabel('登录密码').fill(corvale.password);
  await password.getByLabel('聊天密码', { exact: true }).fill('123456');
  await password.getByLabel('确认聊天密码').fill('123456');
  await password.getByRole('button', { name: '确认' }).click();
  await expect(dialog.getByRole('button', { name: '修改' })).toBeVisible();
});

test.describe('what an installation sets', () => {
  const publicURL = 'https://web.corvale.example';
  test.use({
    serviceOptions: { pageSettings: { publicURL, userAgreementURL: 'https://corvale.example/terms' } },
  });

  test('is shown: the web address to copy, and the legal texts', async ({ corvale }) => {
    const page = await corvale.open('知夏', {
      context: { permissions: ['clipboard-read', 'clipboard-write'] },
    });
    const dialog = settings(page);
    await openSettings(page);
    const copy = dialog.getByRole('button', { name: '复制web端网址' });
    await copy.click();
    await expect(dialog.getByRole('status')).toHaveText('网址已复制');
    expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(publicURL);
    await page.evaluate(() => {
      navigator.clipboard.writeText = () => Promise.reject(new Error('refused'));
    });
    await copy.click();
    await expect(dialog.getByRole('status')).toHaveText('复制失败，请手动复制网址');

    await section(page, '关于Corvale');
    await expect(dialog.getByRole('link', { name: '用户协议' })).toHaveAttribute('target', '_blank');
    const missing = dialog.getByRole('button', { name: '隐私政策' });
    await expect(missing).toBeDisabled();
    await expect(missing).toHaveAttribute('title', '隐私政策地址尚未配置');
  });

  test('can be read before one agrees to it', async ({ corvale }) => {
    const page = await corvale.openLoggedOut();
    const address = 'https://corvale.example/terms';
    await page.context().route(address, (route) => route.fulfill({ body: 'terms' }));
    const [terms] = await Promise.all([
      page.context().waitForEvent('page'),
      page.getByRole('button', { name: '《用户协议》' }).click(),
    ]);
    await expect(terms).toHaveURL(address);
    await page.getByRole('button', { name: '《隐私协议》' }).click();
    await expect(page.getByText('隐私协议暂未配置')).toBeVisible();
  });
});

test('the account card leads to the own profile; banners switch off with their sound, in all windows', async ({
  corvale,
}) => {
  const page = await corvale.open('知夏');
  const dialog = settings(page);
  await openSettings(page, '通知');
  const other = await page.context().newPage();
  await other.goto(page.url());
  await openSettings(other, '通知');
  await dialog.getByRole('button', { name: '关闭横幅' }).click();
  for (const window of [page, other]) {
    const sound = (name: string) => settings(window).getByRole('switch', { name });
    await expect(sound('新消息通知声音')).not.toBeChecked();
    await expect(sound('语音和视频通话通知声音')).toBeChecked();
  }
  await dialog.getByRole('button', { name: /苍屿号/ }).click();
  await expect(dialog).toBeHidden();
  await expect(page.getByRole('dialog', { name: '个人资料' })).toBeVisible();
});

test.describe('with other features', () => {
  let built: Awaited<ReturnType<typeof bundle>>;
  test.beforeAll(async () => {
    built = await bundle('settingsDialog.tsx');
  });

  test.beforeEach(async ({ page }) => {
    const address = 'http://corvale.test/';
    await page.route(`${address}**`, (route) =>
      route.fulfill({ contentType: 'text/html', body: '<!doctype html><div id="root"></div>' }),
    );
    await page.goto(address);
    await page.addStyleTag({ content: built.styles });
    await page.addScriptTag({ content: built.script });
  });

  test('the mark of the moments follows a change made elsewhere', async ({ page }) => {
    await section(page, '通知');
    const mark = settings(page).getByRole('switch', { name: '朋友圈通知标记' });
    await expect(mark).toBeChecked();
    await page.getByText('关闭朋友圈通知').dispatchEvent('click');
    await expect(mark).not.toBeChecked();
    await mark.click();
    await expect(mark).toBeChecked();
    await page.reload();
    await page.addScriptTag({ content: built.script });
    await section(page, '通知');
    await expect(mark).toBeChecked();
  });

  test('without a secure connection the address is copied too, and the focus stays', async ({ page }) => {
    const copy = settings(page).getByRole('button', { name: '复制web端网址' });
    await copy.click();
    await expect(settings(page).getByRole('status')).toHaveText('网址已复制');
    await expect(copy).toBeFocused();
  });

  test('nothing closes or leaves a certification that is being sent', async ({ page }) => {
    const dialog = settings(page);
    const close = dialog.getByRole('button', { name: '关闭设置' });
    await section(page, '公会认证');
    await dialog.getByRole('button', { name: '提交' }).click();
    await expect(close).toBeDisabled();
    await expect(close).toHaveAttribute('title', '认证资料提交中，请稍候');
    await expect(dialog.getByRole('navigation').locator('button:enabled')).toHaveText(['公会认证']);
    await page.keyboard.press('Escape');
    await dimArea(page);
    await expect(dialog).toBeVisible();

    await page.evaluate(() => window.dispatchEvent(new Event('certified')));
    await expect(close).toBeEnabled();
    await page.keyboard.press('Escape');
    await expect(dialog).toBeHidden();
  });
});
