/*
 * Covers three areas: the profile of a hall, the user's own guilds with their certifications and
 * assets, and the records and sums of the data centre. Reads of the data centre share
 * dataCenterStatisticsParams, which turns one filter into either a paged or a cursor query. Its
 * corrections name the revision they were based on and a request id that the caller must supply.
 * Certification writes instead carry a schema version and take no separate id.
 */
import { withoutPlace } from '../../../base/Utils/withoutPlace';
import type { CursorPage, ItemList, Version } from '../records/common';
import type {
  DataCenterGearOption,
  DataCenterGroup,
  DataCenterParam,
  DataCenterQuery,
  DataCenterRecordPage,
  DataCenterTable,
  DataScope,
  MetricDefinition,
  NewDataCenterRecord,
  RecordCorrection,
  RecordReplacement,
  RecordRevocation,
  SettledHour,
  SettledHourChange,
  SettledHourCorrection,
  SettledHourRevision,
} from '../records/dataCenter';
import type {
  GuildCertificationApplication,
  GuildCertificationDraft,
  GuildCertificationSubmission,
  GuildPlatformApplication,
  GuildPlatformRequest,
  HallGuild,
  RoomProfile,
  RoomProfileChanges,
  RoomProfileOptions,
} from '../records/guild';
import { HallReportRequests } from './HallReportRequests';
import { formOf, hallDataCenterGroupPath, hallGroupPath, joined, pathOf, writeBody } from './HallRequests';

/** Guilds, how a hall presents itself, and the facts of the data centre. */
export class HallGuildRequests extends HallReportRequests {
  getRoomProfile(groupNo: string): Promise<RoomProfile> {
    return this.getSoon(`${hallGroupPath(groupNo)}/profile`);
  }

  getRoomProfileOptions(groupNo: string): Promise<RoomProfileOptions> {
    return this.getSoon(`${hallGroupPath(groupNo)}/profile/options`);
  }

  updateRoomProfile(
    groupNo: string,
    changes: RoomProfileChanges,
    baseVersion: Version,
  ): Promise<RoomProfile> {
    // updateEnvelope takes the version first and the changes second, the reverse of this method's
    // own order. The caller hands in no request id here.
    return this.put(`${hallGroupPath(groupNo)}/profile`, this.updateEnvelope(baseVersion, changes));
  }

  getGuildAsset(groupNo: string, assetId: string): Promise<Blob> {
    // Reads an asset through the group, for a hall's guild; getMyGuildAsset reads through the
    // user's own address, with no group involved.
    return this.download(pathOf(`${hallGroupPath(groupNo)}/guild/assets`, assetId));
  }

  // The user's own guilds

  getMyGuilds(): Promise<ItemList<HallGuild>> {
    return this.get('hall/guilds/mine');
  }

  getMyGuildCertifications(): Promise<ItemList<GuildCertificationApplication>> {
    return this.get('hall/guild-certifications/mine');
  }

  submitGuildCertification(
    certification: GuildCertificationSubmission,
  ): Promise<GuildCertificationApplication> {
    // The schema version comes before the spread, so a schema_version inside the submission would
    // win. The same holds for the draft and the platform application below.
    return this.post('hall/guild-certifications', { schema_version: 1, ...certification });
  }

  saveGuildCertificationDraft(draft: GuildCertificationDraft): Promise<GuildCertificationApplication> {
    // A PUT without an id in its address: saving again goes to the same place. The id needed for
    // submitting the draft is passed to submitGuildCertificationDraft separately.
    return this.put('hall/guild-certifications/draft', { schema_version: 1, ...draft });
  }

  submitGuildCertificationDraft(
    applicationId: string,
    certification: GuildCertificationSubmission,
  ): Promise<GuildCertificationApplication> {
    // Submitting sends the full certification again, not just the id, so the fields on screen go
    // out even if they were changed after the last save.
    const path = `${pathOf('hall/guild-certifications', applicationId)}/submit`;
    return this.post(path, { schema_version: 1, ...certification });
  }

