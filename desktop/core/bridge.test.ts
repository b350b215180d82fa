/*
 * Checks what the bridge lets through between the page and the runtime's channel. Each test gets a
 * fake channel from `open`, acts as the page and then looks at what reached the fake.
 */
import { expect, test, vi } from 'vitest';
import { createBridge, type RendererChannel } from './bridge.ts';

/**
 * Listeners are collected, so that a test can fire the events itself.
 */
function open() {
  const listeners: [string, (event: unknown, ...payload: unknown[]) => void][] = [];
  const channel = {
    send: vi.fn(),
    invoke: vi.fn(async () => 'granted'),
    on: vi.fn((name, listener) => listeners.push([name, listener])),
    once: vi.fn(),
  } satisfies RendererChannel;
  // The cast gives up the typed names; otherwise the forbidden ones would not compile.
  const page = createBridge(channel) as unknown as RendererChannel;
  return { channel, page, listeners };
}

test('names outside the table, or in the wrong direction, are refused', async () => {
  const { channel, page } = open();
  // "toString" and "__proto__" are found on ordinary objects by inheritance, so they show that
  // only the table's own names count.
  for (const name of ['shell-run', 'toString', '__proto__', 'update-available', 'get-media-access-status']) {
    page.send(name, 1);
  }
  // "check-update" is a real name, but one that the page sends.
  for (const name of ['shell-run', 'check-update']) {
    page.on(name, () => {});
    page.once(name, () => {});
    await expect(page.invoke(name)).rejects.toThrow();
  }
  for (const operation of Object.values(channel)) expect(operation).not.toHaveBeenCalled();
});

test('listeners get the payload after an event that leads nowhere', async () => {
  const { channel, page, listeners } = open();
  const heard: unknown[] = [];
  page.on('download-progress', (...what) => heard.push(what));
  page.on('download-progress', (...what) => heard.push(what));
  // The event passed in has a `sender`; the empty objects expected below show that it was
  // withheld.
  for (const [, listener] of listeners) listener({ sender: 'the shell' }, 42);
  expect(heard).toEqual([
    [{}, 42],
    [{}, 42],
  ]);
  page.send('conversation-anager-unread-count', 7);
  expect(channel.send).toHaveBeenCalledWith('conversation-anager-unread-count', 7);
  expect(await page.invoke('get-media-access-status', 'camera')).toBe('granted');
});
