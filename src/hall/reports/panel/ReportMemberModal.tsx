/*
 * Lets the user choose members in a dialog around a dual picker. The choice is a local list of
 * uids, changed by toggling and removing, and goes to the parent on confirmation. Reading the
 * members and saving are left to the parent, whose progress arrives through props.
 */
import { useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import type { HallGroupMember } from '../../core/groupMembers';
import { HallDualMemberPicker } from '../../core/views/HallDualMemberPicker';
import { HallModal } from '../../core/views/HallModal';
import { MOST_REPORT_MEMBERS } from '../submit/draft';

interface ReportMemberModalProps {
  members: HallGroupMember[];
  selected: string[];
  /**
   * Supplies the names of the selected members as long as the members list is empty.
   */
  nameOf: (uid: string) => string;
  reading: { loading: boolean; error: string };
  saving: boolean;
  onReload: () => void;
  onCancel: () => void;
  onConfirm: (uids: string[]) => void;
}

/** Whom the report counts for. */
export function ReportMemberModal(props: ReportMemberModalProps) {
  const { members, selected, nameOf, reading, saving, onReload, onCancel, onConfirm } = props;
  // Seeded once on mount. The parent hears nothing before the confirm button, so cancelling leaves
  // its own selection as it was.
  const [chosen, setChosen] = useState(selected);
  const [keyword, setKeyword] = useState('');
  // Until all are read, at least those who are chosen already have their names.
  const known = members.length ? members : selected.map((uid) => ({ uid, name: nameOf(uid), avatar: '' }));
  const remove = (uid: string) => setChosen(chosen.filter((other) => other !== uid));
  // Removal is tested first, so it still works at the limit; adding a further uid then gives a
  // warning and leaves the list unchanged.
  const toggle = (uid: string) => {
    if (chosen.includes(uid)) remove(uid);
    else if (chosen.length < MOST_REPORT_MEMBERS) setChosen([...chosen, uid]);
    else toast.warning(`每次最多选择 ${MOST_REPORT_MEMBERS} 位报备成员`);
  };
  return (
    <HallModal title="选择报备成员" width={744} closable={false} busy={saving} onClose={onCancel}>
      <HallDualMemberPicker
        items={known.map((member) => ({ ...member, id: member.uid }))}
        selectedIDs={chosen}
        keyword={keyword}
        disabled={saving}
        loading={reading.loading}
        error={reading.error}
        modeLabel={`多选（最多 ${MOST_REPORT_MEMBERS} 人）`}
        selectedTitle="报备成员"
        selectedEmptyText="请至少选择 1 位报备成员"
        onReload={onReload}
        onKeywordChange={setKeyword}
        onToggle={toggle}
        onRemove={remove}
        secondaryAction={{ label: '取消', onClick: onCancel }}
        primaryAction={{ label: '确定', disabled: !chosen.length, onClick: () => onConfirm(chosen) }}
      />
    </HallModal>
  );
}
