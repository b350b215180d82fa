/*
 * Draws settings items as a list, or the `empty` text in its place when there are none.
 */
import { Children, type ReactNode } from 'react';
import './settingsList.css';

/** Things of which a hall has several, in a well. */
export function SettingsList({ empty, children }: { empty: string; children: ReactNode }) {
  // An empty array counts 0 and gives the paragraph. A `false` or null inside an array still
  // counts as a child, so callers should filter their items rather than blank them out.
  return Children.count(children) ? (
    <ul className="zr-hall-settings-list">{children}</ul>
  ) : (
    <p className="zr-hall-settings-list-empty">{empty}</p>
  );
}

export interface SettingsListItemProps {
  name: string;
  isOff?: boolean;
  tag?: string;
  facts: string;
  value?: string;
  /** Buttons. */
  children?: ReactNode;
}

export function SettingsListItem({ name, isOff, tag, facts, value, children }: SettingsListItemProps) {
  return (
    <li className={`zr-hall-settings-item${isOff ? ' is-off' : ''}`}>
      <span className="zr-hall-settings-item-text">
        <span>
          <strong title={name}>{name}</strong>
          {isOff && <strong className="zr-hall-settings-item-off">（已停用）</strong>}
          {tag && <em>{tag}</em>}
        </span>
        <small>{facts}</small>
      </span>
      {value && <b>{value}</b>}
      {children}
    </li>
  );
}
