/*
 * Checks the rules by which a chat picks its first page, orders its rows, adds dates and the line
 * above new messages, and finds what is in sight. `row` makes the wrapped messages for the tests
 * of order and display; the others get by with plain numbers. Most rules are plain functions, so
 * each table row is a full case of input and result. `DisplayRows` is an object, which the last
 * display test builds from twice to see what it keeps.
 */
import { describe, expect, it, test } from 'vitest';
import { MessageText } from '../../../im/contents/MessageText';
import { Message, MessageStatus } from '../../../im/Message';
import { PullMode } from '../../../im/wire';
import { MessageContentTypeConst as Type } from '../../Service/Const';
import { MessageWrap } from '../../Service/Model';
import { DisplayRows } from './DisplayRows';
import { hasNewer, openingSeq, pageFor, seqToKeep } from './firstPage';
import { countNewMessages } from './newMessages';
import { addRow, mergeRows } from './rowOrder';
import { rowsInSight } from './visibleRows';

/**
 * Without a zone the time is read as local, so 23:59 and 00:00 lie on either side of a local
 * midnight wherever the tests run.
 */
const seconds = (time: string) => new Date(time).getTime() / 1000;

/**
 * The number is made from the sequence, so two calls with the same sequence give two copies of one
 * message. Rows with sequence 0 that stand together need a `clientMsgNo` of their own, or
 * `mergeRows` would take them for one. As all share timestamp 1, they fall on one day unless
 * `more` says otherwise.
 */
function row(seq: number, more: Partial<Message> = {}): MessageWrap {
  const message = Object.assign(
    new Message(),
    { messageSeq: seq, clientMsgNo: `no-${seq}`, timestamp: 1, fromUID: 'ann' },
    more,
  );
  message.content ??= new MessageText(`text ${seq}`);
  return new MessageWrap(message);
}

describe('the first page', () => {
  // A kept place counts while it lies above what was read: 60 is below 95 and wins, 98 isn't and
  // gives way to 95. With nothing read the result is 1, since 0 would mean the end.
  it.each([
    ['five new ones', { unread: 5, browseTo: 95, keepMessageSeq: 0 }, 95],
    ['five new ones below a place that was kept', { unread: 5, browseTo: 95, keepMessageSeq: 60 }, 60],
    [
      'a place that was kept before other devices read on',
      { unread: 5, browseTo: 95, keepMessageSeq: 98 },
      95,
    ],
    ['nothing but new ones', { unread: 5, browseTo: 0, keepMessageSeq: 0 }, 1],
    ['nothing new', { unread: 0, browseTo: 100, keepMessageSeq: 0 }, 0],
    ['nothing new, a place kept', { unread: 0, browseTo: 100, keepMessageSeq: 60 }, 60],
  ])('opens with %s', (_, state, seq) => {
    expect(openingSeq(state)).toBe(seq);
  });

  // From 100 back to 70 is 30, a whole page, so the page starts five rows higher, at 65. At 71 the
  // distance is 29 and the newest page will do. For 3 the start is held at 0, and `PullMode.up`
  // alone tells this page from the newest.
  it.each([
    [0, 100, 0, undefined],
    [60, 100, 55, PullMode.up],
    // Thirty back is the first that the newest page of thirty lacks.
    [70, 100, 65, PullMode.up],
    [71, 100, 0, undefined],
    [3, 100, 0, PullMode.up],
    // With no message known.
    [31, 0, 26, PullMode.up],
    [30, 0, 0, undefined],
  ])('for message %i of %i starts at %i', (seq, newestSeq, startMessageSeq, pullMode) => {
    // `toEqual` takes an absent `pullMode` for an undefined one, which is how the newest page is
    // returned.
    expect(pageFor(seq, newestSeq, 30)).toEqual({ startMessageSeq, pullMode });
  });

  it.each([
    ['the newest page, however full', 30, undefined, 100, false],
    ['a full page before the last message', 30, PullMode.up, 100, true],
    ['a full page up to the last message', 30, PullMode.up, 30, false],
    ['a full page with no message known', 30, PullMode.up, 0, true],
    ['a short page', 29, PullMode.up, 100, false],
    ['an empty page', 0, PullMode.up, 100, false],
  ])('is followed by newer ones: %s', (_, length, pullMode, newestSeq, expected) => {
    // Sequences run from 1, so a full page ends at 30: the newest message in one case, short of
    // 100 in another.
    const page = Array.from({ length }, (_, index) => ({ messageSeq: index + 1 }));
    expect(hasNewer(page, { startMessageSeq: 1, pullMode }, newestSeq, 30)).toBe(expected);
  });
});

