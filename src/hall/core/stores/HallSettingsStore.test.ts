/*
 * Checks the settings store against a repository of mocks: which answer stays when reads and
 * writes overlap, what becomes of a write that was overtaken or got no answer, and how errors,
 * rate limits and saving marks show in the state. Before each test a new store loads settings of
 * version 10 and a public setting of version 4, and the tests then swap single repository methods.
 * The clock is faked, so timeouts and waiting times pass only when a test moves it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { HallApiClient } from '../api/HallApiClient';
import { HallApiError } from '../api/HallApiError';
import type { HallHttpClient } from '../api/HallRequests';
import type { HallGroupSettings, HallPublicSetting, HallSettingsOptions } from '../records/settings';
import { HallSettingsStore } from './HallSettingsStore';

/**
 * One version serves both the whole settings and their queue, as writes of the queue are based on
 * `queue.version`; the other parts stay at 1.
 */
const settingsOf = (config_version: string, fight_enabled = false, can_edit_queue = true) =>
  ({
    config_version,
    options_version: '1',
    permissions: { can_edit_queue },
    queue_mode: { enabled: true, version: '1' },
    queue: { version: config_version, publish_insert: { fight_enabled } },
    top_card: { version: '1', types: [] },
    report: { version: '1', statistic_types: [] },
  }) as unknown as HallGroupSettings;
const publicOf = (version: string, welcome_text = '') =>
  ({ version, welcome_text }) as unknown as HallPublicSetting;

/** Requests that are answered by hand, in any order. */
function held<Answer>() {
  // In the order of the requests: `waiting[0]` belongs to the first call of `ask`, whichever is
  // answered first.
  const waiting: { resolve: (answer: Answer) => void }[] = [];
  const ask = vi.fn(() => new Promise<Answer>((resolve) => waiting.push({ resolve })));
  return { ask, waiting };
}

const answer = <Value>(value: Value) => vi.fn(async (..._sent: unknown[]) => value);
/**
 * The rejection is made at the call and not here, so none is left unhandled while the mock waits
 * for its turn.
 */
const refuse = (status: number, code = 'X', details = {}) =>
  vi.fn(() => Promise.reject(new HallApiError(status, code, '被拒绝', '', details)));

let repository: Record<string, ReturnType<typeof vi.fn>>;
let store: HallSettingsStore;
const fights = () => store.getState().settings?.queue.publish_insert.fight_enabled;

beforeEach(async () => {
  vi.useFakeTimers();
  // Settings and options both name options version 1, so the first load ends with `loaded` true
  // and needs no second read.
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
  // Only from here on, when the saved value is shown: a single publish with the old value would
  // add false to the set.
  store.subscribe(() => seen.add(fights()));
  // The held `config_version` is still 10, since a write's answer replaces just its own part. This
  // answer of the same version is turned away because the write has raised the least accepted
  // version to 11.
  waiting[0].resolve(settingsOf('10', false));
  await reading;
  // The write reads the settings afresh, but only after the read that was already running has
  // ended.
  await vi.waitFor(() => expect(waiting).toHaveLength(2));
  waiting[1].resolve(settingsOf('11', true));
  await writing;
  expect(seen).toEqual(new Set([true]));
  expect(repository.updateQueue.mock.lastCall?.[2]).toBe('10');
});

describe('of two reads', () => {
  const readBoth = async (first: HallGroupSettings, second: HallGroupSettings) => {
    // `reloadAll` asks first and `reloadSettings` second, and they don't share a request.
    // Answering `waiting[1]` first lets the earlier read come in last.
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
    // The earlier read brings 13 after the later one has brought 12: its content is taken, while
    // the permissions of the later read are kept.
    const shown = await readBoth(settingsOf('13', true, true), settingsOf('12', false, false));
    expect(shown).toMatchObject({ config_version: '13', permissions: { can_edit_queue: false } });
  });
});

