/*
 * Pins down how raw favourites, whose fields may be missing or malformed, are read: their kind,
 * key and labels, the links in them, whether they can be sent and which ones a search shows.
 * Tables pair an input with its result, and longer cases stand alone.
 */
import { describe, expect, it, test } from 'vitest';
import { linkPieces } from './links';
import {
  type FavoriteRecord,
  favoriteDateLabel,
  favoriteFileDescription,
  favoriteFileName,
  favoriteHistoryLines,
  favoriteItemKey,
  favoriteKind,
  favoriteVoiceLabel,
  isFavoriteSendable,
  shownFavorites,
} from './records';

// A known kind wins over the type, but "toString" isn't taken for one, although every plain object
// has a property of that name. A text is a link only as a whole: "see example.com" has more in it,
// "-a.com" starts with a hyphen, and the last part of "3.14" has no letters.
it.each<[FavoriteRecord, string]>([
  [{ kind: 'history', type: 1 }, 'history'],
  [{ kind: 'toString', type: 5 }, 'video'],
  [{ type: 1, payload: { content: ' Corvale.example ' } }, 'link'],
  [{ type: 1, payload: { content: 'example.com/a?b#c' } }, 'link'],
  [{ type: 1, payload: { content: 'HTTPS://x' } }, 'link'],
  [{ type: 1, payload: { content: 'see example.com' } }, 'text'],
  [{ type: 1, payload: { content: '-a.com' } }, 'text'],
  [{ type: 1, payload: { content: '3.14' } }, 'text'],
  [{ type: 7 }, 'other'],
  [{}, 'other'],
])('%j is of the kind %s', (record, kind) => {
  expect(favoriteKind(record)).toBe(kind);
});

// unique_key comes before no, and an empty one is passed over. Without both, type and content make
// the key, with nothing behind the colon when there is no content.
it.each<[FavoriteRecord, string]>([
  [{ unique_key: 'k', no: 'n' }, 'k'],
  [{ unique_key: '', no: 'n' }, 'n'],
  [{ type: 1, payload: { content: 'a' } }, '1:a'],
  [{ type: 2 }, '2:'],
])('%j has the key %s', (record, key) => {
  expect(favoriteItemKey(record)).toBe(key);
});

test('links stand out of a text, and lead to the web only', () => {
  const links = (text: string) =>
    linkPieces(text).flatMap(({ text, address }) => (address ? [[text, address]] : []));
  expect(links('去 a.example/x?y 看，或 http://b.example/ 。')).toEqual([
    ['a.example/x?y', 'https://a.example/x?y'],
    ['http://b.example/', 'http://b.example/'],
  ]);
  // Full-width punctuation ends an address, while Chinese letters in its path belong to it.
  expect(links('报名：https://a.example/歌单?y=1，别忘了（见b.example/z）')).toEqual([
    ['https://a.example/歌单?y=1', 'https://a.example/歌单?y=1'],
    ['b.example/z', 'https://b.example/z'],
  ]);
  expect(links('javascript:alert(1)')).toEqual([]);
  // Splitting loses nothing: the pieces joined again are the text, spaces included.
  expect(
    linkPieces('一 www.a.example 二')
      .map(({ text }) => text)
      .join(''),
  ).toBe('一 www.a.example 二');
});

describe('a file', () => {
  // Sizes count in steps of 1024, so 1536 is 1.50 KB, while a size given as text stays as it is
  // and a negative one is left out. A name taken from the url ends before the query, so the slash
  // in "?x=/y" doesn't matter.
  it.each<[FavoriteRecord['payload'], string, string]>([
    [{ name: ' 表.v2.xlsx ', size: 1536 }, '表.v2.xlsx', 'XLSX 1.50 KB'],
    [{ url: 'file/a\\b/c.pdf?x=/y#z', size: '12 KB' }, 'c.pdf', 'PDF 12 KB'],
    [{ file_name: 'README', size: -1 }, 'README', '文件'],
    [{ url: '?x', size: 1_048_576 }, '收藏文件', '文件 1.00 M'],
    // Else it would read as "报价exe.docx".
    [{ name: '报价\u202excod.exe' }, '报价xcod.exe', 'EXE'],
  ])('%j has its name and description', (payload, name, description) => {
    const record = { type: 8, payload };
    expect([favoriteFileName(record), favoriteFileDescription(record)]).toEqual([name, description]);
  });
});

// Seconds are rounded up and padded to two digits, so 7.2 reads 08.
it.each<[FavoriteRecord['payload'], string]>([
  [{ duration: 7.2 }, '08″'],
  [{ timeTrad: 3 }, '03″'],
  [{ duration: 'x' }, '语音'],
  [undefined, '语音'],
])('a voice of %j reads %s', (payload, label) => {
  expect(favoriteVoiceLabel({ type: 4, payload })).toBe(label);
});

// Today is Wednesday, 30 December 2026. Calendar days count, not hours: the 24th, six days back,
// still shows its weekday, and the 23rd shows month and day. Another year, even the coming one,
// adds the year. What is no date is cut to ten characters.
it.each([
  ['2026-12-30T01:00:00', '星期三'],
  ['2026-12-24T23:59:00', '星期四'],
  ['2026-12-23T23:59:00', '12月23日'],
  ['2025-03-04T10:00:00', '2025年3月4日'],
  ['2027-01-01T10:00:00', '2027年1月1日'],
  ['somewhat long ago', 'somewhat l'],
  ['', ''],
])('kept at %s shows %s', (createdAt, label) => {
  expect(favoriteDateLabel(createdAt, new Date('2026-12-30T09:00:00'))).toBe(label);
});

test('a forwarded chat names its senders as well as it can', () => {
  const payload = {
    users: [{ uid: 'u1', name: '小满' }],
    msgs: [
      { from_uid: 'u1', payload: { content: '在吗' } },
      { from_uid: 'u2', payload: { url: 'x' } },
      { from_uid: 'u3', payload: {} },
    ],
  };
  // u2 isn't among the users and goes by its uid. The message of u3 has neither content nor url
  // and gives no line.
  expect(favoriteHistoryLines({ payload })).toEqual(['小满：在吗', 'u2：[媒体消息]']);
});

// A blank text can't be sent. Type 11 needs msgs, though the list may be empty, and type 7 is
// refused even with content.
it.each<[FavoriteRecord, boolean]>([
  [{ type: 1, payload: { content: ' ' } }, false],
  [{ type: 4, payload: { url: 'a.amr' } }, true],
  [{ type: 11, payload: {} }, false],
  [{ type: 11, payload: { msgs: [] } }, true],
  [{ type: 7, payload: { content: 'x' } }, false],
])('%j can be sent: %s', (record, sendable) => {
  expect(isFavoriteSendable(record)).toBe(sendable);
});

test('a category shows its kinds, a keyword also finds files by their name, and the last used come first', () => {
  const file = { type: 8, payload: { url: 'file/1.bin', name: '报价.xlsx' }, last_used_at: '2026-01-02' };
  const text = { type: 1, payload: { content: '你好' }, author_name: '报价员', last_used_at: '2026-01-03' };
  const picture = { type: 2, payload: { url: 'a.png' } };
  const all = [file, text, picture];
  // The keyword is trimmed, and it finds the file by its name and the text by its author.
  expect(shownFavorites(all, 'all', ' 报价 ')).toEqual([file, text]);
  expect(shownFavorites(all, 'history', '')).toEqual([text]);
  // The picture was never used and is left out; under "all" the given order stays.
  expect(shownFavorites(all, 'recent', '')).toEqual([text, file]);
});
