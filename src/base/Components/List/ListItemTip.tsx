/*
 * Wraps the given content in a div with the list's tip styling.
 */
import type { ReactNode } from 'react';
import './list.css';

export function ListItemTip({ tip }: { tip?: ReactNode }) {
  return <div className="zr-list-item-tip">{tip}</div>;
}
