/*
 * Turns calls about reports, leaves and hosting hours into requests under a hall's path, and sends
 * batch writes to paths that name no hall. Lists are read through `getSoon`. Most writes build
 * their body with `writeBody`, which adds schema version 1 and a request id, made afresh when the
 * caller gives none; submissions of the newer kind carry version 2 instead. No versions are kept
 * here: a caller hands in the one it last read, and its own request id if it may have to repeat a
 * write. A failed HTTP call arrives as a `HallApiError`.
 */
import { withoutPlace } from '../../../base/Utils/withoutPlace';
import type { CursorPage, HallBased, HallWrite, ItemList, Version } from '../records/common';
import type {
  BatchAwaySession,
  BatchQueueEntry,
  BatchReport,
  BatchResultItem,
  HallGearChange,
  HallGearPlan,
  HallGearSchedule,
  LegacyReport,
  LegacyReportChange,
  LegacyReportQuery,
  ReportFeedItem,
  ReportFeedQuery,
  ReportRevocation,
  ReportSubmission,
  ReportSubmissionRequest,
} from '../records/reports';
import type { MemberWrites } from '../records/runtimeWrites';
import { createHallRequestId } from '../requestIds';
import { formOf, hallGroupPath, pathOf, type RequestId, writeBody } from './HallRequests';
import { HallSettingsRequests } from './HallSettingsRequests';

/** Submissions have a protocol of their own, newer than that of all other writes. */
const SUBMISSION_SCHEMA = 2;

/** Reports, leaves, the hours of hosting, and what is done in many halls at once. */
export class HallReportRequests extends HallSettingsRequests {
  /**
   * `satisfies` has the compiler check the query names against `LegacyReportQuery`, so a misspelt
   * one fails the build instead of going out.
   */
  getCurrentReports(
    groupNo: string,
    filter: {
      scope?: string;
      targetUid?: string;
      status?: string;
      reportType?: string;
      gearId?: string;
      startAt?: string;
      endAt?: string;
      cursor?: string;
      limit?: number;
    } = {},
  ): Promise<CursorPage<LegacyReport>> {
    // Because of `||`, an empty `scope` falls back to 'mine' just as an absent one does. The other
    // filters go on unchanged, empty strings included.
    return this.getSoon(`${hallGroupPath(groupNo)}/reports`, {
      scope: filter.scope || 'mine',
      target_uid: filter.targetUid,
      status: filter.status,
      report_type: filter.reportType,
      gear_id: filter.gearId,
      start_at: filter.startAt,
      end_at: filter.endAt,
      cursor: filter.cursor,
      limit: filter.limit,
    } satisfies LegacyReportQuery);
  }

  /**
   * Blank text filters become undefined and so count as not set: a keyword of '  ab ' is sent as
   * 'ab', one of three spaces as undefined. `cursor` and `limit` go on as given.
   */
  getReportSubmissionFeed(
    groupNo: string,
    filter: ReportFeedQuery = {},
  ): Promise<CursorPage<ReportFeedItem>> {
    return this.getSoon(`${hallGroupPath(groupNo)}/report-submissions`, {
      cursor: filter.cursor,
      limit: filter.limit,
      statistic_type_id: filter.statistic_type_id || undefined,
      legacy_report_type: filter.legacy_report_type || undefined,
      keyword: filter.keyword?.trim() || undefined,
    } satisfies ReportFeedQuery);
  }

