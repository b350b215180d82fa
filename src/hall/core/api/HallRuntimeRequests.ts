/*
 * Reads the live state of a hall and sends the writes that change its lineup, tasks and top cards.
 * Reads go through `getSoon`, apart from the metadata batch, which is a POST. Most writes put the
 * versions that the caller last read beside their own data and pass both through `writeBody`,
 * which adds the schema version and request id. Nothing is stored between calls, so versions have
 * to come from the caller each time. Paths nest: a membership's is built on its cycle's, and that
 * one on the hall's.
 */
import type { CursorPage, ItemList, Version } from '../records/common';
import type {
  HallBoughtSlot,
  HallConversationMetadataItem,
  HallConversationMetadataRequest,
  HallCycleRuntimeContext,
  HallMyTasks,
  HallPlaceOutcome,
  HallQueueMembership,
  HallRuntimeOverview,
  HallTaskProgressPage,
  HallTopCard,
  HallTopCardGrant,
} from '../records/runtime';
import type { LineupWrite, MemberWrites } from '../records/runtimeWrites';
import { HallRequests, hallGroupPath, pathOf, type RequestId, writeBody } from './HallRequests';

/**
 * Neither field has a default here, so without a `limit` the size of the page is left to the
 * service.
 */
interface PageQuery {
  cursor?: string;
  limit?: number;
}

/** The live state of a hall: lineup, tasks, top cards. */
export class HallRuntimeRequests extends HallRequests {
  getRuntimeOverview(groupNo: string): Promise<HallRuntimeOverview> {
    return this.getSoon(`${hallGroupPath(groupNo)}/overview`);
  }

  /** Read it with `readRuntimeContext`: there are several ways to say that there is none. */
  getCycleRuntimeContext(groupNo: string): Promise<HallCycleRuntimeContext | null | ''> {
    return this.getSoon(`${hallGroupPath(groupNo)}/runtime-context`);
  }

  getConversationMetadataBatch(groupNos: string[]): Promise<ItemList<HallConversationMetadataItem>> {
    const sent: HallConversationMetadataRequest = { group_nos: groupNos };
    // A read sent by POST, with the halls listed in the body. It skips `writeBody` and so has no
    // request id, and it has no time limit, as that belongs to `getSoon`.
    return this.post('hall/conversation-metadata/batch', { schema_version: 1, ...sent });
  }

  // The lineup. `expectedVersion` is the `queue_version` of the round as the caller last read it.

  async createQueueCycleMembership(
    groupNo: string,
    cycleId: string,
    expectedVersion: Version,
    options: { entryKind?: string; taskValue?: string; targetUid?: string } = {},
    requestId?: RequestId,
  ): Promise<HallQueueMembership> {
    // Absent options are sent as 'normal' and as empty strings, not as undefined, so these fields
    // are there even for a plain join.
    const { entryKind = 'normal', taskValue = '', targetUid = '' } = options;
    const fields: LineupWrite<'join'> = {
      expected_version: expectedVersion,
      entry_kind: entryKind,
      task_value: taskValue,
      target_uid: targetUid,
    };
    const reply = await this.post<{ membership: HallQueueMembership }>(
      `${cyclePath(groupNo, cycleId)}/memberships`,
      writeBody(fields, requestId),
    );
    // The reply wraps the membership. A refusal has been thrown as a `HallApiError` by now, so
    // this line runs on an accepted join alone.
    return reply.membership;
  }

  async cancelQueueCycleMembership(
    groupNo: string,
    cycleId: string,
    membershipId: string,
    expectedVersion: Version,
    membershipVersion: Version,
    requestId?: RequestId,
  ): Promise<HallQueueMembership> {
    // Two versions of different reach: `expected_version` is the round's, `membership_version`
    // that of this one place. Both arguments are of type `Version`, so the compiler doesn't notice
    // when they are swapped.
    const fields: LineupWrite<'cancel'> = {
      expected_version: expectedVersion,
      membership_version: membershipVersion,
    };
    // A DELETE with a body: `delete` hands it to the client as `data`, since the versions have no
    // place in the path.
    const reply = await this.delete<{ membership: HallQueueMembership }>(
      membershipPath(groupNo, cycleId, membershipId),
      writeBody(fields, requestId),
    );
    return reply.membership;
  }

  clearQueueCycleMemberships(
    groupNo: string,
    cycleId: string,
    expectedVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // Clearing touches the round as a whole, so the round's version is the only one sent.
    // Requeueing works the same way.
    const body = writeBody<LineupWrite<'clear'>>({ expected_version: expectedVersion }, requestId);
    return this.post(`${cyclePath(groupNo, cycleId)}/actions/clear`, body);
  }

  requeueQueueCycleMemberships(
    groupNo: string,
    cycleId: string,
    expectedVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    const body = writeBody<LineupWrite<'requeue'>>({ expected_version: expectedVersion }, requestId);
    return this.post(`${cyclePath(groupNo, cycleId)}/actions/requeue`, body);
  }

