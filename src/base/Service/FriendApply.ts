import { parseJSON, recordsOf } from '../Utils/jsonValues';
import { StorageService } from '../Utils/StorageService';

export enum FriendApplyState {
  apply = 0,
  accepted = 1,
}

/** A friend request to this account, as cached on this device. */
export class FriendApply {
  /** Who asks. */
  uid = '';
  to_uid = '';
  /** The name shown. */
  to_name = '';
  remark = '';
  /** Sent back to accept the request. */
  token = '';
  status = FriendApplyState.apply;
  unread = false;
  createdAt = 0;
}

/** The cached requests of one account, and the count of its red dot. */
export class FriendApplyCache {
  constructor(private readonly uid: string) {}

  /** Newest first. */
  list(): FriendApply[] {
    return this.stored()
      .map(({ uid, to_name, remark, status, token, unread, createdAt }) =>
        Object.assign(new FriendApply(), { uid, to_name, remark, status, token, unread, createdAt }),
      )
      .sort((a, b) => b.createdAt - a.createdAt);
  }

  /** Replaces the request of the same user; adds a new one only when told to. False when nothing was stored. */
  put(request: FriendApply, add: boolean): boolean {
    const requests = this.list();
    const index = requests.findIndex((other) => other.uid === request.uid);
    if (index < 0 && !add) return false;
    if (index < 0) requests.push(request);
    else requests[index] = request;
    StorageService.shared.keep(this.key, JSON.stringify(requests));
    return true;
  }

  get unreadCount(): number {
    return Number(StorageService.shared.getItem(this.countKey)) || 0;
  }
  set unreadCount(count: number) {
    StorageService.shared.keep(this.countKey, String(count));
  }

  /** Whatever isn't a request counts as none. */
  private stored(): FriendApply[] {
    const stored = recordsOf(parseJSON(StorageService.shared.getItem(this.key)));
    return stored.filter(({ uid }) => typeof uid === 'string') as unknown as FriendApply[];
  }

  get key(): string {
    return `${this.uid}friendApplys`;
  }

  get countKey(): string {
    return `${this.uid}-friend-applys-unread-count`;
  }
}
