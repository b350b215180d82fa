/*
 * Lists the statistic types of a hall and lets the user add, edit, delete and restore them.
 * Restoring and deleting run straight from the list through `run`, which tracks the busy button
 * and turns failures into toasts. Adding and editing go through `StatisticTypeEditor`, which holds
 * its own draft together with the versions it was opened on. After a conflict the editor moves
 * draft and versions onto the current settings and stays open, so the user can save again.
 */
import { Input, Switch } from 'antd';
import { type ReactNode, useState } from 'react';
import { dialog } from '../../../base/Components/Look/dialog';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { toast } from '../../../base/Components/Look/toast';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import type { Version } from '../../core/records/common';
import type {
  HallReportSettings,
  HallSettingsOptions,
  HallStatisticType,
  HallStatisticTypeFields,
} from '../../core/records/settings';
import { isStatisticTypeEnabled, isSystemStatisticType, sortBySortOrder } from '../../core/statisticTypes';
import { isConflict, rebased, saveErrorText, useAfterConflict, useFoundLater } from '../kit/conflicts';
import { HallInlineActionRow, HallItemActionButton, HallSettingRow } from '../kit/rows';
import { SettingsDialog } from '../kit/SettingsDialog';
import { SettingsList, SettingsListItem } from '../kit/SettingsList';
import {
  isSameStatisticFamily,
  isStatisticDraftValid,
  isStatisticNameTaken,
  isStatisticUnitAllowed,
  STATISTIC_BUSINESS_UNITS,
  statisticFacts,
  statisticMethodLabel,
  statisticTypeDraft,
  statisticUnitHint,
  statisticUnitsForMethod,
} from './statistics';
import './statisticTypes.css';

/**
 * `baseVersion` belongs to the report settings as a whole, `itemVersion` to the single type. The
 * three callbacks must reject on failure, as both the toasts and the handling of conflicts rely on
 * it.
 */
export interface HallStatisticTypeSettingsProps {
  value: HallReportSettings;
  options: HallSettingsOptions;
  editable: boolean;
  canManageTypes: boolean;
  onCreate: (changes: HallStatisticTypeFields, baseVersion: Version) => Promise<unknown>;
  onUpdate: (
    typeId: string,
    changes: Partial<HallStatisticTypeFields>,
    baseVersion: Version,
    itemVersion: Version,
  ) => Promise<unknown>;
  onDelete: (typeId: string, baseVersion: Version, itemVersion: Version) => Promise<unknown>;
}

/** The editor as it was opened: a save is based on what the user saw then. */
interface Opened {
  /**
   * Absent while a new type is being added.
   */
  type?: HallStatisticType;
  baseVersion: Version;
}

