import { expect, type Locator, type Page } from '@playwright/test';

/** What browser tests say of chats: `openChat(page, '白榆')`, `say(page, '在吗')`, `message(page, '在吗')`. */

/** A chat's entry in the list, by its whole name. */
export const chat = (page: Page, name: string): Locator =>
  page
    .locator('.zr-conversationlist-item')
    .filter({ has: page.locator('.zr-conversationlist-title').getByText(name, { exact: true }) });

/** Of the open chat. */
export const header = (page: Page): Locator => page.locator('.zr-chat-conversation-header');

export async function openChat(page: Page, name: string): Promise<void> {
  await chat(page, name).click();
  await expect(header(page)).toContainText(name);
}

export const messages = (page: Page): Locator => page.locator('.zr-message-item');

export const message = (page: Page, text: string | RegExp): Locator =>
  messages(page).filter({ hasText: text });

/** Where one writes. */
export const box = (page: Page): Locator => page.getByPlaceholder('请输入消息...');

export async function say(page: Page, text: string): Promise<void> {
  await box(page).fill(text);
  await box(page).press('Enter');
}

/**
 * Call it before what the notice is about. It stands for three seconds, in which a busy machine may not look at the
 * page once from outside: the page itself looks in each frame.
 */
export const told = (page: Page, text: string): Promise<unknown> =>
  page.waitForFunction(
    (text) => [...document.querySelectorAll('.zr-toast')].some((one) => one.textContent?.includes(text)),
    text,
  );

/** Answers the question whether to throw away what was filled in. */
async function answer(page: Page, name: string): Promise<void> {
  const question = page.getByRole('dialog', { name: '放弃已填写的内容？' });
  await question.getByRole('button', { name }).click();
  await expect(question).toBeHidden();
}

export const giveUp = (page: Page): Promise<void> => answer(page, '放弃');
export const goOn = (page: Page): Promise<void> => answer(page, '继续编辑');
