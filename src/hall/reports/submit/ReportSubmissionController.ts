import { typedNumber } from '../../../base/Utils/typedNumber';
import { answeredInTime } from '../../core/answeredInTime';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import type { ReportSubmission } from '../../core/records/reports';
import { createReportRequestId } from '../../core/requestIds';
import {
  assertValidReportDraft,
  HallReportDraftOutcomeUnknownError,
  HallReportDraftSubmissionCancelledError,
  normalizeReportValue,
  type ReportDraft,
  sameMemberSet,
  sameOrderedList,
} from './draft';

export type ReportRepository = Pick<
  HallApiClient,
  'uploadReportAsset' | 'deleteReportAsset' | 'createReportSubmission'
>;

type Snapshot = Omit<ReportDraft, 'value'> & { normalizedValue: string };

interface PendingCreate {
  requestId: string;
  snapshot: Snapshot;
  outcomeUnknown: boolean;
  /** On its way: whatever it names may belong to a report by now. */
  inFlight: boolean;
}

/**
 * Sends one draft: first its pictures, then the report that names them. However often that is repeated, each
 * picture arrives once and the report counts once.
 */
export class ReportSubmissionController {
  private readonly uploadedAssets = new Map<File, string>();
  private readonly uploadRequestIDs = new Map<File, string>();
  private pending?: PendingCreate;
  private lifecycle = 0;

  /** Nobody knows whether the report was taken: only the same draft may be sent again. */
  get outcomeUnknown(): boolean {
    return this.pending?.outcomeUnknown ?? false;
  }

  async submit(draft: ReportDraft, repository: ReportRepository): Promise<ReportSubmission> {
    const snapshot = snapshotOf(draft);
    const locked = this.pending?.outcomeUnknown ? this.pending.snapshot : undefined;
    // The round may have ended since: the locked report is still about the one that it was written in.
    assertValidReportDraft(locked ? { ...draft, reportRuntimeToken: locked.reportRuntimeToken } : draft);
    if (locked && !isSameDraft(snapshot, locked)) throw new HallReportDraftOutcomeUnknownError();

    const pending = this.attemptFor(snapshot);
    const sent = pending.outcomeUnknown ? pending.snapshot : snapshot;
    const { lifecycle } = this;
    const imageAssetIDs: string[] = [];
    for (const file of sent.localImageFiles) {
      imageAssetIDs.push(await this.upload(sent.hallId, file, repository, lifecycle));
    }
    const isCurrent = () => lifecycle === this.lifecycle && pending === this.pending;
    if (lifecycle !== this.lifecycle) throw new HallReportDraftSubmissionCancelledError();

    pending.inFlight = true;
    let created: ReportSubmission;
    try {
      const creation = repository.createReportSubmission(sent.hallId, {
        requestId: pending.requestId,
        statisticTypeID: sent.statisticTypeID,
        statisticTypeVersion: sent.statisticTypeVersion,
        value: sent.normalizedValue,
        memberUIDs: [...sent.selectedMemberUIDs],
        imageAssetIDs,
        reportRuntimeToken: sent.reportRuntimeToken,
      });
      created = await answeredInTime(creation);
    } catch (failure) {
      if (!isCurrent()) throw new HallReportDraftSubmissionCancelledError();
      pending.inFlight = false;
      const { status } = HallApiError.from(failure);
      pending.outcomeUnknown = status === 0 || status === 408 || status >= 500;
      throw failure;
    }
    if (!isCurrent()) throw new HallReportDraftSubmissionCancelledError();
    this.uploadedAssets.clear();
    this.uploadRequestIDs.clear();
    this.pending = undefined;
    return created;
  }

