/*
 * Draws the rows of a hall's profile page: one that shows a value and may be clicked, one with a
 * text input, and one for the guild. They keep no profile data themselves; values and callbacks
 * come from the caller, and a missing onClick turns a clickable row into a disabled one without an
 * arrow. The guild row additionally loads its logo through useAsset and falls back to the first
 * character of the name.
 */
import { type ReactNode, type Ref, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import type { HallApiClient } from '../../core/api/HallApiClient';
import type { RoomProfile } from '../../core/records/guild';
import { HallTextInput } from '../../core/views/HallTextFields';
import { useAsset } from '../useAsset';
import './rows.css';

/**
 * A button's own value can't hold React nodes, so it is left out and declared anew.
 */
interface RoomProfileRowProps extends Omit<React.ComponentProps<'button'>, 'value'> {
  label: string;
  value: ReactNode;
  buttonRef?: Ref<HTMLButtonElement>;
  onClick?: () => void;
}

/**
 * The rest is spread first, so a caller can't override type, class or disabled.
 */
export function RoomProfileRow({ label, value, buttonRef, onClick, ...rest }: RoomProfileRowProps) {
  return (
    <button
      {...rest}
      ref={buttonRef}
      type="button"
      className="zr-room-profile-row"
      disabled={!onClick}
      onClick={onClick}
    >
      <span>{label}</span>
      <span className="is-value">{value}</span>
      {onClick && <Icon name="right" size={16} />}
    </button>
  );
}

interface RoomProfileEditRowProps {
  label: ReactNode;
  name: string;
  longest: number;
  placeholder: string;
  value: string;
  disabled: boolean;
  onFocus: () => void;
  onChange: (text: string) => void;
  onCommit: (text: string) => void;
  onReset: () => void;
}

export function RoomProfileEditRow({ label, name, longest, ...field }: RoomProfileEditRowProps) {
  return (
    <div className="zr-room-profile-row">
      <span>{label}</span>
      <HallTextInput aria-label={name} maxLength={longest} className="is-value" {...field} />
    </div>
  );
}

interface GuildRowProps {
  groupNo: string;
  guild?: RoomProfile['guild'];
  repository: Pick<HallApiClient, 'getGuildAsset'>;
  onClick?: () => void;
}

export function GuildRow({ groupNo, guild, repository, onClick }: GuildRowProps) {
  // A guild that isn't known yet counts as not bound.
  const bound = guild?.bound === true;
  const name = guild?.guild_name?.trim();
  const shownName = name || '已绑定公会';
  const logo = useAsset(guild?.logo_asset_id?.trim() ?? '', (id) => repository.getGuildAsset(groupNo, id));
  // Holds the address that failed rather than a flag, so a later logo with another address is
  // tried again.
  const [broken, setBroken] = useState('');
  return (
    <button
      type="button"
      className="zr-room-profile-row"
      disabled={!onClick}
      aria-label={bound ? `公会：${shownName}，已认证` : `公会：未认证${onClick ? '，去认证' : ''}`}
      onClick={onClick}
    >
      <span>公会</span>
      <span className="is-value">
        {bound &&
          (logo.url && logo.url !== broken ? (
            <img src={logo.url} alt="" onError={() => setBroken(logo.url)} />
          ) : (
            <i>{[...(name || '公')][0]}</i>
          ))}
        {bound && shownName}
        <span className={bound ? 'is-certified' : ''}>
          <Icon name={bound ? 'verified-solid' : 'unverified'} size={14} />
          {bound ? '已认证' : '未认证'}
        </span>
        {!bound && onClick && <em>去认证</em>}
      </span>
      {!bound && onClick && <Icon name="right" size={16} />}
    </button>
  );
}
