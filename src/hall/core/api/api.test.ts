/*
 * Checks what the hall client sends and how failures are read, without a network. `recorded` puts
 * a real HallApiClient on top of an HTTP object that notes requests, so a table row can pair one
 * method call with the one request it must lead to. The failure tables pass rejections shaped by
 * `refused` and `lost` through HallApiError.from and the functions that word them for the user.
 * Picture upload, request ids and version comparison follow, each with its own small setup.
 */
import { describe, expect, it, vi } from 'vitest';
import { photoWithPlace } from '../../../../service/testing/photoWithPlace';
import { failureMessage } from '../../../base/Utils/Failure';
import { createHallRequestId } from '../requestIds';
import { compareHallVersions } from '../versions';
import { HallApiClient } from './HallApiClient';
import { HallApiError, hallErrorText, hallRequestErrorText, settleHallRequest } from './HallApiError';
import type { HallHttpClient } from './HallRequests';

/**
 * For a GET the third entry holds the query; for the other methods, DELETE included, it holds the
 * body.
 */
type Call = [method: string, path: string, sent: Record<string, unknown>];

/** A client whose requests are kept instead of sent; `reply` answers them all. */
function recorded(reply: unknown = {}) {
  const calls: Call[] = [];
  // The trip through JSON drops undefined fields and takes a copy, so `{ page: undefined }` is
  // kept as `{}` and later changes to the object don't reach the record. A request without a query
  // or body is kept as `{}` too.
  const present = (fields: object = {}) => JSON.parse(JSON.stringify(fields));
  const http = {
    // The query is looked for under `param`; one passed under another name would be recorded as
    // empty and fail its row.
    get: async (path: string, config: { param?: object }) => {
      calls.push(['GET', path, present(config?.param)]);
      return reply;
    },
    post: async (path: string, body: object) => {
      calls.push(['POST', path, present(body)]);
      return reply;
    },
    put: async (path: string, body: object) => {
      calls.push(['PUT', path, present(body)]);
      return reply;
    },
    // A DELETE has no body argument of its own here, so the body is taken from `data` in the
    // config.
    delete: async (path: string, config: { data?: object }) => {
      calls.push(['DELETE', path, present(config?.data)]);
      return reply;
    },
  };
  // The cast is needed because the object has just these four methods; a client method that used
  // another member of the HTTP client would fail.
  return { client: new HallApiClient(http as unknown as HallHttpClient), calls };
}

/**
 * `write` is for calls that pass the request id 'r1' themselves, `fresh` for those that leave it
 * to the client, where only the prefix can be foretold.
 */
const write = { schema_version: 1, request_id: 'r1' };
const fresh = { schema_version: 1, request_id: expect.stringMatching(/^web-/) };
const g = 'hall/groups/g1';

