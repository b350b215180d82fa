/*
 * Runs the state of a call between two people on top of a room session, whose changes arrive
 * through `mirror`. A call begins with `setupCall`; the caller goes on with `invite`, the callee
 * with `accept`, and the first remote stream makes it Talking. `version` grows with each setup and
 * each close, so that work left over from an earlier call can tell that it is outdated. Hanging up
 * may tell the service first, then closes the call here.
 */
import { Channel } from '../../im/Channel';
import { Listeners } from '../../im/Listeners';
import { ChannelTypePerson } from '../../im/wire';
import { callTime } from '../callTime';
import type { LocalStream, RemoteStream } from '../conference/port';
import { CALL_BUSY_TEXT, CallLimit, RTCCallType } from '../constants';
import { RTCApiClient } from '../RTCApiClient';
import { RTCRoomSession, type RTCRoomSnapshot, RTCRoomStatus } from '../room/session';
import type { RefuseReason, RTCRoomRecord } from '../wire';
import { RingtonePlayer } from './ringtone';

export enum P2PCallStatus {
  None = 0,
  /** It rings on both sides. */
  Calling = 1,
  /** Answered, but neither sound nor picture yet. */
  Answering = 2,
  Talking = 3,
  /** It failed; the view shows why until the user closes it. */
  Hangup = 4,
}

const ignore = () => {};

/** A call between two, seen from either side. Its room session brings sound and picture. */
export class P2PCallSession {
  private static instance?: P2PCallSession;

  static shared(): P2PCallSession {
    P2PCallSession.instance ??= new P2PCallSession();
    return P2PCallSession.instance;
  }

  status = P2PCallStatus.None;
  error = '';
  /** The other one, on both sides. */
  fromUID = '';
  callType = RTCCallType.Audio;
  isCaller = false;
  roomID = '';
  localStream?: LocalStream;
  remoteStream?: RemoteStream;
  private version = 0;
  private startAnswerTime = 0;
  private callTimer?: ReturnType<typeof setTimeout>;
  private inviting?: Promise<void>;
  private readonly listeners = new Listeners<[]>();

  constructor(
    private readonly api = RTCApiClient.shared(),
    private readonly media = new RTCRoomSession(api),
    private readonly ringtone: Pick<RingtonePlayer, 'playRingtone' | 'stopRingtone'> = RingtonePlayer.shared,
  ) {
    media.addListener((room) => this.mirror(room));
  }

  /**
   * A failed call doesn't count, so a new one can be set up while the old view still shows its
   * error.
   */
  isBusy(): boolean {
    return this.status !== P2PCallStatus.None && this.status !== P2PCallStatus.Hangup;
  }

  readonly addListener = (listener: () => void): (() => void) => {
    const stop = this.listeners.add(listener);
    // Runs before the caller holds `stop`, so a listener that wants to end at once has to remember
    // that, as `closeCallModalWhen` does with `over`.
    listener();
    return stop;
  };

  /** Begins to ring. The callee gives the invitation. */
  setupCall(
    peerUID: string,
    callType: RTCCallType,
    isCaller: boolean,
    invitation?: Partial<RTCRoomRecord>,
  ): void {
    if (this.isBusy()) throw new Error(CALL_BUSY_TEXT);
    this.version += 1;
    this.fromUID = peerUID;
    this.callType = callType;
    this.isCaller = isCaller;
    this.clear();
    this.status = P2PCallStatus.Calling;
    if (!isCaller) {
      const channel = { channel_type: ChannelTypePerson, channel_id: peerUID, call_type: callType };
      // `channel` is spread last, so the peer and type given here win over those of the
      // invitation. On refusal neither timer nor ringtone has started, and resetting the status is
      // enough to be free again.
      if (!this.media.prepareIncoming({ ...invitation, ...channel })) {
        this.status = P2PCallStatus.None;
        throw new Error('通话邀请已失效');
      }
    }
    this.notify();
    this.startTimer();
    this.ringtone.playRingtone();
  }

  /** The caller's next step. Asked again while it runs, it stays the same one. */
  async invite(): Promise<void> {
    if (this.inviting) return this.inviting;
    if (!this.isCaller || this.status !== P2PCallStatus.Calling) return;
    const { version, fromUID, callType } = this;
    const inviting = this.media.startOutgoing({
      channel: new Channel(fromUID, ChannelTypePerson),
      uids: [fromUID],
      callType,
      name: '单人通话',
    });
    this.inviting = inviting;
    try {
      await inviting;
    } finally {
      // An old invitation that ends late must not erase the one of a newer call.
      if (version === this.version) this.inviting = undefined;
    }
  }

