/*
 * Adds further calls on queues, hosts, reports, guild links and rule templates to the chain of
 * request classes. Each method translates its arguments into the field names of the service and
 * returns the answer as unknown, so a caller has to check its shape before using it. Writes go
 * through writeBody, and all but createReport name the version they were based on and accept a
 * request id.
 */
import type { Version } from '../records/common';
import type { DataScope } from '../records/dataCenter';
import { HallFinanceRequests } from './HallFinanceRequests';
import { hallGroupPath, pathOf, type RequestId, writeBody } from './HallRequests';

/** Calls that other services may answer. No screen makes them, and the local service knows none of their addresses. */
export class HallFurtherRequests extends HallFinanceRequests {
  getCurrentQueue(groupNo: string): Promise<unknown> {
    return this.get(`${hallGroupPath(groupNo)}/queue/current`);
  }

  createCurrentQueueEntry(
    groupNo: string,
    baseVersion: Version,
    options: { targetUid?: string; queueType?: string; taskValue?: string } = {},
    requestId?: RequestId,
  ): Promise<unknown> {
    // Options left out are still sent, as empty texts and the type 'normal'. The defaults replace
    // undefined only: an empty queueType given by the caller stays empty.
    const { targetUid = '', queueType = 'normal', taskValue = '' } = options;
    const fields = {
      base_version: baseVersion,
      target_uid: targetUid,
      queue_type: queueType,
      task_value: taskValue,
    };
    return this.post(`${hallGroupPath(groupNo)}/queue/current/entries`, writeBody(fields, requestId));
  }

  updateCurrentQueueEntry(
    groupNo: string,
    entryId: string,
    baseVersion: Version,
    entryVersion: Version,
    action: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    const path = pathOf(`${hallGroupPath(groupNo)}/queue/current/entries`, entryId);
    // Two versions go along: that of the queue as a whole and that of the single entry. They sit
    // next to each other in the parameters with the same type, so mind their order.
    const fields = { base_version: baseVersion, entry_version: entryVersion, action };
    return this.put(path, writeBody(fields, requestId));
  }

  remindCurrentQueue(
    groupNo: string,
    baseVersion: Version,
    entryIds: string[],
    all = false,
    requestId?: RequestId,
  ): Promise<unknown> {
    // With all set, the ids are left out whatever the caller gave: ['a', 'b'] with all = true
    // sends an empty entry_ids. An empty entry_ids with all = false is sent just so; the flag
    // tells the two cases apart.
    const fields = { base_version: baseVersion, entry_ids: all ? [] : entryIds, all };
    return this.post(`${hallGroupPath(groupNo)}/queue/current/actions/remind`, writeBody(fields, requestId));
  }

  getStatisticSummary(
    groupNo: string,
    filter: {
      fromDate?: string;
      toDate?: string;
      statisticTypeId?: string;
      uid?: string;
      keyword?: string;
    } = {},
  ): Promise<unknown> {
    // Filters that weren't given are handed on as undefined; none has a default here, unlike the
    // scope and granularity of getFinanceOverview.
    return this.get(`${hallGroupPath(groupNo)}/report/statistics/summary`, {
      from_date: filter.fromDate,
      to_date: filter.toDate,
      statistic_type_id: filter.statisticTypeId,
      uid: filter.uid,
      keyword: filter.keyword,
    });
  }

  createReport(groupNo: string, reportType: string, reportCount = 1): Promise<unknown> {
    // The one write here without a base version. It takes no request id from the caller either, so
    // a caller can't repeat a report under the id of the first attempt.
    const fields = { report_type: reportType, report_count: reportCount };
    return this.post(`${hallGroupPath(groupNo)}/reports`, writeBody(fields));
  }

