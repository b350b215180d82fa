import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { trimDecimalZeros } from '../../../base/Utils/decimals';
import { isComposing } from '../../../base/Utils/isComposing';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { HallThanksRecord } from '../rules/thanks';
import avatarFrame from './avatarFrame.svg';
import { HallThanksFlowers } from './HallThanksFlowers';
import { NightIsland } from './NightIsland';
import './thanksEffect.css';

interface HallThanksEffectModalProps {
  data: HallThanksRecord;
  recent: HallThanksRecord[];
  /** The service's clock minus the local one. */
  clockOffset?: number;
  onClose: () => void;
}

const LONGEST_MS = 10_000;

const isWriting = () => !!document.activeElement?.matches('input, textarea');

/** The card over the whole page, with flowers, and those who were thanked before. It goes by itself. */
export function HallThanksEffectModal(props: HallThanksEffectModalProps) {
  const { data, recent, clockOffset = 0, onClose } = props;
  const { id, play_until } = data;
  // It comes at any time: whoever is writing goes on, since the next keys would close it, and their words be lost.
  const [takesFocus] = useState(() => !isWriting());
  useFocusReturn();
  const closeRef = useRef(onClose);
  useEffect(() => {
    closeRef.current = onClose;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another card starts anew
  useEffect(() => {
    const left = Date.parse(play_until) - Date.now() - clockOffset;
    const delay = Number.isNaN(left) ? LONGEST_MS : Math.max(0, Math.min(LONGEST_MS, left));
    const timer = setTimeout(() => closeRef.current(), delay);
    const pressed = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || isComposing(event)) return;
      // What lies below it stays open.
      event.stopPropagation();
      closeRef.current();
    };
    window.addEventListener('keydown', pressed, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('keydown', pressed, true);
    };
  }, [id, play_until, clockOffset]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: closing has its button, the mask is a short way
    <div
      className="zr-hall-thanks-mask"
      onMouseDown={({ target, currentTarget }) => {
        if (target === currentTarget) onClose();
      }}
    >
      <div className="zr-hall-thanks-effect" role="dialog" aria-modal={takesFocus} aria-label="感谢效果">
        <ul className="zr-hall-thanks-ticker" aria-label="最近的感谢">
          {recent.map((one) => (
            <li key={one.id}>
              <ZRAvatar channel={new Channel(one.target_uid, ChannelTypePerson)} />
              <strong>{one.target_name}</strong> 送出 {one.title}
            </li>
          ))}
        </ul>
        <div className="zr-hall-thanks-stage">
          <HallThanksCard data={data} />
          <IconButton icon="close" label="关闭感谢效果" autoFocus={takesFocus} onClick={onClose} />
        </div>
      </div>
      <HallThanksFlowers />
    </div>,
    document.body,
  );
}

export function HallThanksCard({ data }: { data: HallThanksRecord }) {
  const { title, target_name, target_uid, today_waves, week_waves, remarks } = data;
  return (
    <section className="zr-hall-thanks-card" aria-label={`感谢主播${target_name}`}>
      <header>
        <h2>{title}</h2>
        <p>感谢主播{target_name}</p>
        <NightIsland />
      </header>
      <span className="zr-hall-thanks-portrait">
        <ZRAvatar channel={new Channel(target_uid, ChannelTypePerson)} />
        <img src={avatarFrame} alt="" />
      </span>
      <p>
        今日<b>{trimDecimalZeros(today_waves)}</b>波 本周第<b>{trimDecimalZeros(week_waves)}</b>波
      </p>
      {remarks && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever reads it by keyboard holds it still that way
        <section className="zr-hall-thanks-words" aria-label="感谢备注" tabIndex={0}>
          <p>{remarks}</p>
        </section>
      )}
    </section>
  );
}