  /**
   * `requestId` is required, and the body is built without `writeBody`, so no id is made up for
   * the caller. To repeat a submission under the same id, the caller has to keep it and hand it in
   * again.
   */
  createReportSubmission(
    groupNo: string,
    submission: {
      requestId: string;
      statisticTypeID: string;
      statisticTypeVersion: Version;
      value: string;
      memberUIDs: string[];
      imageAssetIDs: string[];
      reportRuntimeToken: string;
    },
  ): Promise<ReportSubmission> {
    // The schema version stands twice, on the body and inside `runtime_context`. Both take it from
    // one constant and so change together.
    return this.post(`${hallGroupPath(groupNo)}/report-submissions`, {
      schema_version: SUBMISSION_SCHEMA,
      request_id: submission.requestId,
      statistic_type_id: submission.statisticTypeID,
      statistic_type_version: submission.statisticTypeVersion,
      value: submission.value,
      member_uids: submission.memberUIDs,
      image_asset_ids: submission.imageAssetIDs,
      runtime_context: {
        schema_version: SUBMISSION_SCHEMA,
        report_runtime_token: submission.reportRuntimeToken,
      },
    } satisfies HallWrite & ReportSubmissionRequest);
  }

  revokeReportSubmission(
    groupNo: string,
    submissionId: string,
    expectedVersion: Version,
    reason: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    const path = pathOf(`${hallGroupPath(groupNo)}/report-submissions`, submissionId);
    const fields: ReportRevocation = { expected_version: expectedVersion, reason };
    // The order matters: `writeBody` sets schema version 1, and the later key overwrites it with
    // 2. Placed before the spread, the 2 would be lost.
    const body = { ...writeBody(fields, requestId), schema_version: SUBMISSION_SCHEMA };
    return this.post(`${path}/actions/revoke`, body);
  }

  /**
   * The default id is made anew for each call that leaves it out, so repeating an upload under one
   * id takes an id from the caller.
   */
  async uploadReportAsset(
    groupNo: string,
    file: File,
    uploadRequestId = createHallRequestId(),
  ): Promise<{ asset_id: string }> {
    // Form values are strings or blobs, hence '1' and not the number. `withoutPlace` has to finish
    // before the request starts; if it rejects, nothing is sent and its error comes through as it
    // is, since only the HTTP call runs inside `request`.
    const fields = {
      schema_version: '1',
      upload_request_id: uploadRequestId,
      file: await withoutPlace(file),
    };
    return this.post(`${hallGroupPath(groupNo)}/report-assets`, formOf(fields));
  }

  /**
   * Sends no body, so neither a version nor a request id goes along. The reply is awaited for its
   * failure and then dropped.
   */
  async deleteReportAsset(groupNo: string, assetId: string): Promise<void> {
    await this.delete(pathOf(`${hallGroupPath(groupNo)}/report-assets`, assetId));
  }

  /**
   * `download` asks for a blob and marks the call as slow, without the time limit of `getSoon`. If
   * the service refuses, the JSON inside the blob is read before the error is thrown on.
   */
  getReportAssetContent(groupNo: string, assetId: string): Promise<Blob> {
    return this.download(`${pathOf(`${hallGroupPath(groupNo)}/report-assets`, assetId)}/content`);
  }

  // Reports of the old form

  returnReport(
    groupNo: string,
    reportId: string,
    reportVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    const path = `${reportPath(groupNo, reportId)}/actions/return`;
    return this.post(path, writeBody<LegacyReportChange>({ report_version: reportVersion }, requestId));
  }

  /**
   * Writes with PUT to the report itself, where returning and revoking post to an action below it.
   */
  correctReport(
    groupNo: string,
    reportId: string,
    correction: { reportVersion: Version; reportType: string; reportCount: number; reason: string },
    requestId?: RequestId,
  ): Promise<unknown> {
    const fields: LegacyReportChange = {
      report_version: correction.reportVersion,
      report_type: correction.reportType,
      report_count: correction.reportCount,
      reason: correction.reason,
    };
    return this.put(reportPath(groupNo, reportId), writeBody(fields, requestId));
  }

  revokeReport(
    groupNo: string,
    reportId: string,
    reportVersion: Version,
    reason: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    const path = `${reportPath(groupNo, reportId)}/actions/revoke`;
    const fields: LegacyReportChange = { report_version: reportVersion, reason };
    return this.post(path, writeBody(fields, requestId));
  }

