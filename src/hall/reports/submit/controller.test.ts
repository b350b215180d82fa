/*
 * Drives the controller against a service in memory and checks what repeated, refused and
 * interrupted sending leaves there. The lists of uploads, deletions and created reports are the
 * evidence: they show which request IDs were used again and which pictures went out or were
 * removed. Each test starts with a new service and a new controller, and steers the answers
 * through `on`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { HallApiError } from '../../core/api/HallApiError';
import type { ReportDraft } from './draft';
import { type ReportRepository, ReportSubmissionController } from './ReportSubmissionController';

/**
 * The controller knows a picture by its object, not by its name, so the drafts must share these
 * three.
 */
const files = ['a', 'b', 'c'].map((name) => ({ name, type: 'image/png', size: 1 }) as File);
/**
 * A new object with a new member list at each call, so drafts count as the same by what they hold.
 */
const draft = (changes: Partial<ReportDraft> = {}): ReportDraft => ({
  hallId: 'g',
  selectedMemberUIDs: ['u1', 'u2'],
  statisticTypeID: 's',
  statisticTypeVersion: '1',
  statisticMethod: 'numeric_sum',
  value: '5',
  collectScreenshot: true,
  localImageFiles: files,
  reportRuntimeToken: 'token',
  ...changes,
});

type Created = Parameters<ReportRepository['createReportSubmission']>[1];

/** A service that keeps what reaches it; `on` may fail or wait before it answers. */
class FakeService {
  uploads: string[] = [];
  deleted: string[] = [];
  created: Created[] = [];
  on: (what: string) => unknown = () => {};
  readonly repository = {
    uploadReportAsset: async (_group: string, file: File, id: string) => {
      // Noted before `on` runs, so failed uploads are in the list as well.
      this.uploads.push(`${file.name} ${id}`);
      await this.on(`upload ${file.name}`);
      return { asset_id: `asset-${file.name}` };
    },
    deleteReportAsset: async (_group: string, id: string) => {
      this.deleted.push(id);
    },
    createReportSubmission: async (_group: string, request: Created) => {
      // Kept even if the answer fails or doesn't come: the request did reach the service.
      this.created.push(request);
      await this.on('create');
      return { report_id: 'r' };
    },
  } as unknown as ReportRepository;

  /**
   * Stays in force until `on` is replaced. Other calls go through, so uploads succeed while
   * "create" fails.
   */
  fail(at: string, status: number): void {
    this.on = (what) => {
      if (what === at) throw new HallApiError(status, 'X', 'no');
    };
  }
}

let service: FakeService;
let controller: ReportSubmissionController;
beforeEach(() => {
  service = new FakeService();
  controller = new ReportSubmissionController();
});
const submit = (changes?: Partial<ReportDraft>) => controller.submit(draft(changes), service.repository);
const ids = () => service.created.map(({ requestId }) => requestId);

// With these statuses the report may have been taken, so the controller holds on to the draft as
// it was sent.
it.each([0, 408, 503])('after %i only the same draft goes out again, as it was', async (status) => {
  service.fail('create', status);
  await expect(submit()).rejects.toMatchObject({ status });
  expect(controller.outcomeUnknown).toBe(true);
  // Turned down before anything goes out, which is why two creations are counted at the end.
  await expect(submit({ selectedMemberUIDs: ['u1'] })).rejects.toMatchObject({
    code: 'HALL_REPORT_OUTCOME_UNKNOWN',
  });
  // Keeping no file would normally delete all three, but the report may hold them, so the call
  // does nothing.
  await controller.releaseFilesNotIn('g', [], service.repository);
  service.on = () => {};
  // Still the same draft: the blanks fall away, the order of members doesn't count and neither
  // does the token. The kept version is what goes out, so the second request equals the first,
  // token included.
  await submit({ value: ' 5 ', selectedMemberUIDs: ['u2', 'u1'], reportRuntimeToken: '' });
  expect(service.created[1]).toEqual(service.created[0]);
  // Two attempts at the report, but three uploads: the second attempt uses the assets it already
  // knows.
  expect([service.created.length, service.uploads.length, service.deleted.length]).toEqual([2, 3, 0]);
  expect(controller.outcomeUnknown).toBe(false);
});