// The failed row goes by what was written before it, not by its client sequence. `writtenAfter`
// says 2, but `missed` is older and has number 3, so the row lands right behind 3 and before 7.
test('what is on its way stands last, what failed where it was written', () => {
  const refused = { status: MessageStatus.Fail, writtenAfter: 2 };
  const failed = row(0, { ...refused, clientMsgNo: 'failed', clientSeq: 1_800_000_000_000_000 });
  const waiting = row(0, { clientMsgNo: 'waiting', clientSeq: 1_800_000_000_000_001 });
  // A number this high must still sort below the client sequences after being multiplied by
  // `OrderFactor`, which holds up to a factor of 450,000.
  const stored = row(4_000_000_000);
  // The service has the second copy of one that was still on its way.
  const arrived = row(7, { clientMsgNo: 'arrived' });
  const onItsWay = row(0, { clientMsgNo: 'arrived', clientSeq: 1_800_000_000_000_002 });
  // Somebody else had written it before, but the line was down.
  const missed = row(3, { timestamp: 0 });
  const rows = mergeRows([waiting, failed, onItsWay], [stored, arrived, row(2), missed], [row(2)]);
  expect(rows.map(({ clientMsgNo }) => clientMsgNo)).toEqual([
    'no-2',
    'no-3',
    'failed',
    'arrived',
    'no-4000000000',
    'waiting',
  ]);
  // Compares the object itself: the numbered copy replaces the one on its way, although that came
  // in an earlier list.
  expect(rows[3]).toBe(arrived);
});

// The first case is simply appended. The others go through `mergeRows`: the added row isn't above
// the last one, has no number yet, or meets a row without one.
it.each([
  ['the newest', [1, 2], row(3), [1, 2, 3]],
  ['one that came late', [1, 3], row(2), [1, 2, 3]],
  ['one that is there already', [1, 2], row(2), [1, 2]],
  ['the newest above what is on its way', [1, 0], row(3), [1, 3, 0]],
  ['one that is on its way', [1, 2], row(0, { clientSeq: 9e15 }), [1, 2, 0]],
])('%s finds its place among the loaded rows', (_, there, added, expected) => {
  // A 0 in the table becomes a waiting row. Its client sequence is lower than the 9e15 of the
  // added one, and both are still exact integers.
  const rows = there.map((seq) => (seq ? row(seq) : row(0, { clientMsgNo: 'waiting', clientSeq: 8e15 })));
  const all = addRow(mergeRows(rows), added);
  expect(all.map(({ messageSeq }) => messageSeq)).toEqual(expected);
});

