import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage, type RequestFailure } from '../../base/Utils/Failure';
import { parseJSON, recordOf, textOf } from '../../base/Utils/jsonValues';
import type { Channel } from '../../im/Channel';
import { Listeners } from '../../im/Listeners';
import { ChannelTypePerson } from '../../im/wire';
import type {
  Codecs,
  ConferenceClient,
  ConferenceEvents,
  LocalStream,
  Participant,
  Publication,
  RemoteStream,
  Subscription,
} from '../conference/port';
import {
  CALL_BUSY_TEXT,
  CallLimit,
  callMediaConstraints,
  RTCCallType,
  stopMediaTracks,
  withCallTimeout,
} from '../constants';
import { RTCApiClient } from '../RTCApiClient';
import { iceServersOf, mergeRoom, othersOf, ownerOf, type RoomFacts } from '../replies';
import { ParticipantStatus, type RefuseReason, type RTCPrejoinReply, type RTCRoomRecord } from '../wire';
import { type CallEnvironment, captureFailure, pageEnvironment } from './environment';

export enum RTCRoomStatus {
  Idle = 'idle',
  Invited = 'invited',
  Connecting = 'connecting',
  Connected = 'connected',
  Leaving = 'leaving',
  Error = 'error',
}

export interface RTCRemoteStreamEntry {
  id: string;
  uid: string;
  stream: RemoteStream;
  subscription: Subscription;
}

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

const noFacts: RoomFacts = {
  channelID: '',
  channelType: 0,
  callType: RTCCallType.Audio,
  startedAt: 0,
  inviter: '',
  participantUIDs: [],
};

const ignore = () => {};

