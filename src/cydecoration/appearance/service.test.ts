// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { DecorationAppearance, MessageAppearanceProof } from '../../base/Service/DecorationAppearance';
import type { DecorationAppearanceRef, MessageAppearanceResolution } from '../api/records';
import { bubbleRelease, pagRelease, spriteBubbleRelease, spriteRelease } from '../testing/releases';
import { DecorationAppearanceService } from './AppearanceService';

/**
 * Every test starts its fake clock here, so times add up from a fixed point.
 */
const START = 1_800_000_000_000;
const MINUTE = 60_000;

/**
 * Message ids follow from the sequence number: proof(1) has the ID '1001', which the test about
 * sides uses to tell two messages apart.
 */
const proof = (messageSeq: number): MessageAppearanceProof => ({
  channelID: 'g_1',
  channelType: 2,
  deviceUUID: 'device',
  messageID: String(1000 + messageSeq),
  messageSeq,
});

/**
 * The ids, version and hash are copied from a release, so by default the reference agrees with
 * what it points to. A test makes a mismatch by spreading the result and changing one field.
 */
const refOf = (release = bubbleRelease()): DecorationAppearanceRef => ({
  renderer: release.manifest.renderer,
  item_id: release.item_id,
  release_id: release.release_id,
  appearance_version: '1',
  release_version: release.version,
  manifest_hash: release.manifest_hash,
});

/**
 * The service answers with ISO strings, so the fake clock's milliseconds are turned into that
 * form.
 */
const time = (ms: number) => new Date(ms).toISOString();