  async uploadGuildAsset(purpose: 'logo' | 'license', file: File): Promise<{ asset_id: string }> {
    // The form gets what withoutPlace returns, not the file handed in. It is awaited first: if
    // that step fails, the method rejects and nothing is uploaded.
    return this.post('hall/guild/assets', formOf({ purpose, file: await withoutPlace(file) }));
  }

  getMyGuildAsset(assetId: string): Promise<Blob> {
    return this.download(pathOf('hall/guild/assets', assetId));
  }

  getGuildPlatformApplications(): Promise<ItemList<GuildPlatformApplication>> {
    return this.get('hall/guild/platform-applications');
  }

  submitGuildPlatformApplication(application: GuildPlatformRequest): Promise<GuildPlatformApplication> {
    return this.post('hall/guild/platform-applications', { schema_version: 1, ...application });
  }

  // The data centre. Its writes take their id from the caller, who keeps it until the outcome is known.

  listDataCenterGroups(
    filter: {
      scope?: DataScope;
      keyword?: string;
      hallEnabled?: boolean;
      cursor?: string;
      limit?: number;
    } = {},
  ): Promise<CursorPage<DataCenterGroup>> {
    // An empty scope counts as 'mine'. hallEnabled is handed on as it is, so false asks for
    // something different from leaving it out.
    return this.get('hall/data-center/groups', {
      scope: filter.scope || 'mine',
      keyword: filter.keyword,
      hall_enabled: filter.hallEnabled,
      cursor: filter.cursor,
      limit: filter.limit,
    });
  }

  getDataCenterMetricDefinitions(groupNo: string): Promise<ItemList<MetricDefinition>> {
    return this.getSoon(`${hallDataCenterGroupPath(groupNo)}/metric-definitions`);
  }

  getDataCenterFilterOptions(
    groupNo: string,
    range: { startAt?: string; endAt?: string; cursor?: string; limit?: number } = {},
  ): Promise<CursorPage<DataCenterGearOption>> {
    // Only the time range and the cursor matter here; the options don't depend on the rest of a
    // DataCenterQuery.
    return this.get(`${hallDataCenterGroupPath(groupNo)}/filter-options`, {
      start_at: range.startAt,
      end_at: range.endAt,
      cursor: range.cursor,
      limit: range.limit,
    });
  }

  getDataCenterSummaries(groupNo: string, filter: DataCenterQuery = {}): Promise<DataCenterTable> {
    // false asks for the paged form: a cursor, a period key or includeRevoked in the filter is
    // ignored for tables.
    const param = this.dataCenterStatisticsParams(filter, false);
    return this.getSums(`${hallDataCenterGroupPath(groupNo)}/summaries`, param);
  }

  getDataCenterDailyDetails(groupNo: string, filter: DataCenterQuery = {}): Promise<DataCenterTable> {
    const param = this.dataCenterStatisticsParams(filter, false);
    return this.getSums(`${hallDataCenterGroupPath(groupNo)}/daily-details`, param);
  }

  getDataCenterRecords(groupNo: string, filter: DataCenterQuery = {}): Promise<DataCenterRecordPage> {
    // true asks for the cursor form: page is ignored, and the next part is reached by passing the
    // cursor of the last answer in the filter.
    const param = this.dataCenterStatisticsParams(filter, true);
    return this.get(`${hallDataCenterGroupPath(groupNo)}/records`, param);
  }

  createDataCenterRecord(groupNo: string, record: NewDataCenterRecord, requestId: string): Promise<unknown> {
    // The request id is required, unlike in the rule writes, so that a repeated attempt can carry
    // the same id and need not count as a second record.
    return this.post(`${hallDataCenterGroupPath(groupNo)}/records`, writeBody(record, requestId));
  }

  updateDataCenterRecord(
    groupNo: string,
    recordId: string,
    expectedRevision: Version,
    value: string,
    reason: string,
    requestId: string,
  ): Promise<unknown> {
    // Value and reason are both plain texts and follow each other in the parameters; swapping them
    // would still compile. The value stays a string all the way, so no digits are lost in a
    // conversion.
    const fields: RecordReplacement = { expected_revision: expectedRevision, value, reason };
    return this.put(recordPath(groupNo, recordId), writeBody(fields, requestId));
  }

