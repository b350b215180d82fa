import { UserRelation } from '../Const';

/** A contact as synced. Only the first group of fields is filled by the sync. */
export class Contacts {
  uid = '';
  name = '';
  remark = '';
  vercode = '';
  shortNo = '';
  /** The service's version number as decimal text; the next sync starts from the last one. */
  version = '';
  avatar = '';
  /** See `ContactsStatus`. */
  status = 0;
  /** See `UserRelation`. */
  follow = 0;

  mute?: boolean;
  top?: boolean;
  sex?: number;
  online?: boolean;
  receipt?: boolean;
  robot?: boolean;
  lastOffline?: number;
  category?: string;
  chatPwdOn?: boolean;
  sourceDesc?: string;
  screenshot?: boolean;
  revokeRemind?: boolean;
  beBlacklist?: boolean;
  beDeleted?: boolean;
}

export enum ContactsStatus {
  Blacklist = 2,
}

/** The synced contacts also hold blacklisted people and, until the page is loaded again, former friends. */
export function isFriend({ status, follow }: Contacts): boolean {
  return follow === UserRelation.friend && status !== ContactsStatus.Blacklist;
}
