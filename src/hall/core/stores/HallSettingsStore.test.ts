import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { HallApiClient } from '../api/HallApiClient';
import { HallApiError } from '../api/HallApiError';
import type { HallGroupSettings, HallPublicSetting, HallSettingsOptions } from '../records/settings';
import { HallSettingsStore } from './HallSettingsStore';

const settingsOf = (config_version: string, fight_enabled = false, can_edit_queue = true) =>
  ({
    config_version,
    options_version: '1',
    permissions: { can_edit_queue },
    queue_mode: { enabled: true, version: '1' },
    queue: { version: config_version, publish_insert: { fight_enabled } },
    top_card: { version: '1', types: [] },
  }) as unknown as HallGroupSettings;
const publicOf = (version: string, welcome_text = '') =>
  ({ version, welcome_text }) as unknown as HallPublicSetting;

/** Requests that are answered by hand, in any order. */
function held<Answer>() {
  const waiting: { resolve: (answer: Answer) => void }[] = [];
  const ask = vi.fn(() => new Promise<Answer>((resolve) => waiting.push({ resolve })));
  return { ask, waiting };
}

const answer = <Value>(value: Value) => vi.fn(async (..._sent: unknown[]) => value);
const refuse = (status: number, code = 'X', details = {}) =>
  vi.fn(() => Promise.reject(new HallApiError(status, code, '被拒绝', '', details)));

let repository: Record<string, ReturnType<typeof vi.fn>>;
let store: HallSettingsStore;
const fights = () => store.getState().settings?.queue.publish_insert.fight_enabled;

beforeEach(async () => {
  vi.useFakeTimers();
  repository = {
    getSettings: answer(settingsOf('10')),
    getPublicSetting: answer(publicOf('4')),
    getOptions: answer({ options_version: '1' } as HallSettingsOptions),
  };
  store = new HallSettingsStore('g', repository as unknown as HallApiClient);
  await store.load();
});
afterEach(() => vi.useRealTimers());

it('never shows an answer that was on its way while something was saved', async () => {
  const { ask, waiting } = held<HallGroupSettings>();
  repository.getSettings = ask;
  repository.updateQueue = answer({ ...settingsOf('11', true), updated_at: '' });
  const seen = new Set<boolean | undefined>();
  const reading = store.reloadSettings();
  const writing = store.updateQueue({ publish_insert: { fight_enabled: true } });
  await vi.waitFor(() => expect(fights()).toBe(true));
  store.subscribe(() => seen.add(fights()));
  waiting[0].resolve(settingsOf('10', false));
  await reading;
  await vi.waitFor(() => expect(waiting).toHaveLength(2));
  waiting[1].resolve(settingsOf('11', true));
  await writing;
  expect(seen).toEqual(new Set([true]));
  expect(repository.updateQueue.mock.lastCall?.[2]).toBe('10');
});

describe('of two reads', () => {
  const readBoth = async (first: HallGroupSettings, second: HallGroupSettings) => {
    const { ask, waiting } = held<HallGroupSettings>();
    repository.getSettings = ask;
    const all = store.reloadAll();
    const one = store.reloadSettings();
    waiting[1].resolve(second);
    await one;
    waiting[0].resolve(first);
    await all;
    return store.getState().settings!;
  };

  it('the one that began later stays, when both bring the same version', async () => {
    const shown = await readBoth(settingsOf('12', false), settingsOf('12', true));
    expect(shown.queue.publish_insert.fight_enabled).toBe(true);
  });

  it('the newer version wins, but not with rights from before', async () => {
    const shown = await readBoth(settingsOf('13', true, true), settingsOf('12', false, false));
    expect(shown).toMatchObject({ config_version: '13', permissions: { can_edit_queue: false } });
  });
});

it('takes a saved public setting only when it is newer', async () => {
  repository.updatePublicSetting = answer(publicOf('5', '欢迎'));
  await store.updatePublic({ welcome_text: '欢迎' });
  expect(store.getState().publicSetting?.welcome_text).toBe('欢迎');
  repository.updatePublicSetting = answer(publicOf('5', '旧'));
  await store.updatePublic({ welcome_text: '旧' });
  expect(store.getState().publicSetting?.welcome_text).toBe('欢迎');
});

it('reads again after a conflict, and tells the caller all the same', async () => {
  repository.updateQueue = refuse(409);
  repository.getSettings = answer(settingsOf('15', true));
  await expect(store.updateQueue({})).rejects.toMatchObject({ status: 409 });
  expect(store.getState()).toMatchObject({ errorScope: 'queue', savingKeys: [] });
  expect(fights()).toBe(true);
});

it('writes asked for at once go one after another, each based on the one before; a change by others is a conflict', async () => {
  let version = 10;
  repository.updateQueue = vi.fn(async (_group, _changes, base) => {
    if (base !== String(version)) throw new HallApiError(409, 'X', '冲突');
    version += 1;
    return { ...settingsOf(String(version)), updated_at: '' };
  });
  const changes = { other: { buy8_enabled: true } };
  const write = () =>
    store
      .updateQueue(changes, '10')
      .then(() => 'saved')
      .catch(({ status }) => status);
  expect(await Promise.all([write(), write(), write()])).toEqual(['saved', 'saved', 'saved']);
  version = 20;
  expect(await Promise.all([write(), write()])).toEqual([409, 409]);
});

it('drops everything when the group is lost', async () => {
  repository.updateQueue = refuse(403, 'HALL_NOT_MEMBER');
  repository.getSettings = refuse(403, 'HALL_NOT_MEMBER');
  await expect(store.updateQueue({})).rejects.toThrow();
  expect(store.getState()).toMatchObject({ settings: null, publicSetting: null, loaded: false });
});

it('refuses to change what is no longer there, and looks again', async () => {
  repository.getSettings.mockClear();
  await expect(store.updateTopType('gone', {})).rejects.toThrow('置顶卡类型不存在，请刷新后重试');
  expect(repository.getSettings).toHaveBeenCalledOnce();
});

it.each([
  [0.2, 1000],
  ['soon', 1000],
  [7, 7000],
])('after "too many requests" with %s it waits %i ms', async (retry_after_seconds, wait) => {
  repository.updateQueue = refuse(429, 'HALL_RATE_LIMITED', { retry_after_seconds });
  await expect(store.updateQueue({})).rejects.toThrow();
  vi.advanceTimersByTime(wait - 1);
  expect(store.isRateLimited('queue')).toBe(true);
  vi.advanceTimersByTime(51);
  expect(store.isRateLimited('queue')).toBe(false);
  expect(store.getState()).toMatchObject({ error: null, errorScope: null });
});

it('says what is being saved, with all that belongs to it', async () => {
  const { ask, waiting } = held();
  repository.updateQueue = ask;
  const writing = store.updateQueue({});
  expect(['queue', 'queue:copy', 'queue.other', 'queues', 'mode'].map((key) => store.isSaving(key))).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
  waiting[0].resolve(settingsOf('11'));
  await writing;
  expect(store.isSaving('queue')).toBe(false);
});

it('reads once more when the options belong to other settings', async () => {
  repository.getSettings = answer({ ...settingsOf('20'), options_version: '2' });
  const options = ['1', '2'].map((options_version) => ({ options_version }));
  repository.getOptions = vi.fn(async () => options.shift());
  await store.reloadAll();
  expect(store.getState().loaded).toBe(true);
  expect(repository.getOptions).toHaveBeenCalledTimes(2);
});
