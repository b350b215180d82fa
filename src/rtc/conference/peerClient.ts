/*
 * Runs a conference in which pages connect to each other directly. `join` opens the signalling,
 * and `take` sorts its frames into changes of participants and streams, texts, and signals between
 * two ends. A subscriber names a new link and asks the publisher for a stream; the publisher's
 * `serve` then makes the offer, and further signals find their link by that name. Links are kept
 * in two maps, one for each direction, and whatever ends a link also removes it there.
 */
import { isRecord } from '../../base/Utils/jsonValues';
import { PeerLink } from './PeerLink';
import type {
  Codecs,
  Conference,
  ConferenceClient,
  ConferenceEvents,
  LocalStream,
  Participant,
  Publication,
  RemoteStream,
  Subscription,
  TrackKind,
} from './port';
import { Signalling } from './Signalling';
import type { ParticipantRecord, PeerSignal, ServerFrame, StreamRecord } from './wire';

const kinds: TrackKind[] = ['audio', 'video'];
/**
 * Connections that one person may cost this page in a call; they need a few. A browser gives out some hundreds, and
 * counts closed ones for a while, too.
 */
const MOST_LINKS = 50;

interface Published {
  stream: LocalStream;
  codecs: Codecs;
}

interface Incoming {
  link: PeerLink;
  publisher: string;
  stream: PeerStream;
  subscription: Subscription;
  /** Of the wait for the first sound and picture. */
  fail(): void;
}

/**
 * A stream of somebody else. It exists from its announcement on, but has no media until a
 * subscription brings the first track.
 */
class PeerStream implements RemoteStream {
  readonly id: string;
  readonly origin: string;
  readonly source: RemoteStream['source'];
  mediaStream?: MediaStream;
  ended = false;
  onEnded?: () => void;
  private picture?: MediaStreamTrack;
  private readonly muted: Set<TrackKind>;

  constructor({ id, origin, source, muted }: StreamRecord) {
    this.id = id;
    this.origin = origin;
    this.source = source;
    this.muted = new Set(muted);
  }

  add(track: MediaStreamTrack): void {
    this.mediaStream ??= new MediaStream();
    // Video is only remembered here; showPicture decides whether it goes in, since the stream may
    // have been muted before its track came.
    if (track.kind === 'video') this.picture = track;
    else this.mediaStream.addTrack(track);
    this.showPicture();
  }

  setMuted(kind: TrackKind, muted: boolean): void {
    if (muted) this.muted.add(kind);
    else this.muted.delete(kind);
    this.showPicture();
  }

  /** A muted picture is black, so it's taken out. A muted sound is silent already. */
  private showPicture(): void {
    // The mute is already noted and takes effect when the picture arrives.
    if (!this.picture) return;
    if (this.muted.has('video')) this.mediaStream?.removeTrack(this.picture);
    else this.mediaStream?.addTrack(this.picture);
  }
}

/**
 * A conference without a media server: each stream goes straight from its publisher to each subscriber, over a
 * connection of its own. The service only passes on who is there and what the ends have to agree on.
 */
export class PeerClient implements ConferenceClient {
  private signalling?: Signalling;
  private self = '';
  private count = 0;
  /**
   * Set only while a join is pending, which is how a failed join is told from a lost conference.
   */
  private joining?: { resolve(conference: Conference): void; reject(error: Error): void };
  private readonly participants = new Map<string, Participant>();
  private readonly streams = new Map<string, PeerStream>();
  private readonly published = new Map<string, Published>();
  /** Under subscriber and link, so that nobody can touch another's. */
  private readonly outgoing = new Map<string, { link: PeerLink; to: string; id: string }>();
  /** How many connections each person has cost. */
  private readonly costs = new Map<string, number>();
  /**
   * Under the link's name alone, as these names are made here and can't collide.
   */
  private readonly incoming = new Map<string, Incoming>();

  constructor(
    private readonly configuration: RTCConfiguration,
    private readonly events: ConferenceEvents,
  ) {}

  join(token: string): Promise<Conference> {
    return new Promise((resolve, reject) => {
      // Has to be there before the signalling, whose events rely on it.
      this.joining = { resolve, reject };
      this.signalling = new Signalling(token, {
        frame: (frame) => this.take(frame),
        lost: () => {
          // A join that never succeeded is told by its rejected promise instead. The check must
          // come before `end`, which clears `joining`.
          if (!this.joining) this.events.disconnected();
          this.end();
        },
      });
    });
  }

