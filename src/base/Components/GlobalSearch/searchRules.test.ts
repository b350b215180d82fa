// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { ProhibitwordsService } from '../../Service/ProhibitwordsService';
import { maskMarked, splitAtHits, startNearHit } from './markedText';
import { groupByMonth } from './monthGroup';
import {
  clearRecentSearches,
  type RecentSearch,
  readRecentSearches,
  recentSearchOf,
  saveRecentSearch,
} from './recentSearchHistory';
import { favoriteSearchTitle, favoriteSource, messageDigest, readReply } from './searchHits';

// The parts alternate: even places hold plain text, odd ones a hit. Where the text has marks, they
// alone decide, so the "夜" between two marks stays plain. Without marks the keyword is sought as
// it stands, so "a" misses "A" and "夜 " with its space finds nothing. A closing tag without an
// opening one is plain text.
test.each([
  ['<mark>深</mark>夜<mark>场</mark>', '夜', ['', '深', '夜', '场', '']],
  ['一\n<mark>二\n三</mark>', '', ['一\n', '二\n三', '']],
  ['aAa', 'a', ['', 'a', 'A', 'a', '']],
  ['夜场', '夜 ', ['夜场']],
  ['<img onerror=x></mark>', '', ['<img onerror=x></mark>']],
])('%j with the keyword %j falls into %j', (text, keyword, parts) => {
  expect(splitAtHits(text, keyword)).toEqual(parts);
});

// Twelve characters before the mark are left whole; with thirteen the start is cut to "…" and the
// last six. The emoji counts as one character, though it takes two units in the string, and text
// without a mark isn't shortened.
test.each([
  ['一二三四五六七八九十一二<mark>三</mark>', '一二三四五六七八九十一二<mark>三</mark>'],
  ['一二三四五六七八九十一😀二<mark>三</mark>', '…八九十一😀二<mark>三</mark>'],
  ['没有记号的长长长长长长长长长长长长的一句话', '没有记号的长长长长长长长长长长长长的一句话'],
])('%s starts as %s', (text, start) => {
  expect(startNearHit(text)).toBe(start);
});

// The word has to be found across the tags, while the tags keep their places in the result: "坏"
// and "话" become one star apiece, on either side of the closing mark.
test('a listed word is masked though a mark cuts it in two', () => {
  ProhibitwordsService.shared.prohibitwords = [{ content: '坏话', version: 1 }];
  // Nothing resets the shared service, so this one-word list stays for the later tests, whose
  // texts don't contain the word.
  ProhibitwordsService.shared.refresh();
  expect(maskMarked('😀说<mark>坏</mark>话')).toBe('😀说<mark>*</mark>*');
  expect(maskMarked('好<mark>话</mark>')).toBe('好<mark>话</mark>');
});

test('months follow the order of the items, and one that comes back starts again', () => {
  // Months count from 0 here, so at(2024, 4, 31) is 31 May 2024; the division turns milliseconds
  // into the seconds that items carry.
  const at = (...date: [number, number, number]) => ({ timestamp: new Date(...date).getTime() / 1000 });
  const groups = groupByMonth(
    [at(2024, 4, 31), at(2024, 2, 9), at(2024, 2, 1), at(2023, 4, 31), at(2024, 2, 1)],
    new Date(2024, 4, 1),
  );
  // The second argument stands for today, 1 May 2024. May 2023 gets its year, so the label depends
  // on more than the month number. The last March item isn't joined to the earlier March group,
  // because a group takes neighbours and nothing is sorted.
  expect(groups.map(({ label, items }) => [label, items.length])).toEqual([
    ['这个月', 1],
    ['2024年3月', 2],
    ['2023年5月', 1],
    ['2024年3月', 1],
  ]);
});

