/*
 * Checks masking against one shared word list, where words overlap and some carry signs.
 */
import { expect, it } from 'vitest';
import { WordMatcher } from './WordMatcher';

const matcher = new WordMatcher();
// The blank adds nothing; "1.5", "+V" and "!!" match only as written.
for (const word of ['加微信', '微信号码', 'Bad', 'bad boy', '1.5', '+V', '信', ' ', '!!']) matcher.add(word);

it.each([
  ['请加微信聊', '请***聊'],
  ['请加 微-信，聊', '请* *-*，聊'],
  ['加微信号码', '*****'],
  ['微信微信号', '微*微*号'],
  ['bAd b o y!', '*** * * *!'],
  ['ba', 'ba'],
  ['共15元，1.5元，1 5', '共15元，***元，1 5'],
  ['V我，+v', 'V我，**'],
  ['好!! 😀 好', '好** 😀 好'],
  ['  ', '  '],
  ['', ''],
])('masks %j as %j', (text, masked) => {
  expect(matcher.mask(text)).toBe(masked);
});
