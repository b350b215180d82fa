import type { ChannelData, MemberRecord, Received } from './records';

/** A chat: a person (type 1), a group (type 2) or a customer-service visitor (type 3). */
export class Channel {
  constructor(
    readonly channelID: string,
    readonly channelType: number,
  ) {}

  isEqual(other: Channel | null | undefined): boolean {
    return !!other && other.channelID === this.channelID && other.channelType === this.channelType;
  }

  /** Text key of this channel for maps and storage. */
  getChannelKey(): string {
    return `${this.channelID}-${this.channelType}`;
  }
}

/** What the client knows of a channel: name, picture, the user's own switches. */
export class ChannelInfo {
  channel!: Channel;
  title = '';
  logo = '';
  mute = false;
  top = false;
  online = false;
  /** Seconds; 0 when never seen. */
  lastOffline = 0;
  /** When the service told of these two, or was asked for them, by `performance.now()`. */
  presenceAt = 0;
  /** The service's record, with what the page adds to it. */
  orgData: ChannelData = {};
}

/** A group's member. */
export class Subscriber {
  uid = '';
  name = '';
  remark = '';
  avatar = '';
  role = 0;
  version = 0;
  /** 1 marks a member who has left. */
  isDeleted = 0;
  status = 0;
  /** The service's whole record. */
  orgData: Received<MemberRecord> = {};
}
