/*
 * Collects an owner, a card type, a number and an expiry day, and sends them as one request for
 * new cards. The owner and the type are chosen in dialogs over the form, which keep their own
 * draft and hand it back on confirmation. A request is remembered until the server answers with a
 * conflict or the form goes away, so pressing again after a failure can continue the same one. The
 * form reports success only after the caller's list has been read again.
 */
import { Button } from 'antd';
import { useCallback, useEffect, useRef, useState } from 'react';
import { chooseAlong } from '../../../base/Components/ContextMenus/moveAlong';
import { Icon } from '../../../base/Components/Look/Icon';
import { toast } from '../../../base/Components/Look/toast';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { useReading } from '../../../base/Service/useReading';
import { wholeNumber, wholeNumberField } from '../../../base/Utils/typedNumber';
import { useBusy } from '../../../base/Utils/useBusy';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText, hallWriteErrorText } from '../../core/api/HallApiError';
import { type HallGroupMember, loadHallGroupMembers } from '../../core/groupMembers';
import type { HallTopCardType } from '../../core/records/settings';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import { untilAnswered } from '../../core/untilAnswered';
import { HallDualMemberPicker } from '../../core/views/HallDualMemberPicker';
import { HallModal } from '../../core/views/HallModal';
import { ExpiryField } from './ExpiryField';
import { HallTopCardFace } from './HallTopCardFace';

interface GrantFormProps {
  groupNo: string;
  repository: HallApiClient;
  /** The types of which cards can be given. */
  types: HallTopCardType[];
  /** Resolves with whether the list was read. */
  reload: () => Promise<boolean>;
  /**
   * Called once the cards were given and the list was read; the caller is expected to take the
   * form away.
   */
  onGranted: () => void;
  onClose: () => void;
}

/**
 * A larger number is cut down while it is typed, so 250 becomes 100. A field left blank turns into
 * 1 when it loses the focus.
 */
const MOST_CARDS = 100;

