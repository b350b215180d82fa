/*
 * Runs the repository against a fake client, so what is sent and how replies and failures are read
 * can be checked without a network. The mocks are shared by the tests and nothing resets them
 * here, so the call counts and the "not called" checks hold for the whole run and depend on which
 * tests use which verb.
 */
import { expect, it, test, vi } from 'vitest';
import { toMomentsApiError } from './MomentsApiError';
import { MomentsRepository } from './MomentsRepository';

const client = { get: vi.fn(), post: vi.fn(), put: vi.fn(), delete: vi.fn() };
const repository = new MomentsRepository(client as never);

it.each<[unknown, boolean]>([
  [Array(20).fill({}), true],
  [{ data: { items: Array(20).fill({}) } }, true],
  [{ items: Array(19).fill({}) }, false],
  [{ result: Array(20).fill({}) }, false],
])('case %#: whether a page is full goes by all that came', async (reply, hasMore) => {
  // Twenty empty records give no showable moment, yet the page counts as full; 19 fall one short
  // of it.
  client.get.mockResolvedValueOnce(reply);
  expect(await repository.list({ pageIndex: 1 })).toEqual({ items: [], pageIndex: 1, hasMore });
});

test('numbers stand encoded in addresses, and an answer must be about the moment that was asked for', async () => {
  // This answer stays in place, so asking for "c" also brings "a/b" and must be refused.
  client.get.mockResolvedValue({ moment_no: 'a/b' });
  expect((await repository.detail(' a/b ')).momentNo).toBe('a/b');
  expect(client.get).toHaveBeenLastCalledWith('moments/a%2Fb');
  await expect(repository.detail('c')).rejects.toMatchObject({ code: 'MOMENTS_INVALID_RESPONSE' });
  // The blank number is refused while the address is built, hence status 0 and no put.
  await expect(repository.like(' ')).rejects.toMatchObject({ message: '朋友圈编号不能为空', status: 0 });
  expect(client.put).not.toHaveBeenCalled();
});

test('a comment brings its id, bare or wrapped; an empty one is not sent', async () => {
  client.post.mockResolvedValueOnce({ id: 7 }).mockResolvedValueOnce({ data: { id: 'c8' } });
  const comment = (content: string) => repository.createComment('m', { content });
  expect([await comment('一'), await comment('二')]).toEqual(['7', 'c8']);
  // Refused while the body is built; the validation error's code survives the conversion, and the
  // post count stays at two.
  await expect(comment(' ')).rejects.toMatchObject({ code: 'MOMENTS_COMMENT_REQUIRED', status: 0 });
  expect(client.post).toHaveBeenCalledTimes(2);
});

/**
 * A failure that carries its HTTP answer nested, with an empty message of its own.
 */
const refused = (status: number, data: object) => ({
  error: { response: { status, data } },
  status,
  msg: '',
});

it.each<[unknown, object]>([
  ['x', { status: 0, code: 'MOMENTS_REQUEST_FAILED', message: '朋友圈请求失败' }],
  [
    { status: 400, msg: '不行' },
    { status: 400, message: '不行' },
  ],
  [refused(401, { msg: '已失效', code: 'GONE' }), { status: 401, message: '已失效', code: 'GONE' }],
  [{ ...refused(413, {}), msg: '未知错误' }, { message: '上传文件过大' }],
  [
    { ...refused(404, {}), msg: '请求地址没有找到（404）' },
    { status: 404, message: '朋友圈内容不存在' },
  ],
])('case %#: a failure tells the user why', (failure, facts) => {
  expect(toMomentsApiError(failure)).toMatchObject(facts);
});
