import { ZRApp } from '../../../base/Service/ZRApp';
import { answeredInTime } from '../../core/answeredInTime';
import { HallApiError } from '../../core/api/HallApiError';
import { loadHallGroupMembers } from '../../core/groupMembers';
import { setHallThanksIdentity } from '../../core/thanksIdentity';
import type { HallThanksFields, HallThanksRecord, HallThanksRequest } from '../rules/thanks';

export interface HallThanksList {
  /** The only account whose messages of thanks are believed. */
  system_uid: string;
  server_time: string;
  can_configure: boolean;
  pending: HallThanksRecord[];
}

export interface HallThanksMember {
  uid: string;
  name: string;
  avatar: string;
}

/** `loadHallGroupMembers` ends there, with more left unread. */
const MOST_MEMBERS = 10_000;

/** Requests about thanks. Unlike other writes of halls they carry no version: the id alone keeps them from happening twice. */
export class HallThanksClient {
  path(groupNo: string): string {
    return `hall/groups/${encodeURIComponent(groupNo)}/thanks`;
  }

  async list(groupNo: string): Promise<HallThanksList> {
    const { activeUID } = ZRApp.loginInfo;
    const list = await failing(ZRApp.apiClient.get<HallThanksList>(this.path(groupNo)));
    if (ZRApp.loginInfo.activeUID === activeUID) setHallThanksIdentity(list.system_uid);
    return list;
  }

  create(
    groupNo: string,
    requestId: string,
    targetUids: string[],
    fields: HallThanksFields,
  ): Promise<unknown> {
    const { title, today_waves, week_waves, remarks } = fields;
    const sent: HallThanksRequest = { target_uids: targetUids, title, today_waves, week_waves, remarks };
    return failing(ZRApp.apiClient.post(this.path(groupNo), { request_id: requestId, ...sent }));
  }

  activate(groupNo: string, thanksId: string, requestId: string): Promise<unknown> {
    const path = `${this.path(groupNo)}/${encodeURIComponent(thanksId)}/activate`;
    return failing(ZRApp.apiClient.post(path, { request_id: requestId }));
  }

  /** All of them, or none: whoever is missing could not be thanked. */
  async members(groupNo: string): Promise<HallThanksMember[]> {
    const members = await loadHallGroupMembers(groupNo);
    if (members.length >= MOST_MEMBERS) throw new Error('群成员未加载完整，请重试');
    return members;
  }
}

async function failing<Answer>(request: Promise<Answer>): Promise<Answer> {
  try {
    return await answeredInTime(request);
  } catch (failure) {
    throw HallApiError.from(failure);
  }
}
