/*
 * Takes a call from dialling or an invitation through connecting to its end, and tells listeners
 * with a snapshot how it stands. An outgoing call creates its room, an incoming one must be
 * prepared before it is accepted, and both then join through the same step. That step hands the
 * conference to the media object, which reports back through callbacks. Records from the service
 * are merged into the room's facts, which in turn decide how the service is told of the end.
 * Hanging up returns the session to idle, while a failure stays visible until the user leaves or
 * another call begins.
 */
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage, type RequestFailure, responseOf } from '../../base/Utils/Failure';
import { parseJSON, recordOf, textOf } from '../../base/Utils/jsonValues';
import type { Channel } from '../../im/Channel';
import { Listeners } from '../../im/Listeners';
import { ChannelTypePerson } from '../../im/wire';
import { calledRooms } from '../calledRooms';
import type { LocalStream } from '../conference/port';
import { AnsweredElsewhere, CALL_BUSY_TEXT, CallLimit, RTCCallType, withCallTimeout } from '../constants';
import { RTCApiClient } from '../RTCApiClient';
import { mergeRoom, othersOf, ownerOf, type RoomFacts } from '../replies';
import {
  ANSWERED_ELSEWHERE_CODE,
  ParticipantStatus,
  type RefuseReason,
  type RTCPrejoinReply,
  type RTCRoomRecord,
} from '../wire';
import { type CallEnvironment, pageEnvironment } from './environment';
import { CallMedia, type MediaHost, type RTCRemoteStreamEntry } from './media';

/**
 * Idle and Error leave the session free for a new call, the other four make it busy. Leaving also
 * covers the wait after a lost connection, while the service is asked what became of the room.
 */
export enum RTCRoomStatus {
  Idle = 'idle',
  Invited = 'invited',
  Connecting = 'connecting',
  Connected = 'connected',
  Leaving = 'leaving',
  Error = 'error',
}

/**
 * The start time stays inside: it serves to choose between cancelling and hanging up.
 */
export interface RTCRoomSnapshot extends Omit<RoomFacts, 'startedAt'> {
  status: RTCRoomStatus;
  error: string;
  roomID: string;
  localStream?: LocalStream;
  remoteStreams: RTCRemoteStreamEntry[];
  audioEnabled: boolean;
  videoEnabled: boolean;
}

/** What the service has to be told with, kept while the session goes on to the next call. */
export interface RTCTerminationContext {
  roomID: string;
  owner: string;
  startedAt: number;
  accountUID: string;
  accountToken: string;
}

interface OutgoingCall {
  channel: Channel;
  uids: string[];
  callType: RTCCallType;
  name?: string;
}

const LOGIN_CHECK_MS = 1_000;
const REFRESH_MS = 15_000;

/**
 * Shared by all sessions and put back at each reset, so facts must be replaced as a whole and not
 * changed in place.
 */
const noFacts: RoomFacts = {
  channelID: '',
  channelType: 0,
  callType: RTCCallType.Audio,
  startedAt: 0,
  inviter: '',
  participantUIDs: [],
};

const ignore = () => {};

/**
 * One call in one room of the service. Every step that starts, replaces or ends a call raises the version, and
 * whatever comes back from a wait goes on only while the version is the one that it left with.
 */
export class RTCRoomSession {
  private static instance?: RTCRoomSession;

  /** The one for group calls. */
  static shared(): RTCRoomSession {
    RTCRoomSession.instance ??= new RTCRoomSession();
    return RTCRoomSession.instance;
  }

  /**
   * The login under which the current call began, copied at each reset. Once the app's login
   * differs from it, steps of this call stop.
   */
  accountUID = '';
  accountToken = '';
  private sessionVersion = 0;
  private status = RTCRoomStatus.Idle;
  private error = '';
  private roomID = '';
  private facts = noFacts;
  /** While the call has a conference. */
  private media?: CallMedia;
  private readonly listeners = new Listeners<[RTCRoomSnapshot]>();
  /**
   * Can be called repeatedly: once run, it puts the empty function back in its own place.
   */
  private stopWatchers = ignore;

  constructor(
    private readonly api = RTCApiClient.shared(),
    private readonly environment: CallEnvironment = pageEnvironment,
  ) {}

