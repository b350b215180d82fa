import type { Page } from '@playwright/test';
import { uidOf } from '../service/seed/people.ts';
import type { Payload } from '../src/im/wire.ts';
import { box, messages } from './chat.ts';
import { expect, test } from './fixture.ts';

test.use({ serviceOptions: { controlled: true } });

const code = '<img src=x onerror=hacked=1>';
/** Has a remark. */
const friend = '阿鹿';
const group = '晚风电台';
const notice = '每晚八点开麦';

const entry = (page: Page, name: string) =>
  page.locator('.zr-conversationlist-item', { hasText: name }).first();
const wasHacked = (page: Page) => page.evaluate(() => 'hacked' in window);

/** Whatever the service says comes with other texts, wherever they stand. */
async function replaceTexts(page: Page, texts: Record<string, string>): Promise<void> {
  const inside = (text: string) => JSON.stringify(text).slice(1, -1);
  const change = (body: string) =>
    Object.entries(texts).reduce((all, [from, to]) => all.replaceAll(inside(from), inside(to)), body);
  await page.route('**/api/v1/**', async (route) => {
    const response = await route.fetch();
    const isJSON = response.headers()['content-type']?.includes('json');
    await route.fulfill(isJSON ? { response, body: change(await response.text()) } : { response });
  });
  await page.routeWebSocket(/\/ws$/, (socket) => {
    socket.connectToServer().onMessage((message) => socket.send(change(String(message))));
  });
}

/** Every screen that shows what people call themselves, their groups and each other, one after the other. */
const screens: Record<string, (page: Page) => Promise<void>> = {
  'an open chat': async (page) => {
    await entry(page, group).click();
    await expect(messages(page).last()).toBeVisible();
  },
  'people to mention': async (page) => {
    await box(page).pressSequentially('@');
    await expect(page.getByRole('listbox', { name: '提及成员' }).getByRole('option').last()).toBeVisible();
  },
  'chats to forward to': async (page) => {
    await box(page).fill('');
    await page.locator('.zr-message-base-bubble').last().click({ button: 'right' });
    await page.getByRole('menuitem', { name: '转发' }).click();
    await expect(page.getByRole('dialog').getByRole('button', { name: friend }).last()).toBeVisible();
  },
  "a chat's settings": async (page) => {
    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: '设置' }).click();
    await expect(page.getByRole('region', { name: '聊天信息' }).getByText('查看聊天内容')).toBeVisible();
  },
  'the card of a member': async (page) => {
    await page.getByRole('region', { name: '聊天信息' }).getByRole('button', { name: friend }).click();
    await expect(page.getByRole('dialog').getByText('进群方式')).toBeVisible();
  },
  'a friend in the contacts': async (page) => {
    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: /^通讯录/ }).click();
    await page.locator('.zr-contactrow', { hasText: friend }).click();
    await expect(page.getByRole('button', { name: '发消息' })).toBeVisible();
  },
  'the search': async (page) => {
    await page.getByRole('button', { name: /^消息/ }).click();
    await page.getByRole('button', { name: '搜索对话或工会框' }).click();
    await page.getByRole('textbox', { name: '搜索对话或工会框' }).fill(friend);
    await expect(page.locator('.zr-globalsearch-item').first()).toBeVisible();
  },
};

test('names, remarks and notices are shown as they are written', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  const texts = [friend, `${friend}（`, group, notice];
  await replaceTexts(page, Object.fromEntries(texts.map((text) => [text, code + text])));
  await page.reload();
  let seen = '';
  for (const [name, open] of Object.entries(screens)) {
    await test.step(name, async () => {
      await open(page);
      let shown = '';
      // Text of rows that have just come counts once they are painted.
      await expect(async () => {
        shown = await page.locator('body').innerText();
        expect(shown).toContain(code);
      }).toPass({ timeout: 10_000 });
      seen += shown;
    });
  }
  for (const text of texts) expect(seen).toContain(code + text);
  expect(await wasHacked(page)).toBe(false);
});

interface Place {
  name: string;
  top: number;
  height: number;
  isOutside: boolean;
}

/** Where the things stand that somebody uses, once all of them have come. */
async function places(page: Page): Promise<Place[]> {
  let last: Place[] = [];
  await expect(async () => {
    const before = last;
    last = await placesNow(page);
    expect(last).toEqual(before);
  }).toPass({ intervals: [400] });
  return last;
}

