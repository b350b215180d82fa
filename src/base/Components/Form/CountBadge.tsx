/*
 * Draws a count, capped at '99+', and nothing unless it is above 0.
 */
import './form.css';

/** A red count; nothing for 0. */
export function CountBadge({ count = 0, className }: { count?: number; className?: string }) {
  if (!(count > 0)) return null;
  return <span className={`zr-badge${className ? ` ${className}` : ''}`}>{count > 99 ? '99+' : count}</span>;
}