  addListener(listener: (snapshot: RTCRoomSnapshot) => void): () => void {
    const stop = this.listeners.add(listener);
    // The first call comes before the caller holds the function to stop it, so a listener can't
    // unsubscribe from within that call.
    listener(this.getSnapshot());
    return stop;
  }

  getSnapshot(): RTCRoomSnapshot {
    const { status, error, roomID, facts, media } = this;
    const { startedAt: _, ...shown } = facts;
    // Without a conference the defaults stand: microphone on, camera off, no streams.
    const { localStream, remoteStreams = [], audioEnabled = true, videoEnabled = false } = media ?? {};
    return { ...shown, status, error, roomID, localStream, remoteStreams, audioEnabled, videoEnabled };
  }

  isBusy(): boolean {
    return this.status !== RTCRoomStatus.Idle && this.status !== RTCRoomStatus.Error;
  }

  /** Whether the step that left with this version still has a say. */
  current(version: number): boolean {
    // The version alone would miss a change of login, which the watcher notices up to a second
    // later.
    return version === this.sessionVersion && this.isLogin(this);
  }

  // Beginning

  prepareIncoming(invitation: Partial<RTCRoomRecord>): boolean {
    const roomID = textOf(invitation.room_id).trim();
    if (!roomID || this.isBusy()) return false;
    // This wipes the fields, so the room ID and the record can be set only afterwards.
    this.begin(RTCRoomStatus.Invited);
    this.roomID = roomID;
    this.merge(invitation);
    this.emit();
    return true;
  }

  async startOutgoing({ channel, uids, callType, name }: OutgoingCall): Promise<void> {
    if (this.isBusy()) throw new Error(CALL_BUSY_TEXT);
    const version = this.begin(RTCRoomStatus.Connecting);
    // A copy, because by the time the service answers, the session's own fields may belong to
    // another call or account.
    const login = this.terminationContext();
    const { channelID, channelType } = channel;
    const participantUIDs = othersOf(uids, this.accountUID);
    this.facts = {
      channelID,
      channelType,
      callType,
      startedAt: 0,
      inviter: this.accountUID,
      participantUIDs,
    };
    this.emit();
    await this.connect(version, '创建音视频房间失败', async () => {
      const { room_max_count } = await this.api.requireEnabled();
      if (!this.current(version)) return;
      // The caller takes a place too: with a limit of 6, five others fit, while six make 7 and are
      // turned down before a room exists.
      if (!participantUIDs.length || participantUIDs.length + 1 > room_max_count) {
        throw new Error('邀请人数超出音视频房间限制');
      }
      const room = await this.api.createRoom({
        name,
        channelID,
        channelType,
        uids: participantUIDs,
        callType,
      });
      const roomID = textOf(room?.room_id);
      // A hang-up during the wait found no room ID and so told the service nothing, which leaves
      // the cancelling to this step.
      if (!this.current(version)) {
        // Nobody is here any more to hold the call that rings at the others'.
        if (roomID && this.isLogin(login)) await this.api.cancel(roomID).catch(ignore);
        return;
      }
      if (!roomID) throw new Error('服务端未返回音视频房间ID');
      this.roomID = roomID;
      calledRooms.add(roomID);
      this.merge(room);
      this.emit();
      await this.joinWithToken(await this.api.preJoin(roomID), version);
    });
  }

  async acceptIncoming(): Promise<void> {
    // Accepting raises no version: the one from the invitation goes on, so a hang-up at any time
    // since then stops these steps.
    const { sessionVersion: version, roomID } = this;
    if (this.status !== RTCRoomStatus.Invited || !roomID) return;
    // Set before the first wait, so that a second press finds the call no longer Invited and
    // returns.
    this.status = RTCRoomStatus.Connecting;
    this.emit();
    await this.connect(version, '加入音视频房间失败', async () => {
      await this.api.requireEnabled();
      if (this.current(version)) await this.joinWithToken(await this.api.preJoin(roomID), version);
    });
  }

  // Ending

  async rejectIncoming(reason: RefuseReason = 'reject'): Promise<void> {
    // Taken before the reset, which clears the room ID. A refusal that fails reaches the caller,
    // but the call is gone here all the same.
    const context = this.terminationContext();
    const refused =
      context.roomID && this.isLogin(context) ? this.api.refuse(context.roomID, reason) : undefined;
    await Promise.all([refused, this.reset()]);
  }

