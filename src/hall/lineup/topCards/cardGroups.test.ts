/*
 * These tests pin down how cards are grouped, sorted and worded, and how pages of them are
 * gathered. One factory makes cards that are alike, so a test spells out just the fields in which
 * its cards differ.
 */
import { expect, test } from 'vitest';
import type { HallTopCard } from '../../core/records/runtime';
import { groupTopCards, loadAllTopCardPages, topCardExpiryText } from './cardGroups';

const card = (card_id: string, more: Partial<HallTopCard> = {}): HallTopCard => ({
  card_id,
  version: '1',
  owner_uid: 'u1',
  display_name: '阿鹿',
  top_type_id: 'charm',
  top_type_name: '魅力置顶',
  appearance: 'navy',
  status: 'available',
  expires_at: '2024-05-01T16:00:00Z',
  ...more,
});

test('cards that are alike stand together, those that expire first before all others', () => {
  // Counts as no expiry, so these cards come last.
  const never = { expires_at: '9999-12-31T00:00:00Z' };
  const cards = [
    card('6', { ...never, display_name: '知夏', owner_uid: 'u2' }),
    card('5', never),
    card('2'),
    card('1'),
    card('3', { expires_at: '2024-04-01T16:00:00Z' }),
    card('4', { status: 'used' }),
  ];
  const ids = (byOwner: boolean) =>
    groupTopCards(cards, byOwner).map((group) => group.cards.map(({ card_id }) => card_id).join('+'));
  // Cards 5 and 6 differ in owner, so they part or join with the flag. Card 4 stands apart from 1
  // and 2 through its status alone.
  expect(ids(true)).toEqual(['3', '1+2', '4', '5', '6']);
  expect(ids(false)).toEqual(['3', '1+2', '4', '5+6']);
});

test('an expiry is told in Beijing time', () => {
  const texts = ['2024-05-01T16:00:00Z', '9999-12-31T00:00:00Z', 'soon'].map(topCardExpiryText);
  // Beijing is eight hours ahead of UTC, so 16:00 is midnight of the next day there.
  expect(texts).toEqual(['2024-05-02 00:00:00到期', '永久有效', '到期时间未知']);
});

test('pages are read to the end, and a card that comes again keeps its place', async () => {
  const pages = [
    { items: [card('1'), card('2')], next_cursor: 'a' },
    { items: [card('1', { version: '2' }), card('3')], next_cursor: '' },
  ];
  const asked: unknown[] = [];
  const read = () =>
    loadAllTopCardPages(
      async (cursor) => {
        // Noted before the answer, so the first call gets pages[0].
        asked.push(cursor);
        return pages[asked.length - 1];
      },
      () => true,
    );
  const found = await read();
  // Id and version run together: '12' is card 1 in version 2, still in first place.
  expect(found.map(({ card_id, version }) => card_id + version)).toEqual(['12', '21', '31']);
  expect(asked).toEqual([undefined, 'a']);
});

// The first page is refused at once, the second when its cursor comes back on the second call.
test.each([{ has_more: true, next_cursor: '' }, { next_cursor: 'same' }])(
  'pages that lead nowhere or in circles (%j) are refused',
  async (page) => {
    const pages = loadAllTopCardPages(
      async () => ({ items: [], ...page }),
      () => true,
    );
    await expect(pages).rejects.toThrow('置顶卡分页数据异常，请重新加载');
  },
);
