/*
 * Checks how a text is cut into plain text, emojis, mentions and links, and which uid each mention
 * gets. Each row gives the text, the mentioned uids and the expected parts.
 */
import { expect, test } from 'vitest';
import { PartType, splitText } from './MessageParts';

const { text, emoji, mention, link } = PartType;

test.each<[string, string[], unknown[]]>([
  ['', [], []],
  [
    '@张三，你好',
    ['u1'],
    [
      [mention, '@张三', { uid: 'u1' }],
      [text, '，你好'],
    ],
  ],
  // A name ends before a hyphen; a third name has no uid left.
  [
    '@a-b@c @d',
    ['u1', 'u2'],
    [
      [mention, '@a', { uid: 'u1' }],
      [text, '-b'],
      [mention, '@c', { uid: 'u2' }],
      [text, ' '],
      [mention, '@d', {}],
    ],
  ],
  ['@张三 在吗', [], [[text, '@张三 在吗']]],
  [
    '@ 好😀😃',
    ['u1'],
    [
      [text, '@ 好'],
      [emoji, '😀'],
      [emoji, '😃'],
    ],
  ],
  [
    '看www.example.com/a,b.',
    [],
    [
      [text, '看'],
      [link, 'www.example.com/a,b'],
      [text, '.'],
    ],
  ],
  [
    'https://a.cn/?q=1#x, ftp://b.cn:21',
    [],
    [
      [link, 'https://a.cn/?q=1#x'],
      [text, ', '],
      [link, 'ftp://b.cn:21'],
    ],
  ],
  ['HTTP://a.cn http://localhost', [], [[text, 'HTTP://a.cn http://localhost']]],
])('%s', (whole, uids, parts) => {
  const found = splitText(whole, uids);
  // An empty data object is truthy and stays in the comparison, so a mention without a uid must
  // show `{}`, while parts without data compare by type and text alone.
  expect(
    found.map((part) => (part.data ? [part.type, part.text, part.data] : [part.type, part.text])),
  ).toEqual(parts);
});