/** Gives somebody new cards. */
export function GrantForm({ groupNo, repository, types, reload, onGranted, onClose }: GrantFormProps) {
  const [owner, setOwner] = useState<HallGroupMember>();
  // Only the ID is kept; the type itself is looked up in the current list at each render.
  const [chosenType, setType] = useState('');
  /** Empty while another number is being written; that counts as 1. */
  const [count, setCount] = useState('1');
  const [date, setDate] = useState('');
  // Which picker is open, at most one. While one is, the form's own dialog counts as busy.
  const [picker, setPicker] = useState<'owner' | 'type' | 'date'>();
  const [busy, run] = useBusy();
  // Used by the cancel button and by the dialog's own closing, so both treat entered values alike.
  const leave = useLeave(useChanged([owner, chosenType, count, date]), onClose);
  // A ref, because it must outlast renders and nothing on screen depends on it.
  const attempt = useRef<HallRequestAttempt>(undefined);
  // One that was switched off meanwhile has to be chosen anew.
  const type = types.find(({ type_id }) => type_id === chosenType);

  // Checks the choices, then sends, reads the list and reports, all within one busy run. The
  // buttons stay disabled until the list has been read as well.
  const grant = () => {
    if (!owner || !type) {
      toast.error('请选择主播和置顶卡类型');
      return;
    }
    // The day has no default, unlike the number.
    if (!date) {
      toast.error('请选择有效的到期时间');
      return;
    }
    // The day ends the cards as it begins in Beijing: 2025-06-10 is sent as
    // 2025-06-09T16:00:00.000Z. The fixed offset makes this independent of the computer's time
    // zone. A blank number counts as 1 here too, in case the field hasn't lost the focus yet.
    const body = {
      owner_uid: owner.uid,
      top_type_id: type.type_id,
      count: wholeNumber(count) || 1,
      permanent: false,
      expires_at: new Date(`${date}T00:00+08:00`).toISOString(),
    };
    // The body as text tells a repeat from a different request. Its properties are written in a
    // fixed order, so equal choices give equal text.
    const sent = attemptFor(attempt.current, JSON.stringify(body));
    // Stored before sending, so that the next press finds it even if this one fails.
    attempt.current = sent;
    void run(
      async () => {
        // The ID comes from the attempt and not from a fresh call, which ties a later press to the
        // same request.
        await untilAnswered((id) => repository.grantTopCards(groupNo, body, id), sent.requestId);
        return reload();
      },
      // Without the new list the attempt stays: sent again, it gives no second card.
      (read) => {
        // The form stays open with its values, and confirming again repeats the request under the
        // kept attempt and reads the list once more.
        if (!read) return;
        toast.success('发放成功');
        onGranted();
      },
      (failure) => {
        // After a conflict the same ID is of no more use, so the next press starts a new attempt.
        // Other failures keep it, since the cards may have been given although no answer came.
        if (HallApiError.from(failure).status === 409) attempt.current = undefined;
        toast.error(hallWriteErrorText(failure, '置顶卡发放失败，请稍后重试'));
      },
    );
  };

  // A line that opens one of the two picker dialogs. An empty value shows the prompt instead, both
  // on the button and in its spoken label.
  const row = (label: string, text: string, value: string, which: 'owner' | 'type', disabled = false) => (
    <div className="zr-hall-grant-row">
      <span>{label}</span>
      <button
        type="button"
        aria-label={`${label}：${value || text}`}
        disabled={busy || disabled}
        onClick={() => setPicker(which)}
      >
        {value || text}
        <Icon name="right" size={14} />
      </button>
    </div>
  );
  // The pickers are rendered inside this dialog and only while open, so each opening starts from
  // what the form holds then. The type row is disabled when there is no type to choose.
  return (
    <HallModal
      title="添加置顶卡"
      closable={false}
      busy={busy || !!picker}
      onClose={leave}
      footer={
        <>
          <Button disabled={busy} onClick={leave}>
            取消
          </Button>
          <Button type="primary" disabled={busy} onClick={grant}>
            确定
          </Button>
        </>
      }
    >
      <div className="zr-hall-grant">
        {row('用户', '选择主播', owner ? owner.name || owner.uid : '', 'owner')}
        {row('置顶卡类型', '请选择置顶卡类型', type?.name ?? '', 'type', types.length === 0)}
        <label className="zr-hall-grant-row">
          <span>数量</span>
          <input
            {...wholeNumberField(1, MOST_CARDS, (text) =>
              setCount(Number(text) > MOST_CARDS ? String(MOST_CARDS) : text),
            )}
            value={count}
            disabled={busy}
            onBlur={() => setCount(String(wholeNumber(count) || 1))}
          />
        </label>
        <div className="zr-hall-grant-row">
          <span>时间</span>
          <ExpiryField
            value={date}
            disabled={busy}
            onChange={setDate}
            onOpenChange={(open) => setPicker(open ? 'date' : undefined)}
          />
        </div>
      </div>
      {picker === 'type' && (
        <TypePicker types={types} chosen={type} onChoose={setType} onClose={() => setPicker(undefined)} />
      )}
      {picker === 'owner' && (
        <OwnerPicker
          groupNo={groupNo}
          chosen={owner}
          onChoose={setOwner}
          onClose={() => setPicker(undefined)}
        />
      )}
    </HallModal>
  );
}

interface TypePickerProps {
  types: HallTopCardType[];
  /**
   * Undefined when none was chosen yet, or when the chosen one is no longer in the list.
   */
  chosen: HallTopCardType | undefined;
  onChoose: (typeID: string) => void;
  onClose: () => void;
}

/**
 * Chooses one type. The choice is a draft of its own, so cancelling or going back leaves the
 * form's type as it was.
 */