test('a reply shows remarks for names, and contents by their digest', () => {
  const channel = {
    channel_id: 'u2',
    channel_type: 1,
    channel_name: '小满',
    channel_remark: '<mark>满</mark>满',
  };
  const payloads = [
    { type: 1, content: '<mark>好</mark>' },
    // With a sign that would turn the direction of writing.
    { type: 8, name: '\u202e<mark>表</mark>.pdf' },
    { type: 1002, content: '{0}加入群聊' },
    { type: 777 },
  ];
  const messages = payloads.map((payload) => ({ channel, payload }) as never);
  // Friends and messages share one channel, which shows that the remark, marks included, replaces
  // the name in both places.
  const result = readReply({ friends: [channel], messages });
  expect([result.friends[0]?.channel_name, result.messages[0]?.channel.channel_name]).toEqual([
    '<mark>满</mark>满',
    '<mark>满</mark>满',
  ]);
  // The file name loses its direction sign but keeps its mark, and a type without a digest of its
  // own still gives a readable text.
  expect(result.messages.map(messageDigest)).toEqual([
    '<mark>好</mark>',
    '[<mark>表</mark>.pdf]',
    '[系统消息]',
    '[未知消息]',
  ]);
  expect(readReply(undefined)).toMatchObject({ friends: [], groups: [], messages: [] });
});

// A blank title counts as missing, so the trimmed content takes its place; with neither, a fixed
// text stands in. The author follows the kind after a dot if there is one.
test.each([
  [{ kind: 'file', author_name: '南栖', payload: { title: ' ', content: ' 协议 ' } }, '协议', '文件 · 南栖'],
  [{ kind: 'text' }, '收藏内容', '文本'],
])('a favourite shows its first words and where it is from', (favorite, title, source) => {
  expect([favoriteSearchTitle(favorite), favoriteSource(favorite)]).toEqual([title, source]);
});

const entry = (targetId: string, keyword = '夜'): Omit<RecentSearch, 'timestamp'> => ({
  keyword,
  type: 'group',
  targetId,
  title: '深夜场',
});
const targets = () => readRecentSearches('u1').map(({ targetId }) => targetId);

beforeEach(() => localStorage.clear());

test('the history keeps the last eight choices, each once', () => {
  // Nine choices go in and g1 drops out. Saving g5 again moves it to the head instead of adding a
  // second entry, even with spaces around the keyword. Its timestamp of 5 is far older than the
  // others, so the order is that of saving.
  for (let number = 1; number <= 9; number += 1) saveRecentSearch('u1', entry(`g${number}`));
  saveRecentSearch('u1', { ...entry('g5'), keyword: ' 夜 ', timestamp: 5 });
  expect(targets()).toEqual(['g5', 'g9', 'g8', 'g7', 'g6', 'g4', 'g3', 'g2']);
  expect(readRecentSearches('u1')[0]?.timestamp).toBe(5);

  // Neither a blank title nor a blank keyword is stored, so g5 stays at the head.
  saveRecentSearch('u1', { ...entry('g0'), title: ' ' });
  saveRecentSearch('u1', entry('g0', ' '));
  expect(targets()[0]).toBe('g5');
  expect(readRecentSearches('u2')).toEqual([]);
  clearRecentSearches('u1');
  expect(targets()).toEqual([]);
});

test.each(['{', '{"a":1}', '[null,{"keyword":"夜","type":"file","targetId":"","title":"a","timestamp":1}]'])(
  'a stored history of %s reads as empty',
  (stored) => {
    // Written past saveRecentSearch, to get broken JSON, a non-list and unusable entries into the
    // storage. The key has to be the one used for a blank user id, or the reading below would find
    // nothing and prove nothing.
    localStorage.setItem('zr-global-search-history-v2:anonymous', stored);
    expect(readRecentSearches(' ')).toEqual([]);
  },
);

test('choices are remembered by name without marks; files are not', () => {
  const channel = { channel_id: 'g1', channel_type: 2, channel_name: '深<mark>夜</mark>场' };
  const message = { message_idstr: '18', channel };
  const favorite = { no: 'k', payload: { title: '晚风' } };
  // A message is remembered by its own id but under the name of its chat. The same message chosen
  // as a file gives undefined.
  const remembered = [
    recentSearchOf(channel, 'group', '夜'),
    recentSearchOf(message, 'message', '夜'),
    recentSearchOf(favorite, 'favorite', '夜'),
    recentSearchOf(message, 'file', '夜'),
  ];
  expect(remembered.map((one) => one && [one.targetId, one.title])).toEqual([
    ['g1', '深夜场'],
    ['18', '深夜场'],
    ['k', '晚风'],
    undefined,
  ]);
});
