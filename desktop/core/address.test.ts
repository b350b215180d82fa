import { expect, test } from 'vitest';
import { isBuiltFile, isOwnPage, isWebAddress } from './address.ts';

const entry = 'file:///C:/Program%20Files/Corvale/build/index.html';
const server = 'http://localhost:3000/';

test.each([
  [entry, `${entry}?sid=1#top`, true],
  [entry, 'file:///C:/Program%20Files/Corvale/build/../build/index.html', true],
  [entry, 'file:///C:/Program%20Files/Corvale/build/other.html', false],
  [entry, 'file://server/C:/Program%20Files/Corvale/build/index.html', false],
  [entry, 'https://example.com/C:/Program%20Files/Corvale/build/index.html', false],
  [entry, 'javascript:alert(1)', false],
  [entry, '', false],
  [entry.replace('C:', 'c:'), entry, true],
  [server, 'http://localhost:3000/login?sid=1', true],
  [server, 'http://localhost:3001/', false],
  [server, 'http://localhost:3000.example.com/', false],
])('%s: is %s the own page? %s', (own, address, expected) => {
  expect(isOwnPage(own, address)).toBe(expected);
});

test.each([
  ['file:///C:/Program%20Files/Corvale/build/assets/ring.mp3', true],
  ['file:///C:/Program%20Files/Corvale/build/../resources/secret', false],
  ['file:///C:/Program%20Files/Corvale/build/%2e%2e/resources/secret', false],
  ['file:///C:/Program%20Files/Corvale/build/..%2fresources/secret', false],
  ['file:///C:/Program%20Files/Corvale/build/..%5Cresources/secret', false],
  ['file:///C:/Program%20Files/Corvale/building/x', false],
  ['file://server/C:/Program%20Files/Corvale/build/x', false],
])('may the page read %s? %s', (address, expected) => {
  expect(isBuiltFile(entry, address)).toBe(expected);
  expect(isBuiltFile(entry.replace('C:', 'c:'), address)).toBe(expected);
  expect(isBuiltFile(server, address)).toBe(false);
});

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