  /** Ends the call here; with `notify` the service hears of it. */
  async leave(notify = true): Promise<void> {
    if (this.status === RTCRoomStatus.Idle) return;
    // The service comes first: a page that is being closed has no time for a second step.
    const told = notify ? this.endParticipation() : undefined;
    this.status = RTCRoomStatus.Leaving;
    // Raised before listeners hear of it, so that pending steps and media callbacks are already
    // outdated when these react.
    this.sessionVersion += 1;
    this.emit();
    await Promise.all([told, this.reset()]);
  }

  terminationContext(): RTCTerminationContext {
    const { roomID, facts, accountUID, accountToken } = this;
    return { roomID, owner: facts.inviter, startedAt: facts.startedAt, accountUID, accountToken };
  }

  /** Tells the service that this member is done: a call that nobody has answered is cancelled for all. */
  async endParticipation(context = this.terminationContext()): Promise<void> {
    const { roomID, owner, startedAt, accountUID } = context;
    if (!roomID || !this.isLogin(context)) return;
    // An owner whose call hasn't started cancels it for all. If that is refused with 409 and the
    // state then shows the same owner and a start time of 12, the call was answered in between and
    // the hang-up below follows. Members and owners of a started call go straight to the hang-up.
    if (owner === accountUID && !startedAt) {
      try {
        await this.api.cancel(roomID);
        return;
      } catch (refusal) {
        if (!this.isLogin(context)) return;
        const { status } = (refusal ?? {}) as Partial<RequestFailure>;
        // Just these two answers can mean that the room has moved on; other failures go to the
        // caller without a look at the state.
        if (status !== 403 && status !== 409) throw refusal;
        const room = await this.api.state(roomID);
        if (!this.isLogin(context)) return;
        if (room?.room_id !== roomID) throw refusal;
        // The room has ended already, which is all that was wanted.
        if (room.ended_at) return;
        // Somebody may have answered meanwhile, so it takes a hang-up.
        if (ownerOf(room) !== accountUID || !room.started_at) throw refusal;
      }
    }
    await this.api.hangup(roomID);
  }

  // What the others do

  async refreshState(): Promise<RTCRoomRecord | undefined> {
    const { roomID, sessionVersion: version } = this;
    if (!roomID) return undefined;
    const room = await this.api.state(roomID);
    // The answer is dropped if the call has changed during the wait, or it would write an old
    // room's facts into a new one.
    if (!this.current(version) || this.roomID !== roomID) return undefined;
    if (room?.room_id !== roomID) throw new Error('音视频房间状态校验失败');
    if (room.ended_at) {
      // The service has ended the room itself and needs no word of it.
      await this.leave(false);
      return undefined;
    }
    this.merge(room);
    this.emit();
    return room;
  }

  handleParticipantJoined(_uid: string, record: Partial<RTCRoomRecord>): void {
    if (record.room_id !== this.roomID) return;
    this.merge(record);
    this.emit();
  }

  handleParticipantRefused(uid: string): void {
    this.removeParticipant(uid);
  }

  handleParticipantHangup(uid: string): void {
    this.removeParticipant(uid);
  }

  // Microphone and camera

  async setAudioEnabled(on: boolean): Promise<void> {
    await this.media?.setAudioEnabled(on);
  }

  async setVideoEnabled(on: boolean): Promise<void> {
    // Switching off is let through in a voice call as well; just switching on is refused.
    if (on && this.facts.callType === RTCCallType.Audio) {
      throw new Error('纯语音通话不支持开启摄像头，请重新发起视频通话');
    }
    await this.media?.setVideoEnabled(on);
  }

  // Steps of a call

  /** Runs the steps that lead into the room; a failure ends the call and reaches the caller. */
  private async connect(version: number, fallback: string, steps: () => Promise<void>): Promise<void> {
    // If the media have already reported the failure, that raised the version, and the same error
    // arriving here is swallowed.
    try {
      await steps();
    } catch (error) {
      // Whoever has hung up meanwhile, or reads already why the call failed, needs no second message.
      if (!this.current(version)) return;
      // A hang-up would end the call in the other window, too.
      if (error instanceof AnsweredElsewhere) void this.leave(false);
      else void this.fail(error, version, fallback);
      // Both calls above run up to their first wait at once, so whoever catches this finds the
      // session already idle or in error.
      throw error;
    }
  }

