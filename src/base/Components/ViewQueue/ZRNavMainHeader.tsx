/*
 * Draws a bar with a title, followed by whatever view the caller passes for its end.
 */
import type { ReactNode } from 'react';
import './viewQueue.css';

/** The bar above a pane. */
export function ZRNavMainHeader({ title, rightView }: { title?: ReactNode; rightView?: ReactNode }) {
  return (
    <div className="zr-viewqueue-header">
      <div className="zr-viewqueue-header-title">{title}</div>
      {rightView}
    </div>
  );
}
