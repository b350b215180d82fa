/*
 * Checks how addresses are told apart: the app's own page, a built file or something for the
 * browser. `builtFile` is given the path rules of POSIX and of Windows explicitly, so both are
 * tested on whatever system the tests run.
 */
import { posix, win32 } from 'node:path';
import { expect, test } from 'vitest';
import { builtFile, installedPage, isOwnPage, isWebAddress } from './address.ts';

/**
 * Stands for the page in development, where another path still counts as own but another port does
 * not.
 */
const server = 'http://localhost:3000/';

test.each([
  [installedPage, `${installedPage}?sid=1#top`, true],
  [installedPage, 'corvale://app/x/../index.html', true],
  [installedPage, 'corvale://app/other.html', false],
  [installedPage, 'corvale://other/index.html', false],
  [installedPage, 'https://app/index.html', false],
  [installedPage, 'file:///app/index.html', false],
  [installedPage, 'javascript:alert(1)', false],
  [installedPage, '', false],
  [server, 'http://localhost:3000/login?sid=1', true],
  [server, 'http://localhost:3001/', false],
  [server, 'http://localhost:3000.example.com/', false],
])('%s: is %s the own page? %s', (own, address, expected) => {
  expect(isOwnPage(own, address)).toBe(expected);
});

// Plain dots are resolved by the URL parser and can't climb above the root, so
// "/assets/../../secret" ends as "secret" inside the folder. An encoded slash survives parsing:
// "..%2fbuilding/x" becomes "/opt/corvale/building/x", which begins like the folder's name but
// lies outside it.
test.each([
  ['corvale://app/index.html?sid=1', 'index.html'],
  ['corvale://app/assets/%E9%93%83%20a.mp3', 'assets/铃 a.mp3'],
  ['corvale://app/assets/../../secret', 'secret'],
  ['corvale://app/%2e%2e/secret', 'secret'],
  ['corvale://app/..%2fsecret', undefined],
  ['corvale://app/..%2fbuilding/x', undefined],
  ['corvale://app/%zz', undefined],
  ['corvale://app/', undefined],
  ['corvale://other/index.html', undefined],
  ['file:///opt/corvale/build/index.html', undefined],
])('%s stands for %s', (address, file) => {
  expect(builtFile('/opt/corvale/build', address, posix)).toBe(file && `/opt/corvale/build/${file}`);
  const folder = 'C:\\Program Files\\Corvale\\build';
  // `replace` changes just the first slash, so an expected file may lie at most one folder deep.
  expect(builtFile(folder, address, win32)).toBe(file && `${folder}\\${file.replace('/', '\\')}`);
});

// The URL parser leaves backslashes alone under this scheme, but Windows paths treat them as
// separators.
test.each(['corvale://app/..\\secret', 'corvale://app/..%5csecret', 'corvale://app/x/..\\..\\..\\secret'])(
  '%s leads nowhere on Windows',
  (address) => expect(builtFile('C:\\build', address, win32)).toBeUndefined(),
);

test.each([
  ['https://example.com/a', true],
  ['http://example.com', true],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['ms-settings:privacy', false],
  ['nonsense', false],
])('does %s go to the browser? %s', (address, expected) => {
  expect(isWebAddress(address)).toBe(expected);
});