it('takes a saved public setting only when it is newer', async () => {
  repository.updatePublicSetting = answer(publicOf('5', '欢迎'));
  await store.updatePublic({ welcome_text: '欢迎' });
  expect(store.getState().publicSetting?.welcome_text).toBe('欢迎');
  // Version 5 again: a write's answer has no read number that could settle a tie, so the held
  // setting stays.
  repository.updatePublicSetting = answer(publicOf('5', '旧'));
  await store.updatePublic({ welcome_text: '旧' });
  expect(store.getState().publicSetting?.welcome_text).toBe('欢迎');
});

describe('when somebody else has changed the same part', () => {
  /** A service that refuses whatever isn't based on its last version, and has one change of its own on the way. */
  const overtake = (changes: object, version = '11') => {
    // The store still holds version 10, so its first write is based on that and gets refused.
    let held = settingsOf(version);
    Object.assign(held.queue.publish_insert, changes);
    repository.getSettings = vi.fn(async () => held);
    repository.updateQueue = vi.fn(async (_group, { publish_insert }, base) => {
      if (base !== held.queue.version) throw new HallApiError(409, 'X', '冲突');
      const next = settingsOf(String(Number(base) + 1));
      // The stored rules first and the sent ones over them: fields that a write doesn't name
      // survive it.
      Object.assign(next.queue.publish_insert, held.queue.publish_insert, publish_insert);
      held = next;
      return { ...next, updated_at: '' };
    });
  };
  const rules = () => store.getState().settings?.queue.publish_insert;

  it('another field goes again, and both stay', async () => {
    overtake({ task_value: '3.00' });
    // Base 10 is refused, the read brings 11 with the task value, and the second try on 11 leads
    // to 12 with both fields.
    await store.updateQueue({ publish_insert: { fight_enabled: true } }, '10');
    expect(rules()).toEqual({ fight_enabled: true, task_value: '3.00' });
  });

  it('the same field is refused, and shown as it is now; whoever has seen that may change it', async () => {
    overtake({ task_value: '3.00' });
    const write = (seen: string) => store.updateQueue({ publish_insert: { task_value: '9.00' } }, seen);
    await expect(write('10')).rejects.toMatchObject({ status: 409 });
    expect(store.getState()).toMatchObject({ errorScope: 'queue', savingKeys: [] });
    expect(rules()?.task_value).toBe('3.00');
    // The refusal has left version 11 in the store. This write makes it 12, and the next one 13,
    // though it still names 11 as seen.
    await write('11');
    expect(rules()?.task_value).toBe('9.00');
    // Typed on in the same field: its author knows what he has stored himself.
    await store.updateQueue({ publish_insert: { task_value: '95.00' } }, '11');
    expect(rules()?.task_value).toBe('95.00');
    // He doesn't know what a colleague has put there after that.
    overtake({ task_value: '4.00' }, '14');
    // The store holds 13 and the service 14, so the write is refused, and the new read shows a
    // value that this user neither saw nor wrote.
    await expect(write('11')).rejects.toMatchObject({ status: 409 });
    expect(rules()?.task_value).toBe('4.00');
  });

  it('one’s own list is no colleague’s, in whatever order the service writes it, also after a lost answer', async () => {
    overtake({});
    // Kept before `save` puts its own mock in front, which passes each write on to this one.
    const service = repository.updateQueue as unknown as (...sent: unknown[]) => Promise<unknown>;
    const save = async (value: string, isLost = false) => {
      const item = { key: value, name: value, value, enabled: true, sort_order: 0 };
      repository.updateQueue = vi.fn(async (group, _changes, base) => {
        // The same fields in reverse order: a comparison that depends on key order would take the
        // user's own list for somebody else's.
        const turned = Object.fromEntries(Object.entries(item).reverse());
        const task_assignment = { items: [turned], schema_version: 1 };
        const answer = await service(group, { publish_insert: { task_assignment } }, base);
        // Thrown after the service has stored the list, so the write can only succeed by finding
        // it in the next read.
        if (isLost) throw new HallApiError(0, 'X', '');
        return answer;
      });
      const task_assignment = { schema_version: 1 as const, items: [item] };
      // Each save names version 10 as seen, however far the service has come; the last one also
      // has to accept the version whose answer was lost.
      await store.updateQueue({ publish_insert: { task_assignment } }, '10');
      expect(rules()?.task_assignment.items[0]?.value).toBe(value);
    };
    await save('1');
    await save('2');
    await save('3', true);
    await save('4');
  });

  it('copied rules are never sent again', async () => {
    overtake({ task_value: '3.00' });
    repository.copyQueue = refuse(409);
    await expect(store.copyQueue('h', '1', ['other'], '10')).rejects.toMatchObject({ status: 409 });
    expect(repository.copyQueue).toHaveBeenCalledOnce();
  });
});

