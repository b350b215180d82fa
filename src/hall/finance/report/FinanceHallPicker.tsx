/*
 * Lets people pick one hall from a list in a dialog. The button shows the hall that the owner has
 * selected; a press in the list only marks a hall as `pending` inside the dialog, and confirming
 * hands its number to `onConfirm`. The owner then has to pass the new `selectedGroupNo` back.
 * Cancelling drops the pending choice, because the dialog's state goes when it is unmounted.
 */
import { useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Icon } from '../../../base/Components/Look/Icon';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import type { DataCenterGroup } from '../../core/records/dataCenter';
import { HallDialog } from '../../core/views/HallDialog';
import { HallSearchField } from '../../core/views/HallSearchField';
import './financeHallPicker.css';

interface FinanceHallPickerProps {
  groups: DataCenterGroup[];
  selectedGroupNo: string;
  disabled?: boolean;
  onConfirm: (groupNo: string) => void;
}

const HallAvatar = ({ groupNo }: { groupNo: string }) => (
  <ZRAvatar channel={new Channel(groupNo, ChannelTypeGroup)} className="zr-finance-hall-avatar" />
);

export function FinanceHallPicker(props: FinanceHallPickerProps) {
  const { groups, selectedGroupNo, disabled = false, onConfirm } = props;
  const [open, setOpen] = useState(false);
  // Setting state while drawing makes React draw this component again at once, before its
  // children. The test of `open` ends the loop, and the dialog doesn't come back by itself when
  // `disabled` is lifted.
  if (open && disabled) setOpen(false);
  // An empty name counts as missing, as does a hall that isn't in `groups`: both fall back to the
  // number.
  const name = groups.find((group) => group.group_no === selectedGroupNo)?.name || selectedGroupNo;
  return (
    <>
      <button
        type="button"
        className="zr-finance-hall"
        aria-label={name ? `选择厅：${name}` : '选择厅'}
        aria-haspopup="dialog"
        disabled={disabled}
        onClick={() => setOpen(true)}
      >
        {selectedGroupNo && <HallAvatar groupNo={selectedGroupNo} />}
        <span>{name || '选择厅'}</span>
        <Icon name="down" size={14} />
      </button>
      {open && (
        <HallListDialog
          groups={groups}
          chosen={selectedGroupNo}
          onCancel={() => setOpen(false)}
          onConfirm={(groupNo) => {
            setOpen(false);
            onConfirm(groupNo);
          }}
        />
      )}
    </>
  );
}

interface HallListDialogProps {
  groups: DataCenterGroup[];
  chosen: string;
  onCancel: () => void;
  onConfirm: (groupNo: string) => void;
}

function HallListDialog({ groups, chosen, onCancel, onConfirm }: HallListDialogProps) {
  // `chosen` is read only when the dialog mounts, so an opening starts from the selected hall.
  // Confirming needs a hall that is in `groups`, not in the filtered list: a search that hides the
  // pending hall doesn't block it.
  const [pending, setPending] = useState(chosen);
  const [search, setSearch] = useState('');
  const wanted = search.trim().toLowerCase();
  // Name and number are searched as one text, so either finds a hall, whatever the case of its
  // letters. An empty search matches every hall.
  const shown = groups.filter(({ name, group_no }) => `${name} ${group_no}`.toLowerCase().includes(wanted));
  return (
    <HallDialog
      title="厅列表"
      size="hall"
      hideClose
      confirmText="确定"
      confirmDisabled={!groups.some((group) => group.group_no === pending)}
      onCancel={onCancel}
      onConfirm={() => onConfirm(pending)}
    >
      <div className="zr-finance-halls">
        <HallSearchField value={search} label="搜索厅名称" placeholder="搜索厅名称" onChange={setSearch} />
        <fieldset className="zr-finance-halls-list" aria-label="可选厅">
          {shown.map(({ group_no, name }) => (
            <button
              key={group_no}
              type="button"
              aria-label={`选择厅 ${name || group_no}`}
              aria-pressed={group_no === pending}
              onClick={() => setPending(group_no)}
            >
              <HallAvatar groupNo={group_no} />
              <span>{name || group_no}</span>
              {group_no === pending && <Icon name="check" size={16} />}
            </button>
          ))}
        </fieldset>
        {shown.length === 0 && <p role="status">{groups.length > 0 ? '没有匹配的厅' : '暂无可选择的厅'}</p>}
      </div>
    </HallDialog>
  );
}
