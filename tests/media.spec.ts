import type { Locator, Page } from '@playwright/test';
import { uidOf } from '../service/seed/people.ts';
import { photoWithPlace } from '../service/testing/photoWithPlace.ts';
import { box, message, openChat } from './chat.ts';
import { expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

const { photo, without } = photoWithPlace();
const pictures = (page: Page) => page.getByRole('button', { name: '查看图片' });

async function sendPicture(page: Page): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '图片', exact: true }).click();
  await (await chooser).setFiles({ name: 'IMG 1.jpg', mimeType: 'image/jpeg', buffer: photo });
  const dialog = page.getByRole('dialog', { name: '发送图片' });
  await dialog.getByRole('button', { name: '发送' }).click();
  await expect(dialog).toBeHidden();
}

// A chat of two without any history.
test.beforeEach(({ corvale }) => {
  corvale.control!.sendMessage(uidOf('白榆'), uidOf('知夏'), 1, '在吗');
});

test('a photo reaches the other as it was, but for the place where it was taken, and both still have it after a reload', async ({
  corvale,
}) => {
  const [page, other] = await Promise.all([corvale.open('知夏'), corvale.open('白榆')]);
  await openChat(page, '白榆');
  await openChat(other, '知夏');
  await sendPicture(page);
  await expect(pictures(other)).toBeVisible();
  // Who has sent one goes on writing.
  await expect(box(page)).toBeFocused();

  for (const [reader, friend] of [
    [page, '白榆'],
    [other, '知夏'],
  ] as const) {
    await reader.reload();
    await openChat(reader, friend);
    const picture: Locator = pictures(reader).locator('img');
    await expect
      .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBeGreaterThan(0);
    const stored = await reader.request.get(await picture.evaluate((image: HTMLImageElement) => image.src));
    expect((await stored.body()).equals(without)).toBe(true);
  }
});

test('pictures that a broken line kept away come with the next one', async ({ corvale }) => {
  const page = await corvale.open('白榆');
  let isBroken = true;
  await page.route(/filename=image|file-types/, (route) => (isBroken ? route.abort() : route.fallback()));
  const [me, friend] = [uidOf('知夏'), uidOf('白榆')];
  const own = await corvale.open('知夏');
  await openChat(own, '白榆');
  await sendPicture(own);
  await openChat(page, '知夏');
  await expect(page.getByTitle('图片加载失败，点击重试')).toBeVisible();
  corvale.control!.sendMessage(me, friend, 1, { type: 8, name: '合同.pdf', size: 10, url: 'file/none.pdf' });
  const sign = page.locator('.zr-message-file-type');
  const width = () => sign.evaluate((image: HTMLImageElement) => image.complete && image.naturalWidth);
  await expect.poll(width).toBe(0);
  isBroken = false;
  corvale.control!.dropConnections();
  await expect.poll(width).toBeGreaterThan(0);
  await expect(pictures(page).locator('img')).toBeVisible();
});

test('pictures of a chat that was left hold up no other', async ({ corvale }) => {
  const control = corvale.control!;
  const [me, friend] = [uidOf('知夏'), uidOf('南栖')];
  // More than a browser loads at once, all in sight.
  for (let index = 0; index < 8; index++)
    control.sendMessage(friend, me, 1, { type: 2, url: `file/${index}.png`, width: 100, height: 40 });
  const { release } = control.next('GET file/', 'hold', 8);
  const page = await corvale.open('知夏');
  await openChat(page, '南栖');
  const loading = () => control.requests.filter(({ path }) => path.startsWith('file/')).length;
  await expect.poll(loading).toBe(6);
  await openChat(page, '白榆');
  await expect(message(page, '在吗')).toBeVisible();
  release();
});

test('a picture that is closed before anything is seen of it leaves the page free', async ({ corvale }) => {
  const me = uidOf('知夏');
  corvale.control!.sendMessage(uidOf('白榆'), me, 1, {
    type: 2,
    url: `users/${me}/avatar`,
    width: 300,
    height: 200,
  });
  const page = await corvale.open('知夏');
  await openChat(page, '白榆');
  const closed = page.evaluate(async () => {
    const { requestAnimationFrame } = window;
    await new Promise<void>((resolve) => {
      new MutationObserver((_, observer) => {
        const mask = document.querySelector<HTMLElement>(
          '.ant-image-preview-fade-appear-active > [class*=mask]',
        );
        if (!mask) return;
        observer.disconnect();
        // As on a busy machine: no frame is drawn between its coming and its going.
        window.requestAnimationFrame = (act) => {
          queueMicrotask(() => act(performance.now()));
          return 0;
        };
        mask.click();
        setTimeout(resolve, 50);
      }).observe(document.body, { subtree: true, childList: true, attributes: true });
    });
    window.requestAnimationFrame = requestAnimationFrame;
  });
  await pictures(page).click();
  await closed;
  await expect(page.locator('.ant-image-preview')).toHaveCount(0);
  await expect(box(page)).toBeFocused();
});

test('what is deleted before it has left is never sent', async ({ corvale }) => {
  const control = corvale.control!;
  const [page, other] = await Promise.all([corvale.open('知夏'), corvale.open('白榆')]);
  await openChat(page, '白榆');
  await openChat(other, '知夏');
  const deleteRow = async (bubble: Locator) => {
    await bubble.click({ button: 'right' });
    await page.getByRole('menuitem', { name: '多选' }).click();
    await page.getByRole('button', { name: '删除' }).click();
    await expect(bubble).toHaveCount(0);
  };

  const address = control.next('GET file/upload', 'hold');
  await sendPicture(page);
  await address.matched;
  await deleteRow(pictures(page));
  address.release();
  // Would arrive after the first one.
  await sendPicture(page);
  await expect(pictures(other)).toBeVisible();
  const uploads = control.requests.filter(
    ({ method, path }) => method === 'POST' && path.startsWith('file/'),
  );
  expect(uploads).toHaveLength(1);

  await page.context().setOffline(true);
  control.dropConnections(uidOf('知夏'));
  // It waits for the line, like the texts.
  await sendPicture(page);
  for (const text of ['说错了', '说对了']) {
    await box(page).fill(text);
    await box(page).press('Enter');
  }
  await deleteRow(message(page, '说错了').locator('.zr-message-base-bubble'));
  await page.context().setOffline(false);
  await expect(message(other, '说对了')).toBeVisible({ timeout: 20_000 });
  for (const reader of [page, other]) {
    await expect(pictures(reader)).toHaveCount(2);
    await expect(message(reader, '说错了')).toHaveCount(0);
  }
});

test('messages of somebody who no longer exists cost a few requests, however long one scrolls', async ({
  corvale,
}) => {
  const control = corvale.control!;
  for (let number = 1; number <= 120; number += 1) {
    control.sendMessage(number % 2 ? 'u_gone' : uidOf('南栖'), 'g_880214', 2, `旧事第${number}件`);
  }
  const page = await corvale.open('知夏');
  await openChat(page, '苍屿公会 · 运营群');
  await expect(message(page, '旧事第')).not.toHaveCount(0);
  await page.locator('#viewport').hover();
  const end = Date.now() + 10_000;
  for (let turn = 0; Date.now() < end; turn += 1) {
    await page.mouse.wheel(0, turn % 20 < 10 ? -400 : 400);
    await page.evaluate(() => new Promise(requestAnimationFrame));
  }
  const asked = control.requests.filter(({ path }) => path.includes('u_gone') && !path.endsWith('avatar'));
  expect(asked.length).toBeLessThan(6);
});