/** The kinds of things that members report. */
export function HallStatisticTypeSettings(props: HallStatisticTypeSettingsProps) {
  const { value, options, onUpdate, onDelete } = props;
  const [opened, setOpened] = useState<Opened>();
  const [busy, setBusy] = useState<string[]>([]);
  // Both rights are needed; the list stays readable without them, with its actions disabled.
  const canEdit = props.editable && props.canManageTypes;
  const types = Array.isArray(value.statistic_types) ? value.statistic_types : [];
  // Disabled types still count towards the limit, system types do not: with a limit of 10, nine
  // enabled types and one disabled type of the hall's own block adding, however many system types
  // there are.
  const own = types.filter((type) => !isSystemStatisticType(type));

  // Catches every failure of `work`, so the promise resolves either way and the busy key is always
  // removed at the end. The key joins action and id, so that only the pressed button of that type
  // shows as loading.
  const run = async (name: string, key: string, work: () => Promise<unknown>, done?: string) => {
    setBusy((keys) => [...keys, key]);
    try {
      await work();
      if (done) toast.success(done);
    } catch (failure) {
      toast.error(saveErrorText(failure, name, false));
    }
    setBusy((keys) => keys.filter((other) => other !== key));
  };
  // Sends `enabled` alone, so the other fields of the type are not part of the write.
  const restore = ({ type_id, name, version }: HallStatisticType) =>
    run(
      name,
      `restore:${type_id}`,
      () => onUpdate(type_id, { enabled: true }, value.version, version),
      `已恢复“${name}”`,
    );
  const remove = ({ type_id, name, version }: HallStatisticType) =>
    dialog.confirm({
      title: '删除报备统计',
      content: `确认删除“${name}”吗？已有历史统计不会物理删除。`,
      okText: '确认',
      danger: true,
      // The versions are those from the moment the question was asked, not from the moment it was
      // confirmed. As `run` doesn't reject, the dialog sees a failed deletion as finished too, and
      // the toast tells the user.
      onOk: () => run(name, `delete:${type_id}`, () => onDelete(type_id, value.version, version)),
    });

  return (
    <>
      <HallInlineActionRow
        title="报备统计"
        disabled={!canEdit || own.length >= options.child_resources.statistic_types.max_items}
        onAction={() => setOpened({ baseVersion: value.version })}
      />
      <SettingsList empty="尚未添加报备统计">
        {sortBySortOrder(types).map((type) => {
          const { type_id, name } = type;
          const isSystem = isSystemStatisticType(type);
          // A system type is never marked as off, whatever its flag says, and has no actions at
          // all.
          const isDisabled = !isSystem && !isStatisticTypeEnabled(type);
          return (
            <SettingsListItem
              key={type_id}
              name={name}
              isOff={isDisabled}
              tag={!isSystem && type.collect_screenshot ? '收集截图' : undefined}
              facts={statisticFacts(type)}
            >
              {isDisabled && (
                <HallItemActionButton
                  kind="restore"
                  label={`恢复${name}`}
                  disabled={!canEdit}
                  loading={busy.includes(`restore:${type_id}`)}
                  onClick={() => restore(type)}
                />
              )}
              {!isSystem && (
                <>
                  <HallItemActionButton
                    kind="edit"
                    label={`编辑${name}`}
                    disabled={!canEdit}
                    onClick={() => setOpened({ type, baseVersion: value.version })}
                  />
                  <HallItemActionButton
                    kind="delete"
                    label={`删除${name}`}
                    disabled={!canEdit}
                    loading={busy.includes(`delete:${type_id}`)}
                    onClick={() => remove(type)}
                  />
                </>
              )}
            </SettingsListItem>
          );
        })}
      </SettingsList>
      {opened && (
        <StatisticTypeEditor
          {...props}
          {...opened}
          types={types}
          canEdit={canEdit}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  );
}

interface EditorProps extends HallStatisticTypeSettingsProps, Opened {
  types: HallStatisticType[];
  canEdit: boolean;
  onClose: () => void;
}

/**
 * Mounted only while `opened` is set, so each opening starts with a fresh draft. Both the back
 * button and cancelling go through `leave`, which knows whether the draft has changed; a
 * successful save calls `onClose` directly.
 */
function StatisticTypeEditor(props: EditorProps) {
  const { value, types, options, canEdit, onCreate, onUpdate, onClose } = props;
  // The props only provide the first value. Newer settings that arrive while the user is typing
  // change neither the type nor the version that the save is based on; only `rebase` does that.
  const [{ type, baseVersion }, setOpened] = useState<Opened>(props);
  const [draft, setDraft] = useState(() => statisticTypeDraft(type));
  const [saving, setSaving] = useState(false);
  const leave = useLeave(useChanged(draft), onClose);
  // Looks up the edited type in the current list. If it is gone, or a new one is being added, only
  // the base version moves and the draft stays as typed.
  const rebase = useAfterConflict(() => {
    const now = types.find(({ type_id }) => type_id === type?.type_id);
    setOpened({ type: now ?? type, baseVersion: value.version });
    // Needs three states: the draft as held, the type it started from and the type as it is now.
    // `type` is still the old one here, because `setOpened` takes effect only with the next
    // render.
    if (now) setDraft((held) => rebased(held, statisticTypeDraft(type), statisticTypeDraft(now)));
  });
  // Builds on the draft of the current render, so fields that change together must go into one
  // call; a second call in the same event would undo the first.
  const change = (fields: Partial<HallStatisticTypeFields>) => setDraft({ ...draft, ...fields });
  // Not checked during a save: a type just created may reach `types` before the editor closes, and
  // its name would then clash with itself.
  const isTaken = !saving && isStatisticNameTaken(draft.name, types, type);
  const { max_length } = options.text.statistic_type_name;
  // A unit that is already stored can't be changed. A new type, or one whose unit is still empty,
  // leaves the choice open.
  const fixedUnit = type?.business_unit;
  const isKnownUnit = STATISTIC_BUSINESS_UNITS.some(({ unit }) => unit === fixedUnit);

  // Trimmed only for sending; the input keeps the spaces while the user types.
  const changes = { ...draft, name: draft.name.trim() };
  // Only an addition hands over its changes to be looked for in `types`; an edit passes undefined.
  const noteUnheard = useFoundLater(type ? undefined : changes, types, onClose);

  // `saving` is reset only after a failure, since success closes the editor. Until then the back
  // button stays disabled.
  const save = async () => {
    setSaving(true);
    try {
      // An edit is sent with the version of the type as it was opened or last rebased, not with
      // the one now in the list.
      await (type
        ? onUpdate(type.type_id, changes, baseVersion, type.version)
        : onCreate(changes, baseVersion));
      onClose();
    } catch (failure) {
      // The last argument is true, unlike in `run`, because what was typed stays in the open
      // editor.
      toast.error(saveErrorText(failure, type?.name ?? changes.name, true));
      if (isConflict(failure)) rebase();
      noteUnheard(failure);
      setSaving(false);
    }
  };

  return (
    <SettingsDialog
      title={type ? '编辑统计类型' : '添加统计类型'}
      back={<IconButton icon="back" small label="返回报备统计设置" disabled={saving} onClick={leave} />}
      saving={saving}
      canSave={canEdit && isStatisticDraftValid(draft, types, options, type)}
      onSave={save}
      onCancel={leave}
    >
      <HallSettingRow title="统计名" error={isTaken ? '同一个群内的麦序/统计项名称不能重复' : undefined}>
        <Input
          value={draft.name}
          aria-label="统计名"
          autoFocus
          placeholder="请输入统计名称"
          maxLength={max_length}
          status={isTaken ? 'error' : undefined}
          disabled={!canEdit}
          onChange={(event) => change({ name: event.target.value })}
        />
      </HallSettingRow>
      <HallSettingRow title="统计方式">
        <fieldset className="zr-hall-statistic-methods" aria-label="统计方式">
          {options.enums.statistic_method.map((method) => {
            // An existing type may change its method only within its family; for a new one every
            // method is open.
            const isOther = type !== undefined && !isSameStatisticFamily(type.method, method);
            return (
              <Toggle
                key={method}
                pressed={draft.method === method}
                disabled={!canEdit || isOther}
                title={isOther ? '已创建统计项不能切换数值/文本类别，请新建统计项' : undefined}
                onClick={() => {
                  // Units depend on the method. One that the new method doesn't allow is cleared
                  // in the same change, otherwise the draft would hold a unit that no button
                  // shows.
                  const keeps = isStatisticUnitAllowed(method, draft.business_unit);
                  change({ method, business_unit: keeps ? draft.business_unit : '' });
                }}
              >
                {statisticMethodLabel(method)}
              </Toggle>
            );
          })}
        </fieldset>
      </HallSettingRow>
      <div className="zr-hall-statistic-units">
        <span>业务单位</span>
        <fieldset aria-label="业务单位">
          {statisticUnitsForMethod(draft.method).map(({ unit, label }) => (
            <Toggle
              key={unit}
              pressed={draft.business_unit === unit}
              disabled={!canEdit || Boolean(fixedUnit)}
              title={fixedUnit ? fixedUnitTitle(isKnownUnit) : undefined}
              onClick={() => change({ business_unit: unit })}
            >
              {label}
            </Toggle>
          ))}
        </fieldset>
        <p>{statisticUnitHint(draft, type)}</p>
        <p>确认后只影响新增报备，不回填历史，也不等于已接入福利折算。</p>
      </div>
      <HallSettingRow title="收集截图">
        <Switch
          checked={draft.collect_screenshot}
          aria-label="收集截图"
          disabled={!canEdit}
          onChange={(on) => change({ collect_screenshot: on })}
        />
      </HallSettingRow>
    </SettingsDialog>
  );
}

/**
 * A unit missing from the known ones matches no button, so this title is where the user learns why
 * none is pressed and none can be chosen.
 */
function fixedUnitTitle(isKnown: boolean): string {
  return isKnown ? '业务单位已确认；如需修改请新建统计项' : '单位格式待服务端确认，不能在此修改';
}

interface ToggleProps {
  pressed: boolean;
  disabled: boolean;
  title?: string;
  onClick: () => void;
  children: ReactNode;
}

/**
 * `type="button"` keeps a click from submitting a surrounding form, and `aria-pressed` tells
 * assistive technology which choice is active. The other props, the children included, go to the
 * button as they are.
 */
function Toggle({ pressed, ...rest }: ToggleProps) {
  return <button type="button" className="zr-hall-statistic-toggle" aria-pressed={pressed} {...rest} />;
}
