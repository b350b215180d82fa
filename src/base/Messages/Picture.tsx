import { type MouseEvent, type SyntheticEvent, useEffect, useState } from 'react';
import { Icon } from '../Components/Look/Icon';
import { onConnected } from '../Service/onConnected';
import { stopWhenGone } from '../Utils/stopWhenGone';
import type { Size } from './mediaSize';
import './picture.css';

interface PictureProps {
  src: string;
  size: Size;
  alt?: string;
}

/** The ground stands in for a picture that is on its way; one with clear parts must not keep it. */
const showThrough = ({ currentTarget }: SyntheticEvent<HTMLElement>) => {
  currentTarget.style.background = 'none';
};

/**
 * A picture whose place is known before it arrives, and stays when it doesn't: a click or a new connection asks for
 * it again.
 */
export function Picture({ src, size, alt = '' }: PictureProps) {
  const [failed, setFailed] = useState('');
  useEffect(() => {
    if (failed) return onConnected(() => setFailed(''));
  }, [failed]);
  if (failed === src) {
    const loadAgain = (event: MouseEvent) => {
      // There is nothing to look at yet.
      event.stopPropagation();
      setFailed('');
    };
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: also loads again with its chat
      <span
        className="zr-message-picture is-failed"
        style={size}
        title="图片加载失败，点击重试"
        onClick={loadAgain}
      >
        <Icon name="image" size={24} />
      </span>
    );
  }
  return (
    <img
      ref={stopWhenGone}
      className="zr-message-picture"
      src={src}
      alt={alt}
      style={size}
      loading="lazy"
      // On a slow line the next chat goes first.
      fetchPriority="low"
      decoding="async"
      draggable={false}
      onError={() => setFailed(src)}
      onLoad={showThrough}
    />
  );
}