  private async joinWithToken(reply: RTCPrejoinReply, version: number): Promise<void> {
    if (!this.current(version)) return;
    const { roomID } = this;
    // The reply must be for the room of this call, carry a token and show no end; otherwise the
    // invitation has lapsed.
    if (reply?.room_id !== roomID || typeof reply.token !== 'string' || !reply.token || reply.ended_at) {
      throw new Error('通话邀请已失效');
    }
    const media = this.mediaOf(version, reply.ice_servers);
    // Kept before entering, so that a hang-up during the join can still switch off devices and
    // leave the conference.
    this.media = media;
    // Comes before entering because the call type in the reply decides whether the camera is asked
    // for.
    this.merge(reply);
    await media.enter(reply.token, roomID, this.facts.callType === RTCCallType.Video);
    if (!this.current(version)) return;
    // The service hears of it only after the own devices are published in the conference.
    const room = await this.reportJoined(roomID, version);
    if (!this.current(version)) return;
    if (room?.room_id === roomID) this.merge(room);
    this.status = RTCRoomStatus.Connected;
    this.error = '';
    this.emit();
  }

  private async reportJoined(roomID: string, version: number): Promise<RTCRoomRecord | undefined> {
    try {
      return await this.api.joined(roomID);
    } catch (error) {
      // Nothing is lost by returning nothing, as the caller checks the version next.
      if (!this.current(version)) return undefined;
      if (recordOf(responseOf(error).data).code === ANSWERED_ELSEWHERE_CODE) throw new AnsweredElsewhere();
      // Only the answer may have got lost.
      const room = await this.api.state(roomID).catch(ignore);
      // An entry that is a mere uid has no status and so can't prove that this member is inside.
      const inside = room?.participants?.some(
        (entry) =>
          typeof entry === 'object' &&
          entry.uid === this.accountUID &&
          entry.status === ParticipantStatus.inside,
      );
      // Unless the state proves that the report got through, the first error is the one that
      // counts.
      if (!room || room.room_id !== roomID || room.ended_at || !inside) throw error;
      return room;
    }
  }

  private mediaOf(version: number, servers: RTCPrejoinReply['ice_servers']): CallMedia {
    const host = {
      ownUID: this.accountUID,
      environment: this.environment,
      // Bound to the version of this join, so callbacks of media from an earlier call or a dropped
      // connection find themselves outdated.
      current: () => this.current(version),
      changed: () => this.emit(),
      failed: (error: unknown, fallback: string) => void this.fail(error, version, fallback),
      disconnected: () => void this.handleDisconnect(),
      // Tells no listener itself; the media report a change afterwards. A uid that is listed
      // already, or the own one, adds nothing.
      came: (uid: string) => this.setParticipants([...this.facts.participantUIDs, uid]),
      left: (uid: string) => this.removeParticipant(uid),
      heard: this.handleMessage,
    };
    return new CallMedia(host, servers);
  }

  private async handleDisconnect(): Promise<void> {
    const { roomID } = this;
    // Outdates the lost connection's callbacks, while the new number lets this method see whether
    // the user leaves or starts anew during its wait.
    this.sessionVersion += 1;
    const version = this.sessionVersion;
    this.status = RTCRoomStatus.Leaving;
    this.emit();
    const released = this.endMedia();
    // A timeout or failed request counts as no answer, and the call then ends with the error
    // below.
    const room = await withCallTimeout(this.api.state(roomID), CallLimit.stateAfterDisconnect).catch(ignore);
    if (this.current(version) && this.roomID === roomID) {
      // If the other side hung up, the room has ended and the call closes quietly instead of
      // showing a broken connection.
      if (room?.room_id === roomID && room.ended_at) await this.leave(false);
      else {
        await this.fail(new Error('音视频连接已断开，请重新发起通话'), version, '音视频连接已断开');
      }
    }
    await released;
  }

