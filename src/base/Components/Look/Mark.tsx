/*
 * Draws the mark as inline SVG on a field of 96 by 96 units that `size` scales: an arc open to the
 * right around three upright strokes. In colour the arc takes a gradient defined within the same
 * drawing; `plain` leaves the gradient out and gives every stroke the colour of the text.
 */
import { useId } from 'react';

export interface MarkProps {
  size?: number;
  /** One colour, the one of the text around it. */
  plain?: boolean;
  className?: string;
}

/** The brand mark: three voices in an open ring. */
export function Mark({ size = 28, plain = false, className }: MarkProps) {
  // Ids count for the whole document: with a fixed one, several marks would all refer to the first
  // one's gradient.
  const gradient = useId();
  const tone = (colour: string) => (plain ? 'currentColor' : colour);
  return (
    <svg
      aria-hidden="true"
      className={className}
      width={size}
      height={size}
      viewBox="0 0 96 96"
      fill="none"
      strokeLinecap="round"
      strokeWidth="8.5"
    >
      {!plain && (
        <defs>
          <linearGradient id={gradient} x1="16" y1="12" x2="76" y2="88" gradientUnits="userSpaceOnUse">
            <stop stopColor="#9B70FA" />
            <stop offset=".55" stopColor="#8B5CF6" />
            <stop offset="1" stopColor="#6366F1" />
          </linearGradient>
        </defs>
      )}
      <path d="M74.5 25.5A34 34 0 1 0 74.5 70.5" stroke={tone(`url(#${gradient})`)} strokeWidth="12" />
      <path d="M37 45v6" stroke={tone('#8B5CF6')} />
      <path d="M52 36v24" stroke={tone('#F0A037')} />
      <path d="M67 44.5v7" stroke={tone('#6366F1')} />
    </svg>
  );
}
