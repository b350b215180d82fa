/*
 * Takes a voice message from opening the dialog through recording and encoding to sending, with
 * the phase in the state as the guide. The current recorder doubles as a token: each asynchronous
 * step remembers its own and gives up when the field holds another. Closing, starting again and
 * unmounting all go through discard, which frees the microphone and makes late answers void.
 */
import { Component } from 'react';
import { VoiceContent } from '../../Messages/Contents/VoiceContent';
import { tellNotSent } from '../../Service/tellNotSent';
import { logFailure } from '../../Utils/Failure';
import { IconClick } from '../Form/IconClick';
import { toast } from '../Look/toast';
import { sendMedia } from './sendMedia';
import type { ToolbarProps } from './ToolbarProps';
import { VoiceDialog, type VoicePhase } from './VoiceDialog';
import { VoiceRecorder } from './VoiceRecorder';

export const VOICE_MAX_RECORDING_SECONDS = 60;

/**
 * Shorter than a second, so the shown time and the limit lag by about a quarter of a second at
 * most when ticks are on time.
 */
const TICK_MS = 250;

const startFailures: Record<string, string> = {
  NotAllowedError: '未获得麦克风权限，请在浏览器设置中允许访问麦克风',
  PermissionDeniedError: '未获得麦克风权限，请在浏览器设置中允许访问麦克风',
  NotFoundError: '未检测到可用麦克风',
  DevicesNotFoundError: '未检测到可用麦克风',
};

interface VoiceToolbarState {
  open: boolean;
  phase: VoicePhase;
  /** Seconds. */
  elapsed: number;
}

/** Records a voice message and sends it. */
export class VoiceToolbar extends Component<ToolbarProps, VoiceToolbarState> {
  override state: VoiceToolbarState = { open: false, phase: 'idle', elapsed: 0 };
  /** Of the attempt that counts. Whatever another one still reports is void. */
  private recorder?: VoiceRecorder;
  private timer?: ReturnType<typeof setInterval>;
  /**
   * Kept until it is sent or discarded: sendMedia knows a failed message by this very object, so a
   * new one would start a second message.
   */
  private voice?: VoiceContent;

  override componentWillUnmount() {
    this.discard();
  }

  private discard(): void {
    clearInterval(this.timer);
    this.recorder?.cancel();
    this.recorder = undefined;
    this.voice = undefined;
  }

  private reset(open: boolean): void {
    this.discard();
    this.setState({ open, phase: 'idle', elapsed: 0 });
  }

  private readonly show = () => this.reset(true);

  private readonly close = () => this.reset(false);

  private readonly start = async () => {
    if (!VoiceRecorder.isSupported()) {
      toast.error('当前浏览器或访问环境不支持录音，请使用 HTTPS 并检查浏览器版本');
      return;
    }
    this.discard();
    const recorder = new VoiceRecorder();
    this.recorder = recorder;
    this.setState({ phase: 'requesting', elapsed: 0 });
    try {
      // When the microphone goes away, what was recorded so far is kept and encoded, just as after
      // a press on stop.
      await recorder.start(() => this.recorder === recorder && this.finish());
    } catch (failure) {
      const { name } = failure as Error;
      this.fail(recorder, failure, startFailures[name] ?? '录音启动失败，请检查麦克风后重试');
      return;
    }
    // The tool may have been unmounted while the user was being asked. Without this check a timer
    // would start that nobody clears.
    if (this.recorder !== recorder) return;
    this.setState({ phase: 'recording' });
    const startedAt = performance.now();
    this.timer = setInterval(() => {
      // Measured by the clock, because ticks can come late. A tick after 61.3 seconds gives 61, is
      // shown as 60 and ends the recording.
      const elapsed = Math.floor((performance.now() - startedAt) / 1000);
      this.setState({ elapsed: Math.min(elapsed, VOICE_MAX_RECORDING_SECONDS) });
      if (elapsed >= VOICE_MAX_RECORDING_SECONDS) this.finish();
    }, TICK_MS);
  };

  private readonly finish = async () => {
    const { recorder } = this;
    // The button, the limit and a lost microphone all lead here; whichever comes after the phase
    // has moved on does nothing.
    if (!recorder || this.state.phase !== 'recording') return;
    clearInterval(this.timer);
    this.setState({ phase: 'encoding' });
    try {
      const { data, duration } = await recorder.finish();
      if (this.recorder !== recorder) return;
      // Whole seconds, rounded up and at least one: 60.1 becomes 61, and 0.3 becomes 1.
      const seconds = Math.max(1, Math.ceil(duration));
      const file = new File([data], `voice-${Date.now()}.amr`, { type: 'audio/amr' });
      this.voice = new VoiceContent(file, seconds);
      this.setState({ phase: 'ready', elapsed: seconds });
    } catch (failure) {
      this.fail(recorder, failure, '录音处理失败，请重试');
    }
  };

  private fail(recorder: VoiceRecorder, failure: unknown, text: string): void {
    // Comes before the check, so that even an outdated attempt lets go of the microphone. Only the
    // current one may reset the dialog and show a toast.
    recorder.cancel();
    if (this.recorder !== recorder) return;
    logFailure('录音失败', failure);
    this.reset(true);
    toast.error(text);
  }

  private readonly send = async () => {
    const { voice } = this;
    if (!voice || this.state.phase !== 'ready') return;
    this.setState({ phase: 'sending' });
    try {
      const message = await sendMedia(this.props.conversationContext, voice);
      // By now the upload has ended without failing or has outlasted the patience of sendMedia.
      // Closing clears the voice, so a later failure is told but no longer touches the dialog.
      this.close();
      await message.acknowledged;
      toast.success('语音已发送');
    } catch (failure) {
      // Once the dialog is closed, another recording may have begun in it.
      if (this.voice === voice) this.setState({ phase: 'ready' });
      tellNotSent(failure, '语音发送失败');
    }
  };

  override render() {
    return (
      <>
        <IconClick icon={this.props.icon} title="发送语音" onClick={this.show} />
        <VoiceDialog
          {...this.state}
          onStart={this.start}
          onStop={this.finish}
          onSend={this.send}
          onAgain={this.show}
          onClose={this.close}
        />
      </>
    );
  }
}
