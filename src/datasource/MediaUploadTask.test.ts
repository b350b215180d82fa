/*
 * Checks uploads from the request for an address to the final status, without a network. Both
 * requests are spied on: defaults are set before each case, and a case overrides what it needs.
 * taskFor builds a task around a fresh message and records its status at each update. The upload
 * queue belongs to the module and not to a task, so a case must let its uploads end, or the next
 * one starts with less room.
 */
import type { AxiosRequestConfig } from 'axios';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { APIClient, http } from '../base/Service/APIClient';
import { im } from '../im';
import { ConnectStatus, TaskStatus } from '../im/api';
import { Channel } from '../im/Channel';
import { Message } from '../im/Message';
import { MediaMessageContent } from '../im/MessageContent';
import { MediaUploadTask } from './MediaUploadTask';

/**
 * The extension returns in the upload path. The 2 at the start of that path is the channel's type
 * from taskFor, not this contentType.
 */
class Picture extends MediaMessageContent {
  override contentType = 2;
  override extension = '.jpg';
}

const askAddress = vi.spyOn(APIClient.shared, 'get');
const sendFile = vi.spyOn(http, 'post');
/**
 * The options of the latest transfer. It throws when none has begun, so wait for the call to
 * sendFile first.
 */
const transfer = () => sendFile.mock.lastCall![2] as AxiosRequestConfig;

function taskFor(content: Partial<MediaMessageContent>) {
  const message = new Message();
  message.channel = new Channel('g 1', 2);
  message.content = Object.assign(new Picture(), content);
  const task = new MediaUploadTask(message);
  const told: TaskStatus[] = [];
  // Progress reports count as updates, too, so a status can appear here more than once.
  task.onUpdate = () => told.push(task.status);
  return { task, told, content: message.content as Picture };
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  askAddress.mockResolvedValue({ url: 'http://files/1' });
  sendFile.mockResolvedValue({ data: { path: 'chat/1.jpg' } });
});
afterEach(() => {
  vi.clearAllMocks();
});

const file = new Blob(['bytes']);

it('sends the file to the address that it was given', async () => {
  const { task, told, content } = taskFor({ file });
  const done = task.start();
  await vi.waitFor(() => expect(sendFile).toHaveBeenCalled());
  // The mocked post reports no progress itself, so it is done by hand: 1 of 4 bytes gives 0.25.
  transfer().onUploadProgress!({ loaded: 1, total: 4 } as never);
  expect(task.progress()).toBe(0.25);
  await done;

  expect(askAddress.mock.lastCall![1]!.param).toEqual({ path: `/2/g 1/${task.getUUID()}.jpg`, type: 'chat' });
  expect(task.getUUID()).toMatch(/^[0-9A-F]{32}$/);
  const [address, form] = sendFile.mock.lastCall! as [string, FormData];
  expect(address).toBe('http://files/1');
  expect(await (form.get('file') as Blob).text()).toBe('bytes');
  expect(transfer().headers).toBeUndefined();
  // Three files on a slow line are silent for longer than any other request.
  expect(transfer().timeout).toBeGreaterThan(2 * http.defaults.timeout!);
  expect(content.remoteUrl).toBe('chat/1.jpg');
  // Only the last entry is compared, because the progress report above added one as well.
  expect(told.at(-1)).toBe(TaskStatus.success);
});

// None of these is repeated. 400 and 413 are real answers and no gateway errors, and a reply that
// lacks its address or path isn't a failed request. So a single fail is told.
it.each([
  ['no address', () => askAddress.mockResolvedValue({})],
  ['a refused address', () => askAddress.mockRejectedValue({ msg: '拒绝', status: 400 })],
  ['a refused transfer', () => sendFile.mockRejectedValue({ msg: '文件过大', status: 413 })],
  ['a reply without a path', () => sendFile.mockResolvedValue({ data: {} })],
])('fails on %s', async (_, prepare) => {
  prepare();
  const { task, told, content } = taskFor({ file });
  await task.start();
  expect(told).toEqual([TaskStatus.fail]);
  expect(content.remoteUrl).toBe('');
});

it('waits for the connection when nobody answers, and gives up only while there is one', async () => {
  vi.useFakeTimers();
  const status = vi.spyOn(im.connectManager, 'status', 'get').mockReturnValue(ConnectStatus.Disconnect);
  askAddress.mockRejectedValueOnce({ msg: '未知错误', status: 503 });
  sendFile.mockRejectedValueOnce({ msg: '未知错误' });
  const { task, content } = taskFor({ file });
  const done = task.start();
  await vi.advanceTimersByTimeAsync(590_000);
  // The first try ended with 503, which counts as unheard. Without a connection no second one
  // follows, even after 590 seconds.
  expect(askAddress).toHaveBeenCalledTimes(1);
  status.mockReturnValue(ConnectStatus.Connected);
  await vi.advanceTimersByTimeAsync(10_000);
  await done;
  // The first try got no address, the second lost its transfer, the third succeeded. Each asks for
  // a new address.
  expect(askAddress).toHaveBeenCalledTimes(3);
  expect(content.remoteUrl).toBe('chat/1.jpg');

  sendFile.mockRejectedValue({ msg: '未知错误' });
  const gone = taskFor({ file });
  gone.task.start();
  await vi.advanceTimersByTimeAsync(110_000);
  // These tries fail at once, so only the pauses between them use up the 120 seconds of patience:
  // at 110 seconds it still goes on, at 120 it has failed.
  expect(gone.told).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(gone.told).toEqual([TaskStatus.fail]);

  // Nobody expects it any more when the line has been away for so long.
  status.mockReturnValue(ConnectStatus.Disconnect);
  const late = taskFor({ file });
  late.task.start();
  // The task above survived 590 seconds offline and this one doesn't survive 610; the two enclose
  // the limit.
  await vi.advanceTimersByTimeAsync(610_000);
  expect(late.told).toEqual([TaskStatus.fail]);
  status.mockReturnValue(ConnectStatus.Connected);

  // A large file on a weak line has few tries, but not a single one.
  const breaks = () => new Promise((_, reject) => setTimeout(() => reject({ msg: '未知错误' }), 150_000));
  // Cleared so that the count below starts at zero. One try of 150 seconds already exceeds the
  // patience, yet the minimum of three tries still applies, so it ends after the third.
  sendFile.mockClear().mockImplementation(breaks);
  const large = taskFor({ file });
  large.task.start();
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(large.told).toEqual([TaskStatus.fail]);
  expect(sendFile).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});

