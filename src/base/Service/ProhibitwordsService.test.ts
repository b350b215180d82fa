// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { APIClient } from './APIClient';
import { ProhibitwordsService } from './ProhibitwordsService';

const get = vi.spyOn(APIClient.shared, 'get');
const stored = () => JSON.parse(localStorage.getItem('prohibitwords') ?? 'null');

beforeEach(() => {
  localStorage.clear();
});
afterEach(() => {
  // Reset rather than cleared, so that one test's prepared reply doesn't reach the next.
  get.mockReset();
});

it('masks from the stored list at once and appends what is new', async () => {
  localStorage.setItem('prohibitwords', JSON.stringify([{ content: '旧词', version: 7 }]));
  const service = new ProhibitwordsService();
  // The constructor doesn't load the list; until sync has run, there is nothing to mask.
  expect(service.filter('旧词新词')).toBe('旧词新词');

  // The stored version is 7, so sync drops the record with 5 and appends the one with 8.
  get.mockResolvedValue([
    { content: '重复', version: 5 },
    { content: '新词', version: 8 },
  ]);
  const synced = service.sync();
  // sync runs up to its first await at once, so the stored word is masked before the reply is in.
  expect(service.filter('旧词新词')).toBe('**新词');
  await synced;

  expect(get).toHaveBeenCalledWith('message/prohibit_words/sync', { param: { version: 7 } });
  expect(service.filter('旧词新词重复')).toBe('****重复');
  expect(stored()).toEqual([
    { content: '旧词', version: 7 },
    { content: '新词', version: 8 },
  ]);
});

it('starts anew from a damaged list, and a failed request changes nothing', async () => {
  localStorage.setItem('prohibitwords', '{"half');
  get.mockRejectedValue({ msg: '未知错误' });
  const service = new ProhibitwordsService();
  await expect(service.sync()).rejects.toEqual({ msg: '未知错误' });
  // The damaged text counts as an empty list, hence version 0; the rejection leaves sync before it
  // saves.
  expect(get).toHaveBeenCalledWith('message/prohibit_words/sync', { param: { version: 0 } });
  expect(localStorage.getItem('prohibitwords')).toBe('{"half');
});
