/*
 * Draws a visitor's picture, name, position and presence as one card, which can be clicked only if
 * the caller gives a handler.
 */
import { ZRAvatar } from '../base/Components/Avatar/ZRAvatar';
import { statusText } from './visitorTexts';
import './visitorHeader.css';

export interface CustomerServiceVisitorHeaderProps {
  /** Image address. */
  avatar: string;
  name: string;
  position: string;
  online: boolean;
  /** Seconds. */
  lastOffline: number;
  onClick?: () => void;
}

/** Who is at the other end of a customer-service chat. */
export function CustomerServiceVisitorHeader(props: CustomerServiceVisitorHeaderProps) {
  const { avatar, name, position, online, lastOffline, onClick } = props;
  const card = (
    <>
      <ZRAvatar src={avatar} className="zr-visitor-avatar" />
      <span className="zr-visitor-facts">
        <strong className="zr-visitor-name">{name}</strong>
        <span>{`位置：${position}`}</span>
        <span>{statusText(online, lastOffline)}</span>
      </span>
    </>
  );
  // The same content goes into either wrapper. A real button brings keyboard focus and activation
  // with it, which a div with a click handler would lack.
  if (!onClick) return <div className="zr-visitor">{card}</div>;
  return (
    <button type="button" className="zr-visitor" onClick={onClick}>
      {card}
    </button>
  );
}
