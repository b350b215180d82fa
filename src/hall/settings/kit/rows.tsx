/*
 * Draws the rows and small controls from which settings screens are put together. The switch,
 * select and action rows put their control into the common row frame, while the navigation row and
 * the message have markup of their own. Values stay with the owner: a control shows what its props
 * say and reports what the user does. `disabled` and `loading` differ throughout: the first turns
 * a control off, the second leaves it focusable but ignores its input, so a save doesn't take the
 * keyboard focus away.
 */
import { Button, Select, Switch } from 'antd';
import type { ReactNode } from 'react';
import { Icon, type IconName } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import './rows.css';

export interface HallSettingRowProps {
  title: string;
  description?: string;
  /** Tooltip, where there is no description. */
  hint?: string;
  hidden?: boolean;
  error?: string;
  /** The rows after it belong to it. */
  accent?: boolean;
  children?: ReactNode;
}

/** One setting: what it is, its control, and what is to be said about it. */
export function HallSettingRow(props: HallSettingRowProps) {
  const { title, description, hint, hidden = false, error, accent = false, children } = props;
  // The children leave the tree and aren't just out of sight, so state inside the control is lost
  // while the row is hidden.
  if (hidden) return null;
  return (
    <div className={`zr-hall-setting-row${error ? ' has-error' : ''}${accent ? ' is-accented' : ''}`}>
      <span className="zr-hall-setting-title" title={description ?? hint}>
        {title}
      </span>
      <span className="zr-hall-setting-control">{children}</span>
      {description && <p className="zr-hall-setting-description">{description}</p>}
      {error && (
        <p className="zr-hall-setting-error" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}

/** What is to be said about several rows. */
export function HallSettingNote({ children }: { children: string }) {
  return <p className="zr-hall-setting-note">{children}</p>;
}

/**
 * `accent` can't be passed in, since it is worked out from `accentWhenChecked` and `checked`.
 */
export interface HallSwitchRowProps extends Omit<HallSettingRowProps, 'accent' | 'children'> {
  checked: boolean;
  accentWhenChecked?: boolean;
  disabled?: boolean;
  loading?: boolean;
  onChange: (checked: boolean) => void;
}

export function HallSwitchRow(props: HallSwitchRowProps) {
  // What remains in `row` is for the frame, including `hidden` and `error`; a new prop of the
  // switch has to be taken out here or it goes there as well.
  const { checked, accentWhenChecked = false, disabled = false, loading = false, onChange, ...row } = props;
  return (
    <HallSettingRow {...row} accent={accentWhenChecked && checked}>
      <SmallLoader shown={loading} />
      <Switch
        checked={checked}
        disabled={disabled}
        aria-label={row.title}
        onChange={(on) => {
          // A disabled one would lose the focus each time.
          if (!loading) onChange(on);
        }}
      />
    </HallSettingRow>
  );
}

export interface HallSelectRowProps extends Omit<HallSettingRowProps, 'children'> {
  value: string | undefined;
  options: { label: string; value: string }[];
  dropdownClassName?: string;
  disabled?: boolean;
  loading?: boolean;
  onChange: (value: string) => void;
}

export function HallSelectRow(props: HallSelectRowProps) {
  const { value, options, dropdownClassName, disabled = false, loading = false, onChange, ...row } = props;
  return (
    <HallSettingRow {...row}>
      <SmallLoader shown={loading} />
      <Select
        className="zr-hall-setting-select"
        value={value}
        options={options}
        disabled={disabled}
        aria-label={row.title}
        popupMatchSelectWidth={false}
        classNames={{ popup: { root: dropdownClassName } }}
        onChange={(next: unknown) => {
          // The type is checked because the handler takes `next` as unknown; an undefined, for
          // example, never reaches the owner. A choice made while loading is dropped, and a
          // defined `value` stays on display.
          if (typeof next === 'string' && !loading) onChange(next);
        }}
      />
    </HallSettingRow>
  );
}

export interface HallNavigationRowProps {
  title: string;
  /** Says more than the title to screen readers. */
  label?: string;
  /** What stands before the arrow. */
  value?: string;
  disabled?: boolean;
  onClick: () => void;
}

/**
 * One native button makes the whole row the target. Without `label` its name for screen readers is
 * the title and value inside it; with one, that text replaces both, so it should contain whatever
 * matters of them.
 */
export function HallNavigationRow(props: HallNavigationRowProps) {
  const { title, label, value, disabled = false, onClick } = props;
  return (
    <button
      type="button"
      className="zr-hall-setting-link"
      aria-label={label}
      disabled={disabled}
      onClick={onClick}
    >
      <span className="zr-hall-setting-title">{title}</span>
      {value && <span>{value}</span>}
      <Icon name="right" size={16} />
    </button>
  );
}

export interface HallInlineActionRowProps {
  title: string;
  actionTitle?: string;
  disabled?: boolean;
  onAction: () => void;
}

export function HallInlineActionRow(props: HallInlineActionRowProps) {
  const { title, actionTitle = '添加', disabled = false, onAction } = props;
  return (
    <HallSettingRow title={title}>
      <Button
        size="small"
        color="primary"
        variant="filled"
        icon={<Icon name="plus" size={14} />}
        disabled={disabled}
        onClick={onAction}
      >
        {actionTitle}
      </Button>
    </HallSettingRow>
  );
}

export interface HallInlineMessageProps {
  type?: 'info' | 'warning' | 'error';
  actionTitle?: string;
  onAction?: () => void;
  children: ReactNode;
}

/**
 * Only an error interrupts screen readers as an alert. A warning shares the error's icon but is
 * announced as a status. The button needs both `actionTitle` and `onAction`; with one of them
 * alone there is none.
 */
export function HallInlineMessage({
  type = 'info',
  actionTitle,
  onAction,
  children,
}: HallInlineMessageProps) {
  return (
    <div className={`zr-hall-inline-message is-${type}`} role={type === 'error' ? 'alert' : 'status'}>
      <Icon name={type === 'info' ? 'info' : 'alert'} size={16} />
      <span>{children}</span>
      {actionTitle && onAction && (
        <button type="button" onClick={onAction}>
          {actionTitle}
        </button>
      )}
    </div>
  );
}

export interface HallItemActionButtonProps {
  label: string;
  kind: 'edit' | 'restore' | 'delete';
  disabled?: boolean;
  loading?: boolean;
  onClick: () => void;
}

/**
 * "delete" has no entry and gets the trash icon through the fallback below. The loose key type
 * means that another kind without an entry would get it too, with no complaint from the type
 * checker.
 */
const actionIcons: Record<string, IconName> = { edit: 'edit', restore: 'restore' };

export function HallItemActionButton(props: HallItemActionButtonProps) {
  const { label, kind, disabled = false, loading = false, onClick } = props;
  return (
    <IconButton
      small
      icon={actionIcons[kind] ?? 'trash'}
      label={label}
      className={loading ? 'zr-hall-item-busy' : ''}
      // Not while it is busy: when its item goes, the keyboard goes on from where the focus was.
      disabled={disabled && !loading}
      onClick={() => {
        // With `disabled` and `loading` both true the button is still enabled, so this check is
        // what keeps a second click from starting the action again.
        if (!loading) onClick();
      }}
    />
  );
}

/** Three small capsules before the control of what is being saved. */
export function SmallLoader({ shown }: { shown: boolean }) {
  // Taken out of the tree when nothing is being saved, so no empty status is left for screen
  // readers.
  return shown ? (
    <span className="zr-hall-small-loader" role="status" aria-label="保存中">
      <i />
      <i />
      <i />
    </span>
  ) : null;
}