function TypePicker({ types, chosen, onChoose, onClose }: TypePickerProps) {
  // Begins with the form's type, else the first in the list, so confirming at once works. With no
  // types it is empty, which disables the button.
  const [typeID, setTypeID] = useState((chosen ?? types[0])?.type_id ?? '');
  const confirm = () => {
    // The list belongs to the caller and the draft is only an ID, so it is looked up again before
    // it is handed over.
    if (!types.some(({ type_id }) => type_id === typeID)) {
      toast.error('请选择置顶卡类型');
      return;
    }
    onChoose(typeID);
    onClose();
  };
  // Only the drafted option can be reached with Tab; chooseAlong hears the keys for the rest of
  // the list. The face shows a sample expiry, since a type has no day of its own.
  return (
    <HallModal
      title="选择置顶卡类型"
      back={{ label: '返回添加置顶卡', onClick: onClose }}
      closable={false}
      maskClosable={false}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>取消</Button>
          <Button type="primary" disabled={!typeID} onClick={confirm}>
            确定
          </Button>
        </>
      }
    >
      <div
        className="zr-hall-top-card-list zr-hall-modal-list"
        role="listbox"
        aria-label="选择置顶卡类型"
        onKeyDown={chooseAlong}
      >
        {types.map(({ type_id, name }) => (
          <button
            key={type_id}
            type="button"
            role="option"
            aria-selected={type_id === typeID}
            aria-label={type_id === typeID ? `${name}，已选择` : name}
            className="zr-hall-top-card"
            tabIndex={type_id === typeID ? 0 : -1}
            onClick={() => setTypeID(type_id)}
          >
            <HallTopCardFace topTypeName={name} expiry="**** 00:00:00到期" />
          </button>
        ))}
      </div>
    </HallModal>
  );
}

interface OwnerPickerProps {
  groupNo: string;
  chosen: HallGroupMember | undefined;
  /**
   * Gets the whole member, as the form shows the name and sends the uid.
   */
  onChoose: (owner: HallGroupMember) => void;
  onClose: () => void;
}

/**
 * Reads the group's members and lets one be chosen. As with the types, nothing reaches the form
 * before confirmation.
 */
function OwnerPicker({ groupNo, chosen, onChoose, onClose }: OwnerPickerProps) {
  // Undefined until the first successful read, which keeps the confirm button disabled. A group
  // without members gives an empty list instead.
  const [members, setMembers] = useState<HallGroupMember[]>();
  const [uid, setUID] = useState(chosen?.uid ?? '');
  const [keyword, setKeyword] = useState('');
  const reading = useReading();
  // Run on opening and by the picker's reload. The error is taken from the reading after the wait,
  // so it is the one this run left; a run that ends without success or error shows no message.
  const load = useCallback(async () => {
    const read = await reading.run(() => loadHallGroupMembers(groupNo), setMembers, hallRequestErrorText);
    if (!read && reading.error) toast.error(reading.error);
  }, [reading, groupNo]);
  // An effect may return only a clean-up function, so void drops the promise.
  useEffect(() => void load(), [load]);

  const confirm = () => {
    // After a reload the chosen uid may not be among the members any more; then the user is asked
    // to choose.
    const owner = members?.find((member) => member.uid === uid);
    if (!owner) {
      toast.error('请选择主播');
      return;
    }
    onChoose(owner);
    onClose();
  };
  // The picker works with lists, but one uid is held here: another choice replaces it, so the
  // selection has one entry or none.
  return (
    <HallModal title="选择主播" width={744} closable={false} maskClosable={false} onClose={onClose}>
      <HallDualMemberPicker
        className="zr-hall-top-card-owner-selector"
        items={(members ?? []).map((member) => ({ ...member, id: member.uid }))}
        selectedIDs={uid ? [uid] : []}
        keyword={keyword}
        groupByInitial
        modeLabel={null}
        searchAriaLabel="搜索置顶卡主播"
        searchPlaceholder="搜索名称"
        selectedTitle="选择主播"
        selectedEmptyText="尚未选择主播"
        loading={reading.loading}
        error={reading.error}
        getToggleAriaLabel={({ name }) => `选择置顶卡主播 ${name}`}
        getRemoveAriaLabel={({ name }) => `移除置顶卡主播 ${name}`}
        onReload={() => void load()}
        onKeywordChange={setKeyword}
        onToggle={setUID}
        onRemove={() => setUID('')}
        secondaryAction={{ label: '取消', onClick: onClose }}
        primaryAction={{ label: '确定', disabled: !members || !uid, onClick: confirm }}
      />
    </HallModal>
  );
}