function codecs(audio: boolean, video: boolean): Codecs {
  return {
    ...(audio && { audio: { name: 'opus', clockRate: 48_000, channelCount: 2 } }),
    ...(video && { video: { name: 'vp8' } }),
  };
}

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

  accountUID = '';
  accountToken = '';
  publication?: Publication;
  private sessionVersion = 0;
  private status = RTCRoomStatus.Idle;
  private error = '';
  private roomID = '';
  private facts = noFacts;
  private selfParticipantID = '';
  private client?: ConferenceClient;
  private localStream?: LocalStream;
  private audioEnabled = true;
  private videoEnabled = false;
  private mediaChanging = false;
  private readonly listeners = new Listeners<[RTCRoomSnapshot]>();
  private readonly participantUsers = new Map<string, string>();
  private readonly remoteStreams = new Map<string, RTCRemoteStreamEntry>();
  private readonly pendingSubscriptions = new Map<string, Promise<void>>();
  /** Streams whose publisher hasn't been announced yet. */
  private readonly unmappedStreams = new Map<string, RemoteStream>();
  private stopWatchers = ignore;

  constructor(
    private readonly api = RTCApiClient.shared(),
    private readonly environment: CallEnvironment = pageEnvironment,
  ) {}

  addListener(listener: (snapshot: RTCRoomSnapshot) => void): () => void {
    const stop = this.listeners.add(listener);
    listener(this.getSnapshot());
    return stop;
  }

  getSnapshot(): RTCRoomSnapshot {
    const { status, error, roomID, facts, localStream, audioEnabled, videoEnabled } = this;
    const { startedAt: _, ...shown } = facts;
    const remoteStreams = [...this.remoteStreams.values()];
    return { ...shown, status, error, roomID, localStream, remoteStreams, audioEnabled, videoEnabled };
  }

  isBusy(): boolean {
    return this.status !== RTCRoomStatus.Idle && this.status !== RTCRoomStatus.Error;
  }

  /** Whether the step that left with this version still has a say. */
  current(version: number): boolean {
    return version === this.sessionVersion && this.isLogin(this);
  }

  // Beginning

  prepareIncoming(invitation: Partial<RTCRoomRecord>): boolean {
    const roomID = textOf(invitation.room_id).trim();
    if (!roomID || this.isBusy()) return false;
    this.begin(RTCRoomStatus.Invited);
    this.roomID = roomID;
    this.merge(invitation);
    this.emit();
    return true;
  }

  async startOutgoing({ channel, uids, callType, name }: OutgoingCall): Promise<void> {
    if (this.isBusy()) throw new Error(CALL_BUSY_TEXT);
    const version = this.begin(RTCRoomStatus.Connecting);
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
      if (!this.current(version)) {
        // Nobody is here any more to hold the call that rings at the others'.
        if (roomID && this.isLogin(login)) await this.api.cancel(roomID).catch(ignore);
        return;
      }
      if (!roomID) throw new Error('服务端未返回音视频房间ID');
      this.roomID = roomID;
      this.merge(room);
      this.emit();
      await this.joinWithToken(await this.api.preJoin(roomID), version);
    });
  }

  async acceptIncoming(): Promise<void> {
    const { sessionVersion: version, roomID } = this;
    if (this.status !== RTCRoomStatus.Invited || !roomID) return;
    this.status = RTCRoomStatus.Connecting;
    this.emit();
    await this.connect(version, '加入音视频房间失败', async () => {
      await this.api.requireEnabled();
      if (this.current(version)) await this.joinWithToken(await this.api.preJoin(roomID), version);
    });
  }

  // Ending

  async rejectIncoming(reason: RefuseReason = 'reject'): Promise<void> {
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
    if (owner === accountUID && !startedAt) {
      try {
        await this.api.cancel(roomID);
        return;
      } catch (refusal) {
        if (!this.isLogin(context)) return;
        const { status } = (refusal ?? {}) as Partial<RequestFailure>;
        if (status !== 403 && status !== 409) throw refusal;
        const room = await this.api.state(roomID);
        if (!this.isLogin(context)) return;
        if (room?.room_id !== roomID) throw refusal;
        if (room.ended_at) return;
        // Somebody may have answered meanwhile, so it takes a hang-up.
        if (ownerOf(room) !== accountUID || !room.started_at) throw refusal;
      }
    }
    await this.api.hangup(roomID);
  }

  async disposeMedia(): Promise<void> {
    const { client, publication, localStream } = this;
    const subscriptions = [...this.remoteStreams.values()].map(({ subscription }) => subscription);
    this.client = undefined;
    this.publication = undefined;
    this.localStream = undefined;
    this.remoteStreams.clear();
    this.pendingSubscriptions.clear();
    this.unmappedStreams.clear();
    this.participantUsers.clear();
    stopMediaTracks(localStream?.mediaStream);
    const steps = [
      ...subscriptions.map((subscription) => subscription.stop()),
      publication?.stop(),
      client?.leave(),
    ];
    await Promise.all(
      steps.map((step) => step && withCallTimeout<unknown>(step, CallLimit.release).catch(ignore)),
    );
  }

  // What the others do

  async refreshState(): Promise<RTCRoomRecord | undefined> {
    const { roomID, sessionVersion: version } = this;
    if (!roomID) return undefined;
    const room = await this.api.state(roomID);
    if (!this.current(version) || this.roomID !== roomID) return undefined;
    if (room?.room_id !== roomID) throw new Error('音视频房间状态校验失败');
    if (room.ended_at) {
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
    const { publication, localStream, sessionVersion: version } = this;
    if (!publication || !localStream) return;
    await publication[on ? 'unmute' : 'mute']('audio');
    if (!this.current(version)) return;
    for (const track of localStream.mediaStream.getAudioTracks()) track.enabled = on;
    this.audioEnabled = on;
    this.emit();
  }

  async setVideoEnabled(on: boolean): Promise<void> {
    if (on && this.facts.callType === RTCCallType.Audio) {
      throw new Error('纯语音通话不支持开启摄像头，请重新发起视频通话');
    }
    const { publication, localStream, sessionVersion: version } = this;
    if (this.mediaChanging || !publication || !localStream) return;
    const orFail = (error: unknown) => {
      void this.fail(error, version, '摄像头切换失败');
      throw error;
    };
    this.mediaChanging = true;
    try {
      if (localStream.mediaStream.getVideoTracks().length) {
        await this.switchCamera(on, localStream, publication, version).catch(orFail);
      } else if (on) {
        // Whoever has none learns so, and the call goes on as it was.
        const camera = await this.capture({ video: callMediaConstraints(true).video }, version);
        if (camera) await this.addCamera(camera, localStream, publication, version).catch(orFail);
      }
    } finally {
      if (this.current(version)) this.mediaChanging = false;
    }
  }

  // Steps of a call

  /** Runs the steps that lead into the room; a failure ends the call and reaches the caller. */
  private async connect(version: number, fallback: string, steps: () => Promise<void>): Promise<void> {
    try {
      await steps();
    } catch (error) {
      // Whoever has hung up meanwhile, or reads already why the call failed, needs no second message.
      if (!this.current(version)) return;
      void this.fail(error, version, fallback);
      throw error;
    }
  }

  private async joinWithToken(reply: RTCPrejoinReply, version: number): Promise<void> {
    if (!this.current(version)) return;
    const { roomID, environment } = this;
    if (reply?.room_id !== roomID || typeof reply.token !== 'string' || !reply.token || reply.ended_at) {
      throw new Error('通话邀请已失效');
    }
    if (!environment.createClient) throw new Error('音视频组件未加载，请刷新后重试');
    const iceServers = iceServersOf(reply.ice_servers);
    this.merge(reply);
    const client = environment.createClient(
      { iceServers, iceTransportPolicy: 'all', bundlePolicy: 'max-bundle', rtcpMuxPolicy: 'require' },
      this.events(version),
    );
    this.client = client;
    const joining = client.join(reply.token);
    joining.then(() => (this.current(version) ? undefined : client.leave())).catch(ignore);
    const conference = await withCallTimeout(joining, CallLimit.join);
    if (!this.current(version)) return;
    if (conference.id !== roomID || !conference.self?.id) throw new Error('音视频房间校验失败');
    this.selfParticipantID = conference.self.id;
    this.registerParticipants(conference.participants, version);

    await this.publishLocalStream(this.facts.callType === RTCCallType.Video, version);
    if (!this.current(version)) return;
    await Promise.all(conference.remoteStreams.map((stream) => this.subscribeRemoteStream(stream, version)));
    if (!this.current(version)) return;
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
      if (!this.current(version)) return undefined;
      // Only the answer may have got lost.
      const room = await this.api.state(roomID).catch(ignore);
      const inside = room?.participants?.some(
        (entry) =>
          typeof entry === 'object' &&
          entry.uid === this.accountUID &&
          entry.status === ParticipantStatus.inside,
      );
      if (!room || room.room_id !== roomID || room.ended_at || !inside) throw error;
      return room;
    }
  }

  private events(version: number): ConferenceEvents {
    return {
      streamAdded: (stream) => {
        this.subscribeRemoteStream(stream, version).catch((error) => this.failRemote(error, version));
      },
      participantJoined: (participant) => {
        if (!this.current(version)) return;
        this.registerParticipants([participant], version);
        this.emit();
      },
      disconnected: () => {
        if (this.current(version) && this.status !== RTCRoomStatus.Leaving) void this.handleDisconnect();
      },
      messageReceived: (text, participantID) => {
        if (this.current(version)) this.handleMessage(text, participantID);
      },
    };
  }

  private async handleDisconnect(): Promise<void> {
    const { roomID } = this;
    this.sessionVersion += 1;
    const version = this.sessionVersion;
    this.status = RTCRoomStatus.Leaving;
    this.emit();
    const released = this.disposeMedia();
    const room = await withCallTimeout(this.api.state(roomID), CallLimit.stateAfterDisconnect).catch(ignore);
    if (this.current(version) && this.roomID === roomID) {
      if (room?.room_id === roomID && room.ended_at) await this.leave(false);
      else {
        await this.fail(new Error('音视频连接已断开，请重新发起通话'), version, '音视频连接已断开');
      }
    }
    await released;
  }

  /** What the other side of a call between two asks for. */
  private handleMessage(text: string, participantID: string): void {
    const { channelID, channelType } = this.facts;
    const fromPeer = this.participantUsers.get(participantID) === channelID;
    if (channelType !== ChannelTypePerson || !fromPeer) return;
    const { room_id, cmd } = recordOf(parseJSON(text));
    if (room_id !== this.roomID) return;
    if (cmd === 'switch_audio') this.setVideoEnabled(false).catch(ignore);
    else if (cmd === 'request_video') {
      const answer = { room_id: this.roomID, cmd: 'video_response', status: 0 };
      this.client?.send(JSON.stringify(answer), participantID).catch(ignore);
    }
  }

  // The own sound and picture

  private async capture(
    constraints: MediaStreamConstraints,
    version: number,
  ): Promise<MediaStream | undefined> {
    if (!this.environment.capture) throw new Error('请在安全连接中允许麦克风和摄像头访问');
    let captured: MediaStream;
    try {
      captured = await this.environment.capture(constraints);
    } catch (error) {
      throw captureFailure(error);
    }
    if (!this.current(version)) {
      stopMediaTracks(captured);
      return undefined;
    }
    for (const track of captured.getTracks()) {
      // Only a device that goes away does this; stopping a track doesn't.
      track.addEventListener('ended', () => this.trackEnded(track, version));
    }
    return captured;
  }

  private trackEnded(track: MediaStreamTrack, version: number): void {
    if (!this.current(version)) return;
    if (track.kind === 'audio') {
      void this.fail(new Error('麦克风已断开，请检查设备后重新发起通话'), version, '');
      return;
    }
    // Without its track the next press on the camera button looks for a camera anew.
    this.localStream?.mediaStream.removeTrack(track);
    this.videoEnabled = false;
    this.publication?.mute('video').catch(ignore);
    this.emit();
  }

  private async publishLocalStream(video: boolean, version: number): Promise<void> {
    const mediaStream = await this.capture(callMediaConstraints(video), version);
    if (!mediaStream) return;
    const localStream = this.ownStream(mediaStream, video);
    this.localStream = localStream;
    this.emit();
    const publication = await this.publish(localStream, version);
    if (!publication) return;
    this.publication = publication;
    this.videoEnabled = video && mediaStream.getVideoTracks().length > 0;
    this.audioEnabled = true;
    this.emit();
  }

  private ownStream(mediaStream: MediaStream, video: boolean): LocalStream {
    const source = { audio: 'mic', ...(video && { video: 'camera' }) };
    return { mediaStream, source, attributes: { from: this.accountUID } };
  }

  /** Nothing when the session has moved on; what is published too late is taken back. */
  private async publish(stream: LocalStream, version: number): Promise<Publication | undefined> {
    const publishing = this.client!.publish(stream, codecs(true, !!stream.source.video));
    publishing
      .then((publication) => {
        if (this.current(version)) return undefined;
        stopMediaTracks(stream.mediaStream);
        return publication.stop();
      })
      .catch(ignore);
    const publication = await withCallTimeout(publishing, CallLimit.publish);
    return this.current(version) ? publication : undefined;
  }

  private async switchCamera(
    on: boolean,
    { mediaStream }: LocalStream,
    publication: Publication,
    version: number,
  ): Promise<void> {
    await publication[on ? 'unmute' : 'mute']('video');
    if (!this.current(version)) return;
    for (const track of mediaStream.getVideoTracks()) track.enabled = on;
    this.videoEnabled = on;
    this.emit();
  }

  /** The old stream had no picture: a new one with the same sound takes its place. */
  private async addCamera(
    camera: MediaStream,
    old: LocalStream,
    publication: Publication,
    version: number,
  ): Promise<void> {
    try {
      const tracks = [...old.mediaStream.getAudioTracks(), ...camera.getVideoTracks()];
      const localStream = this.ownStream(new MediaStream(tracks), true);
      await publication.stop();
      if (!this.current(version)) {
        stopMediaTracks(camera);
        return;
      }
      this.localStream = localStream;
      const renewed = await this.publish(localStream, version);
      if (!renewed) return;
      this.publication = renewed;
      this.videoEnabled = true;
      if (!this.audioEnabled) await renewed.mute('audio');
      this.emit();
    } catch (error) {
      stopMediaTracks(camera);
      throw error;
    }
  }

  // The others' sound and picture

  private subscribeRemoteStream(stream: RemoteStream, version: number): Promise<void> {
    const { id, origin, source } = stream;
    const mixed = source.audio === 'mixed' || source.video === 'mixed';
    const skipped = !id || mixed || origin === this.selfParticipantID || this.remoteStreams.has(id);
    if (!this.current(version) || skipped) return Promise.resolve();
    const pending = this.pendingSubscriptions.get(id);
    if (pending) return pending;
    const uid = this.participantUsers.get(origin);
    if (!uid) this.unmappedStreams.set(id, stream);
    if (!uid || uid === this.accountUID) return Promise.resolve();

    const attempt = this.subscribe(stream, uid, version).finally(() => {
      if (this.pendingSubscriptions.get(id) === attempt) this.pendingSubscriptions.delete(id);
    });
    this.pendingSubscriptions.set(id, attempt);
    return attempt;
  }

  private async subscribe(stream: RemoteStream, uid: string, version: number): Promise<void> {
    const { id, source } = stream;
    const subscribing = this.client!.subscribe(stream, codecs(!!source.audio, !!source.video));
    subscribing
      .then((subscription) => (this.current(version) ? undefined : subscription.stop()))
      .catch(ignore);
    let subscription: Subscription;
    try {
      subscription = await withCallTimeout(subscribing, CallLimit.subscribe);
    } catch (error) {
      // Its publisher left in the meantime, which is no failure of this call.
      if (stream.ended) return;
      throw error;
    }
    if (!this.current(version)) return;
    const end = () => {
      if (this.current(version)) this.removeRemoteStream(id);
    };
    stream.onEnded = end;
    subscription.onEnded = end;
    subscription.onMuteChanged = () => {
      if (this.current(version)) this.emit();
    };
    this.remoteStreams.set(id, { id, uid, stream, subscription });
    if (stream.ended) end();
    else this.emit();
  }

  private registerParticipants(participants: Participant[], version: number): void {
    for (const participant of participants) {
      const { id, userID: uid } = participant;
      if (!id || !uid) continue;
      this.participantUsers.set(id, uid);
      this.facts = {
        ...this.facts,
        participantUIDs: othersOf([...this.facts.participantUIDs, uid], this.accountUID),
      };
      participant.onLeft = () => {
        if (!this.current(version)) return;
        this.participantUsers.delete(id);
        this.removeParticipant(uid);
      };
    }
    for (const [id, stream] of this.unmappedStreams) {
      if (!this.participantUsers.has(stream.origin)) continue;
      this.unmappedStreams.delete(id);
      this.subscribeRemoteStream(stream, version).catch((error) => this.failRemote(error, version));
    }
  }

  private removeParticipant(uid: string): void {
    const participantUIDs = this.facts.participantUIDs.filter((other) => other !== uid);
    this.facts = { ...this.facts, participantUIDs };
    for (const entry of [...this.remoteStreams.values()]) {
      if (entry.uid === uid) this.removeRemoteStream(entry.id);
    }
    this.emit();
  }

  private removeRemoteStream(id: string): void {
    const entry = this.remoteStreams.get(id);
    this.remoteStreams.delete(id);
    entry?.subscription.stop().catch(ignore);
    this.emit();
  }

  private failRemote(error: unknown, version: number): void {
    void this.fail(error, version, '远端音视频连接失败');
  }

  // State

  private begin(status: RTCRoomStatus): number {
    this.sessionVersion += 1;
    this.resetFields();
    this.status = status;
    this.startWatchers();
    return this.sessionVersion;
  }

  /** Back to the start: devices go off at once, the rest of the media within its time. */
  private reset(): Promise<void> {
    this.sessionVersion += 1;
    this.stopWatchers();
    const released = this.disposeMedia();
    this.resetFields();
    this.emit();
    return released;
  }

  private resetFields(): void {
    this.status = RTCRoomStatus.Idle;
    this.error = '';
    this.roomID = '';
    this.facts = noFacts;
    this.selfParticipantID = '';
    this.audioEnabled = true;
    this.videoEnabled = false;
    this.mediaChanging = false;
    this.accountUID = ZRApp.loginInfo.uid;
    this.accountToken = ZRApp.loginInfo.token;
  }

  /** The call is over, but the room stays known and the reason stands until the user leaves. */
  private async fail(error: unknown, version: number, fallback: string): Promise<void> {
    if (!this.current(version)) return;
    const told = this.endParticipation().catch(ignore);
    this.sessionVersion += 1;
    this.stopWatchers();
    this.status = RTCRoomStatus.Error;
    this.error = failureMessage(error, fallback);
    this.emit();
    await Promise.all([told, this.disposeMedia()]);
    this.emit();
  }

  private startWatchers(): void {
    this.stopWatchers();
    const login = setInterval(() => {
      if (!this.isLogin(this)) this.leave(false).catch(ignore);
    }, LOGIN_CHECK_MS);
    const refresh = setInterval(() => {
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
    return ZRApp.loginInfo.uid === accountUID && ZRApp.loginInfo.token === accountToken;
  }

  private merge(record: Partial<RTCRoomRecord> | undefined): void {
    if (record) this.facts = mergeRoom(this.facts, record, this.accountUID);
  }

  private emit(): void {
    this.listeners.tell(this.getSnapshot());
  }
}
