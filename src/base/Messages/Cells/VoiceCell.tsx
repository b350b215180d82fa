/*
 * Draws a voice message with a play button, a waveform and the time left, and plays it through
 * VoicePlayback. A press either stops the running playback or starts a new one, with the bytes
 * held on the message or with a fresh download. The playback reports back through the events
 * object: start and end go into the React state, while progress is written straight to the DOM
 * through two refs. Unmounting aborts the download and stops the sound.
 */
import { createRef } from 'react';
import { Icon } from '../../Components/Look/Icon';
import type { MessageCellProps } from '../../Service/MessageManager';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import type { VoiceContent } from '../Contents/VoiceContent';
import { formatSecond } from '../clockTexts';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { MessageTail } from '../MessageTail';
import { type VoiceEvents, VoicePlayback } from '../voicePlayback';
import { WaveCanvas } from '../WaveCanvas';
import { decodeWaveform } from '../waveform';
import './voiceCell.css';

type Status = 'idle' | 'stopped' | 'playing' | 'downloading';

/**
 * The leading spaces matter, as the value is appended directly to the voicePlay class name.
 */
const statusClass: Record<Status, string> = {
  idle: '',
  stopped: '',
  playing: ' voicePlaying',
  downloading: ' voiceDownloading',
};

/**
 * Both canvases share this size, so the lit waveform matches the one under it bar for bar.
 */
const barWidth = 200;
const barHeight = 23;

export class VoiceCell extends MessageCell<{ status: Status }> {
  override state: { status: Status } = { status: 'idle' };
  private readonly content: VoiceContent;
  private readonly waveform: Uint8Array;
  private readonly light = createRef<HTMLDivElement>();
  private readonly time = createRef<HTMLSpanElement>();
  /**
   * At position 3 of 12 the waveform is lit to 25% and the time shows the remaining 9. At the end
   * the light goes back to 0 and the time to the full length, with timeTrad standing in when the
   * reported duration is 0.
   */
  private readonly events: VoiceEvents = {
    onPlay: () => this.setState({ status: 'playing' }),
    onProgress: (position, duration) => this.showProgress(position / duration, duration - position),
    onEnd: (duration) => {
      this.setState({ status: 'stopped' });
      this.showProgress(0, duration || this.content.timeTrad);
    },
  };
  private playback?: VoicePlayback;
  private download?: AbortController;

  /**
   * Content and waveform are taken once, so the cell must keep the same message for its whole
   * life; a new message prop would not change them.
   */
  constructor(props: MessageCellProps) {
    super(props);
    this.content = props.message.content as VoiceContent;
    this.waveform = decodeWaveform(this.content.waveform);
  }

  override componentWillUnmount() {
    this.download?.abort();
    this.playback?.stop();
  }

  /**
   * An arrow field, because the button gets it as a bare handler and it needs this.
   */
  playOrStop = async () => {
    if (this.playback?.isPlaying) {
      this.playback.stop();
      return;
    }
    const { message } = this.props;
    // A press while a download still runs starts over, and the earlier request is given up here
    // first.
    this.download?.abort();
    const download = new AbortController();
    this.download = download;
    this.playback = new VoicePlayback(this.events);
    try {
      // start takes either the bytes or a promise of them. Its own promise is awaited only after
      // the status is set, so the loading sign shows during the download.
      const started = this.playback.start(message.voiceBuff ?? this.fetchVoice(download.signal));
      // Bytes left from an earlier play need no download, so the loading sign is skipped.
      if (!message.voiceBuff) this.setState({ status: 'downloading' });
      await started;
    } catch (failure) {
      // The signal is aborted by unmounting or by a newer press, both intended, so only other
      // failures are logged.
      if (!download.signal.aborted) logFailure('语音播放失败', failure);
    }
  };

  override render() {
    const { message, context } = this.props;
    const { status } = this.state;
    return (
      <MessageBase message={message} context={context}>
        <div className="zr-message-voice">
          <button
            type="button"
            className={`voicePlay${statusClass[status]}`}
            aria-label={status === 'playing' ? '停止播放' : '播放语音'}
            onClick={this.playOrStop}
          >
            {status === 'downloading' ? (
              <span className="mediaLoading" />
            ) : status === 'playing' ? (
              <span className="zr-message-voice-pause" />
            ) : (
              <Icon name="play-solid" size={32} />
            )}
          </button>
          <div className="zr-message-voice-info">
            <div className="zr-message-voice-waveform" hidden={this.waveform.length === 0}>
              <WaveCanvas
                waveform={this.waveform}
                barColor="currentColor"
                width={barWidth}
                height={barHeight}
              />
              <div ref={this.light} className="zr-message-voice-lightWavform">
                <WaveCanvas
                  waveform={this.waveform}
                  barColor="currentColor"
                  width={barWidth}
                  height={barHeight}
                />
              </div>
            </div>
            <div className="zr-message-voice-info-status">
              <span ref={this.time} className="zr-message-voice-info-time">
                {formatSecond(this.content.timeTrad)}
              </span>
              <span className="zr-message-voice-info-tail">
                <MessageTail message={message} />
              </span>
            </div>
          </div>
        </div>
      </MessageBase>
    );
  }

  /** The sender chooses the address, so the request carries nothing that belongs to the user. */
  private async fetchVoice(signal: AbortSignal): Promise<Uint8Array> {
    const address = ZRApp.dataSource.commonDataSource.getFileURL(this.content.url);
    const response = await fetch(address, { signal, credentials: 'omit' });
    // fetch also resolves for answers such as 404; without this check the error body would be kept
    // as the sound.
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const bytes = new Uint8Array(await response.arrayBuffer());
    // Kept on the message and not on the cell, so a cell mounted later for the same message plays
    // without another download.
    this.props.message.voiceBuff = bytes;
    return bytes;
  }

  /** Ten times a second, so past the drawing of the row. */
  private showProgress(part: number, rest: number): void {
    // Both refs are null once the row is unmounted, and a late report is then dropped.
    if (this.light.current) this.light.current.style.width = `${part * 100}%`;
    // React rewrites this text only when the rendered value changes. That value is the fixed full
    // length, so a redraw for a new status leaves the progress in place.
    if (this.time.current) this.time.current.textContent = formatSecond(rest);
  }
}
