/*
 * Tests the effect queue and the two parsers that turn service messages into effects. Time is
 * faked because the queue uses two clocks: the moment passed in decides what is shown, while
 * `Date.now()` decides when an offered event is forgotten. The builders make a valid message, and
 * a case overrides the part it is about.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EffectQueue } from './EffectQueue';
import { parsePublicAppearance, parseTopCardUse } from './hallEffects';

const now = Date.parse('2024-05-01T12:00:00Z');
const at = (ms: number) => new Date(now + ms).toISOString();
beforeEach(() => vi.useFakeTimers({ now }));
afterEach(() => vi.useRealTimers());

/**
 * `lasts` counts from the fixed `now`, not from `occurredAt`.
 */
const event = (eventID: string, lasts = 3000, occurredAt = now) => ({
  eventID,
  occurredAt,
  endsAt: now + lasts,
});
/**
 * Gets a fresh map unless one is passed, so tests don't remember each other's events. Passing the
 * same map lets several queues share one memory.
 */
const newQueue = (offered = new Map<string, number>()) =>
  new EffectQueue('scope', { offered, mostWaiting: 3, leastLeftMs: 300 });

test('one event is on show, three wait, and those that are nearly over are left out', () => {
  const queue = newQueue();
  // The events end at 700, 1400, 2100, 2800 and 3500 ms. The first shows and three wait, so the
  // fifth finds no place.
  const taken = ['1', '2', '3', '4', '5'].map((id, index) =>
    queue.receive(event(id, 700 * (index + 1)), now, now, true),
  );
  expect(taken).toEqual([true, true, true, true, false]);
  // At 1900 the second is over and the third has 200 ms left, less than the 300 needed, so the
  // fourth comes next.
  const seen = [0, 700, 1900].map((ms) => queue.advance(now + ms)?.eventID);
  expect(seen).toEqual(['1', '2', '4']);
  expect(queue.finish(now + 1900)).toBeUndefined();
});

test('an event counts once within a minute, also one that was refused', () => {
  const offered = new Map<string, number>();
  // Builds a new queue for each call, so the refusals come from the shared map alone. The passed
  // `now` stands still while the timers move on, which keeps the event itself from running out.
  const receive = (visible: boolean, since = now) =>
    newQueue(offered).receive(event('1', 90_000), now, since, visible);
  expect([receive(false), receive(true)]).toEqual([false, false]);
  vi.advanceTimersByTime(60_000);
  // The first memory has just expired, so this refusal comes from listening having begun 1 ms
  // after the event. It is remembered anew, and another minute has to pass.
  expect(receive(true, now + 1)).toBe(false);
  vi.advanceTimersByTime(60_000);
  expect(receive(true)).toBe(true);
});

test('of all that was offered the newest 512 are remembered', () => {
  const offered = new Map<string, number>();
  // Ids 0 to 599 are offered and 512 stay, so the first 88 are dropped and "88" is the oldest
  // left.
  for (let id = 0; id < 600; id += 1) newQueue(offered).receive(event(String(id)), now, now, true);
  expect([offered.size, [...offered.keys()][0]]).toEqual([512, '["scope","88"]']);
});

const appearance = {
  renderer: 'pag',
  item_id: 'i',
  release_id: 'r',
  appearance_version: '1',
  release_version: '1',
  manifest_hash: 'h',
};
const publicEvent = {
  event_id: 'e1',
  event_type: 'replace_effect',
  occurred_at: at(0),
  play_until: at(3000),
  actor_uid: 'a',
  subject_uid: 's',
  appearance_owner_uid: 's',
  appearance,
};
/**
 * The three arguments override different layers: the event itself, the payload around it and the
 * outer message.
 */
const publicParam = (change = {}, payload = {}, param = {}) => ({
  schema_version: 1,
  event_id: 'e1',
  event_type: 'hall.queue.changed',
  payload: { public_appearance_event: { ...publicEvent, ...change }, ...payload },
  ...param,
});
const parsePublic = (...given: Parameters<typeof publicParam>) =>
  parsePublicAppearance('hallRuntimeChanged', publicParam(...given), 'g1', now);

test('a public event is taken with its decoration, or without one that is not whole', () => {
  expect(parsePublic()).toMatchObject({ eventID: 'e1', type: 'replace_effect', appearance });
  // An empty hash costs the event its decoration but not its place, and a name of 300 characters
  // is cut to 200.
  const bare = parsePublic({
    appearance: { ...appearance, manifest_hash: '' },
    display_name: '名'.repeat(300),
  });
  expect([bare?.appearance, bare?.displayName?.length]).toEqual([undefined, 200]);
  // For a reminder the decoration belongs to the actor, and the outer message has its own type.
  const reminder = { event_type: 'return_reminder', appearance_owner_uid: 'a' };
  expect(parsePublic(reminder, {}, { event_type: 'hall.queue.reminder.requested' })).toBeDefined();
});

// A window of 3001 ms is refused where 3000 passes, as are a start 1500 ms ahead and an end that
// is already reached. "constructor" is a name that plain objects inherit, so it guards the lookup
// of types.
test.each<Parameters<typeof publicParam>>([
  [{ play_until: at(3001) }],
  [{ occurred_at: at(1500), play_until: at(3000) }],
  [{ occurred_at: at(-3000), play_until: at(0) }],
  [{ appearance_owner_uid: 'a' }],
  [{ event_type: 'normal_queue' }],
  [{ event_type: 'constructor' }],
  [{ event_id: 'e2' }],
  [{}, { outcome: 'joined' }],
  [{}, {}, { group_no: 'g2' }],
  [{}, {}, { schema_version: '1' }],
])('no public event: %j %j %j', (...given) => {
  expect(parsePublic(...given)).toBeUndefined();
});

const cardParam = (change = {}, card = {}) => ({
  schema_version: 1,
  group_no: 'g1',
  event_id: 'e1',
  event_type: 'hall.top-card.used',
  payload: {
    top_card_type: 'newcomer',
    effect_skin_id: 'builtin_newcomer_light_3',
    effect_skin_release_version: '1',
    card: { status: 'used', used_at: at(-8000), ...card },
    ...change,
  },
});
const parseCard = (...given: Parameters<typeof cardParam>) =>
  parseTopCardUse('hallRuntimeChanged', cardParam(...given), 'g1', now);

// The card was used 8 seconds ago, so 12 - 8 leaves 4 seconds.
test('a newcomer’s card that was used has twelve seconds', () => {
  expect(parseCard()).toEqual({
    eventID: 'e1',
    effectID: 'light-3',
    occurredAt: now - 8000,
    endsAt: now + 4000,
  });
});

// The times must keep both the "T" and the zone. A use exactly 12 seconds old has nothing left,
// and one 1500 ms ahead is refused.
test.each<Parameters<typeof cardParam>>([
  [{ top_card_type: 'charm' }],
  [{ effect_skin_release_version: '2' }],
  [{}, { status: 'available' }],
  [{}, { used_at: at(0).replace('T', ' ') }],
  [{}, { used_at: at(0).replace('Z', '') }],
  [{}, { used_at: at(-12_000) }],
  [{}, { used_at: at(1500) }],
])('no use of a card: %j %j', (...given) => {
  expect(parseCard(...given)).toBeUndefined();
});