// A path without a file means that there is nothing left to send, so that is a success. Both cases
// end before they join the queue.
it.each([
  ['chat/old.jpg', TaskStatus.success],
  ['', TaskStatus.fail],
])('without a file and with the path %j it asks nothing', async (remoteUrl, status) => {
  const { task } = taskFor({ remoteUrl });
  await task.start();
  expect(task.status).toBe(status);
  expect(askAddress).not.toHaveBeenCalled();
});

it.each([
  ['arrives', { url: 'http://files/1' }, undefined],
  ['fails', undefined, { msg: '未知错误' }],
])('cancelled before the address %s, it sends nothing', async (_, reply, failure) => {
  let settle = () => {};
  askAddress.mockReturnValue(
    new Promise((resolve, reject) => {
      // Promise executors run at once, so settle is ready before the task starts.
      settle = () => (reply ? resolve(reply) : reject(failure));
    }),
  );
  const { task, told } = taskFor({ file });
  const done = task.start();
  // With room in the queue, start() gets as far as the address request before it returns, so this
  // falls exactly while that is pending.
  task.cancel();
  settle();
  await done;
  expect(sendFile).not.toHaveBeenCalled();
  // The late answer adds no second status, because end() does nothing after a cancel.
  expect(told).toEqual([TaskStatus.cancel]);
});

it('cancelled during the transfer, it stops it and stays cancelled whatever comes back', async () => {
  let finish = (_reply: unknown) => {};
  sendFile.mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  const { task, told, content } = taskFor({ file });
  const done = task.start();
  await vi.waitFor(() => expect(sendFile).toHaveBeenCalled());
  task.cancel();
  expect(transfer().signal!.aborted).toBe(true);
  // This mock ignores the signal, so a path still arrives. start() checks for the cancel before it
  // writes the path, and the content stays as it was.
  finish({ data: { path: 'chat/late.jpg' } });
  await done;
  expect(told).toEqual([TaskStatus.cancel]);
  expect(content.remoteUrl).toBe('');
});

it('lets three files leave at a time, the others in their order', async () => {
  vi.useFakeTimers();
  const sending: { name: string; end: (reply: unknown) => void; fail: (failure: unknown) => void }[] = [];
  sendFile.mockImplementation((_address, form, config) => {
    return new Promise((end, fail) => {
      const { signal } = config as { signal: AbortSignal };
      // Rejects on abort as the real client does; otherwise a cancelled transfer would hold its
      // place for good.
      signal.addEventListener('abort', () => fail({ msg: '未知错误' }));
      sending.push({ name: ((form as FormData).get('file') as File).name, end, fail });
    });
  });
  const sent = async () => {
    // Advancing by nothing lets pending promises run on while the clock stands still.
    await vi.advanceTimersByTimeAsync(0);
    return sending.map(({ name }) => name).join('');
  };
  const start = (name: string) => {
    const { task } = taskFor({ file: new File(['bytes'], name) });
    task.start();
    return task;
  };
  const tasks = [...'abcdefg'].map(start);
  expect(askAddress).toHaveBeenCalledTimes(3);
  expect(await sent()).toBe('abc');

  // One that is cancelled makes room, one that was cancelled before its turn takes none.
  tasks[3]!.cancel();
  tasks[0]!.cancel();
  // The place of "a" goes to "d" first, which sees that it was cancelled and passes it on to "e"
  // without a request.
  expect(await sent()).toBe('abce');
  // So does one that waits for the line or its next try.
  vi.spyOn(im.connectManager, 'status', 'get').mockReturnValue(ConnectStatus.Connected);
  sending[1]!.fail({ msg: '未知错误' });
  // While "b" pauses before its next try, its place goes to "f".
  expect(await sent()).toBe('abcef');
  sending[2]!.end({ data: { path: 'chat/c.jpg' } });
  expect(await sent()).toBe('abcefg');
  await vi.advanceTimersByTimeAsync(110_000);
  // "b" is ready again but "e", "f" and "g" hold all three places, so it queues.
  expect(await sent()).toBe('abcefg');
  // Waiting for a turn is no silence and no try.
  sending[3]!.end({ data: { path: 'chat/e.jpg' } });
  expect(await sent()).toBe('abcefgb');
  // Settling a promise a second time has no effect, so the finished ones can be included.
  for (const { end } of sending) end({ data: { path: 'chat/1.jpg' } });
  await sent();
  const { cancel, success } = TaskStatus;
  // In the order of starting: "a" and "d" were cancelled. "b" succeeds although it queued for so
  // long, since only the time of its tries and pauses counts against it.
  const ends = [cancel, success, success, cancel, success, success, success];
  expect(tasks.map(({ status }) => status)).toEqual(ends);
  vi.useRealTimers();
});