describe('the appearance service', () => {
  let uid: string;
  let release: ReturnType<typeof bubbleRelease>;
  /** What the senders wear; undefined for a service that fails. */
  let worn: ((id: string) => Partial<MessageAppearanceResolution>) | undefined;
  let lifetime: number;
  // Holds the number of proofs in each request, in order, so its length is the number of requests
  // and its entries are their sizes. Failed requests count too.
  let batches: number[];
  let equipped: object;
  let revisions: { next_cursor: string; items: unknown[]; has_more: boolean }[];
  // Counts the file handles given back, whichever of the two acquire functions handed them out.
  let released: number;
  let service: DecorationAppearanceService;
  /** Lets files wait until it is resolved. */
  let filesArrive: Promise<void> | undefined;
  /** The same for what is known of a skin. */
  let releaseArrives: Promise<void> | undefined;
  // False makes the bubble renderer reject, as if its script could not be loaded.
  let canDraw: boolean;
  const expectBubble = vi.fn();
  const onPublicRevision = vi.fn();

  // The default is worked out at each call from the current release, so a test that assigns
  // another release also changes what the next answer says is worn.
  const available = (ref = refOf(release)): Partial<MessageAppearanceResolution> => ({
    state: 'available',
    appearance: ref,
  });

  beforeEach(() => {
    // The clock must be faked before the service is built, so that timers and Date.now() move
    // together from START.
    vi.useFakeTimers({ now: START });
    // The mocks are made once for the whole suite, so calls counted in one test would otherwise
    // carry over to the next.
    onPublicRevision.mockReset();
    expectBubble.mockReset();
    uid = 'u_1';
    release = bubbleRelease();
    worn = () => available();
    lifetime = MINUTE;
    batches = [];
    equipped = {};
    revisions = [];
    released = 0;
    filesArrive = undefined;
    releaseArrives = undefined;
    canDraw = true;
    service = new DecorationAppearanceService({
      // Reads the variable at each call, so assigning uid in a test is enough to change the
      // account.
      getAccountUID: () => uid,
      onPublicRevision,
      // A constant in place of chance gives the same delays in every run, which the exact second
      // counts below depend on.
      random: () => 0,
      expectBubble,
      renderBubble: async () => {
        if (!canDraw) throw new Error('no script');
        return { layout: () => ({}) };
      },
      renderSprite: () => () => null,
      acquire: async (_release, slot) => {
        // Awaiting undefined goes on at once, so files only wait in tests that set the promise.
        await filesArrive;
        return { url: `blob:${slot}`, release: () => (released += 1) };
      },
      acquireReady: (_release, slot) => ({ url: `blob:${slot}`, release: () => (released += 1) }),
      client: {
        async resolveAppearances(proofs) {
          // Counted before the failure below, so that failed attempts can be counted as well.
          batches.push(proofs.length);
          if (!worn) throw { status: 500 };
          // What is worn is spread last and so overrides the defaults, even with an explicit
          // undefined. That is how tests leave out the owner or answer for another message.
          const items = proofs.map(({ messageID }) => ({
            message_id: messageID,
            category: 'chat_bubble',
            owner_uid: 'u_2',
            equipped_version: '1',
            ...worn!(messageID),
          }));
          const now = Date.now();
          // With a lifetime of 0 both times are equal, and the answer has ended as it arrives.
          return { server_time: time(now), cache_valid_until: time(now + lifetime), items } as never;
        },
        getRelease: async () => {
          await releaseArrives;
          // Read after the wait, so the release handed out is the one current at that moment.
          return release;
        },
        getEquipped: async () => equipped as never,
        // Each call uses up one prepared page. With none left, the caller gets its own cursor back
        // and no items, which means no change.
        getRevisions: async (after) =>
          revisions.shift() ?? { next_cursor: after, items: [], has_more: false },
      },
    });
  });
  afterEach(() => {
    // Comes before the real timers return, so that timers cleared here belong to the clock that
    // made them.
    service.dispose();
    vi.useRealTimers();
  });

  // Keeps every value the listener receives, not just the last, so a test can notice a needless
  // redraw or a plain bubble in between.
  const watch = (seq = 1, visible = true) => {
    const values: (DecorationAppearance | null)[] = [];
    const stop = service.subscribeMessageAppearance(proof(seq), (value) => values.push(value), visible);
    return { values, stop, last: () => values.at(-1) };
  };
  // The async form also lets promises settle between timers, which the chain of answer, release
  // and files needs to get through.
  const pass = (ms = 200) => vi.advanceTimersByTimeAsync(ms);

  it('asks once for all messages in sight, fifty at a time, and for none of the others', async () => {
    // The 120 visible messages make 50 + 50 + 20. The hundred hidden ones below would add two more
    // full requests if they were asked about.
    for (let seq = 1; seq <= 120; seq++) watch(seq);
    for (let seq = 200; seq < 300; seq++) watch(seq, false);
    await pass();
    expect(batches).toEqual([50, 50, 20]);
  });

  it('has what draws bubbles come beside the files of the first one, and only then', async () => {
    worn = () => ({ state: 'none', appearance: null });
    watch(1);
    await pass();
    expect(expectBubble).not.toHaveBeenCalled();
    worn = () => available();
    // This promise never settles, so the release stays unknown. The bubble is still null, yet its
    // drawing code has been called for once: the answer alone is enough to start that.
    releaseArrives = new Promise(() => {});
    const { last } = watch(2);
    await pass(500);
    expect([expectBubble.mock.calls.length, last()]).toEqual([1, null]);
  });

  it('shows a bubble without a flicker until it is taken off', async () => {
    const { values, last } = watch();
    await pass();
    expect(last()).toMatchObject({ url: 'blob:primary', layout: expect.any(Function) });
    const drawn = values.length;
    // At 50.2 seconds the answer, good for 60, has already been renewed by a second request. The
    // same skin came back, so no further value was sent.
    await pass(50_000);
    expect([batches.length, values.length]).toEqual([2, drawn]);
    worn = () => ({ state: 'none', appearance: null });
    await pass(50_000);
    expect([last(), released]).toEqual([null, 1]);
  });

  it('goes from one bubble to the next without a plain one between, unless that can’t be drawn', async () => {
    const { values, last } = watch();
    await pass();
    // The next answer now refers to this release. The values must be null, the first bubble, the
    // second bubble, with no null between the two, and just the first one's file given back.
    release = spriteBubbleRelease();
    await pass(55_000);
    expect(values).toMatchObject([null, { url: 'blob:primary' }, { url: 'blob:primary' }]);
    expect([values[1]!.version === values[2]!.version, released]).toEqual([false, 1]);
    release = bubbleRelease();
    // When the successor can't be drawn, the old bubble doesn't stay: the message becomes plain.
    canDraw = false;
    await pass(55_000);
    expect(last()).toBeNull();
  });

  it('leaves a bubble plain until its skin can be drawn', async () => {
    canDraw = false;
    const { last } = watch();
    await pass();
    expect(last()).toBeNull();
    canDraw = true;
    // The drawing is tried again within three seconds, from the answer already held: there is
    // still just one request.
    await pass(3000);
    expect([last()?.url, batches.length]).toEqual(['blob:primary', 1]);
  });

  it('asks rarely about what the service gives no answer to', async () => {
    worn = () => ({
      state: 'unavailable',
      appearance: null,
      owner_uid: undefined,
      equipped_version: undefined,
    });
    watch();
    // One request by 59.2 seconds and a second by 61.2 puts the wait at about a minute.
    await pass(59_000);
    expect(batches).toHaveLength(1);
    await pass(2000);
    expect(batches).toHaveLength(2);
  });

  // The answers are functions because this table is built before beforeEach has set a release.
  it.each([
    ['an animation of the wrong kind', () => available(refOf(pagRelease()))],
    ['another release', () => available({ ...refOf(), release_version: '9' })],
    ['an answer for another message', () => ({ ...available(), message_id: '7' })],
    ['a version that is none', () => ({ ...available(), equipped_version: '01' })],
  ])('shows nothing for %s, and waits a minute', async (_name, answer) => {
    worn = answer;
    const { last } = watch();
    await pass(59_000);
    expect([last(), batches.length]).toEqual([null, 1]);
    await pass(2000);
    expect(batches).toHaveLength(2);
  });

  it('waits longer after each failure, and keeps what is shown until it ends', async () => {
    const { last } = watch();
    await pass();
    // From here on requests fail. The first answer lasts 60 seconds, so the bubble is still there
    // at 55.2 and gone at 61.2.
    worn = undefined;
    await pass(55_000);
    expect(last()).not.toBeNull();
    await pass(6000);
    expect(last()).toBeNull();
    batches = [];
    // Fewer than eight requests in 300 seconds shows that the pauses grow instead of staying at a
    // few seconds.
    await pass(5 * MINUTE);
    expect(batches.length).toBeLessThan(8);
  });

  it('withdraws an answer that has ended at once', async () => {
    lifetime = 0;
    const { last } = watch();
    // Even an answer that has already ended isn't asked for again at once: there is one request
    // after 2.5 seconds and a second by 3.5.
    await pass(2500);
    expect([last(), batches.length]).toEqual([null, 1]);
    await pass(1000);
    expect(batches).toHaveLength(2);
  });

  it('asks nothing about what nobody sees, and shows it as it was when it is seen again', async () => {
    const { values, stop } = watch();
    await pass();
    const drawn = values.length;
    // A message can go out of sight by itself or with the whole page, and both ways must behave
    // alike.
    const hide = { message: () => stop.setActive(false), window: () => service.setPageActive(false) };
    const show = { message: () => stop.setActive(true), window: () => service.setPageActive(true) };
    for (const what of ['message', 'window'] as const) {
      hide[what]();
      // Cleared after hiding, so that only requests made while hidden are counted.
      batches = [];
      // Five minutes outlast the one-minute answer, so being seen again leads to exactly one new
      // request.
      await pass(5 * MINUTE);
      expect(batches).toHaveLength(0);
      show[what]();
      await pass(1000);
      expect(batches).toHaveLength(1);
    }
    // Neither hiding nor showing sent a value, so the listener kept its bubble throughout.
    expect(values).toHaveLength(drawn);
  });

  it('shows at once what was worn when the chat was closed, until there is another answer or none', async () => {
    const first = watch();
    await pass();
    const reopen = async () => {
      await pass(5 * MINUTE);
      return watch();
    };
    first.stop();
    const second = await reopen();
    // There is no null in front: the remembered bubble is the first value the new listener gets.
    expect(second.values).toMatchObject([{ url: 'blob:primary' }]);
    await pass(20_000);
    expect([second.values.length, batches.length]).toEqual([1, 2]);

    second.stop();
    worn = undefined;
    const third = await reopen();
    // With the service failing, the remembered bubble is still there after 9 seconds and gone
    // after 11, so it lasts about ten without an answer.
    await pass(9000);
    expect(third.values).toHaveLength(1);
    await pass(2000);
    expect(third.last()).toBeNull();

    third.stop();
    // What one account saw must not appear for another, so the first value is null again.
    uid = 'u_9';
    expect((await reopen()).values).toEqual([null]);
  });

  it('draws the ground of the side on which the message stands', async () => {
    release = spriteBubbleRelease();
    // The message with the ID '1001' belongs to the logged-in account and takes the right-hand
    // file. The other, from 'u_2', takes the primary one.
    worn = (id) => ({ ...available(), owner_uid: id === '1001' ? uid : 'u_2' });
    const [own, other] = [watch(1), watch(2)];
    await pass();
    expect([own.last()?.url, other.last()?.url]).toEqual(['blob:fallback_right', 'blob:primary']);
  });

  it('goes on with the files of a message that was out of sight when they came', async () => {
    // A promise runs its executor at once, so this placeholder has been replaced by the time
    // arrive is called.
    let arrive = () => {};
    filesArrive = new Promise((resolve) => {
      arrive = resolve;
    });
    const { last, stop } = watch();
    await pass();
    stop.setActive(false);
    arrive();
    await pass();
    // The file came while nobody was looking, so it was given back and nothing was shown.
    expect([last(), released]).toEqual([null, 1]);
    stop.setActive(true);
    await pass();
    // Seen again, the message fetches the file once more but relies on the answer it had, so the
    // count stays at one.
    expect([last()?.url, batches.length]).toEqual(['blob:primary', 1]);
  });

  it('shows a skin as soon as it is known, also when the message that asked for it has left sight', async () => {
    let arrive = () => {};
    releaseArrives = new Promise((resolve) => {
      arrive = resolve;
    });
    const [first, second] = [watch(1), watch(2)];
    await pass();
    // The lookup must survive the first message leaving, since the second one wears the same
    // release and waits for it.
    first.stop.setActive(false);
    arrive();
    await pass();
    expect([first.last(), second.last()?.url]).toEqual([null, 'blob:primary']);
  });

  it('looks everything up anew after a public change, and refuses a cursor that stands still', async () => {
    const { values } = watch();
    await pass();
    revisions = [{ next_cursor: '5', items: [1], has_more: false }];
    await pass(MINUTE);
    expect(onPublicRevision).toHaveBeenCalledTimes(1);
    // Still just the first null and the bubble: looking everything up again leads to the same skin
    // and no redraw.
    expect(values).toHaveLength(2);
    // The cursor is already at '5', and this page claims there is more without moving on. It is
    // refused, so the callback isn't called a second time.
    revisions = [{ next_cursor: '5', items: [1], has_more: true }];
    await pass(MINUTE + 1000);
    expect(onPublicRevision).toHaveBeenCalledTimes(1);
  });

  it('forgets all when another account logs in', async () => {
    const { last } = watch();
    await pass();
    uid = 'u_9';
    service.invalidate();
    // Checked without letting time pass: the bubble is gone before invalidate returns.
    expect(last()).toBeNull();
    await pass();
    expect(batches).toHaveLength(2);
  });

  it('lets frames move in a bubble only when they can stretch', async () => {
    release = spriteRelease();
    const { last, stop } = watch();
    await pass();
    expect(last()).toMatchObject({ render: expect.any(Function) });
    stop();
    // The release is changed in place, so its ids and hash stay the same and only the missing
    // nine_slice can make the difference.
    release.manifest.sprite = { ...release.manifest.sprite!, nine_slice: undefined };
    const other = watch();
    await pass();
    expect(other.last()).toBeNull();
  });

  it('shows the background of the account, and takes no older state for it', async () => {
    release.manifest.schema_version = 1;
    // The account's state names the release current_release_id and has no renderer, so the
    // reference is taken apart and put together again in that form.
    const { renderer: _, item_id, release_id, ...versions } = refOf(release);
    const item = { item_id, current_release_id: release_id, ...versions, release_status: 'published' };
    // The times are fixed when this is called, not when the state is fetched, so each state is
    // good for five minutes from its creation.
    const state = (version: string, entry: object) => ({
      state_version: version,
      server_time: time(Date.now()),
      cache_valid_until: time(Date.now() + 5 * MINUTE),
      items: [{ category: 'chat_background', version: '1', ...entry }],
    });
    equipped = state('7', { item });
    const values: unknown[] = [];
    service.subscribeAccountBackground((value) => values.push(value));
    await pass();
    expect(values.at(-1)).toMatchObject({ url: 'blob:primary' });
    // Version 6 is older than the 7 already taken, so its missing item doesn't remove the
    // background. Version 8, just as empty, does.
    equipped = state('6', {});
    await pass(55_000);
    expect(values.at(-1)).not.toBeNull();
    equipped = state('8', {});
    await pass(10_000);
    expect(values.at(-1)).toBeNull();
  });

  // Each case spoils one field of a good proof: a sequence of zero, an ID of 20 digits, an ID with
  // a leading zero, a device of 41 characters, a channel type of 3. The listener still gets its
  // null, but no request is sent.
  it.each([
    { messageSeq: 0 },
    { messageID: '12345678901234567890' },
    { messageID: '012' },
    { deviceUUID: 'x'.repeat(41) },
    { channelType: 3 },
  ])('never asks with %o', async (change) => {
    const listener = vi.fn();
    service.subscribeMessageAppearance({ ...proof(1), ...change }, listener);
    await pass();
    expect(listener).toHaveBeenCalledWith(null);
    expect(batches).toEqual([]);
  });
});
