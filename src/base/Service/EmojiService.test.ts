/*
 * Checks the emoji list against the picture files under `public`, and the pattern that finds emoji
 * in a text.
 */
import { existsSync } from 'node:fs';
import { expect, it } from 'vitest';
import { DefaultEmojiService } from './EmojiService';

const service = DefaultEmojiService.shared;

it('has a delivered picture for each of its emoji', () => {
  const all = service.getAllEmoji();
  expect(all).toHaveLength(152);
  expect(all[0]).toEqual({ key: '😀', name: '0_0', image: './emoji/0_0.png' });
  expect(all[151].key).toBe('💋');
  // The paths are relative, so the tests must run from the directory that holds `public`.
  expect(all.filter(({ image }) => !existsSync(`public/${image}`))).toEqual([]);
});

it.each([
  ['好☺️的', '☺️', './emoji/0_9.png'],
  ['👍！👍🏽', '👍', './emoji/0_133.png'],
  ['👍🏽', undefined, ''],
  ['🖐️\u200D🧑\u200D💋', undefined, ''],
  ['☺ without its selector', undefined, ''],
  ['🚀', undefined, ''],
])('finds the emoji of %j', (text, emoji, image) => {
  expect(text.match(service.emojiRegExp())?.[0]).toBe(emoji);
  // Where no emoji is expected the whole text is looked up, which is no key either.
  expect(service.getImage(emoji ?? text)).toBe(image);
});