  transferQueueCycleMembership(
    groupNo: string,
    cycleId: string,
    membershipId: string,
    expectedVersion: Version,
    sourceMembershipVersion: Version,
    targetUid: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    // The version belongs to the membership in the path, as it does when cancelling, but goes
    // under `source_membership_version`, because a transfer also has a target.
    const fields: LineupWrite<'transfer'> = {
      expected_version: expectedVersion,
      source_membership_version: sourceMembershipVersion,
      target_uid: targetUid,
    };
    const path = `${membershipPath(groupNo, cycleId, membershipId)}/actions/transfer`;
    return this.post(path, writeBody(fields, requestId));
  }

  /** A transfer that names the away, which is how the service tells the two apart. */
  replaceOverdueAwayQueueCycleMembership(
    groupNo: string,
    cycleId: string,
    membershipId: string,
    expectedVersion: Version,
    sourceMembershipVersion: Version,
    targetUid: string,
    awayNo: string,
    awayVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // Path and type are those of a plain transfer. Without the two away fields the body would be
    // the same as the one `transferQueueCycleMembership` sends, which is why both are required
    // arguments.
    const fields: LineupWrite<'transfer'> = {
      expected_version: expectedVersion,
      source_membership_version: sourceMembershipVersion,
      target_uid: targetUid,
      away_no: awayNo,
      away_version: awayVersion,
    };
    const path = `${membershipPath(groupNo, cycleId, membershipId)}/actions/transfer`;
    return this.post(path, writeBody(fields, requestId));
  }

  fightQueueCycleMembership(
    groupNo: string,
    cycleId: string,
    membershipId: string,
    expectedVersion: Version,
    targetMembershipVersion: Version,
    taskKey: string,
    requestId?: RequestId,
  ): Promise<HallPlaceOutcome> {
    // The membership in the path is the target here, where in a transfer it is the source; its
    // version is named accordingly. The outcome is passed on whole, not unwrapped as for a join.
    const fields: LineupWrite<'fight'> = {
      expected_version: expectedVersion,
      target_membership_version: targetMembershipVersion,
      task_key: taskKey,
    };
    const path = `${membershipPath(groupNo, cycleId, membershipId)}/actions/fight`;
    return this.post(path, writeBody(fields, requestId));
  }

  upgradeQueueCycleMembershipTask(
    groupNo: string,
    cycleId: string,
    membershipId: string,
    expectedVersion: Version,
    membershipVersion: Version,
    taskKey: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    const fields: LineupWrite<'upgrade'> = {
      expected_version: expectedVersion,
      membership_version: membershipVersion,
      task_key: taskKey,
    };
    const path = `${membershipPath(groupNo, cycleId, membershipId)}/actions/upgrade-task`;
    return this.post(path, writeBody(fields, requestId));
  }

  insertQueueCycleMembership(
    groupNo: string,
    cycleId: string,
    expectedVersion: Version,
    taskKey: string,
    options: { targetUid?: string; targetMembershipId?: string; targetMembershipVersion?: Version } = {},
    requestId?: RequestId,
  ): Promise<HallPlaceOutcome> {
    // An empty `targetUid` becomes undefined further down, whereas `buyQueueCycleSlot` sends the
    // empty string.
    const { targetUid, targetMembershipId, targetMembershipVersion } = options;
    // The place to displace counts only together with its version: id 'm1' without a version
    // leaves both fields undefined, and so does a version without an id. Half a target is thus
    // never sent. The test is for truthiness, so an empty string or 0 counts as missing.
    const displaces = targetMembershipId && targetMembershipVersion;
    const fields: LineupWrite<'insert'> = {
      expected_version: expectedVersion,
      task_key: taskKey,
      target_uid: targetUid || undefined,
      target_membership_id: displaces ? targetMembershipId : undefined,
      target_membership_version: displaces ? targetMembershipVersion : undefined,
    };
    return this.post(`${cyclePath(groupNo, cycleId)}/actions/insert`, writeBody(fields, requestId));
  }

  /**
   * `targetUid` stands before `requestId`, so a caller that wants to set the id alone passes
   * undefined for it, which gives the empty string.
   */
  buyQueueCycleSlot(
    groupNo: string,
    cycleId: string,
    expectedVersion: Version,
    slot: HallBoughtSlot,
    taskKey: string,
    targetUid = '',
    requestId?: RequestId,
  ): Promise<HallPlaceOutcome> {
    const fields: LineupWrite<'buy'> = {
      expected_version: expectedVersion,
      slot,
      task_key: taskKey,
      target_uid: targetUid,
    };
    return this.post(`${cyclePath(groupNo, cycleId)}/actions/buy-slot`, writeBody(fields, requestId));
  }

  remindQueueCycleMemberships(
    groupNo: string,
    cycleId: string,
    expectedVersion: Version,
    membershipIds: string[],
    all = false,
    requestId?: RequestId,
  ): Promise<{ target_count: number }> {
    // `all` wins over the list: when it is true, ids 'm1' and 'm2' are dropped and an empty list
    // goes out. When it is false, the list is sent as given, even if empty.
    const fields: LineupWrite<'remind'> = {
      expected_version: expectedVersion,
      membership_ids: all ? [] : membershipIds,
      all,
    };
    return this.post(`${cyclePath(groupNo, cycleId)}/actions/remind`, writeBody(fields, requestId));
  }