  revokeDataCenterRecord(
    groupNo: string,
    recordId: string,
    expectedRevision: Version,
    reason: string,
    requestId: string,
  ): Promise<unknown> {
    const fields: RecordRevocation = { expected_revision: expectedRevision, reason };
    // Revoking is an action on the record, not a DELETE: the record keeps its address, and lists
    // can ask for revoked ones with includeRevoked.
    return this.post(`${recordPath(groupNo, recordId)}/actions/revoke`, writeBody(fields, requestId));
  }

  getDataCenterRecordHistory(
    groupNo: string,
    recordId: string,
    cursor?: string,
  ): Promise<CursorPage<RecordCorrection>> {
    // The first page is asked for without a cursor; later ones with the cursor from the page
    // before.
    return this.get(`${recordPath(groupNo, recordId)}/history`, { cursor });
  }

  getSettledHour(groupNo: string, hourKey: string): Promise<SettledHour> {
    return this.get(settledHourPath(groupNo, hourKey));
  }

  getSettledHourHistory(
    groupNo: string,
    hourKey: string,
    cursor?: string,
  ): Promise<CursorPage<SettledHourRevision>> {
    return this.get(`${settledHourPath(groupNo, hourKey)}/history`, { cursor });
  }

  correctSettledHour(
    groupNo: string,
    hourKey: string,
    baseRevision: Version,
    reason: string,
    changes: SettledHourChange[],
    requestId: string,
  ): Promise<unknown> {
    // All changes to the hour go out in one request, under one base revision and one reason.
    // Sending them singly would need a fresh revision for each if the first one raised it.
    const fields: SettledHourCorrection = { base_revision: baseRevision, reason, changes };
    return this.post(`${settledHourPath(groupNo, hourKey)}/corrections`, writeBody(fields, requestId));
  }

  exportDataCenter(
    groupNo: string,
    view: 'summary' | 'daily_detail',
    filter: DataCenterQuery = {},
    signal?: AbortSignal,
  ): Promise<Blob> {
    // An export isn't a page: with { page: 3, limit: 50 } in the filter, both are taken out so
    // that the file isn't cut down to 50 rows. The view is added after the other filters.
    const { page: _page, limit: _limit, ...param } = this.dataCenterStatisticsParams(filter, false);
    return this.download(`${hallDataCenterGroupPath(groupNo)}/export`, { ...param, view }, signal);
  }

  /** The query of all reads of facts: lists of facts have cursors, tables have pages. */
  dataCenterStatisticsParams(filter: DataCenterQuery, cursorMode: boolean): Record<string, unknown> {
    // With { cursor: 'c', page: 2, limit: 20 }, cursor mode gives cursor 'c' and no page, and
    // table mode gives page 2 and no cursor; the limit of 20 stays in both. Fields of the unused
    // mode are set to undefined, so one filter object can serve both kinds of reads.
    return {
      scope: filter.scope || 'mine',
      target_uid: filter.targetUid,
      host_uids: joined(filter.hostUids),
      gear_id: filter.gearId,
      slot_id: filter.slotId,
      keyword: filter.keyword,
      metric_keys: joined(filter.metricKeys),
      start_at: filter.startAt,
      end_at: filter.endAt,
      limit: filter.limit,
      period_key: cursorMode ? filter.periodKey : undefined,
      cursor: cursorMode ? filter.cursor : undefined,
      include_revoked: cursorMode ? filter.includeRevoked : undefined,
      page: cursorMode ? undefined : filter.page,
    } satisfies DataCenterParam;
  }
}

/**
 * The shared stem for changing, revoking and reading the history of one record; the endings are
 * added by the callers.
 */
function recordPath(groupNo: string, recordId: string): string {
  return pathOf(`${hallDataCenterGroupPath(groupNo)}/records`, recordId);
}

/**
 * The hour's key stands in the path like an id, and its history and corrections hang below it.
 */
function settledHourPath(groupNo: string, hourKey: string): string {
  return pathOf(`${hallDataCenterGroupPath(groupNo)}/settled-hours`, hourKey);
}
