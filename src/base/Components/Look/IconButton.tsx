import './IconButton.css';
import type { ComponentProps } from 'react';
import { Icon, type IconName } from './Icon';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'type' | 'aria-label'> {
  icon: IconName;
  /** Says what the button does, to screen readers and on hover. */
  label: string;
  iconSize?: number;
  /** 28 px instead of 34, for tables and tight rows. */
  small?: boolean;
  /** What the button opened is open. */
  active?: boolean;
}

export function IconButton(props: IconButtonProps) {
  const {
    icon,
    label,
    small = false,
    iconSize = small ? 16 : 22,
    active = false,
    className,
    ...rest
  } = props;
  const names = ['zr-icon-button', small && 'is-small', active && 'is-active', className];
  return (
    <button
      title={label}
      {...rest}
      type="button"
      aria-label={label}
      className={names.filter(Boolean).join(' ')}
    >
      <Icon name={icon} size={iconSize} />
    </button>
  );
}
