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
import { CallLimit, callMediaConstraints, stopMediaTracks, withCallTimeout } from '../constants';
import { iceServersOf } from '../replies';
import type { RTCPrejoinReply } from '../wire';
import { type CallEnvironment, captureFailure } from './environment';

export interface RTCRemoteStreamEntry {
  id: string;
  uid: string;
  stream: RemoteStream;
  subscription: Subscription;
}

/** The call, as its media see it. */
export interface MediaHost {
  readonly ownUID: string;
  readonly environment: CallEnvironment;
  /** Whether the call still goes on: what comes back from a wait later than that is let go. */
  current(): boolean;
  changed(): void;
  /** Something without which the call can't go on. */
  failed(error: unknown, fallback: string): void;
  /** The connection to the conference is gone. */
  disconnected(): void;
  came(uid: string): void;
  left(uid: string): void;
  /** Somebody has written to this page alone, and can be answered the same way. */
  heard(text: string, uid: string | undefined, answer: (text: string) => void): void;
}

const ignore = () => {};

function codecs(audio: boolean, video: boolean): Codecs {
  return {
    ...(audio && { audio: { name: 'opus', clockRate: 48_000, channelCount: 2 } }),
    ...(video && { video: { name: 'vp8' } }),
  };
}

/** Sound and picture of one call: the own ones, and those of the others in its conference. */
export class CallMedia {
  localStream?: LocalStream;
  audioEnabled = true;
  videoEnabled = false;
  private publication?: Publication;
  private cameraChanges = false;
  private selfID = '';
  private readonly client: ConferenceClient;
  /** Uids of the participants. */
  private readonly users = new Map<string, string>();
  private readonly subscribed = new Map<string, RTCRemoteStreamEntry>();
  private readonly pending = new Map<string, Promise<void>>();
  /** Streams whose publisher hasn't been announced yet, or that came before the own devices were published. */
  private readonly waiting = new Map<string, RemoteStream>();

  constructor(
    private readonly host: MediaHost,
    servers: RTCPrejoinReply['ice_servers'],
  ) {
    const { createClient } = host.environment;
    if (!createClient) throw new Error('音视频组件未加载，请刷新后重试');
    this.client = createClient(
      {
        iceServers: iceServersOf(servers),
        iceTransportPolicy: 'all',
        bundlePolicy: 'max-bundle',
        rtcpMuxPolicy: 'require',
      },
      this.events(),
    );
  }

  get remoteStreams(): RTCRemoteStreamEntry[] {
    return [...this.subscribed.values()];
  }

  /** Goes into the room's conference, to be heard and seen there and to hear and see the others. */
  async enter(token: string, roomID: string, video: boolean): Promise<void> {
    const joining = this.client.join(token);
    joining.then(() => (this.host.current() ? undefined : this.client.leave())).catch(ignore);
    const conference = await withCallTimeout(joining, CallLimit.join);
    if (!this.host.current()) return;
    if (conference.id !== roomID || !conference.self?.id) throw new Error('音视频房间校验失败');
    this.selfID = conference.self.id;
    this.register(conference.participants);
    await this.publishDevices(video);
    if (this.host.current()) {
      await Promise.all(conference.remoteStreams.map((stream) => this.subscribe(stream)));
    }
  }

  /** The devices go off at once, the rest within its time. */
  async end(): Promise<void> {
    stopMediaTracks(this.localStream?.mediaStream);
    const steps = [
      ...this.remoteStreams.map(({ subscription }) => subscription.stop()),
      this.publication?.stop(),
      this.client.leave(),
    ];
    await Promise.all(
      steps.map((step) => step && withCallTimeout<unknown>(step, CallLimit.release).catch(ignore)),
    );
  }

  private events(): ConferenceEvents {
    const { host } = this;
    return {
      streamAdded: (stream) => this.subscribeOrFail(stream),
      participantJoined: (participant) => {
        if (!host.current()) return;
        this.register([participant]);
        host.changed();
      },
      disconnected: () => {
        if (host.current()) host.disconnected();
      },
      messageReceived: (text, participantID) => {
        if (!host.current()) return;
        host.heard(text, this.users.get(participantID), (answer) => {
          this.client.send(answer, participantID).catch(ignore);
        });
      },
    };
  }

