/*
 * Lets the user pick members for the fixed places from a searchable list. The choice is a draft
 * kept here: it starts from selectedUIDs whenever the modal opens, and reaches the caller through
 * onConfirm. Hosts are excluded and the number is limited, both when the draft starts and again on
 * confirming, because hostUIDs and the limit may change while the modal is open.
 */
import { Modal } from 'antd';
import { useState } from 'react';
import { toast } from '../../base/Components/Look/toast';
import { firstOfEach, HallDualMemberPicker, pickerItemName } from '../core/views/HallDualMemberPicker';
import './fixedGearMemberModal.css';

export interface FixedGearMember {
  uid: string;
  name: string;
  ownName?: string;
  avatar: string;
}

export interface FixedGearMemberModalProps {
  visible: boolean;
  members: FixedGearMember[];
  selectedUIDs: string[];
  hostUIDs: string[];
  /** How many the rules of the lineup let in. */
  maxMemberCount: number;
  disabled?: boolean;
  onCancel: () => void;
  onConfirm: (uids: string[]) => void;
}

const MOST_MEMBERS = 100;

/** Chooses who holds a place in every round of a schedule. */
export function FixedGearMemberModal(props: FixedGearMemberModalProps) {
  const { visible, members, selectedUIDs, hostUIDs, maxMemberCount, disabled = false } = props;
  // 12.7 becomes 12, -3 becomes 0 and 250 becomes 100; NaN and infinity give 0, which lets nobody
  // in.
  const limit = Number.isFinite(maxMemberCount)
    ? Math.min(Math.max(Math.trunc(maxMemberCount), 0), MOST_MEMBERS)
    : 0;
  // Hosts go before the cut, so they use up no place: with a limit of 2 and a host a, [a, b, c]
  // gives [b, c].
  const allowed = (uids: string[]) => uids.filter((uid) => !hostUIDs.includes(uid)).slice(0, limit);
  const start = () => allowed(firstOfEach(selectedUIDs, (uid) => uid));
  const [chosen, setChosen] = useState(start);
  const [keyword, setKeyword] = useState('');
  const [wasVisible, setWasVisible] = useState(visible);
  // Set during rendering, so that a reopened modal doesn't first show the former draft. wasVisible
  // is updated along with it, which keeps the next pass from doing this again.
  if (visible !== wasVisible) {
    setWasVisible(visible);
    if (visible) {
      setChosen(start());
      setKeyword('');
    }
  }

  const remove = (uid: string) => setChosen(chosen.filter((other) => other !== uid));
  const toggle = (uid: string) => {
    // Removing comes first, so it works at a full limit too.
    if (chosen.includes(uid)) remove(uid);
    else if (limit === 0) toast.error('请先在排麦规则设置有效人数');
    else if (chosen.length >= limit) toast.error(`固定档成员不能超过排麦规则人数 ${limit}`);
    else setChosen([...chosen, uid]);
  };
  const confirm = () => {
    const valid = allowed(chosen);
    // allowed just drops entries, so an equal length means that nothing was dropped.
    if (valid.length === chosen.length) return props.onConfirm(valid);
    // Somebody became a host while this was open.
    setChosen(valid);
    toast.warning('主持人不能同时设置为固定档成员');
  };

  return (
    <Modal
      open={visible}
      title="编辑群成员"
      className="zr-hall-fixed-members"
      width={744}
      centered
      footer={null}
      closable={false}
      mask={{ closable: !disabled }}
      onCancel={() => {
        // mask covers a click beside the modal; this also stops other ways to cancel, such as the
        // Escape key.
        if (!disabled) props.onCancel();
      }}
    >
      <HallDualMemberPicker
        items={firstOfEach(members, ({ uid }) => uid).map((member) => {
          const isHost = hostUIDs.includes(member.uid);
          return {
            ...member,
            id: member.uid,
            disabled: isHost,
            disabledReason: isHost ? '已设为主持人' : undefined,
          };
        })}
        selectedIDs={chosen}
        keyword={keyword}
        onKeywordChange={setKeyword}
        onToggle={toggle}
        onRemove={remove}
        disabled={disabled}
        groupByInitial
        searchAriaLabel="搜索固定档成员"
        selectionAriaLabel={`已选择 ${chosen.length} 位固定档成员`}
        getToggleAriaLabel={(item) => `选择固定档成员 ${pickerItemName(item)}`}
        getRemoveAriaLabel={(item) => `移除固定档成员 ${pickerItemName(item)}`}
        secondaryAction={{ label: '清空选择', disabled: !chosen.length, onClick: () => setChosen([]) }}
        primaryAction={{ label: '确定', onClick: confirm }}
      />
    </Modal>
  );
}
