/*
 * Lays out the settings' headings and rows: an icon, a title with an optional description, and a
 * control at the end.
 */
import type { ReactNode } from 'react';

export function SettingsHeading({ children }: { children: ReactNode }) {
  return <h3 className="zr-settings-heading">{children}</h3>;
}

interface SettingsRowProps {
  title: string;
  description?: string;
  /** 20 × 20. */
  icon?: ReactNode;
  control?: ReactNode;
  className?: string;
}

/**
 * Without the empty default, a row given no className would carry the class "undefined".
 */
export function SettingsRow({ title, description, icon, control, className = '' }: SettingsRowProps) {
  return (
    <div className={`zr-settings-row ${className}`}>
      {icon}
      <div className="zr-settings-row-text">
        <div>{title}</div>
        {description && <p>{description}</p>}
      </div>
      {control}
    </div>
  );
}
