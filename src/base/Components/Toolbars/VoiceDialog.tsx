/*
 * Draws the dialog for recording a voice message from the phase and the time it is given, and
 * reports each press to its owner. The phase decides which buttons exist, which line of text is
 * shown and how the dialog may be closed.
 */
import { Button, Modal } from 'antd';
import { useRef } from 'react';
import { lengthText } from '../../Messages/clockTexts';
import { useUnsent } from '../../Service/unsent';
import { Icon } from '../Look/Icon';
import { WhenOpened } from '../Look/WhenOpened';
import './voiceDialog.css';

/**
 * The usual way is from left to right. In VoiceToolbar a failed sending goes back to 'ready',
 * while a failed start or encoding goes back to 'idle'.
 */
export type VoicePhase = 'idle' | 'requesting' | 'recording' | 'encoding' | 'ready' | 'sending';

const statusLines: Record<VoicePhase, string> = {
  idle: '点击开始后请对准麦克风说话',
  requesting: '正在请求麦克风权限…',
  recording: '正在录音',
  encoding: '正在生成 AMR 语音…',
  ready: '录音已完成',
  sending: '正在发送…',
};

interface VoiceDialogProps {
  open: boolean;
  phase: VoicePhase;
  /** Seconds. */
  elapsed: number;
  onStart: () => void;
  onStop: () => void;
  onSend: () => void;
  /** Throws the recording away. */
  onAgain: () => void;
  onClose: () => void;
}

/** Shows how far a voice message is. It can't be closed while something is under way. */
export function VoiceDialog(props: VoiceDialogProps) {
  const { open, phase, elapsed, onStart, onStop, onSend, onAgain, onClose } = props;
  // A dialog that was only opened has nothing to lose; from the request for the microphone on,
  // there is something.
  useUnsent(open && phase !== 'idle');
  // autoFocus serves the buttons that appear as the phase changes. The start button is there from
  // the beginning, so it is also focused once the dialog has finished opening.
  const startButton = useRef<HTMLButtonElement>(null);
  // These phases wait for an answer, so cancelling is locked and no other button is shown. In
  // 'recording' and 'ready' the cancel button and the cross still work, though Escape and the mask
  // don't.
  const busy = phase === 'requesting' || phase === 'encoding' || phase === 'sending';
  return (
    <WhenOpened open={open}>
      {(isOpen) => (
        <Modal
          className="zr-voice-dialog"
          title="发送语音"
          open={isOpen}
          width={360}
          centered
          closable={{ disabled: busy }}
          // Neither a press beside it nor Escape may take a recording along.
          keyboard={phase === 'idle'}
          mask={{ closable: phase === 'idle' }}
          onCancel={onClose}
          afterOpenChange={(isOpen) => isOpen && startButton.current?.focus()}
          footer={
            <>
              <Button disabled={busy} onClick={onClose}>
                取消
              </Button>
              {phase === 'idle' && (
                <Button ref={startButton} type="primary" autoFocus onClick={onStart}>
                  开始录音
                </Button>
              )}
              {phase === 'recording' && (
                <Button type="primary" autoFocus onClick={onStop}>
                  停止录音
                </Button>
              )}
              {phase === 'ready' && (
                <>
                  <Button onClick={onAgain}>重新录音</Button>
                  <Button type="primary" autoFocus onClick={onSend}>
                    发送
                  </Button>
                </>
              )}
            </>
          }
        >
          <div className={`zr-voice-dialog-sign is-${phase}`}>
            <Icon name="mic" size={32} />
          </div>
          <div className="zr-voice-dialog-time" role="timer">
            {lengthText(elapsed)}
          </div>
          <p className="zr-voice-dialog-status" role="status">
            {statusLines[phase]}
          </p>
        </Modal>
      )}
    </WhenOpened>
  );
}