describe('what methods make of their arguments', () => {
  // Each row gives a name, a call and its request. Ids become single path segments: 'c/1' turns
  // into c%2F1 and '厅' into %E5%8E%85, so an id with a slash can't change the path. Lists in a
  // query are joined, `['a', 'b']` to 'a,b'. The data centre leaves an empty list out, while the
  // finance report sends it as an empty text.
  it.each<[string, (client: HallApiClient) => Promise<unknown>, Call]>([
    [
      'a sign-up without options is an ordinary one for oneself',
      (client) => client.createQueueCycleMembership('g1', 'c/1', '7', {}, 'r1'),
      [
        'POST',
        `${g}/queue-cycles/c%2F1/memberships`,
        { ...write, expected_version: '7', entry_kind: 'normal', task_value: '', target_uid: '' },
      ],
    ],
    [
      'an insertion names its target only with the version of it',
      (client) => client.insertQueueCycleMembership('g1', 'c', '7', 'k', { targetMembershipId: 'm' }, 'r1'),
      ['POST', `${g}/queue-cycles/c/actions/insert`, { ...write, expected_version: '7', task_key: 'k' }],
    ],
    [
      'a reminder of all names nobody',
      (client) => client.remindQueueCycleMemberships('g1', 'c', '7', ['m1'], true, 'r1'),
      [
        'POST',
        `${g}/queue-cycles/c/actions/remind`,
        { ...write, expected_version: '7', membership_ids: [], all: true },
      ],
    ],
    [
      'a cancellation sends its body with the DELETE',
      (client) => client.cancelQueueCycleMembership('g1', 'c', '厅', '7', '2', 'r1'),
      [
        'DELETE',
        `${g}/queue-cycles/c/memberships/%E5%8E%85`,
        { ...write, expected_version: '7', membership_version: '2' },
      ],
    ],
    [
      'the lineup mode wraps its switch',
      (client) => client.setQueueMode('g1', true, '7'),
      ['PUT', `${g}/mode`, { ...fresh, base_version: '7', changes: { enabled: true } }],
    ],
    [
      'a deleted card type names both versions',
      (client) => client.deleteTopType('g1', 't', '7', '2'),
      ['DELETE', `${g}/top-card/types/t`, { ...fresh, base_version: '7', item_version: '2' }],
    ],
    [
      'managed groups leave out what is not asked for',
      (client) => client.listManagedGroups({ queueModeEnabled: true, page: 1, limit: 100 }),
      ['GET', 'hall/groups', { scope: 'managed', queue_mode_enabled: true, page: 1, limit: 100 }],
    ],
    [
      'a blank keyword searches for nothing',
      (client) => client.getReportSubmissionFeed('g1', { keyword: '  ', statistic_type_id: '', limit: 20 }),
      ['GET', `${g}/report-submissions`, { limit: 20 }],
    ],
    [
      'a submission speaks the newer protocol throughout',
      (client) => client.revokeReportSubmission('g1', 's', '3', '误报', 'r1'),
      [
        'POST',
        `${g}/report-submissions/s/actions/revoke`,
        { schema_version: 2, request_id: 'r1', expected_version: '3', reason: '误报' },
      ],
    ],
    [
      'a new time of hosting is an ordinary one without fixed members',
      (client) => client.createGear('g1', { start_minute: 0, end_minute: 60, host_uids: ['u'] }),
      [
        'POST',
        `${g}/gears`,
        {
          ...fresh,
          gear_type: 'normal',
          start_minute: 0,
          end_minute: 60,
          host_uids: ['u'],
          fixed_member_uids: [],
        },
      ],
    ],
    [
      'lists of facts have cursors',
      (client) => client.getDataCenterRecords('g1', { page: 3, cursor: 'n', hostUids: [], periodKey: 'p' }),
      ['GET', 'hall/data-center/groups/g1/records', { scope: 'mine', cursor: 'n', period_key: 'p' }],
    ],
    [
      'an export holds all pages',
      (client) => client.exportDataCenter('g1', 'summary', { page: 3, limit: 10, hostUids: ['a', 'b'] }),
      ['GET', 'hall/data-center/groups/g1/export', { scope: 'mine', host_uids: 'a,b', view: 'summary' }],
    ],
    [
      'a report without a comparison sends none of its dates',
      (client) =>
        client.getBenefitFinanceReport({
          groupNos: [],
          startDate: '2026-01-01',
          endDate: '2026-01-02',
          granularity: 'day',
          scope: 'all',
          cycles: [],
          comparison: 'none',
          compareStartDate: '2025-01-01',
        }),
      [
        'GET',
        'hall/finance/report',
        {
          group_nos: '',
          start_date: '2026-01-01',
          end_date: '2026-01-02',
          granularity: 'day',
          scope: 'all',
          page: 1,
          limit: 20,
        },
      ],
    ],
    [
      'rules are replaced without removals when there are none',
      (client) => client.replaceBenefitRules('g1', '7', [], undefined, []),
      ['PUT', `${g}/benefit-rules`, { ...fresh, base_version: '7', rules: [] }],
    ],
  ])('%s', async (_, run, call) => {
    // createQueueCycleMembership hands on the `membership` of its answer, so the answer shared by
    // the rows has one.
    const { client, calls } = recorded({ membership: {} });
    await run(client);
    // Comparing the whole list also fails a method that sends a second request.
    expect(calls).toEqual([call]);
  });

  it('hands on the membership itself, and rules whose conditions can be listed', async () => {
    const membership = { membership_id: 'm' };
    // `toBe` asks for the very object from the answer, not an equal copy.
    expect(await recorded({ membership }).client.createQueueCycleMembership('g', 'c', '1')).toBe(membership);
    const plain = { rule_no: 'a' };
    const rules = [plain, { rule_no: 'b', calculation: { tier: 1, conditions: null } }];
    const set = await recorded({ rules }).client.getBenefitRules('g');
    // A rule without a calculation passes through unchanged, while null conditions become an empty
    // list, so that callers can loop over them without a check.
    expect(set.rules).toEqual([plain, { rule_no: 'b', calculation: { tier: 1, conditions: [] } }]);
  });
});