  // The own sound and picture

  async setAudioEnabled(on: boolean): Promise<void> {
    const { publication, localStream } = this;
    if (!publication || !localStream) return;
    await publication[on ? 'unmute' : 'mute']('audio');
    if (!this.host.current()) return;
    for (const track of localStream.mediaStream.getAudioTracks()) track.enabled = on;
    this.audioEnabled = on;
    this.host.changed();
  }

  async setVideoEnabled(on: boolean): Promise<void> {
    const { publication, localStream } = this;
    if (this.cameraChanges || !publication || !localStream) return;
    const orFail = (error: unknown) => {
      this.host.failed(error, '摄像头切换失败');
      throw error;
    };
    this.cameraChanges = true;
    try {
      if (localStream.mediaStream.getVideoTracks().length) {
        await this.switchCamera(on, localStream, publication).catch(orFail);
      } else if (on) {
        // Whoever has none learns so, and the call goes on as it was.
        const camera = await this.capture({ video: callMediaConstraints(true).video });
        if (camera) await this.addCamera(camera, localStream, publication).catch(orFail);
      }
    } finally {
      this.cameraChanges = false;
    }
  }

  private async capture(constraints: MediaStreamConstraints): Promise<MediaStream | undefined> {
    const { host } = this;
    if (!host.environment.capture) throw new Error('请在安全连接中允许麦克风和摄像头访问');
    let captured: MediaStream;
    try {
      captured = await host.environment.capture(constraints);
    } catch (error) {
      const { audio, video } = constraints;
      const { name = '' } = (error ?? {}) as Partial<Error>;
      // Most desktop computers have no camera, or another program holds it; whoever has a microphone can still talk.
      const lacksDevice = ['NotFoundError', 'NotReadableError', 'AbortError'].includes(name);
      if (lacksDevice && audio && video && host.current()) return this.capture({ audio });
      throw captureFailure(error);
    }
    if (!host.current()) {
      stopMediaTracks(captured);
      return undefined;
    }
    for (const track of captured.getTracks()) {
      // Only a device that goes away does this; stopping a track doesn't.
      track.addEventListener('ended', () => this.trackEnded(track));
    }
    return captured;
  }

  private trackEnded(track: MediaStreamTrack): void {
    const { host } = this;
    if (!host.current()) return;
    if (track.kind === 'audio') {
      host.failed(new Error('麦克风已断开，请检查设备后重新发起通话'), '');
      return;
    }
    // Without its track the next press on the camera button looks for a camera anew.
    this.localStream?.mediaStream.removeTrack(track);
    this.videoEnabled = false;
    this.publication?.mute('video').catch(ignore);
    host.changed();
  }

  private async publishDevices(video: boolean): Promise<void> {
    const mediaStream = await this.capture(callMediaConstraints(video));
    if (!mediaStream) return;
    const localStream = this.ownStream(mediaStream);
    this.localStream = localStream;
    this.host.changed();
    const publication = await this.publish(localStream);
    if (!publication) return;
    this.publication = publication;
    this.videoEnabled = mediaStream.getVideoTracks().length > 0;
    this.host.changed();
    this.subscribeWaiting();
  }

  private ownStream(mediaStream: MediaStream): LocalStream {
    const source = { audio: 'mic', ...(mediaStream.getVideoTracks().length && { video: 'camera' }) };
    return { mediaStream, source, attributes: { from: this.host.ownUID } };
  }

  /** Nothing when the call is over; what is published too late is taken back. */
  private async publish(stream: LocalStream): Promise<Publication | undefined> {
    const publishing = this.client.publish(stream, codecs(true, !!stream.source.video));
    publishing
      .then((publication) => {
        if (this.host.current()) return undefined;
        stopMediaTracks(stream.mediaStream);
        return publication.stop();
      })
      .catch(ignore);
    const publication = await withCallTimeout(publishing, CallLimit.publish);
    return this.host.current() ? publication : undefined;
  }

