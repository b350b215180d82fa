import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import type { MessageExtra } from '../../../im/Message';
import { ContentType } from '../../../im/wire';
import type { MessageWrap } from '../../Service/Model';
import { logFailure } from '../../Utils/Failure';

const LIMIT = 100;

/** Brings what happened to messages after they were sent (read, edited, taken back) into the loaded rows. */
export class ExtrasSync {
  private version = 0;
  private isRunning = false;
  private isWanted = false;

  constructor(
    private readonly channel: Channel,
    /** Gives the loaded rows. */
    private readonly rows: () => MessageWrap[],
    private readonly changed: (row: MessageWrap) => void,
  ) {}

  /** These rows are up to date, so that only later changes need be asked for. */
  startFrom(rows: MessageWrap[]): void {
    if (this.version > 0) return;
    for (const { remoteExtra } of rows) this.version = Math.max(this.version, remoteExtra.extraVersion);
  }

  /** Something has changed. Calls while a request runs share the next one. */
  async run(): Promise<void> {
    this.isWanted = true;
    if (this.isRunning) return;
    this.isRunning = true;
    try {
      while (this.isWanted) {
        this.isWanted = false;
        const extras = await im.chatManager.syncMessageExtras(this.channel, this.version, LIMIT);
        for (const { extraVersion } of extras) this.version = Math.max(this.version, extraVersion);
        for (const row of applyExtras(this.rows(), extras)) this.changed(row);
        this.isWanted ||= extras.length >= LIMIT;
      }
    } catch (failure) {
      logFailure('消息扩展同步失败', failure);
    } finally {
      this.isRunning = false;
    }
  }
}

/** Enters the changes into their rows and into quotes of them; gives the rows to draw again. */
export function applyExtras(rows: MessageWrap[], extras: MessageExtra[]): Set<MessageWrap> {
  const changed = new Set<MessageWrap>();
  for (const extra of extras) {
    for (const row of rows) {
      const { reply } = row.content;
      const isQuoted = row.contentType === ContentType.text && reply?.messageID === extra.messageID;
      if (reply && isQuoted && extra.isEdit && extra.contentEdit) {
        extra.contentEdit.contentObj.flame = reply.content.contentObj.flame;
        reply.content = extra.contentEdit;
        changed.add(row);
      }
      if (row.messageID === extra.messageID && extra.extraVersion >= row.remoteExtra.extraVersion) {
        takeExtra(row, extra);
        changed.add(row);
      }
    }
  }
  return changed;
}

function takeExtra(row: MessageWrap, extra: MessageExtra): void {
  // The command of a revocation may have overtaken this answer.
  if (row.revoke && !extra.revoke) Object.assign(extra, { revoke: true, revoker: row.revoker });
  row.message.remoteExtra = extra;
  row.resetParts();
}