  /** What the other side of a call between two asks for. */
  private readonly handleMessage: MediaHost['heard'] = (text, uid, answer) => {
    const { channelID, channelType } = this.facts;
    // Group calls take no such commands, and in a call between two just the peer is heard.
    if (channelType !== ChannelTypePerson || uid !== channelID) return;
    const { room_id, cmd } = recordOf(parseJSON(text));
    if (room_id !== this.roomID) return;
    // Turns the own camera off. A request for video is merely answered and switches nothing on.
    if (cmd === 'switch_audio') this.setVideoEnabled(false).catch(ignore);
    else if (cmd === 'request_video') answer(JSON.stringify({ room_id, cmd: 'video_response', status: 0 }));
  };

  private setParticipants(uids: string[]): void {
    this.facts = { ...this.facts, participantUIDs: othersOf(uids, this.accountUID) };
  }

  private removeParticipant(uid: string): void {
    this.setParticipants(this.facts.participantUIDs.filter((other) => other !== uid));
    this.media?.drop(uid);
    this.emit();
  }

  // State

  private begin(status: RTCRoomStatus): number {
    this.sessionVersion += 1;
    this.resetFields();
    // Has to follow the reset of the fields, which sets Idle.
    this.status = status;
    this.startWatchers();
    return this.sessionVersion;
  }

  /** Back to the start. */
  private reset(): Promise<void> {
    this.sessionVersion += 1;
    this.stopWatchers();
    const released = this.endMedia();
    this.resetFields();
    // Listeners see the idle state at once, without waiting for the media to be released.
    this.emit();
    return released;
  }

  /** The devices go off before this returns, the rest within its time. */
  private async endMedia(): Promise<void> {
    const { media } = this;
    // Cleared before the wait, so a second call finds nothing to end and snapshots show no more
    // streams.
    this.media = undefined;
    await media?.end();
  }

  private resetFields(): void {
    this.status = RTCRoomStatus.Idle;
    this.error = '';
    this.roomID = '';
    this.facts = noFacts;
    this.accountUID = ZRApp.loginInfo.uid;
    this.accountToken = ZRApp.loginInfo.token;
  }

  /** The call is over, but the room stays known and the reason stands until the user leaves. */
  private async fail(error: unknown, version: number, fallback: string): Promise<void> {
    // Of several failures the first wins, since it raises the version and the rest return here.
    if (!this.current(version)) return;
    const told = this.endParticipation().catch(ignore);
    calledRooms.delete(this.roomID);
    this.sessionVersion += 1;
    this.stopWatchers();
    this.status = RTCRoomStatus.Error;
    this.error = failureMessage(error, fallback);
    this.emit();
    await Promise.all([told, this.endMedia()]);
    // The snapshot above still held the media; this one shows them gone. Should a new call have
    // begun meanwhile, it merely repeats that call's state.
    this.emit();
  }

  private startWatchers(): void {
    this.stopWatchers();
    const login = setInterval(() => {
      // Left without a word to the service, since a request would now go out under another login.
      if (!this.isLogin(this)) this.leave(false).catch(ignore);
    }, LOGIN_CHECK_MS);
    const refresh = setInterval(() => {
      // Also runs while a call rings, so an invitation whose room has ended disappears within
      // about 15 seconds even if no event tells of it. A failed request is simply repeated at the
      // next turn.
      if (this.status !== RTCRoomStatus.Connecting) this.refreshState().catch(ignore);
    }, REFRESH_MS);
    const stopExit = this.environment.watchPageExit(() => this.leave().catch(ignore));
    this.stopWatchers = () => {
      clearInterval(login);
      clearInterval(refresh);
      stopExit();
      this.stopWatchers = ignore;
    };
  }

  private isLogin({ accountUID, accountToken }: { accountUID: string; accountToken: string }): boolean {
    // A new token for the same uid counts as another login, too.
    return ZRApp.loginInfo.uid === accountUID && ZRApp.loginInfo.token === accountToken;
  }

  private merge(record: Partial<RTCRoomRecord> | undefined): void {
    if (record) this.facts = mergeRoom(this.facts, record, this.accountUID);
  }

  private emit(): void {
    this.listeners.tell(this.getSnapshot());
  }
}
