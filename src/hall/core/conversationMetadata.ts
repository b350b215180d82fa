import { ZRApp } from '../../base/Service/ZRApp';
import { flagOf, listOf, onlyText, parseJSON, recordOf } from '../../base/Utils/jsonValues';
import { StorageService } from '../../base/Utils/StorageService';
import { HallApiClient } from './api/HallApiClient';
import type { HallConversationMetadataItem } from './records/runtime';
import { tellHallGuildSummary } from './signals';

type Metadata = HallConversationMetadataItem | null;

interface Pending {
  promise: Promise<Metadata>;
  resolve: (item: Metadata) => void;
  reject: (failure: unknown) => void;
}

const MOST_GROUPS = 100;

/** Hall facts for the list of conversations: whatever is asked for in one turn travels together. */
export class HallConversationMetadataLoader {
  /** Null for a group without facts. */
  private readonly values = new Map<string, Metadata>();
  /** What the last page knew, until there is an answer: rows with facts are higher, and the list would jump. */
  private readonly former: Map<string, Metadata>;
  private readonly pending = new Map<string, Pending>();
  private queued = new Set<string>();
  private flushScheduled = false;

  constructor(
    private readonly repository: Pick<HallApiClient, 'getConversationMetadataBatch'> = new HallApiClient(),
    /** Where the browser keeps them for the next page. */
    private readonly place = 'zr-hall-list-facts',
  ) {
    const stored = listOf(parseJSON(StorageService.shared.getItem(place))).map(storedFacts);
    this.former = new Map(stored.map((item) => [item.group_no, item]));
  }

  load(group: string, force = false): Promise<Metadata> {
    const groupNo = group.trim();
    if (!groupNo) return Promise.resolve(null);
    if (force) this.values.delete(groupNo);
    const value = this.values.get(groupNo);
    if (value !== undefined) return Promise.resolve(value);
    const waiting = this.pending.get(groupNo);
    if (waiting) return waiting.promise;
    let ends: Omit<Pending, 'promise'> | undefined;
    const promise = new Promise<Metadata>((resolve, reject) => {
      ends = { resolve, reject };
    });
    this.pending.set(groupNo, { promise, ...ends! });
    this.queued.add(groupNo);
    this.schedule();
    return promise;
  }

  /** Undefined while nothing is known. */
  peek(groupNo: string): Metadata | undefined {
    const key = groupNo.trim();
    return this.values.has(key) ? this.values.get(key) : this.former.get(key);
  }

  clear(groupNo?: string): void {
    for (const known of [this.values, this.former]) {
      if (groupNo === undefined) known.clear();
      else known.delete(groupNo);
    }
  }

  private schedule(): void {
    if (this.flushScheduled) return;
    this.flushScheduled = true;
    queueMicrotask(() => {
      this.flushScheduled = false;
      void this.flush();
    });
  }

  private async flush(): Promise<void> {
    const groupNos = [...this.queued];
    this.queued = new Set();
    for (let start = 0; start < groupNos.length; start += MOST_GROUPS) {
      await this.request(groupNos.slice(start, start + MOST_GROUPS));
    }
  }

  private async request(groupNos: string[]): Promise<void> {
    try {
      const { items } = await this.repository.getConversationMetadataBatch(groupNos);
      const found = new Map(items.map((item) => [item.group_no, item]));
      for (const groupNo of groupNos) {
        const item = found.get(groupNo) ?? null;
        this.values.set(groupNo, item);
        this.former.delete(groupNo);
        this.settle(groupNo)?.resolve(item);
      }
      this.keepLatest();
    } catch (failure) {
      for (const groupNo of groupNos) this.settle(groupNo)?.reject(failure);
    }
  }

  private keepLatest(): void {
    const latest = [...this.values.values()].filter((item) => item !== null).slice(-MOST_GROUPS);
    try {
      StorageService.shared.setItem(this.place, JSON.stringify(latest));
    } catch {
      // Then the next list jumps once.
    }
  }

  private settle(groupNo: string): Pending | undefined {
    const waiting = this.pending.get(groupNo);
    this.pending.delete(groupNo);
    return waiting;
  }
}

/** Without the state of the hall, which doesn't last. */
function storedFacts(stored: unknown): HallConversationMetadataItem {
  const item = recordOf(stored);
  return {
    group_no: onlyText(item.group_no),
    platform_name: onlyText(item.platform_name),
    platform_room_id: onlyText(item.platform_room_id),
    guild_name: onlyText(item.guild_name),
    guild_verified: flagOf(item.guild_verified),
    verification_state: onlyText(item.verification_state),
  };
}

let shared: { uid: string; loader: HallConversationMetadataLoader } | undefined;

/** The page's one loader; another account gets a new one. */
export function getHallConversationMetadataLoader(): HallConversationMetadataLoader {
  const { uid } = ZRApp.loginInfo;
  if (shared?.uid !== uid) {
    const loader = new HallConversationMetadataLoader(undefined, `zr-hall-list-facts:${uid}`);
    shared = { uid, loader };
  }
  return shared.loader;
}

/** The guild facts of a group, or of all groups, have changed: whoever shows them reads them again. */
export function invalidateHallGuildSummary(groupNo?: string): void {
  shared?.loader.clear(groupNo);
  tellHallGuildSummary(groupNo);
}