describe('what is shown', () => {
  // Boils each row down to a word or its sequence. A fresh `DisplayRows` for each call keeps one
  // case from leaning on another.
  const shown = (rows: MessageWrap[], readUpTo = 0, display = new DisplayRows()) =>
    display.build(rows, readUpTo).map(({ contentType, messageSeq }) => {
      if (contentType === Type.time) return 'date';
      return contentType === Type.historySplit ? 'line' : messageSeq;
    });
  const at = (seq: number, time: string) => row(seq, { timestamp: seconds(time) });

  // The line needs a read message above it and a new one below, so reading up to 4 or 6 gives none
  // for 5 and 6. Where a new day starts at the line, the date is left out.
  it.each<[string, MessageWrap[], number, unknown[]]>([
    ['nothing', [], 5, []],
    [
      'each day with its date',
      [at(1, '2026-03-05 23:59'), at(2, '2026-03-06 00:00'), at(3, '2026-03-06 12:00')],
      0,
      ['date', 1, 'date', 2, 3],
    ],
    [
      'the same day of two years as two days',
      [at(1, '2025-03-05 10:00'), at(2, '2026-03-05 10:00')],
      0,
      ['date', 1, 'date', 2],
    ],
    [
      'the line in the place of a date',
      [at(1, '2026-03-05 10:00'), at(2, '2026-03-06 10:00'), at(3, '2026-03-06 11:00')],
      1,
      ['date', 1, 'line', 2, 3],
    ],
    ['the line below the last read one that is left', [row(1), row(2), row(5)], 4, ['date', 1, 2, 'line', 5]],
    [
      'the line below what one has written since',
      [row(1), row(2, { fromUID: '' }), row(0, { clientMsgNo: 'unsent', fromUID: '' }), row(3)],
      1,
      ['date', 1, 2, 0, 'line', 3],
    ],
    ['no line above everything', [row(5), row(6)], 4, ['date', 5, 6]],
    ['no line below everything', [row(5), row(6)], 6, ['date', 5, 6]],
  ])('%s', (_, rows, readUpTo, expected) => {
    expect(shown(rows, readUpTo)).toEqual(expected);
  });

  // Dates and the line aren't among the rows passed in, so `build` has to hand out its earlier
  // ones again. `toEqual` would accept fresh copies; `toBe` doesn't.
  it('is linked, and the same from one building to the next', () => {
    const display = new DisplayRows();
    const rows = [row(1), row(2), row(3)];
    const first = display.build(rows, 1);
    expect(first.map(({ preMessage }) => preMessage)).toEqual([undefined, ...first.slice(0, -1)]);
    expect(first.map(({ nextMessage }) => nextMessage)).toEqual([...first.slice(1), undefined]);
    const second = display.build([...rows, row(4)], 1);
    expect(second.slice(0, -1)).toEqual(first);
    second.slice(0, -1).forEach((one, index) => {
      expect(one).toBe(first[index]);
    });
  });
});

// Rows are 100 px high. With the view ending at 741, row 7 shows 41 px and row 8 none, so the end
// is 8. Beyond the last row both indexes are the count, an empty range.
test.each([
  [0, 741, 0, 8],
  // Exactly at an edge, up to the part of a pixel that rows end with.
  [200.4, 941.4, 2, 10],
  [250, 300, 2, 3],
  [5000, 5741, 50, 50],
])('from %f to %f px the rows %i to %i are in sight', (top, bottom, first, end) => {
  const edges = (index: number) => ({ top: index * 100, bottom: index * 100 + 100 });
  expect(rowsInSight(50, edges, { top, bottom })).toEqual({ first, end });
});

// Zeros are skipped on both sides: 100 still counts as the last in sight with a 0 after it, and 60
// as the first with a 0 before it.
test.each([
  ['the end of the chat', [98, 99, 100, 0], 100, 0],
  ['a place above it', [0, 60, 61], 100, 60],
  ['only what is on its way', [0, 0], 100, 0],
  ['nothing', [], 100, 0],
])('the place to come back to, with %s in sight', (_, seqs, lastSeq, expected) => {
  const inSight = seqs.map((messageSeq) => ({ messageSeq }));
  expect(seqToKeep(inSight, lastSeq)).toBe(expected);
});

// Having seen nothing, 0, makes all five new, while undefined means that it isn't known and counts
// none.
test.each([
  [100, 95, 5],
  [100, 100, 0],
  [5, 0, 5],
  [100, undefined, 0],
])('new messages, with %i as the last one and %s as the last seen: %i', (newest, seen, expected) => {
  expect(countNewMessages(newest, seen)).toBe(expected);
});
