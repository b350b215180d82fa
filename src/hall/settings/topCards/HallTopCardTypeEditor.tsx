/*
 * Draws the dialog in which one type of top card is added or edited. The draft belongs to the
 * caller: a control sends just the fields it changes to onDraftChange and shows what comes back
 * through the props. Kept here are whether the skin picker is open, whether the advanced part is
 * unfolded, and the record of the stored skin, which is fetched by id and release. Draft and
 * record together give the skin to show and whether it fits the type, and a skin that doesn't fit
 * blocks saving whatever canSave says.
 */
import { Input, InputNumber, Select, Switch } from 'antd';
import { useEffect, useMemo, useState } from 'react';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { resolveNewcomerEffectId } from '../../../cydecoration/playback/newcomer';
import { HallApiClient } from '../../core/api/HallApiClient';
import type {
  HallNumberRange,
  HallSettingsOptions,
  HallTopCardSkin,
  HallTopCardType,
} from '../../core/records/settings';
import { HallSubAccordion } from '../kit/HallAccordion';
import { toNumberOrEmpty } from '../kit/HallTopTypeEditorTitle';
import { HallNavigationRow, HallSettingRow } from '../kit/rows';
import { formatTwoDecimals } from '../kit/rules';
import { SettingsDialog } from '../kit/SettingsDialog';
import { HallTopCardSkinPicker } from './HallTopCardSkinPicker';
import { DEFAULT_SKIN_NAME } from './skins';
import {
  isNewcomerTopCardType,
  isSameWeight,
  isWithin,
  plainNumberText,
  type TopCardTypeDraft,
} from './topCardTypes';
import './topCardTypeEditor.css';

/**
 * The draft's fields that hold a number or "", so that one pair of helpers can check and draw all
 * three.
 */
type NumberOfDraft = 'amount' | 'validDays' | 'sortOrder';

export interface HallTopCardTypeEditorProps {
  groupNo: string;
  /**
   * Only these two methods are asked for, so a caller can hand in something smaller than a whole
   * client.
   */
  skinRepository?: Pick<HallApiClient, 'getTopCardSkin' | 'listTopCardSkins'>;
  /** Absent for a new one. */
  editingType?: HallTopCardType;
  draft: TopCardTypeDraft;
  onDraftChange: (fields: Partial<TopCardTypeDraft>) => void;
  /** The task values of the lineup. */
  weights: string[];
  options: HallSettingsOptions;
  saving: boolean;
  /**
   * The caller's verdict on the draft; the dialog also wants editable and a skin that fits before
   * it lets anyone save.
   */
  canSave: boolean;
  editable: boolean;
  onCancel: () => void;
  onSave: () => void;
}

