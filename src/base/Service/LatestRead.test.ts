/*
 * Starts overlapping reads on one `LatestRead` and settles them by hand in a chosen order, then
 * looks at what was taken and at `loading` and `error`. `asks` starts a read at once and returns
 * the means to end it, with `done` as its outcome. `taken` and `read` are new for each test, while
 * `changed` is one mock shared by them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { LatestRead } from './LatestRead';

const changed = vi.fn();
let taken: string[];
let read: LatestRead;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  taken = [];
  read = new LatestRead(changed);
});

const take = (answer: string) => taken.push(answer);
const asks = (kind: 'run' | 'refresh') => {
  let resolve!: (answer: string) => void;
  let reject!: (failure: unknown) => void;
  const answer = new Promise<string>((...ends) => {
    [resolve, reject] = ends;
  });
  // The read takes its number before its first await, so numbers follow the order of these calls,
  // not that of the answers.
  return { resolve, reject, done: read[kind](() => answer, take, '加载失败') };
};

test('an earlier answer that comes late counts for nothing, good or bad', async () => {
  const [first, second, third] = [asks('run'), asks('run'), asks('run')];
  third.resolve('third');
  expect(await third.done).toBe(true);
  first.resolve('first');
  // Read 2 fails while the latest is 3, so it returns false before its text can reach `error`.
  second.reject({ msg: '不行' });
  expect([await first.done, await second.done]).toEqual([false, false]);
  expect({ taken, ...state() }).toEqual({ taken: ['third'], loading: false, error: '' });
});

const state = () => ({ loading: read.loading, error: read.error });

test('a failure is said in its own words or in those given, until the next try', async () => {
  const refused = asks('run');
  refused.reject({ msg: '没有权限' });
  expect(await refused.done).toBe(false);
  expect(state()).toEqual({ loading: false, error: '没有权限' });
  const silent = asks('run');
  expect(state()).toEqual({ loading: true, error: '' });
  silent.reject({});
  await silent.done;
  expect(read.error).toBe('加载失败');
  // A function alone decides the text, even when the failure brings a message.
  await read.run(
    () => Promise.reject({ msg: '没有权限' }),
    take,
    () => '别的',
  );
  expect(read.error).toBe('别的');
});

test('a refresh stays in the background, but answers for a reading that it replaced', async () => {
  const quiet = asks('refresh');
  expect(read.loading).toBe(false);
  // `loading` is false, so nobody waits for this answer and the failure is not put in `error`.
  quiet.reject({});
  await quiet.done;
  expect(state()).toEqual({ loading: false, error: '' });

  asks('run');
  // This makes the run out of date, so the refresh must end its `loading` and report the failure
  // in its place.
  const next = asks('refresh');
  expect(read.loading).toBe(true);
  next.reject({});
  await next.done;
  expect(state()).toEqual({ loading: false, error: '加载失败' });
});

test('what was dropped changes nothing', async () => {
  const asked = asks('run');
  read.drop();
  // The run has already reported its start; only calls after the drop should count.
  changed.mockClear();
  asked.resolve('late');
  expect(await asked.done).toBe(false);
  expect(taken).toEqual([]);
  expect(read.loading).toBe(false);
  expect(changed).not.toHaveBeenCalled();
});
