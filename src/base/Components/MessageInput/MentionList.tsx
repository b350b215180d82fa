import { type RefObject, type UIEvent, useLayoutEffect, useRef, useState } from 'react';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { beside, type Placing } from '../Layer/beside';
import { Layer } from '../Layer/Layer';
import { Icon } from '../Look/Icon';
import { everybody, type Mentionable } from './MentionDraft';

/** Rows that are drawn at a time: large groups have hundreds of members, of whom few are looked at. */
const STEP = 30;

interface MentionListProps {
  id: string;
  found: Mentionable[];
  chosen: number;
  /** The "@" that the list belongs to. */
  anchor: RefObject<HTMLElement | null>;
  onPick: (member: Mentionable) => void;
}

const above = beside({ side: 'top', gap: 8 });

/** Whom the text can mention, above the composer and in line with the "@". */
export function MentionList({ id, found, chosen, anchor, onPick }: MentionListProps) {
  const list = useRef<HTMLDivElement>(null);
  const [drawn, setDrawn] = useState(STEP);

  // Above the whole composer, so that its tools stay free.
  const place: Placing = (at, layer, view) => {
    const composer = anchor.current?.closest('.zr-message-input')?.getBoundingClientRect() ?? at;
    return above({ left: at.left, right: at.right, top: composer.top, bottom: composer.bottom }, layer, view);
  };

  useLayoutEffect(() => {
    list.current?.children[chosen]?.scrollIntoView({ block: 'nearest' });
  }, [chosen]);

  const onScroll = ({ currentTarget }: UIEvent) => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget;
    if (scrollHeight - scrollTop < 2 * clientHeight) setDrawn(drawn + STEP);
  };

  return (
    <Layer
      anchor={anchor}
      layer={list}
      place={place}
      focus="none"
      id={id}
      className="zr-mention-list"
      role="listbox"
      label="提及成员"
      onScroll={onScroll}
      // Pressed at its scroll bar, it would take the focus from the text box, and close.
      onMouseDown={(event) => event.preventDefault()}
    >
      {found.slice(0, Math.max(drawn, chosen + STEP)).map((member, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the keys belong to the text box, which keeps the focus
        <div
          key={member.uid}
          id={`${id}-${index}`}
          className={index === chosen ? 'zr-mention-list-item is-chosen' : 'zr-mention-list-item'}
          role="option"
          tabIndex={-1}
          aria-selected={index === chosen}
          onClick={() => onPick(member)}
        >
          {member === everybody ? (
            <span className="zr-mention-list-all">
              <Icon name="contacts" size={16} />
            </span>
          ) : (
            <ZRAvatar channel={new Channel(member.uid, ChannelTypePerson)} className="zr-mention-list-icon" />
          )}
          <span className="zr-mention-list-name">{member.name}</span>
        </div>
      ))}
    </Layer>
  );
}
