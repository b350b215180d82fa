import type { PullMode } from '../../../im/wire';

/** The request of one page of messages. */
export class SyncMessageOptions {
  startMessageSeq = 0;
  endMessageSeq = 0;
  limit = 30;
  /** Towards older or newer messages; the newest page when unset. */
  pullMode?: PullMode;
}
