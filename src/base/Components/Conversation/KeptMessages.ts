import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { Message, MessageStatus, Setting } from '../../../im/Message';
import type { Payload } from '../../../im/wire';
import { ZRApp } from '../../Service/ZRApp';
import { KeptRecords } from '../../Utils/KeptRecords';

interface Kept {
  no: string;
  id: string;
  type: number;
  setting: number;
  /** Seconds. */
  at: number;
  /** Of the client: sorts them. */
  seq?: number;
  payload: Payload;
}

const MOST_SECONDS = 7 * 86_400;

/** Messages that the service may not have yet, on this device and by account: pages go without asking. */
export class KeptMessages {
  private readonly kept = new KeptRecords<Kept>(
    () => `${ZRApp.loginInfo.uid}-unsent-messages`,
    ({ no }) => no,
  );

  add({ clientMsgNo: no, channel, setting, timestamp: at, clientSeq: seq, content }: Message): void {
    const { channelID: id, channelType: type } = channel;
    const payload = content.contentObj as Payload;
    this.kept.keep({ no, id, type, setting: setting.toByte(), at, seq, payload });
  }

  remove(clientMsgNo: string): void {
    this.kept.drop(clientMsgNo);
  }

  /** As records that have failed, which can be sent again under their own numbers. */
  messages(): Message[] {
    const oldest = Date.now() / 1000 - MOST_SECONDS;
    const kept = this.kept.all().filter(({ at }) => at > oldest);
    kept.sort((one, other) => (one.seq ?? 0) - (other.seq ?? 0));
    return kept.map(({ no, id, type, setting, at, payload }) => {
      const message = new Message();
      message.header.reddot = true;
      message.setting = Setting.fromByte(setting);
      message.clientMsgNo = no;
      message.fromUID = ZRApp.loginInfo.uid;
      message.channel = new Channel(id, type);
      message.timestamp = at;
      message.content = im.decodeContent(payload);
      message.status = MessageStatus.Fail;
      return message;
    });
  }
}
