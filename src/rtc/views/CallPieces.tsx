import { type ReactNode, useEffect, useRef } from 'react';
import { Icon, type IconName } from '../../base/Components/Look/Icon';
import { ZRApp } from '../../base/Service/ZRApp';
import './callPieces.css';

interface RoundButtonProps {
  icon: IconName;
  label: string;
  title?: string;
  /** What it does: ends, answers, or switches something that is on or off. */
  kind: 'hangup' | 'answer' | 'on' | 'off';
  size?: number;
  /** Looks as ever and does nothing for now. */
  waits?: boolean;
  onClick: () => void;
}

export function RoundButton(props: RoundButtonProps) {
  const { icon, label, title, kind, size = 56, waits = false, onClick } = props;
  const switches = kind === 'on' || kind === 'off';
  return (
    <button
      type="button"
      className={`zr-call-button is-${kind}`}
      title={title}
      aria-pressed={switches ? kind === 'on' : undefined}
      // Unlike a disabled one it keeps the focus.
      aria-disabled={waits || undefined}
      onClick={waits ? undefined : onClick}
    >
      <span className="zr-call-button-disc" style={{ width: size, height: size }}>
        <Icon name={icon} size={size === 56 ? 30 : 26} />
      </span>
      {label}
    </button>
  );
}

interface CallButtonProps {
  onClick: () => void;
  size?: number;
  title?: string;
}

export function CallHangupButton(props: CallButtonProps) {
  return <RoundButton icon="hangup" label="挂断" kind="hangup" {...props} />;
}

export function CallAnswerButton(props: CallButtonProps) {
  return <RoundButton icon="phone" label="接听" kind="answer" {...props} />;
}

interface CallHeadProps {
  className: string;
  children: ReactNode;
}

/**
 * What a call is about. It takes the focus, which a dialog would give to the first button: calls come while
 * somebody is typing, and the next key must neither answer nor decline.
 */
export function CallHead({ className, children }: CallHeadProps) {
  const head = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // One view of a call has followed another in the same dialog.
    if (document.activeElement === document.body) head.current?.focus();
  }, []);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: see above
    <div ref={head} className={`zr-call-head ${className}`} tabIndex={0}>
      {children}
    </div>
  );
}

interface CallPeerProps {
  uid: string;
  name: string;
  state: 'calling' | 'talking' | 'failed';
  /** It tells the time. */
  clock?: boolean;
  children: ReactNode;
}

/** With whom, and how it stands. The ring of capsules around them tells the same. */
export function CallPeer({ uid, name, state, clock = false, children }: CallPeerProps) {
  return (
    <CallHead className="zr-call-peer">
      <span className={`zr-call-portrait is-${state}`}>
        <img src={ZRApp.shared.avatarUser(uid)} alt="" />
      </span>
      <h2 className="zr-call-peer-name">{name}</h2>
      <p className={clock ? 'zr-call-peer-tip is-clock' : 'zr-call-peer-tip'}>{children}</p>
    </CallHead>
  );
}

/** The browser has held the sound back. */
export function PlaySoundButton({ onClick }: { onClick: () => void }) {
  return (
    <button type="button" className="zr-call-play" onClick={onClick}>
      播放通话声音
    </button>
  );
}