  private async switchCamera(
    on: boolean,
    { mediaStream }: LocalStream,
    publication: Publication,
  ): Promise<void> {
    await publication[on ? 'unmute' : 'mute']('video');
    if (!this.host.current()) return;
    for (const track of mediaStream.getVideoTracks()) track.enabled = on;
    this.videoEnabled = on;
    this.host.changed();
  }

  /** The old stream had no picture: a new one with the same sound takes its place. */
  private async addCamera(camera: MediaStream, old: LocalStream, publication: Publication): Promise<void> {
    try {
      const tracks = [...old.mediaStream.getAudioTracks(), ...camera.getVideoTracks()];
      const localStream = this.ownStream(new MediaStream(tracks));
      await publication.stop();
      if (!this.host.current()) {
        stopMediaTracks(camera);
        return;
      }
      this.localStream = localStream;
      const renewed = await this.publish(localStream);
      if (!renewed) return;
      this.publication = renewed;
      this.videoEnabled = true;
      if (!this.audioEnabled) await renewed.mute('audio');
      this.host.changed();
    } catch (error) {
      stopMediaTracks(camera);
      throw error;
    }
  }

  // The others' sound and picture

  /** Lets go of all that this person sends. */
  drop(uid: string): void {
    for (const entry of this.remoteStreams) if (entry.uid === uid) this.remove(entry.id);
  }

  private register(participants: Participant[]): void {
    for (const participant of participants) {
      const { id, userID: uid } = participant;
      if (!id || !uid) continue;
      this.users.set(id, uid);
      this.host.came(uid);
      participant.onLeft = () => {
        if (!this.host.current()) return;
        this.users.delete(id);
        // One of two windows that had answered at once: the person is still there.
        if (![...this.users.values()].includes(uid)) this.host.left(uid);
      };
    }
    this.subscribeWaiting();
  }

  private subscribeWaiting(): void {
    if (!this.publication) return;
    for (const [id, stream] of this.waiting) {
      if (!this.users.has(stream.origin)) continue;
      this.waiting.delete(id);
      this.subscribeOrFail(stream);
    }
  }

  private subscribeOrFail(stream: RemoteStream): void {
    this.subscribe(stream).catch((error) => this.host.failed(error, '远端音视频连接失败'));
  }

  private subscribe(stream: RemoteStream): Promise<void> {
    const { id, origin, source } = stream;
    const mixed = source.audio === 'mixed' || source.video === 'mixed';
    const skipped = !id || mixed || origin === this.selfID || this.subscribed.has(id);
    if (!this.host.current() || skipped) return Promise.resolve();
    const pending = this.pending.get(id);
    if (pending) return pending;
    const uid = this.users.get(origin);
    // Nobody sees and hears the others before these can see and hear them.
    const waits = !uid || !this.publication;
    if (waits) this.waiting.set(id, stream);
    if (waits || uid === this.host.ownUID) return Promise.resolve();

    const attempt = this.receive(stream, uid).finally(() => this.pending.delete(id));
    this.pending.set(id, attempt);
    return attempt;
  }

  private async receive(stream: RemoteStream, uid: string): Promise<void> {
    const { host } = this;
    const { id, source } = stream;
    const subscribing = this.client.subscribe(stream, codecs(!!source.audio, !!source.video));
    subscribing.then((subscription) => (host.current() ? undefined : subscription.stop())).catch(ignore);
    let subscription: Subscription;
    try {
      subscription = await withCallTimeout(subscribing, CallLimit.subscribe);
    } catch (error) {
      // Its publisher left in the meantime, which is no failure of this call.
      if (stream.ended) return;
      throw error;
    }
    if (!host.current()) return;
    const end = () => {
      if (host.current()) this.remove(id);
    };
    stream.onEnded = end;
    subscription.onEnded = end;
    subscription.onMuteChanged = () => {
      if (host.current()) host.changed();
    };
    this.subscribed.set(id, { id, uid, stream, subscription });
    if (stream.ended) end();
    else host.changed();
  }

  private remove(id: string): void {
    const entry = this.subscribed.get(id);
    this.subscribed.delete(id);
    entry?.subscription.stop().catch(ignore);
    this.host.changed();
  }
}
