/*
 * Shows a group's top card settings and the list of card types, with an editor for one type at a
 * time. Single settings and deletions go out at once through `run`, which marks them as busy and
 * reports a failure. A type is held as a draft until `save` sends it with the version from which
 * the editor was opened; after a conflict the draft is carried over to the newer type and the
 * editor stays open. The settings themselves come from the properties, so a successful change
 * shows once the owner passes in a new value.
 */
import { useState } from 'react';
import { dialog } from '../../../base/Components/Look/dialog';
import { toast } from '../../../base/Components/Look/toast';
import type { Version } from '../../core/records/common';
import type {
  HallSettingsOptions,
  HallTaskAssignment,
  HallTopCardSettings,
  HallTopCardType,
  HallTopCardTypeFields,
} from '../../core/records/settings';
import { sortBySortOrder } from '../../core/statisticTypes';
import { isConflict, rebased, saveErrorText, useAfterConflict, useFoundLater } from '../kit/conflicts';
import { HallNumberField } from '../kit/HallNumberField';
import { HallInlineActionRow, HallItemActionButton, HallSettingNote, HallSwitchRow } from '../kit/rows';
import { statisticUnitLabel } from '../kit/rules';
import { SettingsList, SettingsListItem } from '../kit/SettingsList';
import { HallTopCardTypeEditor } from './HallTopCardTypeEditor';
import { isTopCardDraftValid, taskWeights, topCardTypeDraft, topCardTypeFields } from './topCardTypes';

/**
 * The version travels as an argument of its own, and types have their own calls.
 */
type TopCardChanges = Partial<Omit<HallTopCardSettings, 'version' | 'types'>>;

export interface HallTopCardSectionProps {
  groupNo: string;
  value: HallTopCardSettings;
  taskAssignment: HallTaskAssignment;
  options: HallSettingsOptions;
  editable: boolean;
  canManageTypes: boolean;
  onUpdate: (changes: TopCardChanges, baseVersion: Version) => Promise<unknown>;
  onCreateType: (changes: HallTopCardTypeFields, baseVersion: Version) => Promise<unknown>;
  onUpdateType: (
    typeId: string,
    changes: HallTopCardTypeFields,
    baseVersion: Version,
    itemVersion: Version,
  ) => Promise<unknown>;
  onDeleteType: (typeId: string, baseVersion: Version, itemVersion: Version) => Promise<unknown>;
}