  replaceGearHosts(
    groupNo: string,
    hostUids: string[],
    baseVersion: Version,
    expectedOccurrenceId: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    // The address speaks of the current queue, whose occurrence may change meanwhile. The body
    // therefore names the occurrence the caller had in mind. The list of hosts is sent whole, as a
    // replacement.
    const fields = {
      base_version: baseVersion,
      expected_occurrence_id: expectedOccurrenceId,
      host_uids: hostUids,
    };
    return this.put(`${hallGroupPath(groupNo)}/queue/current/hosts`, writeBody(fields, requestId));
  }

  replaceOccurrenceHosts(
    groupNo: string,
    occurrenceId: string,
    hostUids: string[],
    baseVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // Here the occurrence is part of the address, so the body needs no expected one. The fixed
    // ending is added after pathOf has placed the id.
    const path = `${pathOf(`${hallGroupPath(groupNo)}/occurrences`, occurrenceId)}/hosts`;
    return this.put(path, writeBody({ base_version: baseVersion, host_uids: hostUids }, requestId));
  }

  getGuildSummary(groupNo: string): Promise<unknown> {
    return this.get(`${hallGroupPath(groupNo)}/guild`);
  }

  getGuildBinding(groupNo: string): Promise<unknown> {
    return this.get(`${hallGroupPath(groupNo)}/guild-binding`);
  }

  setGuildBinding(
    groupNo: string,
    guildId: string,
    baseVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // Setting is a PUT on the address that getGuildBinding reads, so a second call with another
    // guild replaces the binding instead of adding one.
    const fields = { base_version: baseVersion, guild_id: guildId };
    return this.put(`${hallGroupPath(groupNo)}/guild-binding`, writeBody(fields, requestId));
  }

  removeGuildBinding(groupNo: string, baseVersion: Version, requestId?: RequestId): Promise<unknown> {
    // A removal carries a body too: the base version and the request id have no place in the path.
    // Here the base version is the only field besides what writeBody adds.
    const body = writeBody({ base_version: baseVersion }, requestId);
    return this.delete(`${hallGroupPath(groupNo)}/guild-binding`, body);
  }

  getGuildCertificationLink(groupNo: string): Promise<unknown> {
    return this.get(`${hallGroupPath(groupNo)}/guild-certification-link`);
  }

  setGuildCertificationLink(
    groupNo: string,
    applicationId: string,
    baseVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // The link names a certification by its application id, not by the guild's id as the binding
    // does.
    const fields = { base_version: baseVersion, application_id: applicationId };
    return this.put(`${hallGroupPath(groupNo)}/guild-certification-link`, writeBody(fields, requestId));
  }

  removeGuildCertificationLink(
    groupNo: string,
    baseVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    const body = writeBody({ base_version: baseVersion }, requestId);
    return this.delete(`${hallGroupPath(groupNo)}/guild-certification-link`, body);
  }

  getGuildPlatforms(): Promise<unknown> {
    return this.get('hall/guild/platforms');
  }

  getFinanceOverview(
    filter: {
      scope?: DataScope;
      groupNo?: string;
      startAt?: string;
      endAt?: string;
      granularity?: string;
    } = {},
  ): Promise<unknown> {
    // An empty scope or granularity falls back like a missing one, because || is used and not a
    // default parameter. The group is optional: without it the query names none, and the scope
    // alone narrows the overview.
    return this.get('hall/finance/overview', {
      scope: filter.scope || 'mine',
      group_no: filter.groupNo,
      start_at: filter.startAt,
      end_at: filter.endAt,
      granularity: filter.granularity || 'day',
    });
  }

  listBenefitRuleTemplates(groupNo: string): Promise<unknown> {
    return this.get(`${hallGroupPath(groupNo)}/benefit-rule-templates`);
  }

  importBenefitRuleTemplate(
    groupNo: string,
    baseVersion: Version,
    templateNo: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    // The template is named in the body, not in the path: the address is an action on the group's
    // rules, and the base version is that of the rules to be changed.
    const fields = { base_version: baseVersion, template_no: templateNo };
    const path = `${hallGroupPath(groupNo)}/benefit-rules/actions/import-template`;
    return this.post(path, writeBody(fields, requestId));
  }
}
