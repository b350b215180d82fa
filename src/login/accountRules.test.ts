/*
 * Pins down how typed accounts, phones and passwords are judged, and which failure messages mean
 * that an account doesn't exist. Each table pairs an input with its expected result.
 */
import { expect, test } from 'vitest';
import { isMainlandMobile, isRegisterPasswordValid, normalizeAccount } from './accountRules';
import { UNREGISTERED_ERROR_PATTERN } from './loginConstants';

// The fourth number doesn't start with 1, so it gets no country code. Names keep their inner
// spaces.
test.each([
  [' +86 138 0013 8000 ', '008613800138000'],
  ['138 0013 8000', '008613800138000'],
  ['0086 13800138000', '008613800138000'],
  ['23800138000', '23800138000'],
  [' 知夏 01 ', '知夏 01'],
])('account %j is sent as %j', (typed, account) => {
  expect(normalizeAccount(typed)).toBe(account);
});

test.each([
  ['13800138000', true],
  ['23800138000', false],
  ['1380013800', false],
  ['+8613800138000', false],
])('phone %j: %j', (phone, valid) => {
  expect(isMainlandMobile(phone)).toBe(valid);
});

// The lengths just outside the range are here, with 7 and 15 characters.
test.each([
  ['abcd1234', true],
  ['abcd!!!!', true],
  ['1234!!!!', true],
  ['12345678901234', false],
  ['abcdefgh', false],
  ['abc1234', false],
  ['abcdefg12345678', false],
  ['abcd 1234', false],
  ['abcd密码1234', false],
])('password %j: %j', (password, valid) => {
  expect(isRegisterPasswordValid(password)).toBe(valid);
});

// The last message also ends in "不存在", but speaks of a code.
test.each([
  ['账号不存在', true],
  ['该手机号未注册', true],
  ['密码不正确', false],
  ['验证码不存在', false],
])('%s: no such account is %j', (message, unregistered) => {
  expect(UNREGISTERED_ERROR_PATTERN.test(message)).toBe(unregistered);
});