  async publish(stream: LocalStream, codecs: Codecs): Promise<Publication> {
    // Shared with `subscribe`, so no number comes twice: for the participant "a", a first stream
    // is "a:1" and a subscription after it "a/2".
    this.count += 1;
    const number = this.count;
    // Needs the own ID, so the join must be complete. The service gets only the number, yet later
    // frames use this ID, so both sides must build it alike.
    const id = `${this.self}:${number}`;
    this.published.set(id, { stream, codecs });
    this.signalling?.send({ t: 'publish', number, source: stream.source });
    const mute = async (kind: TrackKind, muted: boolean) =>
      this.signalling?.send({ t: 'mute', id, kind, muted });
    return {
      mute: (kind) => mute(kind, true),
      unmute: (kind) => mute(kind, false),
      stop: async () => {
        // A second stop finds nothing and sends nothing.
        if (!this.published.delete(id)) return;
        this.signalling?.send({ t: 'unpublish', id });
        this.closeOutgoing((link) => link.id === id);
      },
    };
  }

  subscribe(remote: RemoteStream, codecs: Codecs): Promise<Subscription> {
    // Fails for a stream that has ended or was never accepted here.
    const stream = this.streams.get(remote.id);
    if (!stream) return Promise.reject(new Error());
    this.count += 1;
    // Both ends may send each other a stream, so that a mere number would mean two links.
    const name = `${this.self}/${this.count}`;
    const { origin: publisher, id } = stream;
    // The codecs also choose what is asked for: with audio alone, no video is sent.
    const wanted = kinds.filter((kind) => codecs[kind]);
    return new Promise((resolve, reject) => {
      const subscription: Subscription = {
        stop: async () => {
          // The publisher is told only if the link was still there, not after a failure or an
          // earlier stop.
          if (this.closeIncoming(name)) this.signal(publisher, { link: name, stop: true });
        },
      };
      // Also used after the connection has been made. Then rejecting has no effect, and only the
      // closing counts.
      const fail = () => {
        this.closeIncoming(name);
        reject(new Error());
      };
      const link = new PeerLink(this.configuration, {
        signal: (signal) => this.signal(publisher, { link: name, ...signal }),
        // The caller gets the subscription when the connection stands, not when the request has
        // gone out.
        connected: () => resolve(subscription),
        failed: fail,
      });
      link.onTrack((track) => stream.add(track));
      // takeSignal looks the link up by name, so it must be stored before the publisher can
      // answer.
      this.incoming.set(name, { link, publisher, stream, subscription, fail });
      this.signal(publisher, { link: name, subscribe: id, kinds: wanted });
    });
  }

  async send(text: string, to: string): Promise<void> {
    this.signalling?.send({ t: 'text', to, text });
  }

  async leave(): Promise<void> {
    // Must come before closing, after which the signalling takes no more frames.
    this.signalling?.send({ t: 'leave' });
    this.signalling?.close();
    this.end();
  }

  private end(): void {
    // Does nothing after a successful join, as `joining` is empty by then.
    this.joining?.reject(new Error());
    this.joining = undefined;
    this.closeOutgoing(() => true);
    // Each `fail` removes its own entry, so a copy is walked.
    for (const { fail } of [...this.incoming.values()]) fail();
  }

  private take(frame: ServerFrame): void {
    if (frame.t === 'joined') {
      this.self = frame.self;
      const participants = frame.participants.map((record) => this.addParticipant(record));
      // Relies on the service listing this page's own participant among the others.
      const self = this.participants.get(frame.self)!;
      const remoteStreams = frame.streams.map((record) => this.addStream(record));
      this.joining?.resolve({ id: frame.conference, self, participants, remoteStreams });
      this.joining = undefined;
    } else if (frame.t === 'participant') {
      this.events.participantJoined(this.addParticipant(frame.participant));
    } else if (frame.t === 'left') this.participantLeft(frame.id);
    else if (frame.t === 'stream') {
      // A stream over the limit isn't even stored, so later frames about it find nothing.
      if (this.mayLink(frame.stream.origin)) this.events.streamAdded(this.addStream(frame.stream));
    } else if (frame.t === 'ended') this.streamEnded(frame.id);
    else if (frame.t === 'muted') this.streamMuted(frame.id, frame.kind, frame.muted);
    else if (frame.t === 'text') this.events.messageReceived(frame.text, frame.from);
    else if (frame.t === 'peer') this.takeSignal(frame.from, frame.signal);
  }

  private addParticipant({ id, user }: ParticipantRecord): Participant {
    const participant: Participant = { id, userID: user };
    this.participants.set(id, participant);
    return participant;
  }

  private addStream(record: StreamRecord): RemoteStream {
    const stream = new PeerStream(record);
    this.streams.set(stream.id, stream);
    return stream;
  }

