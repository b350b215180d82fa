/*
 * Turns the steps of a call into requests to the service, with one method for each request and the
 * room's ID in the path. Most methods send once and pass on the reply or failure. Those that end a
 * call for this user, by hanging up, cancelling or refusing, share `end`, which repeats itself
 * when nothing was heard.
 */
import { APIClient } from '../base/Service/APIClient';
import { wasUnheard } from '../base/Utils/Failure';
import { checkConfig } from './replies';
import type {
  RefuseReason,
  RTCCallConfig,
  RTCCallType,
  RTCIceServer,
  RTCPrejoinReply,
  RTCRefusal,
  RTCRoomRecord,
  RTCRoomRequest,
} from './wire';

export interface NewRoom {
  name?: string;
  channelID: string;
  channelType: number;
  /** Without the caller. */
  uids: string[];
  callType: RTCCallType;
}

/**
 * The ID is escaped, so "a/b" with the step "joined" gives "rtc/rooms/a%2Fb/joined" and can't add
 * a path segment.
 */
const roomPath = (roomID: string, step?: string) =>
  `rtc/rooms/${encodeURIComponent(roomID)}${step ? `/${step}` : ''}`;

/** The requests of calls. */
export class RTCApiClient {
  private static instance?: RTCApiClient;

  static shared(): RTCApiClient {
    RTCApiClient.instance ??= new RTCApiClient();
    return RTCApiClient.instance;
  }

  /**
   * Needs no more than `get` and `post`, so a small object with these two can take the client's
   * place.
   */
  constructor(private readonly http: Pick<APIClient, 'get' | 'post'> = APIClient.shared) {}

  /**
   * An empty name gets the default as well as a missing one.
   */
  createRoom({ name, channelID, channelType, uids, callType }: NewRoom): Promise<RTCRoomRecord> {
    return this.http.post('rtc/rooms', {
      name: name || '群聊音视频',
      channel_id: channelID,
      channel_type: channelType,
      uids,
      call_type: callType,
      invite_on: 1,
    } satisfies RTCRoomRequest);
  }

  preJoin(roomID: string): Promise<RTCPrejoinReply> {
    return this.http.post(roomPath(roomID, 'prejoin'), {});
  }

  state(roomID: string): Promise<RTCRoomRecord> {
    return this.http.get(roomPath(roomID));
  }

  /** Rejects, with a text for the user, when no call can be held now. */
  async requireEnabled(): Promise<RTCCallConfig> {
    return checkConfig(await this.http.get('rtc/config'));
  }

  joined(roomID: string): Promise<RTCRoomRecord> {
    return this.http.post(roomPath(roomID, 'joined'), {});
  }

  hangup(roomID: string): Promise<unknown> {
    return this.end(roomID, 'hangup');
  }

  cancel(roomID: string): Promise<unknown> {
    return this.end(roomID, 'cancel');
  }

  refuse(roomID: string, reason: RefuseReason = 'reject'): Promise<unknown> {
    return this.end(roomID, 'refuse', { reason } satisfies RTCRefusal);
  }

  invite(roomID: string, uids: string[], callType: RTCCallType): Promise<unknown> {
    return this.http.post(roomPath(roomID, 'invoke'), { uids, call_type: callType });
  }

  iceServers(): Promise<RTCIceServer[]> {
    return this.http.get('rtc/ice-servers');
  }

  /**
   * May be the last thing that a page does. Without it the call would ring on at the others', and the service minds
   * no repetition: what gets no answer is said again.
   */
  private async end(roomID: string, step: string, body: object = {}): Promise<unknown> {
    const say = () => this.http.post(roomPath(roomID, step), body, { keepalive: true });
    // Four pauses make up to five attempts, with 17.5 seconds of waiting between them in all.
    for (const pause of [500, 2_000, 5_000, 10_000]) {
      try {
        return await say();
      } catch (failure) {
        // Any other failure goes to the caller at once, as saying it again wouldn't change the
        // answer.
        if (!wasUnheard(failure)) throw failure;
      }
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
    // Outside the loop, so that the last failure reaches the caller, whatever its kind.
    return say();
  }
}
