/*
 * Turns messages about calls into objects and back, and draws the result of a call in a
 * conversation. One content class serves several message types, so whoever registers it passes the
 * type in. A payload goes through `decodeJSON`, and the cell then reads the decoded fields. The
 * data of a running call has a class of its own, which hands its content on unchanged.
 */
import { Icon } from '../base/Components/Look/Icon';
import { MessageBase } from '../base/Messages/MessageBase';
import { MessageCell } from '../base/Messages/MessageCell';
import { MessageHead } from '../base/Messages/MessageHead';
import { MessageContentTypeConst } from '../base/Service/Const';
import { numberOf, textOf } from '../base/Utils/jsonValues';
import { MessageContent } from '../im/MessageContent';
import { RTCCallType } from './constants';
import './messages.css';

/**
 * Whatever isn't audio counts as video, even a value that is no number: NaN differs from
 * everything.
 */
const isVideo = (callType: unknown) => Number(callType) !== RTCCallType.Audio;

/** How a call went. Two more messages about calls look the same. */
export class RTCCallResultContent extends MessageContent {
  content = '';
  second = 0;
  callType = RTCCallType.Audio;
  isAnswered = false;
  roomID = '';

  constructor(private readonly type: number) {
    super();
  }

  get contentType(): number {
    return this.type;
  }

  override get conversationDigest(): string {
    return isVideo(this.callType) ? '[视频通话]' : '[语音通话]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    const { content, second, call_type, is_answered, room_id } = payload;
    this.content = textOf(content);
    this.second = numberOf(second);
    this.callType = numberOf(call_type);
    // The number 1, the string "1" and `true` all count as answered; a missing field turns into
    // NaN and doesn't.
    this.isAnswered = Number(is_answered) === 1;
    this.roomID = typeof room_id === 'string' ? room_id : '';
  }

  override encodeJSON(): Record<string, unknown> {
    const { content, second, callType, isAnswered, roomID } = this;
    return {
      content,
      second,
      call_type: callType,
      is_answered: isAnswered ? 1 : 0,
      room_id: roomID,
    };
  }
}

/** Data of a running call. It is received only, and no list shows it. */
export class RTCDataContent extends MessageContent {
  data: unknown;

  get contentType(): number {
    return MessageContentTypeConst.rtcData;
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.data = payload.content;
  }

  override encodeJSON(): Record<string, unknown> {
    return { content: this.data };
  }
}

export class RTCCallResultCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    // The cast relies on `RTCModule.init`, which registers this cell for the same types as that
    // content class.
    const { content, callType } = message.content as RTCCallResultContent;
    return (
      <MessageBase message={message} context={context}>
        <MessageHead message={message} />
        <div className={message.send ? 'zr-message-call is-own' : 'zr-message-call'}>
          <Icon name={isVideo(callType) ? 'video' : 'phone'} size={24} />
          <span>{content}</span>
        </div>
      </MessageBase>
    );
  }
}
