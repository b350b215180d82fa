/*
 * Stands in for the conference client and the devices of a page, so that a test decides when a
 * step ends and can read afterwards what was done. The environment hands out one client, and both
 * write to a shared log. Capturing, joining, publishing and subscribing go through `step`, which
 * logs the name and then waits for a hold of that name, if there is one. The events are there only
 * after `createClient` has run, so participants can't be announced before the code under test has
 * made its client.
 */
import type {
  Conference,
  ConferenceClient,
  ConferenceEvents,
  Participant,
  Publication,
  RemoteStream,
  Subscription,
} from './conference/port';
import type { CallEnvironment } from './room/environment';

/** A track of a device that tests can pull out. */
export class FakeTrack extends EventTarget {
  enabled = true;
  readyState = 'live';

  constructor(readonly kind: 'audio' | 'video') {
    super();
  }

  /**
   * Fires no `ended` event, just as a real track stays silent when the page itself stops it; only
   * `pullOut` does.
   */
  stop(): void {
    this.readyState = 'ended';
  }

  pullOut(): void {
    this.readyState = 'ended';
    this.dispatchEvent(new Event('ended'));
  }
}

export class FakeMediaStream {
  constructor(private tracks: FakeTrack[]) {}

  getTracks = () => this.tracks;
  getAudioTracks = () => this.tracks.filter(({ kind }) => kind === 'audio');
  getVideoTracks = () => this.tracks.filter(({ kind }) => kind === 'video');
  removeTrack = (track: FakeTrack) => {
    // Makes a new array instead of changing the old one, so a list handed out earlier still holds
    // the removed track.
    this.tracks = this.tracks.filter((other) => other !== track);
  };
}

export const remoteStream = (
  id: string,
  origin: string,
  source: object = { audio: 'mic' },
): RemoteStream => ({
  id,
  origin,
  source,
  ended: false,
});

/** A conference and the devices of one page, for the races of calls in Node. Every step can be held. */
export class FakeConference {
  conference: Conference = {
    id: 'room-1',
    self: { id: 'p-me', userID: 'me' },
    participants: [{ id: 'p-me', userID: 'me' }],
    remoteStreams: [],
  };
  readonly tracks: FakeTrack[] = [];
  readonly log: string[] = [];
  /** Whatever a step has to wait for, by its name. */
  readonly holds = new Map<string, Promise<unknown>>();
  captureFailure?: Error;
  /** The name of what every try to get a camera fails with. */
  cameraFailure = '';
  events!: ConferenceEvents;
  leavePage = () => {};

  readonly environment: CallEnvironment = {
    createClient: (_configuration, events) => {
      this.events = events;
      return this.client;
    },
    capture: async ({ audio, video }) => {
      await this.step('capture');
      if (this.captureFailure) throw this.captureFailure;
      // Fails only when a picture is wanted, so a second try with sound alone can succeed.
      if (video && this.cameraFailure) throw Object.assign(new Error('none'), { name: this.cameraFailure });
      const tracks = [...(audio ? [new FakeTrack('audio')] : []), ...(video ? [new FakeTrack('video')] : [])];
      // Tracks of all captures gather here, so `devicesInUse` still counts one whose stream was
      // dropped without being stopped.
      this.tracks.push(...tracks);
      return new FakeMediaStream(tracks) as unknown as MediaStream;
    },
    watchPageExit: (listener) => {
      this.leavePage = listener;
      return () => {
        this.leavePage = () => {};
      };
    },
  };

  private readonly client: ConferenceClient = {
    join: async () => {
      await this.step('join');
      return this.conference;
    },
    publish: async () => {
      await this.step('publish');
      const said = (text: string) => async () => void this.log.push(text);
      const mute = (text: string) => async (kind: string) => void this.log.push(`${text} ${kind}`);
      return { stop: said('unpublish'), mute: mute('mute'), unmute: mute('unmute') } satisfies Publication;
    },
    subscribe: async ({ id }) => {
      await this.step(`subscribe ${id}`);
      return { stop: async () => void this.log.push(`unsubscribe ${id}`) } satisfies Subscription;
    },
    send: async (text, to) => void this.log.push(`send ${to} ${text}`),
    leave: async () => void this.log.push('leave'),
  };

  /** Holds a step until the returned function is called. */
  hold(name: string): () => void {
    // The executor below runs at once, so `release` is already the real resolver when it is
    // returned.
    let release = () => {};
    this.holds.set(
      name,
      new Promise<void>((resolve) => {
        release = resolve;
      }),
    );
    return release;
  }

  comes(participant: Participant): void {
    this.events.participantJoined(participant);
  }

  get devicesInUse(): number {
    return this.tracks.filter(({ readyState }) => readyState === 'live').length;
  }

  async step(name: string): Promise<void> {
    this.log.push(name);
    // A name without a hold gives `undefined`, and the step goes on. A released hold stays in the
    // map, so later steps of that name pass too.
    await this.holds.get(name);
  }
}
