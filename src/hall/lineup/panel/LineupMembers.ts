import { LatestRead } from '../../../base/Service/LatestRead';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { type HallGroupMember, loadHallGroupMembers } from '../../core/groupMembers';

export interface LineupMember extends HallGroupMember {
  isHost: boolean;
}

/** The people of the group, for whoever chooses one of them. Read anew for each choice. */
export class LineupMembers {
  list: LineupMember[] = [];
  readonly reading: LatestRead;

  constructor(
    private readonly groupNo: string,
    private readonly api: HallApiClient,
    changed: () => void,
  ) {
    this.reading = new LatestRead(changed);
  }

  load(): void {
    this.list = [];
    void this.reading.run(
      () => Promise.all([this.hosts(), loadHallGroupMembers(this.groupNo)]),
      ([hosts, members]) => {
        this.list = members.map((member) => ({ ...member, isHost: hosts.has(member.uid) }));
      },
      '群成员加载失败',
    );
  }

  drop(): void {
    this.reading.drop();
  }

  /** Whoever hosts at some hour. Without them the members are only grouped less well. */
  private async hosts(): Promise<Set<string>> {
    try {
      const { items } = await this.api.getGearSchedules(this.groupNo);
      return new Set(items.flatMap(({ host_uids }) => host_uids ?? []));
    } catch {
      return new Set();
    }
  }
}