  // Leaves

  createAwaySession(groupNo: string, requestId?: RequestId): Promise<unknown> {
    // Empty fields still give a full body: the schema version and a request id.
    return this.post(`${hallGroupPath(groupNo)}/away-sessions`, writeBody({}, requestId));
  }

  returnAwaySession(
    groupNo: string,
    awayId: string,
    awayVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    const path = pathOf(`${hallGroupPath(groupNo)}/away-sessions`, awayId);
    return this.post(
      `${path}/actions/return`,
      writeBody<MemberWrites['comeBack']>({ away_version: awayVersion }, requestId),
    );
  }

  // The hours of hosting

  createGear(
    groupNo: string,
    gear: Omit<HallGearPlan, 'gear_type' | 'fixed_member_uids'> &
      Partial<HallGearPlan> & { request_id?: string },
  ): Promise<unknown> {
    // The defaults replace undefined alone: without `gear_type` it is 'normal', without
    // `fixed_member_uids` an empty list. `request_id` is taken out to be handed to `writeBody`
    // apart.
    const { request_id, gear_type = 'normal', fixed_member_uids = [] } = gear;
    const { start_minute, end_minute, host_uids } = gear;
    // The five fields are named one by one, so nothing else that `gear` may hold is sent.
    const fields: HallGearPlan = { gear_type, start_minute, end_minute, host_uids, fixed_member_uids };
    return this.post(`${hallGroupPath(groupNo)}/gears`, writeBody(fields, request_id));
  }

  getGearSchedules(groupNo: string): Promise<ItemList<HallGearSchedule>> {
    return this.getSoon(`${hallGroupPath(groupNo)}/gear-schedules`);
  }

  updateGearSchedule(
    groupNo: string,
    scheduleId: string,
    update: HallGearChange & { request_id?: string },
  ): Promise<HallGearSchedule> {
    // The id has to leave `fields`: `writeBody` spreads them last, so a `request_id` that is
    // present but undefined would wipe out the one it makes.
    const { request_id, ...fields } = update;
    return this.put(schedulePath(groupNo, scheduleId), writeBody(fields, request_id));
  }

  deleteGearSchedule(
    groupNo: string,
    scheduleId: string,
    deletion: HallBased & { request_id?: string },
  ): Promise<unknown> {
    // Picks `base_version` alone; it travels in the body of the DELETE.
    const body = writeBody<HallBased>({ base_version: deletion.base_version }, deletion.request_id);
    return this.delete(schedulePath(groupNo, scheduleId), body);
  }

  // Many halls at once

  batchQueueEntries(items: BatchQueueEntry[], requestId?: RequestId): Promise<ItemList<BatchResultItem>> {
    // One request id covers the whole batch, so a repeat under it has to repeat the whole list. An
    // empty list is sent too.
    return this.post('hall/batch/queue-entries', writeBody<ItemList<BatchQueueEntry>>({ items }, requestId));
  }

  batchReports(items: BatchReport[], requestId?: RequestId): Promise<ItemList<BatchResultItem>> {
    return this.post('hall/batch/reports', writeBody<ItemList<BatchReport>>({ items }, requestId));
  }

  batchAwaySessions(items: BatchAwaySession[], requestId?: RequestId): Promise<ItemList<BatchResultItem>> {
    return this.post('hall/batch/away-sessions', writeBody<ItemList<BatchAwaySession>>({ items }, requestId));
  }
}

/**
 * Fixed endings such as `/actions/return` are added after this call, because a slash within a
 * segment is encoded: report 'r/1' of hall '7' gives 'hall/groups/7/reports/r%2F1'.
 */
function reportPath(groupNo: string, reportId: string): string {
  return pathOf(`${hallGroupPath(groupNo)}/reports`, reportId);
}

function schedulePath(groupNo: string, scheduleId: string): string {
  return pathOf(`${hallGroupPath(groupNo)}/gear-schedules`, scheduleId);
}