  private participantLeft(id: string): void {
    // Only the links towards this person close here. Those from them close when their streams are
    // reported as ended.
    this.closeOutgoing(({ to }) => to === id);
    this.participants.get(id)?.onLeft?.();
    this.participants.delete(id);
  }

  private streamEnded(id: string): void {
    const stream = this.streams.get(id);
    if (!stream) return;
    // Removed and marked first, so that a listener that subscribes again at once is refused.
    this.streams.delete(id);
    stream.ended = true;
    for (const { stream: other, fail } of [...this.incoming.values()]) if (other === stream) fail();
    stream.onEnded?.();
  }

  private streamMuted(id: string, kind: TrackKind, muted: boolean): void {
    // The picture changes before the subscriptions hear of it, so their listeners find the new
    // state.
    this.streams.get(id)?.setMuted(kind, muted);
    for (const { stream, subscription } of this.incoming.values()) {
      if (stream.id === id) subscription.onMuteChanged?.();
    }
  }

  /** Nobody has checked what another page sends. */
  private takeSignal(from: string, signal: PeerSignal): void {
    // Everything below uses the link's name as a key, so anything without one is dropped.
    if (!isRecord(signal) || typeof signal.link !== 'string') return;
    const { link: name } = signal;
    // With the sender in front, "b" stopping link "b/2" reaches only "b|b/2", whatever names
    // others send.
    const outgoing = `${from}|${name}`;
    const own = this.incoming.get(name);
    // An incoming link listens to its own publisher alone; the same name from anybody else finds
    // nothing.
    const incoming = own?.publisher === from ? own : undefined;
    if ('subscribe' in signal) this.serve(from, outgoing, signal);
    else if ('stop' in signal) {
      this.closeOutgoing((_, key) => key === outgoing);
      incoming?.fail();
      // For a subscriber who is already connected and whose promise can't tell anything more.
      incoming?.subscription.onEnded?.();
    } else (this.outgoing.get(outgoing) ?? incoming)?.link.take(signal);
  }

  /** Somebody wants one of the own streams. */
  private serve(to: string, key: string, signal: Extract<PeerSignal, { subscribe: string }>): void {
    const { link: name, subscribe: id, kinds: wanted } = signal;
    if (!Array.isArray(wanted)) return;
    const published = this.published.get(id);
    if (!published || !this.mayLink(to)) {
      // The refusal is an ordinary stop, which rejects the promise of the waiting subscriber.
      this.signal(to, { link: name, stop: true });
      return;
    }
    // Whoever asks again has no more use for the earlier one.
    this.closeOutgoing((older, other) => other === key || (older.to === to && older.id === id));
    const link = new PeerLink(this.configuration, {
      signal: (own) => this.signal(to, { link: name, ...own }),
      failed: () => {
        // Tells the other end as well, which would otherwise keep a link that nobody serves.
        this.closeOutgoing((_, other) => other === key);
        this.signal(to, { link: name, stop: true });
      },
    });
    // Stored before the offer, so that the answer and candidates find it.
    this.outgoing.set(key, { link, to, id });
    const tracks = published.stream.mediaStream.getTracks();
    // The order of codecs is the publisher's; the subscriber has only chosen the kinds.
    link.offer(
      tracks.filter(({ kind }) => wanted.includes(kind as TrackKind)),
      published.codecs,
    );
  }

  /** Counts one more connection with whoever this participant is. */
  private mayLink(participant: string): boolean {
    // Counted by user, so leaving and joining again as a new participant doesn't start from zero.
    const uid = this.participants.get(participant)?.userID ?? '';
    // Goes up even when the answer is no, and doesn't go down when a link closes. The 50th is
    // still allowed, the 51st isn't.
    const cost = (this.costs.get(uid) ?? 0) + 1;
    this.costs.set(uid, cost);
    return cost <= MOST_LINKS;
  }

  private signal(to: string, signal: PeerSignal): void {
    this.signalling?.send({ t: 'peer', to, signal });
  }

  /**
   * Tells whether there was such a link, so that `stop` speaks up only once.
   */
  private closeIncoming(name: string): boolean {
    this.incoming.get(name)?.link.close();
    return this.incoming.delete(name);
  }

  private closeOutgoing(test: (link: { to: string; id: string }, key: string) => boolean): void {
    // Walks a copy, as entries are deleted on the way.
    for (const [key, outgoing] of [...this.outgoing]) {
      if (!test(outgoing, key)) continue;
      outgoing.link.close();
      this.outgoing.delete(key);
    }
  }
}
