/*
 * Checks which pages count as public and keep their origin, and which fall back to the configured
 * address.
 */
import { expect, test } from 'vitest';
import { publicAddress } from './publicAddress';

test.each([
  ['https://im.example.com/chat/?sid=2', 'https://im.example.com'],
  ['http://192.168.1.5:3000/', 'http://192.168.1.5:3000'],
  ['http://localhost:3000/', 'https://corvale.example'],
  ['http://127.0.0.1/', 'https://corvale.example'],
  ['file:///opt/corvale/index.html', 'https://corvale.example'],
])('a page at %s is opened by others at %s', (page, address) => {
  // The spaces around the configured address check that it is trimmed.
  expect(publicAddress(new URL(page), ' https://corvale.example ')).toBe(address);
});
