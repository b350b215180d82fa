import { ZRApp } from '../../base/Service/ZRApp';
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
  private readonly pending = new Map<string, Pending>();
  private queued = new Set<string>();
  private flushScheduled = false;

  constructor(
    private readonly repository: Pick<HallApiClient, 'getConversationMetadataBatch'> = new HallApiClient(),
  ) {}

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
    return this.values.get(groupNo.trim());
  }

  clear(groupNo?: string): void {
    if (groupNo === undefined) this.values.clear();
    else this.values.delete(groupNo);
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
        this.settle(groupNo)?.resolve(item);
      }
    } catch (failure) {
      for (const groupNo of groupNos) this.settle(groupNo)?.reject(failure);
    }
  }

  private settle(groupNo: string): Pending | undefined {
    const waiting = this.pending.get(groupNo);
    this.pending.delete(groupNo);
    return waiting;
  }
}

let shared: { uid: string; loader: HallConversationMetadataLoader } | undefined;

/** The page's one loader; another account gets a new one. */
export function getHallConversationMetadataLoader(): HallConversationMetadataLoader {
  const { uid } = ZRApp.loginInfo;
  if (shared?.uid !== uid) shared = { uid, loader: new HallConversationMetadataLoader() };
  return shared.loader;
}

/** The guild facts of a group, or of all groups, have changed: whoever shows them reads them again. */
export function invalidateHallGuildSummary(groupNo?: string): void {
  shared?.loader.clear(groupNo);
  tellHallGuildSummary(groupNo);
}