it.each([
  ['no answer came', 0],
  ['a gateway answered in its place', 502],
])('a new type whose creation was heard of by nobody is found in the list: %s', async (_, status) => {
  const fields = { name: '礼物', method: 'text', business_unit: 'record' } as const;
  const created = settingsOf('11');
  const type = { ...fields, type_id: 's1', version: '2', collect_screenshot: true, enabled: true };
  // Report version 1 had no types, so this one counts as made since then. For a write that starts
  // from version 2 it was there before, and proves nothing.
  created.report = { version: '2', statistic_types: [type] };
  repository.createStatistic = refuse(status);
  repository.getSettings = answer(created);
  expect((await store.createStatistic(fields, '1')).report.statistic_types).toEqual([type]);
  // The same again is another one now, and this time it wasn't made.
  await expect(store.createStatistic(fields, '2')).rejects.toMatchObject({ status });
});

it('doesn’t wait for ever behind an answer that a broken line has swallowed', async () => {
  const silence = () => new Promise<never>(() => {});
  const unheard = new HallApiClient({ get: silence } as unknown as HallHttpClient);
  // A real client over a silent connection, so the read has to be given up by the client itself.
  repository.getSettings.mockImplementationOnce(() => unheard.getSettings('g'));
  repository.updateQueue = answer({ ...settingsOf('11', true), updated_at: '' });
  repository.updateQueue.mockImplementationOnce(silence);
  // Caught at once, as the rejection comes while the clock is being moved and nobody awaits it
  // yet.
  const reading = store.reloadSettings().catch(() => 'given up');
  const lost = store.updateQueue({ other: {} }).catch(() => 'given up');
  const next = store.updateQueue({ publish_insert: { fight_enabled: true } });
  // The lost write, its new read and the write queued behind it must all be through within this
  // minute, since the clock stands still afterwards.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([await reading, (await next).queue.version]).toEqual(['given up', '11']);
  await lost;
});

it('drops everything when the group is lost', async () => {
  repository.updateQueue = refuse(403, 'HALL_NOT_MEMBER');
  // The public setting can still be read here; it is dropped all the same, as one refusal of this
  // kind outweighs the other answers.
  repository.getSettings = refuse(403, 'HALL_NOT_MEMBER');
  await expect(store.updateQueue({})).rejects.toThrow();
  expect(store.getState()).toMatchObject({ settings: null, publicSetting: null, loaded: false });
});

it('refuses to change what is no longer there, and looks again', async () => {
  // The load before the test has already called it once.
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
  // One millisecond before the end the limit still holds. The next 51 reach 50 past it, which is
  // when the store's timer clears the limit and the error.
  vi.advanceTimersByTime(wait - 1);
  expect(store.isRateLimited('queue')).toBe(true);
  vi.advanceTimersByTime(51);
  expect(store.isRateLimited('queue')).toBe(false);
  expect(store.getState()).toMatchObject({ error: null, errorScope: null });
});

it('says what is being saved, with all that belongs to it', async () => {
  const { ask, waiting } = held();
  repository.updateQueue = ask;
  // Not awaited: the key is marked and the request sent before the call returns, so both can be
  // looked at right away.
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
  // The first options still belong to version 1, which leaves `loaded` false and leads to another
  // read of the settings; that one fetches the options of version 2.
  repository.getOptions = vi.fn(async () => options.shift());
  await store.reloadAll();
  expect(store.getState().loaded).toBe(true);
  expect(repository.getOptions).toHaveBeenCalledTimes(2);
});