/** The cards that lift a member to the top of the lineup. */
export function HallTopCardSection(props: HallTopCardSectionProps) {
  const { groupNo, value, options, editable, onUpdate, onDeleteType } = props;
  const { version, types } = value;
  const canManage = editable && props.canManageTypes;
  const weights = taskWeights(props.taskAssignment);
  // Keys of the work under way: "total", "grant", "refund" or "delete:" with the id of a type.
  // Each control looks for its own key, so one that waits does not block the others.
  const [busy, setBusy] = useState<string[]>([]);
  const [draft, setDraft] = useState(() => topCardTypeDraft(undefined, ''));
  // `undefined` means closed, and an object without `type` means a new card. `baseVersion` stays
  // as it was on opening even when newer settings arrive, so that a save does not pass off
  // somebody else's change as seen.
  const [opened, setOpened] = useState<{ type?: HallTopCardType; baseVersion: Version }>();
  const [saving, setSaving] = useState(false);

  const run = async (name: string, key: string, work: () => Promise<unknown>) => {
    setBusy((keys) => [...keys, key]);
    try {
      await work();
    } catch (failure) {
      toast.error(saveErrorText(failure, name, false));
      // Thrown on after the message, so that the number field's commit is rejected too. Callers
      // for whom nobody waits have to catch it.
      throw failure;
    } finally {
      setBusy((keys) => keys.filter((other) => other !== key));
    }
  };
  // `run` has already shown the failure; the empty `catch` only keeps the rejection from going
  // unhandled.
  const flip = (name: string, key: string, changes: TopCardChanges) =>
    void run(name, key, () => onUpdate(changes, version)).catch(() => {});
  const open = (type?: HallTopCardType) => {
    // A new card starts with the first weight from the task values, or with "" when there are
    // none.
    setDraft(topCardTypeDraft(type, weights[0] ?? ''));
    setOpened({ type, baseVersion: version });
  };
  const remove = ({ type_id, name, version: itemVersion }: HallTopCardType) =>
    dialog.confirm({
      title: '删除置顶卡',
      content: `确认删除“${name}”吗？已有历史数据不会物理删除。`,
      okText: '确认',
      danger: true,
      // Both versions date from the drawing in which the dialog was opened, not from the moment of
      // confirming. The promise resolves after a failure as well, since `run` has reported it.
      onOk: () =>
        run(name, `delete:${type_id}`, () => onDeleteType(type_id, version, itemVersion)).catch(() => {}),
    });

  const canSave = opened !== undefined && isTopCardDraftValid(draft, weights, options, opened.type);
  const changes = topCardTypeFields(draft);
  const close = () => setOpened(undefined);
  // Gets the fields only while a new type is open; for an edit or a closed editor there is nothing
  // to look for.
  const noteUnheard = useFoundLater(opened && !opened.type ? changes : undefined, types, close);
  // Goes on from the newest version after a conflict. For a new card, or a type that is gone from
  // the list, `now` is undefined: only the base version moves and the draft stays untouched.
  // Otherwise `rebased` gets the draft, the type as it was opened and the type as it is now, which
  // it needs to tell the user's changes from those of others.
  const rebase = useAfterConflict(() => {
    const type = opened?.type;
    const now = types.find(({ type_id }) => type_id === type?.type_id);
    setOpened(opened && { type: now ?? type, baseVersion: version });
    if (now) setDraft((held) => rebased(held, topCardTypeDraft(type, ''), topCardTypeDraft(now, '')));
  });
  const save = async () => {
    if (!opened || !canSave || !canManage) return;
    const { type, baseVersion } = opened;
    setSaving(true);
    try {
      // An update names two versions, that of the whole settings and that of the type; a new type
      // has none of its own yet.
      await (type
        ? props.onUpdateType(type.type_id, changes, baseVersion, type.version)
        : props.onCreateType(changes, baseVersion));
      close();
    } catch (failure) {
      // An edited type is named as it was stored, not by the name just typed.
      toast.error(saveErrorText(failure, type?.name ?? changes.name, true));
      if (isConflict(failure)) rebase();
      noteUnheard(failure);
    }
    // Reached after a failure too, because the `catch` above does not throw.
    setSaving(false);
  };

  const { top_total_limit: total } = options.numbers;
  return (
    <>
      <div>
        <HallInlineActionRow
          title="添加置顶卡"
          disabled={!canManage || types.length >= options.child_resources.top_card_types.max_items}
          onAction={() => open()}
        />
        <HallNumberField
          title="置顶卡数量"
          value={value.total_limit}
          min={total.min}
          max={total.max}
          step={total.step}
          suffix={statisticUnitLabel(total.unit)}
          disabled={!editable}
          loading={busy.includes('total')}
          concurrencyToken={version}
          onCommit={(text, token) =>
            run('置顶卡数量', 'total', () => onUpdate({ total_limit: Number(text) }, token))
          }
        />
        <HallSwitchRow
          title="发放置顶卡"
          checked={value.grant_enabled}
          disabled={!editable}
          loading={busy.includes('grant')}
          onChange={(on) => flip('发放置顶卡', 'grant', { grant_enabled: on })}
        />
        <HallSwitchRow
          title="未使用成功返还置顶卡"
          checked={value.refund_unused}
          disabled={!editable}
          loading={busy.includes('refund')}
          onChange={(on) => flip('未使用成功返还置顶卡', 'refund', { refund_unused: on })}
        />
        <HallSettingNote>
          开启发放后，新人置顶卡首次入群赠送1张，不重复赠送；其他类型由管理人员发放。
        </HallSettingNote>
      </div>
      <SettingsList empty="尚未添加置顶卡">
        {sortBySortOrder(types).map((type) => (
          <SettingsListItem
            key={type.type_id}
            name={type.name}
            isOff={!type.enabled}
            facts={`有效期${type.valid_days}天 · 每档最多生效${type.amount}张`}
            value={type.weight}
          >
            <HallItemActionButton
              kind="edit"
              label={`编辑${type.name}`}
              disabled={!canManage}
              onClick={() => open(type)}
            />
            <HallItemActionButton
              kind="delete"
              label={`删除${type.name}`}
              disabled={!canManage}
              loading={busy.includes(`delete:${type.type_id}`)}
              onClick={() => remove(type)}
            />
          </SettingsListItem>
        ))}
      </SettingsList>
      {opened && (
        <HallTopCardTypeEditor
          groupNo={groupNo}
          editingType={opened.type}
          draft={draft}
          onDraftChange={(fields) => setDraft((held) => ({ ...held, ...fields }))}
          weights={weights}
          options={options}
          saving={saving}
          canSave={canSave}
          editable={canManage}
          onCancel={close}
          onSave={save}
        />
      )}
    </>
  );
}