async function placesNow(page: Page): Promise<Place[]> {
  await page.evaluate(() => {
    const moving = document
      .getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY);
    return Promise.allSettled(moving.map(({ finished }) => finished));
  });
  return page.locator('button, input, textarea, header, [role=option]').evaluateAll((elements) =>
    elements.map((element) => {
      const { top, right, height } = element.getBoundingClientRect();
      const name = element.getAttribute('aria-label') ?? element.className;
      return { name, top, height, isOutside: right > innerWidth };
    }),
  );
}

/** Lines of two scripts are a little higher than those of one. */
const isAt = (place: Place, usual?: Place) =>
  usual?.isOutside === place.isOutside &&
  Math.abs(usual.top - place.top) < 4 &&
  Math.abs(usual.height - place.height) < 4;

test('10,000 characters in a name move nothing', async ({ corvale }) => {
  // Both times the chat opens at its end.
  const read = { channel_id: 'g_880367', channel_type: 2, unread: 0 };
  await corvale.request('知夏', 'PUT', 'coversation/clearUnread', read);
  const page = await corvale.open('知夏');
  const usual: Place[][] = [];
  for (const open of Object.values(screens)) {
    await open(page);
    usual.push(await places(page));
  }
  const long = { [friend]: friend + 'W'.repeat(10_000), [group]: group + '长'.repeat(10_000) };
  await replaceTexts(page, long);
  await page.reload();
  for (const [index, [name, open]] of Object.entries(screens).entries()) {
    await test.step(name, async () => {
      await open(page);
      const now = await places(page);
      expect(now.length).toBe(usual[index]!.length);
      expect(now.filter((place, at) => !isAt(place, usual[index]![at]))).toEqual([]);
    });
  }
});

const script = 'javascript:hacked=1';
const text = { type: 1, content: code };
const quote = { message_id: '1', message_seq: 1, from_uid: 'x', from_name: code, payload: text };
const bundle = {
  channel_type: 2,
  users: [{ uid: 'x', name: code }],
  msgs: [{ from_uid: 'x', payload: text }],
};
const garbage = { content: null, url: {}, name: [], users: [[]], msgs: [null, 7, {}], mention: 5, reply: [] };
/** Throws wherever it's taken for a text or a number. */
const mute = { toString: null, valueOf: null };
const mutes = Object.fromEntries(
  [...Object.keys(garbage), 'title', 'size', 'second', 'extra', 'from_name'].map((key) => [key, mute]),
);

/** What is sent, and what of it must stand in the chat. */
const forged: [payload: Record<string, unknown>, shown?: string][] = [
  [text, code],
  [{ type: 1, content: `${script} http://a.b/"onmouseover="hacked=1` }, script],
  [{ type: 1, content: '答', reply: quote }, code],
  [{ type: 2, url: script, width: 1e9, height: -5 }],
  [{ type: 3, url: script, width: 'x', height: {} }],
  [{ type: 4, url: script, timeTrad: -1, waveform: code }],
  [{ type: 5, url: script, cover: script, second: 1e12, size: code }],
  [{ type: 6, title: code, address: code, img: script, lng: code, lat: [] }, code],
  [{ type: 7, uid: code, name: code, avatar: script }, code],
  [{ type: 8, url: script, name: `${code}.pdf`, size: code }, code],
  [{ type: 11, ...bundle }, code],
  [{ type: 16, org_name: code, org_id: code, inviter_name: code, code }, code],
  [{ type: 20, from_uid: 'x', from_name: code }, code],
  [{ type: 1002, content: '{0} 加入了群聊', extra: [{ uid: 'x', name: code }] }, code],
  [{ type: 4711, content: code }],
  ...[1, 2, 3, 4, 5, 6, 7, 8, 11, 12, 13, 16, 20, 1002, 1009].flatMap((type): [Record<string, unknown>][] => [
    [{ ...garbage, type }],
    [{ ...mutes, type }],
  ]),
  // At the end, since it plays only in sight.
  [{ type: 12, url: 'file/evil.json', placeholder: code, format: 'lim' }],
];

/** Holds script where players look for some, and asks for a style sheet. */
const still = (k: unknown) => ({ a: 0, k, x: 'window.hacked=1' });
const place = {
  o: still(100),
  r: still(0),
  p: still([50, 50, 0]),
  a: still([0, 0, 0]),
  s: still([100, 100, 100]),
};
const animation = {
  v: '5.5.0',
  fr: 30,
  ip: 0,
  op: 30,
  w: 100,
  h: 100,
  assets: [{ id: 'a', w: 10, h: 10, u: '', p: script, e: 1 }],
  fonts: { list: [{ fName: 'F', fFamily: 'serif', fPath: 'https://evil.invalid/all.css', origin: 1 }] },
  layers: [{ ty: 2, refId: 'a', ks: place, ip: 0, op: 30, st: 0 }],
};

