import { expect, type Locator, type Page } from '@playwright/test';
import { uidOf } from '../../service/seed/people.ts';
import { type Chat, coming, type HeldChat, Person, staying } from './Person.ts';

const PATIENCE_MS = 40_000;
const acts = {
  write: 4,
  open: 3,
  mention: 1,
  forward: 1,
  revoke: 1,
  mute: 1,
  leave: 1,
  reload: 1,
} as const;
type Act = keyof typeof acts;
const drawn = Object.entries(acts).flatMap(([act, times]) => Array<Act>(times).fill(act as Act));

/** The number of the message in a row, by the row's id. */
const numberOf = (id: string) => id.replace('message-', '');

/** Uses a real page, by what is seen there. */
export class PagePerson extends Person {
  done = 0;
  /** What couldn't be done, and why. */
  readonly missed: string[] = [];
  private page!: Page;
  private chats: Chat[] = [];
  private chat?: Chat;
  private readonly sent: { no: string; text: string; chat: Chat }[] = [];

  async connect(): Promise<void> {
    this.page = await this.corvale.open(this.name);
    this.page.setDefaultTimeout(10_000);
    await expect(this.entry(staying)).toBeVisible({ timeout: PATIENCE_MS });
    const friends = new Set(this.friends.map(uidOf));
    this.chats = (await this.heldChats()).filter(({ id }) => friends.has(id));
  }

  async act(): Promise<void> {
    const act = this.chat ? this.dice.pick(drawn) : 'open';
    try {
      await this[act]();
      this.done += 1;
    } catch (failure) {
      // The list moves, a menu closes, the service is away: people try something else.
      this.missed.push(`${this.name}: ${act}: ${(failure as Error).message}`);
      await this.page.keyboard.press('Escape');
    }
  }

  async check(): Promise<void> {
    // Nothing may be left out now.
    this.page.setDefaultTimeout(PATIENCE_MS);
    await this.arrived();
    if (this.chat) await this.compareMessages(this.chat);
    await this.page.getByRole('button', { name: '通讯录' }).click();
    await this.page.getByRole('button', { name: '消息' }).click();
    await this.compareList();
    for (const chat of await this.heldChats()) {
      await this.open(chat);
      await this.compareMessages(chat);
    }
  }

  /** Also what is still on its way reaches the service, and only once. */
  private async arrived(): Promise<void> {
    const wrong = async () => {
      const chats = [...new Set(this.sent.map(({ chat }) => chat))];
      const held = (await Promise.all(chats.map((chat) => this.held(chat)))).flat();
      const numbers = new Set(held.map(({ no }) => no));
      const texts = held.filter(({ from }) => from === this.uid).map(({ text }) => text);
      return this.sent.flatMap(({ no, text, chat }) => {
        if (!numbers.has(no)) return `lost in ${chat.name}: ${text}`;
        return texts.indexOf(text) === texts.lastIndexOf(text) ? [] : `doubled: ${text}`;
      });
    };
    await expect.poll(wrong, { timeout: PATIENCE_MS, message: `sent by ${this.name}` }).toEqual([]);
  }

  private async compareMessages(chat: Chat): Promise<void> {
    const { page } = this;
    const end = page.getByRole('button', { name: '回到最新消息' });
    const again = page.getByRole('button', { name: '重试' });
    await expect(async () => {
      if (await again.isVisible()) await again.click();
      if (await end.isVisible()) await end.click();
      const rows = await page
        .locator('.zr-message-item')
        .evaluateAll((all) => all.map(({ id, textContent }) => ({ id, text: textContent ?? '' })));
      const shown = rows
        .filter(({ id }) => !/^(time|message-split)-/.test(id))
        .map(({ id, text }) => `${numberOf(id)}${text.includes('撤回了一条消息') ? ' revoked' : ''}`);
      const held = (await this.held(chat)).map(({ no, revoked }) => `${no}${revoked ? ' revoked' : ''}`);
      expect(shown.length).toBeGreaterThan(0);
      expect(shown).toEqual(held.slice(-shown.length));
    }, `${this.name} sees what is held of ${chat.name}`).toPass({ timeout: PATIENCE_MS });
  }

