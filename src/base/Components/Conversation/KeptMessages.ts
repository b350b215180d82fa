import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { Message, MessageStatus, Setting } from '../../../im/Message';
import { goOnAfterClientSeq } from '../../../im/numbers';
import type { Payload } from '../../../im/wire';
import { MessageReasonCode } from '../../Service/Const';
import { ZRApp } from '../../Service/ZRApp';
import { KeptRecords } from '../../Utils/KeptRecords';
import { StorageService } from '../../Utils/StorageService';

interface Kept {
  no: string;
  id: string;
  type: number;
  setting: number;
  /** Seconds by the service's clock. */
  at: number;
  /** Since when it could leave, in milliseconds by this computer's clock: the page that reads it may have no other. */
  ready?: number;
  /** The sequence that it was written after. */
  after?: number;
  /** Of the client: sorts them. */
  seq?: number;
  /** Why the service has refused it. */
  reason?: number;
  /** Its chat was taken off the list. */
  closed?: boolean;
  payload: Payload;
}

/** A message that hasn't reached the service. */
export interface Unsent {
  message: Message;
  reasonCode: number;
}

/** Messages that the service may not have, on this device and by account: pages go without asking. */
export class KeptMessages {
  private readonly kept = new KeptRecords<Kept>(
    () => `${ZRApp.loginInfo.uid}-unsent-messages`,
    ({ no }) => no,
  );

  add({ message, reasonCode }: Unsent): void {
    const { clientMsgNo, channel, setting, timestamp, readyAt, writtenAfter, clientSeq, content } = message;
    this.kept.keep({
      no: clientMsgNo,
      id: channel.channelID,
      type: channel.channelType,
      setting: setting.toByte(),
      at: timestamp,
      ready: readyAt,
      after: writtenAfter,
      seq: clientSeq,
      reason: reasonCode,
      payload: content.contentObj as Payload,
    });
  }

  remove(clientMsgNo: string): void {
    this.kept.drop(clientMsgNo);
  }

  /** A page that goes now would lose some. */
  isIncomplete(): boolean {
    return this.kept.isIncomplete();
  }

  /** The user has deleted it, and other windows may show it, too. A missing record alone may mean that it was sent. */
  tellDeleted(clientMsgNo: string): void {
    tell('deleted-message', clientMsgNo);
  }

  onDeleted(told: (clientMsgNo: string) => void): void {
    onTold('deleted-message', told);
  }

  /** This window goes, and these were still on their way. */
  tellLeft(clientMsgNos: string[]): void {
    tell('left-messages', clientMsgNos.join());
  }

  onLeft(told: (clientMsgNos: string[]) => void): void {
    onTold('left-messages', (value) => told(value.split(',')));
  }

  /** Whoever takes a chat off the list doesn't want it back with the next page. */
  close({ channelID, channelType }: Channel): void {
    for (const one of this.kept.all()) {
      if (one.id === channelID && one.type === channelType) this.kept.keep({ ...one, closed: true });
    }
  }

  /** As records that have failed, which can be sent again under their own numbers. */
  all(): (Unsent & { isClosed: boolean })[] {
    const kept = this.kept.all();
    kept.sort((one, other) => (one.seq ?? 0) - (other.seq ?? 0));
    goOnAfterClientSeq(kept.at(-1)?.seq ?? 0);
    return kept.map(({ no, id, type, setting, at, ready, after, seq, reason, closed, payload }) => {
      const message = new Message();
      message.header.reddot = true;
      message.setting = Setting.fromByte(setting);
      message.clientMsgNo = no;
      message.clientSeq = seq ?? 0;
      message.fromUID = ZRApp.loginInfo.uid;
      message.channel = new Channel(id, type);
      message.timestamp = at;
      message.readyAt = ready ?? at * 1000;
      message.writtenAfter = after ?? 0;
      message.content = im.decodeContent(payload);
      message.status = MessageStatus.Fail;
      return { message, reasonCode: reason ?? MessageReasonCode.reasonUnknown, isClosed: !!closed };
    });
  }
}

const keyOf = (news: string) => `${ZRApp.loginInfo.uid}-${news}`;

/** The other windows of this account. */
function tell(news: string, value: string): void {
  StorageService.shared.keep(keyOf(news), value);
  StorageService.shared.removeItem(keyOf(news));
}

function onTold(news: string, told: (value: string) => void): void {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === keyOf(news) && newValue) told(newValue);
  });
}
