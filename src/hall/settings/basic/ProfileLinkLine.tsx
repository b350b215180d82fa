/*
 * Draws one profile row as a label and a button that shows the icon, else the subtitle, else 未设置,
 * and runs onClick when pressed.
 */
import type { ReactNode } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import './profileLine.css';

/**
 * Only the visible label changes, 备注 to 群聊备注 for example; the button's aria-label keeps the row's
 * title.
 */
const labels: Record<string, string> = { 群头像: '群聊头像', 备注: '群聊备注' };

export interface ProfileLinkLineProps {
  title: string;
  icon?: ReactNode;
  subTitle?: string;
  onClick?: () => void;
}

/** What the group shows of itself, leading to a page of its own. */
export function ProfileLinkLine({ title, icon, subTitle, onClick }: ProfileLinkLineProps) {
  return (
    <div className="zr-hall-profile-line">
      <span>{labels[title] ?? title}</span>
      <button
        type="button"
        className={`zr-hall-profile-link${icon || subTitle ? '' : ' is-empty'}`}
        aria-label={title}
        title={subTitle}
        onClick={() => onClick?.()}
      >
        {icon ?? (subTitle || '未设置')}
        {icon && <Icon name="right" size={16} />}
      </button>
    </div>
  );
}