  async accept(): Promise<void> {
    if (this.isCaller || this.status !== P2PCallStatus.Calling) return;
    // Set before the wait, so a second click stops at the check above.
    this.status = P2PCallStatus.Answering;
    this.stopRinging();
    this.notify();
    await this.media.acceptIncoming();
  }

  handleParticipantJoined(uid: string, record: Partial<RTCRoomRecord>): void {
    if (uid !== this.fromUID) return;
    this.media.handleParticipantJoined(uid, record);
    this.stopRinging();
    // Moves on from Calling only, since a call that is already Talking must not fall back.
    if (this.status === P2PCallStatus.Calling) this.status = P2PCallStatus.Answering;
    this.notify();
  }

  refuse(reason: RefuseReason = 'reject'): Promise<void> {
    return this.hangup(true, reason);
  }

  /** Ends the call; with `notify` the service hears of it, and it rejects when that fails. */
  async hangup(notify: boolean, reason: RefuseReason = 'reject'): Promise<void> {
    const { roomID } = this;
    // Before the media are let go, which takes seconds: the other side may be ringing.
    const told = notify && roomID ? this.tellService(roomID, reason) : undefined;
    // Keeps a rejection from being reported as unhandled while `close` runs; the later `await
    // told` still receives it.
    told?.catch(ignore);
    await this.close();
    try {
      await told;
    } catch (error) {
      // A notice that failed doesn't matter if the room has ended anyway. When the state can't be
      // fetched either, `room` is undefined and the first error goes to the caller.
      const room = await this.api.state(roomID).catch(ignore);
      if (room?.room_id !== roomID || !room.ended_at) throw error;
    }
  }

  /** Ends the call here. */
  async close(): Promise<void> {
    this.version += 1;
    const { version } = this;
    this.stopRinging();
    // From here on `mirror` leaves the status alone while the room session winds down.
    this.status = P2PCallStatus.None;
    this.clear();
    // Otherwise the next call's `invite` would just return the promise of this one.
    this.inviting = undefined;
    await this.media.leave(false);
    // A new call may have been set up during the wait. If this close made the version 2 and that
    // setup made it 3, the fields now belong to the new call.
    if (version !== this.version) return;
    // The room session has told of its room once more while it left.
    this.roomID = '';
    this.notify();
  }

  getCallSeconds(): number {
    // Zero until a remote stream has come; parts of a second are dropped, so 61,900 ms give 61.
    return this.startAnswerTime ? Math.floor((Date.now() - this.startAnswerTime) / 1000) : 0;
  }

  formatTime(seconds: number): string {
    return callTime(seconds);
  }

  /**
   * Has to run before `close` resets the status, which decides here: a callee who hasn't answered
   * refuses, while a caller, or a callee who has answered, ends the participation.
   */
  private tellService(roomID: string, reason: RefuseReason): Promise<unknown> {
    if (!this.isCaller && this.status === P2PCallStatus.Calling) return this.api.refuse(roomID, reason);
    const owner = this.isCaller ? this.media.accountUID : this.fromUID;
    return this.media.endParticipation({ ...this.media.terminationContext(), roomID, owner });
  }

  private mirror(room: RTCRoomSnapshot): void {
    // A snapshot without a room keeps the last id. The Idle case below needs it to tell a room
    // that is over from one that hasn't begun.
    if (room.roomID) this.roomID = room.roomID;
    this.localStream = room.localStream;
    this.remoteStream = room.remoteStreams[0]?.stream;
    if (this.isBusy()) {
      if (room.status === RTCRoomStatus.Error) {
        this.error = room.error;
        this.status = P2PCallStatus.Hangup;
        this.stopRinging();
      } else if (room.status === RTCRoomStatus.Idle && this.roomID) {
        this.status = P2PCallStatus.None;
        this.roomID = '';
        this.stopRinging();
      } else if (this.remoteStream) {
        this.status = P2PCallStatus.Talking;
        // Keeps the first time, so later snapshots don't restart the count of seconds.
        this.startAnswerTime ||= Date.now();
        this.stopRinging();
      }
    }
    this.notify();
  }

  private clear(): void {
    this.roomID = '';
    this.error = '';
    this.startAnswerTime = 0;
    this.localStream = undefined;
    this.remoteStream = undefined;
  }

  private startTimer(): void {
    clearTimeout(this.callTimer);
    const { version } = this;
    this.callTimer = setTimeout(() => {
      // A timer that outlives its call, or fires after the answer, does nothing.
      if (version === this.version && this.status === P2PCallStatus.Calling) {
        this.hangup(true, 'timeout').catch(ignore);
      }
    }, CallLimit.answer);
  }

  private stopRinging(): void {
    clearTimeout(this.callTimer);
    this.ringtone.stopRingtone();
  }

  private notify(): void {
    this.listeners.tell();
  }
}
