// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZRApp } from '../../../base/Service/ZRApp';
import { StorageService } from '../../../base/Utils/StorageService';
import { im } from '../../../im';
import type { MessageListener } from '../../../im/api';
import { Channel } from '../../../im/Channel';
import type { Message } from '../../../im/Message';
import { useHallAccordionState } from './useHallAccordionState';
import { useHallSettingsStore } from './useHallSettingsStore';

let asked: string[];
/**
 * What the faked service reports about its commands. A test sets it before mounting, because the
 * options are read then.
 */
let cmd_enabled: boolean;
/**
 * The listener registered last. Calling it delivers a command as the chat would.
 */
let hear: MessageListener;
/**
 * Each mount takes a fresh group number, so no test meets what another has stored under its own.
 */
let groups = 0;
let accordion: ReturnType<typeof useHallAccordionState>;

function Screen({ groupNo }: { groupNo: string }) {
  useHallSettingsStore(groupNo);
  accordion = useHallAccordionState(groupNo);
  return null;
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers();
  asked = [];
  cmd_enabled = true;
  vi.spyOn(im.chatManager, 'addCMDListener').mockImplementation((listener) => {
    hear = listener;
  });
  vi.spyOn(ZRApp.apiClient, 'get').mockImplementation(async (path) => {
    // The last part of the path is enough to tell the three reads apart and to check their order.
    asked.push(path.split('/').at(-1)!);
    // One answer serves all three reads: config_version is for the settings, version for the
    // public part and capabilities for the options.
    const part = { version: '1' };
    const parts = { queue_mode: part, queue: part, top_card: part, report: part };
    return { ...part, ...parts, config_version: '6', options_version: '1', capabilities: { cmd_enabled } };
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function mounted() {
  groups += 1;
  const groupNo = `s${groups}`;
  // Advancing the clock inside act lets the promises and React's updates settle before the next
  // check.
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const root = createRoot(document.createElement('div'));
  act(() => root.render(<Screen groupNo={groupNo} />));
  await wait(10);
  expect(asked).toEqual(['settings', 'public', 'options']);
  // Emptied in place, so the tests count only the reads that come after mounting.
  asked.length = 0;
  const changed = (config_version: unknown) => {
    const param = { schema_version: 1, group_no: groupNo, config_version };
    const content = { cmd: 'hallGroupSettingsUpdated', param };
    hear({ channel: new Channel(groupNo, 2), content } as unknown as Message);
  };
  return { wait, changed, root };
}

it('several changes are read once, and those that are known already not at all', async () => {
  const { wait, changed, root } = await mounted();
  // The held version is 6. Of these, 7 is the highest, 5 and 6 don't lower it, and the number 99
  // is ignored because it isn't text. One read of the settings follows.
  for (const version of ['5', '7', '6', 99]) changed(version);
  await wait(1000);
  expect(asked).toEqual(['settings']);
  // The fake still answers with 6, so this command brings nothing newer than what is held and
  // causes no request.
  changed('6');
  await wait(1000);
  expect(asked).toHaveLength(1);
  act(() => root.unmount());
  // Two minutes would hold two polls, so this shows that unmounting ends them.
  await wait(120_000);
  expect(asked).toHaveLength(1);
});

it('a service that sends no such commands is not believed either', async () => {
  cmd_enabled = false;
  const { wait, changed, root } = await mounted();
  // The version is newer than the held 6, so only the missing capability keeps it from being read.
  changed('9');
  await wait(1000);
  expect(asked).toEqual([]);
  act(() => root.unmount());
});

it('remembers which sections are open, each for itself', async () => {
  const { root } = await mounted();
  expect(accordion.expanded).toEqual({ basic: true, queue: false, 'top-card': false, report: false });
  act(() => accordion.toggle('report'));
  act(() => accordion.toggle('basic'));
  expect(accordion.expanded).toMatchObject({ basic: false, report: true });
  expect(localStorage.getItem(`group_settings_accordion::s${groups}`)).toBe('["report"]');
  // With storage refusing writes, toggle must neither throw nor lose the change on the screen.
  vi.spyOn(StorageService.shared, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  act(() => accordion.toggle('queue'));
  expect(accordion.expanded).toMatchObject({ queue: true, report: true });
  act(() => root.unmount());
});
