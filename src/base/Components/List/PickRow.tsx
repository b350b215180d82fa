import type { ReactNode } from 'react';
import type { Channel } from '../../../im/Channel';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Checkbox } from '../Form/Checkbox';
import './pickRow.css';

interface PickRowProps {
  channel?: Channel;
  /** Image address, in place of the channel. */
  avatar?: string;
  name: string;
  /** Said at the right. */
  note?: ReactNode;
  /** Absent in a list of which nothing is ticked. */
  checked?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

/** The same look around other content, for lines that are no button. */
export function PickLine({ as: Line, children }: { as: 'li' | 'label'; children: ReactNode }) {
  return <Line className="zr-pickrow">{children}</Line>;
}

export function PickFace({ channel, avatar, name }: Pick<PickRowProps, 'channel' | 'avatar' | 'name'>) {
  return (
    <>
      <ZRAvatar channel={channel} src={avatar} />
      <span className="zr-pickrow-name">{name}</span>
    </>
  );
}

/** A person or group in a list to choose from. */
export function PickRow({ channel, avatar, name, note, checked, disabled, onClick }: PickRowProps) {
  return (
    <button type="button" className="zr-pickrow" disabled={disabled} aria-pressed={checked} onClick={onClick}>
      {checked !== undefined && <Checkbox checked={checked || disabled} />}
      <PickFace channel={channel} avatar={avatar} name={name} />
      {note && <span className="zr-pickrow-note">{note}</span>}
    </button>
  );
}