it('what a line has swallowed goes out again under its name', async () => {
  vi.useFakeTimers();
  service.on = (what) => what === 'create' && new Promise(() => {});
  // The expectation is attached before the clock moves, so the rejection finds a handler when it
  // comes.
  const swallowed = expect(submit()).rejects.toMatchObject({ status: 0 });
  // Long enough for `answeredInTime` to give up, which counts as status 0.
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  await swallowed;
  expect(controller.outcomeUnknown).toBe(true);
  service.on = () => {};
  await submit();
  // Two requests under one ID.
  expect([ids().length, new Set(ids()).size]).toEqual([2, 1]);
});

it('after a refusal the same draft keeps its name, and a changed one gets another', async () => {
  // 422 is a clear answer, so the draft may change afterwards.
  service.fail('create', 422);
  await expect(submit()).rejects.toThrow();
  await expect(submit()).rejects.toThrow();
  // After a clear refusal the token counts, and another one makes this a new attempt.
  await expect(submit({ reportRuntimeToken: 'next' })).rejects.toThrow();
  // Leaves out "b": its asset is deleted and the attempt forgotten, while "a" and "c" stay known
  // and aren't uploaded again.
  await controller.releaseFilesNotIn('g', [files[0], files[2]], service.repository);
  await expect(submit({ localImageFiles: [files[0], files[2]] })).rejects.toThrow();
  const [first, second, third, fourth] = ids();
  expect(second).toBe(first);
  expect(new Set([first, third, fourth]).size).toBe(3);
  expect(service.deleted).toEqual(['asset-b']);
  expect(service.uploads).toHaveLength(3);
});

// Full-width digits and the Chinese full stop become plain ones in numbers, while text keeps its
// own.
it.each([
  ['numeric_sum', '480。5', '480.5'],
  ['group_sum', '６６６+2', '666+2'],
  ['text', '好。', '好。'],
] as const)('%s: %s goes out as %s', async (statisticMethod, value, sent) => {
  await submit({ statisticMethod, value });
  expect(service.created[0]!.value).toBe(sent);
});

it('a picture that failed is sent again under its name, and only that one', async () => {
  // Pictures go one after another, so "a" arrives, "b" fails and "c" isn't tried until the next
  // round.
  service.fail('upload b', 0);
  await expect(submit()).rejects.toThrow();
  service.on = () => {};
  await submit();
  const [, b, again] = service.uploads;
  // An entry holds the name and the request ID, so being equal means that the ID was used again.
  expect(again).toBe(b);
  expect(service.uploads.map((one) => one[0])).toEqual(['a', 'b', 'b', 'c']);
  expect(service.created[0].imageAssetIDs).toEqual(['asset-a', 'asset-b', 'asset-c']);
});

/** Disposes of the controller while the service is at this. */
async function disposeDuring(at: string): Promise<void> {
  // Does nothing until the service reaches `at`; then it lets the held call answer.
  let release = () => {};
  const reached = new Promise<void>((resolve) => {
    service.on = (what) => {
      if (what !== at) return undefined;
      resolve();
      return new Promise<void>((go) => {
        release = go;
      });
    };
  });
  const sent = submit();
  await reached;
  // The call is still held here, so its answer comes to a controller that has already been
  // disposed of.
  await controller.dispose('g', service.repository);
  release();
  await expect(sent).rejects.toMatchObject({ code: 'HALL_REPORT_SUBMISSION_CANCELLED' });
}

it('closed during an upload, it leaves no picture behind', async () => {
  await disposeDuring('upload b');
  // "a" was known and is deleted by `dispose`; "b" arrives afterwards and is deleted by the upload
  // itself. Sorted, as the order doesn't matter.
  expect(service.deleted.sort()).toEqual(['asset-a', 'asset-b']);
  expect(service.created).toEqual([]);
});

it('closed while the report may have been taken, it leaves the report its pictures', async () => {
  // The request is on its way, so its pictures are spared.
  await disposeDuring('create');
  expect(service.deleted).toEqual([]);
  // The second case: the request has ended, but without a clear answer. The pictures are spared
  // again, and disposing still forgets the attempt, so `outcomeUnknown` is false.
  service.fail('create', 0);
  await expect(submit()).rejects.toThrow();
  await controller.dispose('g', service.repository);
  expect([service.deleted, controller.outcomeUnknown]).toEqual([[], false]);
});