test('messages of any kind with anything in them are shown, and never run', async ({ corvale }) => {
  const page = await corvale.open('知夏');
  await page.route('**/file/evil.json', (route) => route.fulfill({ json: animation }));
  const asked: string[] = [];
  page.on('request', (request) => asked.push(request.url()));
  await entry(page, '小满').click();
  await expect(messages(page).last()).toBeVisible();

  const say = (payload: Payload | string) =>
    corvale.control!.sendMessage(uidOf('小满'), uidOf('知夏'), 1, payload);
  for (const [index, [payload]] of forged.entries()) {
    say(payload as Payload);
    say(`之后${index}。`);
  }
  const rows = messages(page);
  await expect(rows.last()).toContainText(`之后${forged.length - 1}。`);
  await expect(page.locator('.zr-lottie image').first()).toBeAttached();
  const drawn = await rows.evaluateAll((all) =>
    all.map(({ textContent, childElementCount }) => ({
      words: textContent ?? '',
      isDrawn: childElementCount > 0,
    })),
  );
  const missing = forged.filter(([, shown = ''], index) => {
    const row = drawn[drawn.findIndex(({ words }) => words.includes(`之后${index}。`)) - 1];
    return !row?.isDrawn || !row.words.includes(shown);
  });
  expect(missing).toEqual([]);
  expect(await wasHacked(page)).toBe(false);
  expect(asked.filter((address) => address.includes('evil.invalid'))).toEqual([]);
});

/** Whatever can be pressed, but stands beyond the window's edge. */
const buttonsPushedOut = (page: Page) =>
  page
    .locator('button:visible')
    .evaluateAll((all) =>
      all
        .filter((one) => !one.closest('[inert]') && one.getBoundingClientRect().right > innerWidth)
        .map((one) => one.outerHTML.slice(0, 200)),
    );

test.describe('in halls and moments', () => {
  const startAt = Date.parse('2026-03-04T20:35:00+08:00');
  const samples = ['hall', 'reports', 'guild', 'finance', 'moments'];
  test.use({ serviceOptions: { controlled: true, samples, startAt } });

  test('what others write there is shown as it is written, however long', async ({ corvale }) => {
    const thanks = { title: code, today_waves: '1', week_waves: '2', remarks: '记得喝水' };
    const toMe = { ...thanks, target_uids: [uidOf('江晚')], request_id: 'thanks', schema_version: 1 };
    await corvale.request('阿鹿', 'POST', 'hall/groups/g_880367/thanks', toMe);
    const page = await corvale.open('江晚');
    const places: [where: string, texts: string[], open: () => Promise<void>][] = [
      ['the list of chats', ['苍屿公会'], async () => {}],
      [
        'thanks',
        ['记得喝水'],
        async () => {
          await entry(page, group).click();
          await expect(messages(page).last()).toBeVisible();
          await page.getByRole('button', { name: /^一键感谢/ }).click();
        },
      ],
      [
        'reports',
        ['新人首麦，带练一小时'],
        async () => {
          await page.getByRole('button', { name: '排档功能', exact: true }).click();
          await page.getByRole('menuitem', { name: '所有报备' }).click();
        },
      ],
      [
        'moments',
        ['周五夜场的灯终于调好了', '灯下面的话筒像在发光', '潮汐文创园'],
        async () => {
          await page.keyboard.press('Escape');
          await page.getByRole('button', { name: /^朋友圈/ }).click();
        },
      ],
      ['rules', ['麦序时薪'], () => page.getByRole('button', { name: '福利规则' }).click()],
    ];
    const texts = places.flatMap(([, texts]) => texts);
    const hostile = (text: string) => `${code}${'W'.repeat(500)}${text}`;
    await replaceTexts(page, Object.fromEntries(texts.map((text) => [text, hostile(text)])));
    await page.reload();
    for (const [where, texts, open] of places) {
      await test.step(where, async () => {
        await open();
        for (const text of texts) await expect(page.getByText(hostile(text)).first()).toBeAttached();
        await expect.poll(() => buttonsPushedOut(page)).toEqual([]);
      });
    }
    expect(await wasHacked(page)).toBe(false);
  });
});
