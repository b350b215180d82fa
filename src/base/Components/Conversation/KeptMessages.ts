import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { Message, MessageStatus, Setting } from '../../../im/Message';
import type { Payload } from '../../../im/wire';
import { ZRApp } from '../../Service/ZRApp';
import { parseJSON, recordsOf } from '../../Utils/jsonValues';
import { StorageService } from '../../Utils/StorageService';

interface Kept {
  no: string;
  id: string;
  type: number;
  setting: number;
  /** Seconds. */
  at: number;
  payload: Payload;
}

const MOST_SECONDS = 7 * 86_400;

/** Messages that the service may not have yet, on this device and by account: pages go without asking. */
export class KeptMessages {
  add({ clientMsgNo: no, channel, setting, timestamp, content }: Message): void {
    const { channelID: id, channelType: type } = channel;
    const others = this.read().filter((one) => one.no !== no);
    const payload = content.contentObj as Payload;
    this.write([...others, { no, id, type, setting: setting.toByte(), at: timestamp, payload }]);
  }

  remove(isGone: (clientMsgNo: string) => boolean): void {
    const kept = this.read();
    const left = kept.filter(({ no }) => !isGone(no));
    if (left.length < kept.length) this.write(left);
  }

  /** As records that have failed, which can be sent again under their own numbers. */
  messages(): Message[] {
    const oldest = Date.now() / 1000 - MOST_SECONDS;
    const kept = this.read().filter(({ at }) => at > oldest);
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

  private read(): Kept[] {
    const kept = recordsOf(parseJSON(StorageService.shared.getItem(this.place)));
    return kept.filter(({ no }) => typeof no === 'string') as unknown as Kept[];
  }

  private write(kept: Kept[]): void {
    if (kept.length > 0) StorageService.shared.keep(this.place, JSON.stringify(kept));
    else StorageService.shared.removeItem(this.place);
  }

  private get place(): string {
    return `${ZRApp.loginInfo.uid}-unsent-messages`;
  }
}
