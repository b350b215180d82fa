// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { toast } from '../base/Components/Look/toast';
import { ZRApp } from '../base/Service/ZRApp';
import { openCustomerServiceConversation } from './openCustomerServiceConversation';
import { addressText, deviceText, registeredText, statusText, systemText } from './visitorTexts';

// The configured ID is trimmed before it is judged: two spaces count as none and lead to the
// toast, while ' cs1 ' opens a chat with 'cs1'. Both spies replace the real calls, so neither a
// chat nor a toast appears.
test('the way to customer service is open where the installation has one', () => {
  const show = vi.spyOn(ZRApp.endpoints, 'showConversation').mockImplementation(() => {});
  const info = vi.spyOn(toast, 'info').mockImplementation(() => {});
  ZRApp.config.customerServiceUID = '  ';
  expect(openCustomerServiceConversation()).toBe(false);
  expect(info).toHaveBeenCalledExactlyOnceWith('暂不支持');
  expect(show).not.toHaveBeenCalled();
  ZRApp.config.customerServiceUID = ' cs1 ';
  expect(openCustomerServiceConversation()).toBe(true);
  expect(show.mock.lastCall?.[0]).toMatchObject({ channelID: 'cs1', channelType: 3 });
});

// Months count from zero in `Date`, so 8 is September. The time is built and printed in local
// time, which lets the row pass in any time zone; dividing by 1000 gives the seconds that
// `statusText` takes.
test.each([
  [true, 0, '在线状态：在线'],
  [false, new Date(2026, 8, 5, 9, 7).getTime() / 1000, '最后在线：2026-09-05 09:07'],
  [false, 0, '在线状态：离线'],
  [false, Number.NaN, '在线状态：离线'],
])('online %s, last seen %s: %s', (online, lastOffline, text) => {
  expect(statusText(online, lastOffline)).toBe(text);
});

// An empty record stands for a visitor of whom nothing is known, without even a `device`.
test('what is not known of a visitor is said', () => {
  const device = { device: 'Mac', os: 'macOS', version: '15.1' };
  const known = { ip_address: '203.0.113.21', address: '厦门', created_at: '2026-09-12', device };
  const texts = [addressText, registeredText, deviceText, systemText];
  expect(texts.map((text) => text(known))).toEqual([
    '203.0.113.21（厦门）',
    '2026-09-12',
    'Mac',
    'macOS 15.1',
  ]);
  expect(texts.map((text) => text({}))).toEqual(['未知', '未知', '未知', '未知']);
});