  private async compareList(): Promise<void> {
    const line = ({ name, unread, mentioned }: HeldChat) => `${name} ${unread}${mentioned ? ' @' : ''}`;
    await expect(async () => {
      const shown = await this.page.locator('.zr-conversationlist-item').evaluateAll((rows) =>
        rows.map((row) => ({
          name: row.querySelector('.zr-conversationlist-title')?.textContent ?? '',
          unread: Number.parseInt(row.querySelector('.zr-badge')?.textContent ?? '0', 10),
          mentioned: !!row.textContent?.includes('[有人@我]'),
        })),
      );
      const held = (await this.heldChats()).map((chat) => ({ ...chat, unread: Math.min(chat.unread, 99) }));
      expect(shown.map(line).sort()).toEqual(held.map(line).sort());
      // All that was refused for a while has gone out since.
      await expect(this.page.getByText('[发送失败]')).toHaveCount(0);
      const all = held.reduce((sum, { unread }) => sum + unread, 0);
      const badge = this.page.locator('.zr-main-sider-item', { hasText: '消息' }).locator('.zr-badge');
      if (all > 0) await expect(badge).toHaveText(all > 99 ? '99+' : String(all));
      else await expect(badge).toHaveCount(0);
    }, `${this.name} sees the list that is held`).toPass({ timeout: PATIENCE_MS });
  }

  private entry({ name }: Chat): Locator {
    const title = this.page.locator('.zr-conversationlist-title').getByText(name, { exact: true });
    return this.page.locator('.zr-conversationlist-item').filter({ has: title });
  }

  private get box(): Locator {
    return this.page.getByPlaceholder('请输入消息...');
  }

  private async open(chat = this.anyChat()): Promise<void> {
    this.chat = undefined;
    await this.entry(chat).dispatchEvent('click');
    await expect(this.page.locator('.zr-chat-conversation-header-name')).toHaveText(chat.name);
    await expect(this.box).toBeVisible();
    this.chat = chat;
  }

  private anyChat(): Chat {
    return this.dice.pick([staying, coming, this.dice.pick(this.chats)]);
  }

  private async write(): Promise<void> {
    const text = this.newText();
    await this.box.fill(text);
    await this.send(text);
  }

  private async send(text: string): Promise<void> {
    await this.box.press('Enter');
    const own = this.page.locator('.zr-message-base-send');
    const row = this.page.locator('.zr-message-item', { hasText: text }).filter({ has: own });
    this.sent.push({ no: numberOf((await row.getAttribute('id'))!), text, chat: this.chat! });
  }

  private async mention(): Promise<void> {
    if (this.chat!.type === 1) return;
    await this.box.pressSequentially('@');
    await this.page.getByRole('listbox', { name: '提及成员' }).getByRole('option').first().click();
    await this.page.keyboard.type(this.newText());
    await this.send(await this.box.inputValue());
  }

  private async choose(side: 'send' | 'recv', entry: string): Promise<void> {
    const bubbles = this.page.locator(`.zr-message-base-${side} .zr-message-base-bubble`);
    // Their own words aren't written twice, not even by way of somebody else.
    const others = bubbles.filter({ hasNotText: `${this.name}写的` });
    // Not by the mouse, under which rows and messages change places.
    const menu = { bubbles: true, cancelable: true, clientX: 700, clientY: 300 };
    await (side === 'recv' ? others : bubbles)
      .last()
      .evaluate((bubble, where) => bubble.dispatchEvent(new MouseEvent('contextmenu', where)), menu);
    await this.page.getByRole('menuitem', { name: entry }).click();
  }

  private async forward(): Promise<void> {
    await this.choose('recv', '转发');
    const picker = this.page.getByRole('dialog');
    await picker.getByRole('button', { name: this.anyChat().name }).first().click();
    await picker.getByRole('button', { name: /^确认/ }).click();
  }

  private async revoke(): Promise<void> {
    await this.choose('send', '撤回');
  }

  private async mute(): Promise<void> {
    await this.entry(this.anyChat()).click({ button: 'right' });
    await this.page.getByRole('menuitem', { name: /免打扰$/ }).click();
  }

  private async leave(): Promise<void> {
    await this.open(coming);
    this.chat = undefined;
    await this.page.locator('.zr-chat-conversation-header').getByRole('button', { name: '设置' }).click();
    await this.page.getByRole('button', { name: '删除并退出' }).click();
    await this.page.getByRole('dialog').getByRole('button', { name: '确定' }).click();
    await this.comeBack();
  }

  /** Also while there is a clock beside what they wrote: it outlives the page. */
  private async reload(): Promise<void> {
    this.chat = undefined;
    // Once more when the service was away.
    await expect(async () => {
      await this.page.reload();
      await expect(this.entry(staying)).toBeVisible({ timeout: 10_000 });
    }).toPass({ timeout: PATIENCE_MS });
  }
}