/** One type of top cards. */
export function HallTopCardTypeEditor(props: HallTopCardTypeEditorProps) {
  const { groupNo, skinRepository, editingType, draft, onDraftChange, weights, options } = props;
  const { saving, canSave, editable, onCancel, onSave } = props;
  // The client must stay the same from one drawing to the next: useBoundSkin has it among its
  // dependencies and would otherwise clear the record and fetch it again each time.
  const repository = useMemo(() => skinRepository ?? new HallApiClient(), [skinRepository]);
  const [picking, setPicking] = useState(false);
  const [showsMore, setShowsMore] = useState(true);
  const boundSkin = useBoundSkin(groupNo, repository, editingType);
  // Cancelling goes through leave, which is given what useChanged makes of the draft, and not
  // straight to onCancel.
  const leave = useLeave(useChanged(draft), onCancel);
  // The skin row is locked by saving alone, so somebody who may not edit can still open the picker
  // and look; the picker gets this flag in turn.
  const disabled = saving || !editable;

  const boundId = editingType?.effect_skin_id;
  // True while the draft still has the skin that is stored. A stored id of "" doesn't count, so
  // new types and types with the default skin give false.
  const keepsSkin = Boolean(boundId) && draft.effectSkinId === boundId;
  // A skin chosen in this dialog comes first. The fetched record counts only while the draft keeps
  // its id: after a change from a stored skin to the default one, the draft has the id "" and no
  // record, and the old skin must not show up again.
  const skin = draft.effectSkin ?? (keepsSkin ? boundSkin : undefined);
  // While the record is loading or couldn't be read, the release stored with the type stands in,
  // so the check for newcomer effects below works without the record.
  const release = skin?.release_version ?? (keepsSkin ? editingType?.effect_skin_release_version : undefined);
  // This goes by the name in the draft, not the stored one, so for a type that isn't built in,
  // typing another name can make its skin fit or stop fitting at once.
  const isNewcomer = isNewcomerTopCardType(groupNo, editingType?.type_id, draft.name);
  const isMisplaced = !isNewcomer && resolveNewcomerEffectId(draft.effectSkinId, release) !== undefined;
  // Three cases: the name of a known record, a placeholder when there is an id but no record yet,
  // and the default skin's name when the id is "".
  const skinName = skin?.name ?? (draft.effectSkinId ? '原皮肤（资料暂不可用）' : DEFAULT_SKIN_NAME);

  // An empty field gets no message, though isWithin refuses it. With a range of 1 to 99, 120
  // brings the message and 99 does not.
  const rangeError = (field: NumberOfDraft, range: HallNumberRange) =>
    draft[field] === '' || isWithin(draft[field], range)
      ? undefined
      : `请输入 ${range.min} 到 ${range.max} 之间的整数`;
  // Without bounds of its own: it would change the number without a word.
  const number = (field: NumberOfDraft, label: string, { step }: HallNumberRange) => (
    <InputNumber
      className="zr-hall-card-number"
      value={draft[field] === '' ? null : draft[field]}
      aria-label={label}
      {...{ step, disabled }}
      controls={false}
      onChange={(value) => onDraftChange({ [field]: toNumberOrEmpty(value) })}
    />
  );
  const { top_type_amount, top_type_valid_days, sort_order } = options.numbers;

  return (
    <SettingsDialog
      title={editingType ? '编辑置顶卡' : '添加置顶卡'}
      saving={saving}
      canSave={canSave && editable && !isMisplaced}
      onSave={onSave}
      onCancel={() => {
        // The picker is drawn inside this dialog, so while it is open a cancel that arrives here
        // is ignored; otherwise the editor could close beneath it.
        if (!picking) leave();
      }}
    >
      <HallSettingRow title="置顶卡类型">
        <Input
          value={draft.name}
          aria-label="置顶卡类型"
          placeholder="请输入置顶卡类型"
          maxLength={options.text.top_type_name.max_length}
          disabled={disabled}
          onChange={(event) => onDraftChange({ name: event.target.value })}
        />
      </HallSettingRow>
      <HallNavigationRow
        title="皮肤"
        label="查看置顶卡皮肤"
        value={skinName}
        disabled={saving}
        onClick={() => setPicking(true)}
      />
      {isMisplaced && (
        <p className="zr-hall-card-alert" role="alert">
          新人置顶动效仅适用于新人卡，请选择其他皮肤。
        </p>
      )}
      <HallSettingRow
        title="数量"
        hint="每档最大生效数量，不是发放张数"
        error={rangeError('amount', top_type_amount)}
      >
        {number('amount', '每档最大生效数量', top_type_amount)}
      </HallSettingRow>
      <HallSettingRow title="时间" error={rangeError('validDays', top_type_valid_days)}>
        {number('validDays', '有效天数', top_type_valid_days)}
        <span className="zr-hall-card-unit">天</span>
      </HallSettingRow>
      <div className="zr-hall-card-more">
        <HallSubAccordion
          id="more"
          title="高级设置"
          open={showsMore}
          onToggle={() => setShowsMore(!showsMore)}
        >
          <HallSettingRow title="权重/任务值">
            <Select
              className="zr-hall-card-weight"
              aria-label="置顶卡权重"
              value={draft.weight ? formatTwoDecimals(draft.weight) : undefined}
              placeholder={weights.length ? '请选择' : '请先配置任务分值'}
              options={weightOptions(weights, draft.weight)}
              disabled={disabled || !weights.length}
              onChange={(weight: string) => onDraftChange({ weight })}
            />
          </HallSettingRow>
          <HallSettingRow title="排序值" error={rangeError('sortOrder', sort_order)}>
            {number('sortOrder', '排序值', sort_order)}
          </HallSettingRow>
          <HallSettingRow title="启用状态">
            <Switch
              checked={draft.enabled}
              aria-label="启用状态"
              disabled={disabled}
              onChange={(enabled) => onDraftChange({ enabled })}
            />
          </HallSettingRow>
        </HallSubAccordion>
      </div>
      {picking && (
        <HallTopCardSkinPicker
          groupNo={groupNo}
          repository={repository}
          currentId={draft.effectSkinId}
          currentSkin={skin}
          boundId={boundId || undefined}
          boundSkin={boundSkin}
          disabled={disabled}
          allowNewcomerEffects={isNewcomer}
          onClose={() => setPicking(false)}
          onSelect={(chosen) => onDraftChange({ effectSkinId: chosen?.skin_id ?? '', effectSkin: chosen })}
        />
      )}
    </SettingsDialog>
  );
}

/** A weight that the lineup no longer has stays with its type, but nobody can choose it anew. */
function weightOptions(weights: string[], current: string) {
  // The value stays as it is in the list and only the label is shortened. The Select's own value
  // has two decimals, as taskWeights gives them, and the two must be the same string for the
  // choice to be found: "5.00" is the value, "5" the label.
  const options = weights.map((value) => ({ value, label: plainNumberText(value), disabled: false }));
  // Compared as numbers, so "5" and "5.00" are the same weight and no second option appears. An
  // empty weight adds nothing either.
  if (!current || weights.some((weight) => isSameWeight(weight, current))) return options;
  const label = `原权重 ${plainNumberText(current)}（当前任务分值中已不存在）`;
  // Written with two decimals like the Select's value, so that the old weight finds this label
  // instead of showing as bare text.
  return [{ value: formatTwoDecimals(current), label, disabled: true }, ...options];
}

/** The record of the skin that the type has stored. Without it the type keeps its skin all the same. */
function useBoundSkin(
  groupNo: string,
  repository: Pick<HallApiClient, 'getTopCardSkin'>,
  type: HallTopCardType | undefined,
): HallTopCardSkin | undefined {
  const [skin, setSkin] = useState<HallTopCardSkin>();
  // Two strings rather than the type itself go into the dependencies, so a new object with the
  // same id and release doesn't fetch again.
  const { effect_skin_id: id = '', effect_skin_release_version: release = '' } = type ?? {};
  useEffect(() => {
    let gone = false;
    // Cleared before the request, or the former skin's record would be taken for the new one until
    // the answer comes.
    setSkin(undefined);
    if (!id) return;
    // A failure is swallowed on purpose of the fallback: the record stays undefined, and the
    // editor shows its placeholder name and uses the stored release.
    repository.getTopCardSkin(groupNo, id, release).then(
      (found) => {
        // An answer that comes after the id, release or group has changed, or after the editor has
        // closed, is dropped; a slow early answer could otherwise overwrite a later one.
        if (!gone) setSkin(found);
      },
      () => {},
    );
    return () => {
      gone = true;
    };
  }, [groupNo, repository, id, release]);
  return skin;
}
