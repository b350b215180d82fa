/*
 * Exercises the redemption journal against a storage and a service that are both kept in memory.
 * Journals opened within one test share these, so a second one stands for a reloaded page or
 * another window. A test sets how the next charge is answered, drives the journal through begin,
 * confirm, recover or settle, and then checks the snapshot, the stored record and the list of
 * charges sent.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { DecorationRedemption, RedemptionPayload } from '../api/records';
import { RedemptionJournal } from './RedemptionJournal';

const asked = { item_id: 'cat', sku_id: 'cat-30', operation: 'redeem' as const };
const other = { ...asked, sku_id: 'cat-90' };
const quoteOf = (request = asked, quote_token = 'token') => ({ ...request, price_cv: '60.00', quote_token });
/**
 * Puts the status at the top and the body under the response, the two places from which the
 * journal reads a failure. Without arguments it is an answer that got lost.
 */
const failure = (status?: number, data?: object) => ({ status, error: { response: { data } } });
/**
 * Has to match the key that the journal forms for account "a".
 */
const key = 'decoration:redemption:a';

describe('the redemption journal', () => {
  let stored: Map<string, string>;
  let isFull: boolean;
  let uid: string;
  // The status with which a look-up fails when the service knows no outcome.
  let notFound: number;
  let charges: RedemptionPayload[];
  // What the service has carried out, by request id. A look-up finds a charge here even if its
  // answer never reached the journal.
  let outcomes: Map<string, DecorationRedemption>;
  /** What the next charge is answered with instead, after it was carried out or not. */
  let answer: { carriedOut: boolean; with: unknown } | undefined;

  beforeEach(() => {
    stored = new Map();
    isFull = false;
    uid = 'a';
    notFound = 404;
    charges = [];
    outcomes = new Map();
    answer = undefined;
  });

  const open = () =>
    new RedemptionJournal({
      getAccountUID: () => uid,
      storage: {
        getItem: (name) => stored.get(name) ?? null,
        setItem: (name, value) => {
          // Only writing fails; what was stored before can still be read.
          if (isFull) throw new Error('full');
          stored.set(name, value);
        },
        removeItem: (name) => void stored.delete(name),
      },
      repository: {
        async redeem(payload) {
          // Noted before anything can fail, so lost and refused charges are counted too.
          charges.push(payload);
          const instead = answer;
          // Used up by one charge, so a repeated one succeeds normally.
          answer = undefined;
          // With no special answer the left side is undefined, which also differs from false, so
          // the charge is carried out.
          if (instead?.carriedOut !== false) outcomes.set(payload.request_id, { status: 'succeeded' });
          if (!instead) return outcomes.get(payload.request_id)!;
          const reply = instead.with as DecorationRedemption;
          // A redemption has a text as its status and is returned; a failure has a number or
          // nothing there and is thrown.
          if (typeof reply.status === 'string') return reply;
          throw reply;
        },
        async getRedemptionByRequestID(id) {
          const outcome = outcomes.get(id);
          if (!outcome) throw failure(notFound);
          return outcome;
        },
      },
    });

  it('finds the outcome of a charge whose answer was lost, and charges no second time', async () => {
    answer = { carriedOut: true, with: failure() };
    const first = open();
    first.begin(asked);
    expect(await first.confirm(quoteOf())).toBeUndefined();
    // Starts with nothing in memory, so it can know of the charge only from the stored record.
    const next = open();
    expect((await next.recover()).result?.status).toBe('succeeded');
    expect(charges).toHaveLength(1);
    next.dismissSucceeded();
    expect(stored.size).toBe(0);
  });

  it('learns later how a charge ended, without another one', async () => {
    answer = { carriedOut: true, with: failure() };
    const journal = open();
    const { request_id } = journal.begin(asked);
    await journal.confirm(quoteOf());
    expect(journal.open?.request_id).toBe(request_id);
    expect((await journal.settle()).result?.status).toBe('succeeded');
    expect([journal.open, charges.length]).toEqual([undefined, 1]);
  });

  it('gives up a charge that never arrived once it no longer can', async () => {
    answer = { carriedOut: false, with: failure() };
    const journal = open();
    const { request_id } = journal.begin(asked);
    await journal.confirm(quoteOf());
    await journal.settle();
    // The look-up gave 404, but the attempt is too young to be given up, so the old one comes back
    // although another tier was asked for.
    expect(journal.begin(other).request_id).toBe(request_id);
    // That is 601 seconds on, just past the 600 that the journal waits, so the same 404 now ends
    // the attempt.
    vi.useFakeTimers({ now: Date.now() + 601_000 });
    await journal.settle();
    vi.useRealTimers();
    expect([journal.open, stored.size]).toEqual([undefined, 0]);
  });

  it.each([
    ['no answer', failure()],
    ['a status that is no outcome', { status: 'processing' }],
    ['a refusal for another request', failure(409, { code: 'DECORATION_QUOTE_STALE', request_id: 'x' })],
  ])('after %s sends only the same charge again', async (_name, reply) => {
    answer = { carriedOut: false, with: reply };
    const journal = open();
    const { request_id } = journal.begin(asked);
    expect(await journal.confirm(quoteOf())).toBeUndefined();
    expect(journal.begin(other).request_id).toBe(request_id);
    // The newer quote is ignored: the payload kept from the first charge goes out again with its
    // old token.
    expect((await journal.confirm(quoteOf(other, 'newer')))?.status).toBe('succeeded');
    expect(charges[1]).toEqual(charges[0]);
  });

  it('is free again once the service has refused the quote', async () => {
    const journal = open();
    const { request_id } = journal.begin(asked);
    // Carries the id of this very attempt, which sets it apart from the refusal for "x" above and
    // makes the journal let go.
    const refusal = failure(409, { code: 'DECORATION_QUOTE_EXPIRED', request_id });
    answer = { carriedOut: false, with: refusal };
    await journal.confirm(quoteOf());
    expect([journal.getSnapshot(), stored.size]).toEqual([{ loading: false, error: refusal }, 0]);
    expect(journal.begin(other).request_id).not.toBe(request_id);
  });

  it('charges nothing that it could not write down', async () => {
    const journal = open();
    journal.begin(asked);
    // Set after begin, so the record without a charge is stored and only the write before charging
    // fails.
    isFull = true;
    await journal.confirm(quoteOf());
    expect([charges.length, String(journal.getSnapshot().error)]).toEqual([
      0,
      expect.stringContaining('无法保存'),
    ]);
    isFull = false;
    // The payload was formed at the first try and is kept, so "token" is sent, not "newer".
    await journal.confirm(quoteOf(asked, 'newer'));
    expect(charges).toMatchObject([{ quote_token: 'token' }]);
  });

  // Nothing was submitted, so the kind of failure doesn't matter and the attempt needn't be old,
  // unlike a charge that got 404.
  it.each([404, 502])('forgets a mere price, whatever a look-up says (%i)', async (status) => {
    notFound = status;
    open().begin(asked);
    expect(stored.size).toBe(1);
    expect(await open().recover()).toEqual({ loading: false, error: undefined });
    expect(stored.size).toBe(0);
  });

  it('leaves another window the record of its charge when only a price is asked for', async () => {
    const here = open();
    answer = { carriedOut: true, with: failure() };
    const there = open();
    there.begin(other);
    await there.confirm(quoteOf(other));
    // Finds a submitted record that it didn't write, so it keeps its own attempt in memory and
    // stores nothing.
    here.begin(asked);
    expect((await open().recover()).intent).toMatchObject(other);
  });

  it('charges for nothing while nobody knows how the charge of another window has ended', async () => {
    const [here, there] = [open(), open()];
    here.begin(asked);
    answer = { carriedOut: true, with: failure() };
    const { request_id } = there.begin(asked);
    await there.confirm(quoteOf());
    // The stored record has changed and is submitted, so this window drops its own attempt before
    // sending. Settling then picks up the other's record and asks for that outcome.
    expect(await here.confirm(quoteOf())).toBeUndefined();
    expect(here.getSnapshot().intent).toBeUndefined();
    expect(await here.settle()).toMatchObject({ intent: { request_id }, result: { status: 'succeeded' } });
    expect(charges).toHaveLength(1);
  });

  it('leaves the record of a charge that another window has made meanwhile', async () => {
    open().begin(asked);
    // Not awaited yet: by now the record has been read and the look-up is under way, so the next
    // line changes the storage in between.
    const finding = open().recover();
    stored.set(key, 'of the other window');
    await finding;
    expect(stored.get(key)).toBe('of the other window');
  });

  it('keeps a charge that the service has not heard of, but sends nothing that was tampered with', async () => {
    answer = { carriedOut: false, with: failure() };
    const first = open();
    first.begin(asked);
    await first.confirm(quoteOf());
    const record = JSON.parse(stored.get(key)!);
    // A sixth field makes the payload unfit to send, yet the record still counts as submitted. So
    // the attempt stays open, and no new payload is formed from the fresh quote.
    stored.set(key, JSON.stringify({ ...record, payload: { ...record.payload, extra: 1 } }));
    const next = open();
    expect((await next.recover()).error).toMatchObject({ status: 404 });
    expect(await next.confirm(quoteOf())).toBeUndefined();
    expect(charges).toHaveLength(1);
  });

  it('stops at a record that it cannot read', async () => {
    // The intent lacks its fields, so reading throws and the journal blocks itself.
    stored.set(key, '{"intent":{}}');
    const journal = open();
    await journal.recover();
    expect(() => journal.begin(asked)).toThrow('无法读取原兑换恢复信息');
    // Another account lifts the block, because begin follows the account before it checks.
    uid = 'b';
    expect(journal.begin(asked).item_id).toBe('cat');
  });

  it('drops the answer for an account that has left', async () => {
    const journal = open();
    journal.begin(asked);
    const charging = journal.confirm(quoteOf());
    // The charge has left already. Its answer no longer counts here, but the record under "a"
    // stays for when that account returns.
    uid = 'b';
    expect(await charging).toBeUndefined();
    expect(journal.getSnapshot()).toEqual({ loading: false });
    expect(stored.has(key)).toBe(true);
  });
});
