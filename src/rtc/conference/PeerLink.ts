/*
 * Wraps one RTCPeerConnection and turns its negotiation into signals that the owner carries to the
 * other end. The publisher calls `offer`, the subscriber `onTrack`; both feed what arrives into
 * `take`. An offer taken there is answered through `describe`, which also makes the publisher's
 * offers.
 */
import type { Codecs, TrackKind } from './port';
import type { PeerSignal } from './wire';

type Outgoing = { description: RTCSessionDescriptionInit } | { candidate: RTCIceCandidateInit };

interface LinkEvents {
  signal(signal: Outgoing): void;
  connected?(): void;
  failed(): void;
}

/** The connection that brings one stream from its publisher to one subscriber. */
export class PeerLink {
  private readonly peer: RTCPeerConnection;
  /** What the other end says is applied one after the other: candidates need their description. */
  private turn: Promise<unknown> = Promise.resolve();

  constructor(
    configuration: RTCConfiguration,
    private readonly events: LinkEvents,
  ) {
    this.peer = new RTCPeerConnection(configuration);
    this.peer.onicecandidate = ({ candidate }) => {
      // A null candidate only marks the end of the search and isn't passed on.
      if (candidate) events.signal({ candidate: candidate.toJSON() });
    };
    this.peer.onconnectionstatechange = () => {
      // Can be reported again when a broken connection recovers.
      if (this.peer.connectionState === 'connected') events.connected?.();
    };
  }

  /** The publisher's end. It also finds new ways when the network has changed. */
  offer(tracks: MediaStreamTrack[], codecs: Codecs): void {
    for (const track of tracks) {
      const transceiver = this.peer.addTransceiver(track, { direction: 'sendonly' });
      const wanted = codecs[track.kind as TrackKind];
      const known = RTCRtpSender.getCapabilities(track.kind)?.codecs ?? [];
      const isWanted = ({ mimeType }: RTCRtpCodec) =>
        mimeType.toLowerCase() === `${track.kind}/${wanted?.name}`;
      // The wanted codec moves to the front and the others stay behind it, so the ends can still
      // agree on one of those. Its name must be in lower case: "vp8" is compared as "video/vp8".
      if (wanted && known.some(isWanted)) {
        transceiver.setCodecPreferences([
          ...known.filter(isWanted),
          ...known.filter((codec) => !isWanted(codec)),
        ]);
      }
    }
    // The browser raises this event after the current code has run, so setting the handler after
    // the loop is early enough, and one offer covers all tracks. restartIce raises it again, which
    // sends a new offer.
    this.peer.onnegotiationneeded = () => this.describe();
    this.peer.oniceconnectionstatechange = () => {
      if (this.peer.iceConnectionState === 'failed') this.peer.restartIce();
    };
  }

  /** The subscriber's end. */
  onTrack(listener: (track: MediaStreamTrack) => void): void {
    this.peer.ontrack = ({ track }) => listener(track);
  }

  take(signal: PeerSignal): void {
    // The catch at the end keeps the chain going: a signal that fails is reported, and later ones
    // still get their turn.
    this.turn = this.turn
      .then(async () => {
        // Signals may still be queued when the link is closed.
        if (this.peer.signalingState === 'closed') return;
        if ('candidate' in signal) await this.peer.addIceCandidate(signal.candidate);
        if (!('description' in signal)) return;
        await this.peer.setRemoteDescription(signal.description);
        if (signal.description.type === 'offer') await this.describe();
      })
      .catch(() => this.events.failed());
  }

  close(): void {
    this.peer.close();
  }

  private async describe(): Promise<void> {
    try {
      // Without an argument the browser makes what fits the state: an answer after a remote offer,
      // otherwise an offer.
      await this.peer.setLocalDescription();
      if (this.peer.localDescription)
        this.events.signal({ description: this.peer.localDescription.toJSON() });
    } catch {
      // Closing in the middle of this rejects too, but is no failure.
      if (this.peer.signalingState !== 'closed') this.events.failed();
    }
  }
}
