/*
 * Lets the user choose one or two hosts from the given people, with a search by keyword. The
 * choice stays in here until it is confirmed, and closing drops it. Fixed members are listed too,
 * but can't be pressed.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { Icon } from '../../base/Components/Look/Icon';
import { toast } from '../../base/Components/Look/toast';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { isMemberFound } from '../core/runtime/members';
import { HallModal } from '../core/views/HallModal';
import { HallSearchField } from '../core/views/HallSearchField';
import type { FixedGearMember } from './FixedGearMemberModal';
import './hostPicker.css';

/**
 * HostSettingsVM has a constant of the same name, and a row in the list draws two places, so a
 * change here concerns those as well.
 */
const MOST_HOSTS = 2;

interface HostPickerProps {
  people: FixedGearMember[];
  selected: string[];
  /** They can't host. */
  fixed: string[];
  saving: boolean;
  onClose: () => void;
  onConfirm: (uids: string[]) => void;
}

export function HostPicker({ people, selected, fixed, saving, onClose, onConfirm }: HostPickerProps) {
  // Takes `selected` only on mount; the settings dialog mounts the picker anew for each opening.
  const [chosen, setChosen] = useState(selected);
  const [keyword, setKeyword] = useState('');
  // A search of blanks alone counts as no search, also for the message under an empty list.
  const wanted = keyword.trim().toLowerCase();
  const shown = people.filter((person) => isMemberFound(person, wanted));
  const toggle = (uid: string) => {
    // Keeps the order of pressing. With a and b chosen, c only brings the message; after a is
    // taken out, pressing c gives [b, c].
    if (chosen.includes(uid)) setChosen(chosen.filter((other) => other !== uid));
    else if (chosen.length < MOST_HOSTS) setChosen([...chosen, uid]);
    else toast.error(`主持人最多选择${MOST_HOSTS}人`);
  };
  // Confirming needs at least one host, so clearing the choice can't be used to save a schedule
  // without any.
  return (
    <HallModal
      title="选择主持人"
      busy={saving}
      onClose={onClose}
      footer={
        <>
          <Button disabled={saving || !chosen.length} onClick={() => setChosen([])}>
            清空
          </Button>
          <Button type="primary" disabled={saving || !chosen.length} onClick={() => onConfirm(chosen)}>
            确认
          </Button>
        </>
      }
    >
      <HallSearchField value={keyword} label="搜索主持人" placeholder="搜索名称" onChange={setKeyword} />
      <div className="zr-hall-hosts">
        {shown.map(({ uid, name }) => {
          const isFixed = fixed.includes(uid);
          const isChosen = chosen.includes(uid);
          return (
            <button
              key={uid}
              type="button"
              aria-pressed={isChosen}
              disabled={saving || isFixed}
              onClick={() => toggle(uid)}
            >
              <span
                className={`zr-hall-picker-mark${isChosen ? ' is-checked' : isFixed ? ' is-disabled' : ''}`}
              >
                {isChosen && <Icon name="check" size={12} />}
              </span>
              <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />
              <span className="zr-hall-hosts-name">{name}</span>
              {isFixed && <small>固定成员</small>}
            </button>
          );
        })}
      </div>
      {shown.length === 0 && (
        <p className="zr-hall-hosts-none" role="status">
          {wanted ? '没有匹配的群成员' : '暂无可选群成员'}
        </p>
      )}
    </HallModal>
  );
}
