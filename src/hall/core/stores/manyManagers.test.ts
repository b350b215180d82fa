/*
 * Lets four managers change random settings of one hall at the same time, each through a store of
 * their own, against one test service, and then judges the outcome. For each manager `manage`
 * loads a store, picks a field, waits a moment and writes. Each PUT that succeeds goes into the
 * shared `stored`, and each refusal is judged on the spot. Once everybody is done, the entries are
 * searched by version for values that were overwritten unseen, and the last ones are compared with
 * a freshly loaded store.
 */
import { expect, it } from 'vitest';
import { EVENING } from '../../../../service/hall/sampleHalls.ts';
import type { Peer } from '../../../../service/testing/Peer.ts';
import { startTestService } from '../../../../service/testing/startTestService.ts';
import { HallApiClient } from '../api/HallApiClient';
import type { HallHttpClient } from '../api/HallRequests';
import { HallSettingsStore, MOST_TRIES } from './HallSettingsStore';

/** Of each manager; RANDOM_WRITES gives more. */
const writes = Number(process.env.RANDOM_WRITES ?? 20);
const random = (below: number) => Math.floor(Math.random() * below);

type Value = number | boolean | string;
type Part = { version: string } & Record<string, Value>;

interface Field {
  name: string;
  values: Value[];
  /**
   * Value and version come from the same state, so that a write can name the version in which its
   * author saw the value.
   */
  held: (store: HallSettingsStore) => { version: string; value: Value };
  write: (store: HallSettingsStore, value: Value, seen: string) => Promise<unknown>;
}

/**
 * Rules of both groups carry the version of the whole queue, so two managers can meet there
 * although they mean different fields.
 */
const rule = (group: 'repair_queue' | 'other', name: string, values: Value[]): Field => ({
  name,
  values,
  held: (store) => {
    const { queue } = store.getState().settings!;
    return { version: queue.version, value: (queue[group] as unknown as Part)[name]! };
  },
  write: (store, value, seen) => store.updateQueue({ [group]: { [name]: value } }, seen),
});
const own = (part: 'top_card' | 'public', name: string, values: Value[]): Field => ({
  name,
  values,
  held: (store) => {
    const { settings, publicSetting } = store.getState();
    const record = (part === 'public' ? publicSetting : settings!.top_card) as unknown as Part;
    return { version: record.version, value: record[name]! };
  },
  write: (store, value, seen) =>
    part === 'public'
      ? store.updatePublic({ [name]: value }, seen)
      : store.updateTopCard({ [name]: value }, seen),
});

/** Few enough that people often mean the same one. */
const fields = [
  rule('repair_queue', 'queue_delay_enabled', [true, false]),
  rule('repair_queue', 'normal_cancel_minute', [10, 11, 12, 13, 14]),
  rule('repair_queue', 'task_cancel_minute', [20, 21, 22, 23, 24]),
  rule('other', 'buy8_min_value', ['1.00', '2.00', '3.00']),
  rule('other', 'report_reminder_text', ['请按时返场', '早点回来', '记得返场']),
  own('top_card', 'total_limit', [3, 4, 5, 6]),
  own('top_card', 'refund_unused', [true, false]),
  own('public', 'welcome_text', ['欢迎', '你好', '晚上好']),
];

/** What the service has carried out; versions of all parts come from one count. */
interface Stored {
  /**
   * A number, because text would put '10' before '9'.
   */
  version: number;
  field: Field;
  value: Value;
  /** What its author had before him. */
  seen: Value;
}

it(
  'managers who write at the same time get in unless they mean the same field, and overwrite nothing unseen',
  async () => {
    const service = await startTestService({ samples: ['hall'] });
    const owner = await service.login('阿鹿');
    const others = await Promise.all((['顾北', '江晚', '糯米'] as const).map((name) => service.login(name)));
    const uids = others.map(({ uid }) => uid);
    await owner.ask('POST', `groups/${EVENING}/managers`, uids);
    const stored: Stored[] = [];
    // The newest write to the field below a version, or undefined. Answers to several managers
    // needn't arrive in the order of their versions, hence the sort: of versions 7, 12 and 9, the
    // one before 12 is 9.
    const lastBefore = (version: number, field: Field) =>
      stored
        .filter((one) => one.field === field && one.version < version)
        .sort((a, b) => b.version - a.version)[0];
    const faults: string[] = [];
    let refused = 0;

    const manage = async (peer: Peer) => {
      // A manager has one write under way at a time, so `ask` can attach this to the answer that
      // comes back.
      let current: Omit<Stored, 'version'>;
      let tries = 0;
      const ask = (method: string) => async (path: string, sent: unknown) => {
        if (method === 'PUT') tries += 1;
        const { status, body } = await peer.ask(method, path, method === 'GET' ? undefined : sent);
        // Any other status has to become a rejection, and it's thrown before the push, so `stored`
        // holds only what was carried out.
        if (status !== 200) throw { error: { response: { status, data: body } }, status };
        if (method === 'GET') return body;
        stored.push({ ...current, version: Number((body.queue ?? body.top_card ?? body).version) });
        return body;
      };
      const http = { get: ask('GET'), put: ask('PUT') } as unknown as HallHttpClient;
      const store = new HallSettingsStore(EVENING, new HallApiClient(http));
      await store.load();
      for (let turn = 0; turn < writes; turn += 1) {
        const field = fields[random(fields.length)]!;
        const seen = field.held(store);
        // Each field lists at least two values, so one is left even without the value seen.
        const choice = field.values.filter((value) => value !== seen.value);
        const value = choice[random(choice.length)]!;
        // People look for a while before they press.
        await new Promise((resolve) => setTimeout(resolve, random(40)));
        current = { field, value, seen: seen.value };
        tries = 0;
        try {
          await field.write(store, value, seen.version);
        } catch (failure) {
          refused += 1;
          // A refusal is right only if a third value stands there: seen 10, wanted 12, now 11.
          // With 10 nobody had changed it, with 12 the wish was met already.
          const now = field.held(store).value;
          // Whoever is overtaken at every try is asked, too; on a busy machine that happens.
          if (tries < MOST_TRIES && (now === seen.value || now === value))
            faults.push(`${field.name}: refused though free, ${failure}`);
        }
      }
      return store;
    };
    const [store] = await Promise.all([owner, ...others].map(manage));
    for (const { version, field, value, seen } of stored) {
      // What this write replaced. Seen 10, then somebody stored 13, then 12 went in over it: 13
      // was lost unseen. Had the other stored 12 too, nothing would be lost.
      const lost = lastBefore(version, field)?.value ?? seen;
      if (lost !== seen && lost !== value) faults.push(`${field.name}: ${lost} gave way to ${value}, unseen`);
    }
    expect(faults).toEqual([]);
    // How many truly mean the same field is chance; each refusal was judged above.
    expect(stored.length).toBeGreaterThan(0);

    // Nothing got lost on the way either.
    await store!.reloadAll();
    for (const field of fields) {
      const last = lastBefore(Infinity, field);
      if (last) expect(field.held(store!).value, field.name).toBe(last.value);
    }
    if (process.env.RANDOM_WRITES) console.log({ stored: stored.length, refused });
    await service.stop();
  },
  120_000 + writes * 1000,
);