describe('failures', () => {
  // Builds a rejection as the HTTP layer hands it over, with the status both inside the response
  // and beside it. The default `msg` is the layer's general wording, which HallApiError doesn't
  // take for a reason: the 409 without a body gets a message of its own instead.
  const refused = (status: number, data?: unknown, msg = '未知错误') => ({
    error: { response: { status, data } },
    msg,
    status,
  });
  // Only the fields named in a row are compared. The status in the body comes before that of the
  // response, so 400 with a body saying 422 gives 422 and the code for failed validation. A plain
  // Error keeps its message and gets status 0.
  it.each<[string, unknown, Partial<HallApiError>]>([
    [
      "the service's own words",
      refused(409, { code: 'HALL_RUNTIME_VERSION_CONFLICT', msg: '麦序已更新', request_id: 'r' }),
      { status: 409, code: 'HALL_RUNTIME_VERSION_CONFLICT', message: '麦序已更新', requestId: 'r' },
    ],
    [
      'a conflict without a body',
      refused(409),
      {
        status: 409,
        code: 'HALL_SETTINGS_VERSION_CONFLICT',
        message: '设置已被其他设备更新，请刷新后重试',
      },
    ],
    [
      'a status in the body wins',
      refused(400, { status: 422 }),
      { status: 422, code: 'HALL_VALIDATION_FAILED' },
    ],
    ['an empty message stays empty', refused(400, { msg: '' }), { status: 400, message: '' }],
    [
      'a missing address',
      refused(404, undefined, '请求地址没有找到（404）'),
      { status: 404, code: 'HALL_REQUEST_FAILED', message: '请求地址没有找到（404）' },
    ],
    [
      'no answer',
      { error: new Error('Network Error'), msg: '未知错误' },
      { status: 0, code: 'HALL_REQUEST_FAILED', message: '群聊设置请求失败' },
    ],
    ['a failure found before sending', new Error('请先选择成员'), { status: 0, message: '请先选择成员' }],
  ])('%s', (_, failure, fields) => {
    expect(HallApiError.from(failure)).toMatchObject(fields);
  });

  // Neither a response nor a status: the request went out, but nothing came back. It converts to
  // status 0.
  const lost = { error: new Error('Network Error'), msg: '未知错误' };
  // The third entry is the caller's own text for what failed. A reason from the service comes
  // first, then that text, and without either a general sentence, which for a lost answer speaks
  // of the connection. An empty reason counts as none.
  it.each<[string, unknown, string | undefined, string]>([
    ['a reason wins', refused(400, { msg: '名称不能重复' }), '保存失败', '名称不能重复'],
    ['without one it is said what has failed', refused(502), '保存失败', '保存失败'],
    ['also when no answer came', lost, '保存失败', '保存失败'],
    ['a lost answer', lost, undefined, '网络连接失败，请稍后重试'],
    ['a service in trouble', refused(502), undefined, '请求失败，请稍后重试'],
    ['an empty reason', refused(400, { msg: '' }), undefined, '请求失败，请稍后重试'],
    ['a refusal found before sending', new Error('请先选择成员'), '保存失败', '请先选择成员'],
  ])('tells the user: %s', (_, failure, failed, text) => {
    expect(hallRequestErrorText(failure, failed)).toBe(text);
    const converted = HallApiError.from(failure);
    // The general failureMessage must find the same words in the converted error. It is compared
    // only where the caller has a text.
    if (failed) expect(failureMessage(converted, failed)).toBe(text);
  });

  // Open means that the write may have been stored although it failed. saveGroupNotice depends on
  // this: after an open outcome it reads the notice again, after a 409 it passes the failure on at
  // once.
  it.each([
    ['no answer', lost, true],
    ['a gateway without its service', refused(502), true],
    ['too many requests', refused(429), true],
    ['a refusal', refused(409), false],
  ])('knows whether the write may have been carried out: %s', (_, failure, open) => {
    expect(HallApiError.from(failure).isOutcomeOpen).toBe(open);
  });

  it('reads the refusal of a download, and settles without throwing', async () => {
    const { client } = recorded();
    // `reject` is declared one line further down. That works because it is first called when
    // `refusedFile` runs, after both constants have been set.
    const refusedFile = (text: string) => settleHallRequest(client.request(() => reject(text)));
    // A download asks for a Blob, so the refusal arrives as one too, and its text has to be read
    // before the code and message can be found.
    const reject = (text: string) => Promise.reject(refused(422, new Blob([text])));
    const tooMany = await refusedFile('{"code":"TOO_MANY_ROWS","msg":"行数过多"}');
    expect(tooMany).toMatchObject({ ok: false, error: { code: 'TOO_MANY_ROWS', message: '行数过多' } });
    // A body that isn't JSON must not throw while it is read; the code then follows from the
    // status, 422.
    expect(await refusedFile('<html>')).toMatchObject({ error: { code: 'HALL_VALIDATION_FAILED' } });
    expect(hallErrorText('?')).toBe('操作失败，请稍后重试');
  });
});