  /** The draft's files have changed: pictures that went out of it are deleted on the service, too. */
  async releaseFilesNotIn(groupNo: string, kept: File[], repository: ReportRepository): Promise<void> {
    const { pending } = this;
    const isAsSent = !pending || sameOrderedList(pending.snapshot.localImageFiles, kept);
    if (pending?.outcomeUnknown && !isAsSent) return;
    const gone = [...this.uploadedAssets].filter(([file]) => !kept.includes(file));
    for (const [file] of gone) this.uploadedAssets.delete(file);
    for (const file of this.uploadRequestIDs.keys()) {
      if (!kept.includes(file)) this.uploadRequestIDs.delete(file);
    }
    if (!isAsSent) this.pending = undefined;
    await deleteAll(groupNo, gone, repository);
  }

  /**
   * Ends whatever is under way, and deletes the pictures that no report holds. Those of a report that may have
   * been taken stay: if it wasn't, the service clears them away.
   */
  async dispose(groupNo: string, repository: ReportRepository): Promise<void> {
    const { pending } = this;
    const spared = pending?.inFlight || pending?.outcomeUnknown ? pending.snapshot.localImageFiles : [];
    const unused = [...this.uploadedAssets].filter(([file]) => !spared.includes(file));
    this.lifecycle += 1;
    this.uploadedAssets.clear();
    this.uploadRequestIDs.clear();
    this.pending = undefined;
    await deleteAll(groupNo, unused, repository);
  }

  private attemptFor(snapshot: Snapshot): PendingCreate {
    const { pending } = this;
    const isSame =
      pending &&
      (pending.outcomeUnknown ||
        (pending.snapshot.reportRuntimeToken === snapshot.reportRuntimeToken &&
          isSameDraft(pending.snapshot, snapshot)));
    if (isSame) return pending;
    const fresh = { requestId: createReportRequestId(), snapshot, outcomeUnknown: false, inFlight: false };
    this.pending = fresh;
    return fresh;
  }

  private async upload(
    groupNo: string,
    file: File,
    repository: ReportRepository,
    lifecycle: number,
  ): Promise<string> {
    const known = this.uploadedAssets.get(file);
    if (known) return known;
    const requestId = this.uploadRequestIDs.get(file) ?? createReportRequestId();
    this.uploadRequestIDs.set(file, requestId);
    let asset: string | undefined;
    try {
      asset = (await repository.uploadReportAsset(groupNo, file, requestId))?.asset_id;
    } catch (failure) {
      if (lifecycle !== this.lifecycle) throw new HallReportDraftSubmissionCancelledError();
      throw failure;
    }
    if (lifecycle !== this.lifecycle) {
      if (asset) await deleteAll(groupNo, [[file, asset]], repository);
      throw new HallReportDraftSubmissionCancelledError();
    }
    if (!asset) throw new Error('图片上传响应缺少 asset_id');
    this.uploadedAssets.set(file, asset);
    return asset;
  }
}

function snapshotOf({ value, ...draft }: ReportDraft): Snapshot {
  const said = draft.statisticMethod === 'text' ? value : typedNumber(value);
  return {
    ...draft,
    normalizedValue: normalizeReportValue(said) ?? '',
    selectedMemberUIDs: [...draft.selectedMemberUIDs],
    localImageFiles: [...draft.localImageFiles],
  };
}

/** Whatever the round is by now. */
function isSameDraft(a: Snapshot, b: Snapshot): boolean {
  const { reportRuntimeToken: _, selectedMemberUIDs, localImageFiles, ...fields } = a;
  return (
    sameMemberSet(selectedMemberUIDs, b.selectedMemberUIDs) &&
    sameOrderedList(localImageFiles, b.localImageFiles) &&
    Object.entries(fields).every(([name, value]) => value === b[name as keyof Snapshot])
  );
}

/** A failed deletion costs nothing: the service clears away what no report holds. */
async function deleteAll(
  groupNo: string,
  assets: [File, string][],
  repository: ReportRepository,
): Promise<void> {
  await Promise.allSettled(assets.map(([, asset]) => repository.deleteReportAsset(groupNo, asset)));
}