  // Tasks

  getMyTasks(groupNo: string): Promise<HallMyTasks> {
    return this.getSoon(`${hallGroupPath(groupNo)}/tasks/mine`);
  }

  progressMyTasks(
    groupNo: string,
    taskValue: string,
    tasksVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // `tasks_version` stands for the member's tasks together, unlike the `task_version` of a
    // single task in `helpTask`. Neither path nor body says who the member is.
    const fields: MemberWrites['passTasks'] = { task_value: taskValue, tasks_version: tasksVersion };
    return this.post(`${hallGroupPath(groupNo)}/tasks/mine/actions/progress`, writeBody(fields, requestId));
  }

  revokeMyTaskProgress(
    groupNo: string,
    recordId: string,
    progressVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    // The path is that of the list read by `getMyTaskProgressRecords`, with the id of one record
    // added.
    const path = pathOf(`${hallGroupPath(groupNo)}/tasks/mine/progress-records`, recordId);
    return this.post(
      `${path}/actions/revoke`,
      writeBody<MemberWrites['revokeProgress']>({ progress_version: progressVersion }, requestId),
    );
  }

  getMyTaskProgressRecords(groupNo: string, page: PageQuery = {}): Promise<HallTaskProgressPage> {
    return this.getSoon(`${hallGroupPath(groupNo)}/tasks/mine/progress-records`, pageParam(page));
  }

  helpTask(
    groupNo: string,
    taskId: string,
    taskVersion: Version,
    taskValue: string,
    requestId?: RequestId,
  ): Promise<unknown> {
    // The task is found by its id directly under `tasks`, not under `tasks/mine`.
    const path = pathOf(`${hallGroupPath(groupNo)}/tasks`, taskId);
    const fields: MemberWrites['helpTask'] = { task_version: taskVersion, task_value: taskValue };
    return this.post(`${path}/actions/help`, writeBody(fields, requestId));
  }

  // Top cards

  getMyTopCards(groupNo: string, page: PageQuery = {}): Promise<CursorPage<HallTopCard>> {
    return this.getSoon(`${hallGroupPath(groupNo)}/top-cards/mine`, pageParam(page));
  }

  getTopCards(groupNo: string, page: PageQuery = {}): Promise<CursorPage<HallTopCard>> {
    return this.getSoon(`${hallGroupPath(groupNo)}/top-cards`, pageParam(page));
  }

  /**
   * Takes the same body as `deleteTopCard`. What differs is the request: using posts to an action
   * of the card, deleting goes to the card itself.
   */
  useTopCard(groupNo: string, cardId: string, cardVersion: Version, requestId?: RequestId): Promise<unknown> {
    const path = pathOf(`${hallGroupPath(groupNo)}/top-cards`, cardId);
    return this.post(
      `${path}/actions/use`,
      writeBody<MemberWrites['card']>({ card_version: cardVersion }, requestId),
    );
  }

  grantTopCards(groupNo: string, grant: HallTopCardGrant, requestId?: RequestId): Promise<unknown> {
    // The grant's fields end up at the top level of the body, spread after the common ones, so a
    // field of the same name would replace the schema version or request id.
    return this.post(`${hallGroupPath(groupNo)}/top-cards/grants`, writeBody(grant, requestId));
  }

  deleteTopCard(
    groupNo: string,
    cardId: string,
    cardVersion: Version,
    requestId?: RequestId,
  ): Promise<unknown> {
    const path = pathOf(`${hallGroupPath(groupNo)}/top-cards`, cardId);
    return this.delete(path, writeBody<MemberWrites['card']>({ card_version: cardVersion }, requestId));
  }

  /**
   * Same path as `getTopCards`, but with DELETE. No version goes along, so the call isn't tied to
   * any list that the caller has read.
   */
  deleteAllTopCards(groupNo: string, requestId?: RequestId): Promise<unknown> {
    return this.delete(`${hallGroupPath(groupNo)}/top-cards`, writeBody({}, requestId));
  }
}

/**
 * Cycle 'c/1' of hall '7' gives 'hall/groups/7/queue-cycles/c%2F1'.
 */
function cyclePath(groupNo: string, cycleId: string): string {
  return pathOf(`${hallGroupPath(groupNo)}/queue-cycles`, cycleId);
}

/**
 * The base already holds encoded ids, and `pathOf` leaves it alone. Encoding it again would turn
 * '%2F' into '%252F'.
 */
function membershipPath(groupNo: string, cycleId: string, membershipId: string): string {
  return pathOf(`${cyclePath(groupNo, cycleId)}/memberships`, membershipId);
}

/**
 * Copies the two fields by name, so other properties of the object passed in don't reach the
 * query.
 */
function pageParam({ cursor, limit }: PageQuery) {
  return { cursor, limit };
}