it('sends pictures of reports without the place where they were taken', async () => {
  // The typed parameters give `mock.calls` its types, so the form can be taken from the second
  // argument below.
  const post = vi.fn(async (_path: string, _form: FormData) => ({ asset_id: 'a' }));
  const client = new HallApiClient({ post } as unknown as HallHttpClient);
  const { photo, without } = photoWithPlace();
  await client.uploadReportAsset('g1', new File([new Uint8Array(photo)], 'IMG 1.jpg'));
  const sent = post.mock.calls[0]![1].get('file') as File;
  // Comparing every byte also shows that the rest of the picture stays as it was; encoding it anew
  // would fail here.
  expect(Buffer.from(await sent.arrayBuffer()).equals(without)).toBe(true);
});

it('numbers the ids of requests, and starts again after the last number', async () => {
  // The count lives in the module, so a fresh copy is imported to begin at 00001, whatever ids
  // other tests have used up.
  vi.resetModules();
  const anew = await import('../requestIds');
  expect(anew.createHallRequestId()).toMatch(/^web-[0-9a-z]+-00001-[0-9a-z]{10}$/);
  expect(anew.createHallRequestId()).toContain('-00002-');
  // This is the copy imported at the top, with a count of its own.
  expect(createHallRequestId()).not.toBe(createHallRequestId());
});

// Versions are compared as whole numbers written in text: '0010' is above '9', which a comparison
// of texts would turn round, and '10' equals '010'. A text that is no number ranks below one that
// is. Two such texts give -1 even when they are the same, so 0 can't be expected for them.
it.each([
  ['0010', '9', 1],
  ['10', '010', 0],
  ['12345678901234567890123', '99', 1],
  ['abc', '1', -1],
  ['1', 'abc', 1],
  ['abc', 'abc', -1],
])('compares version %s with %s', (a, b, order) => {
  expect(compareHallVersions(a, b)).toBe(order);
});
