/*
 * Checks the readings of names together with the conversion between character forms, because the
 * reading table is keyed by simplified characters and a traditional name has to be converted
 * first.
 */
import { describe, expect, it } from 'vitest';
import { toSimplized, toTraditionalized } from './chineseForms';
import { getPinyin } from './pinyin';

describe('getPinyin', () => {
  // A run of blanks and hyphens collapses into one hyphen, even at the start: '  a - ' gives
  // '-a-'.
  it.each([
    ['张三', 'ZhangSan'],
    ['张 三', 'Zhang-San'],
    ['  a - 行', '-a-Xing'],
    ['长重乐曾', 'ChangZhongLeZeng'],
    ['吕女略虐', 'LvNvLueNue'],
    ['iPhone15 用户', 'iPhone15-YongHu'],
    ['😀！（）', ''],
    ['', ''],
  ])('reads %j as %j', (text, read) => {
    expect(getPinyin(text)).toBe(read);
  });

  it('reads a traditional name after it was simplified', () => {
    expect(getPinyin('張')).toBe('');
    expect(getPinyin(toSimplized('張學友'))).toBe('ZhangXueYou');
  });
});

describe('simplified and traditional forms', () => {
  it.each([
    ['後來乾淨瀋陽託付', '后来干净沈阳托付'],
    ['苍屿 ABC 1 😀', '苍屿 ABC 1 😀'],
  ])('simplifies %s', (text, simplified) => {
    expect(toSimplized(text)).toBe(simplified);
  });

  // Going back can't restore each original: 瀋 simplifies to 沈 above, but 沈 stays 沈 here.
  it('gives the usual traditional form, which may be the character itself', () => {
    expect(toTraditionalized('发后万与沈彩 A1😀')).toBe('發後萬與沈彩 A1😀');
  });
});
