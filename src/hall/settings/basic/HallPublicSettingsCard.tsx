/*
 * Shows two cards, one for joining a group and one for leaving it, with a switch for the notice
 * and the text that goes with it. Both controls write through onUpdate with one changed field and
 * a version, and what they show comes back through value. The card itself holds only the list of
 * switches whose write is still running.
 */
import { useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { hallErrorText } from '../../core/api/HallApiError';
import type { Version } from '../../core/records/common';
import type {
  HallLengthRange,
  HallPublicFields,
  HallPublicSetting,
  HallSettingsOptions,
} from '../../core/records/settings';
import { HallInlineTextField } from '../kit/HallInlineTextField';
import { HallSwitchRow } from '../kit/rows';
import { isHallFieldVisible } from '../kit/rules';
import './hallPublicSettingsCard.css';

export interface HallPublicSettingsCardProps {
  value: HallPublicSetting;
  options: HallSettingsOptions | undefined;
  editable: boolean;
  onUpdate: (changes: Partial<HallPublicFields>, version: Version) => Promise<unknown>;
}

/**
 * The const assertion keeps the field names as literals, so that the lookups in value and in the
 * options are checked by type.
 */
const cards = [
  {
    heading: '进群设置',
    toggle: { field: 'member_join_notice_enabled', title: '进群提醒' },
    text: { field: 'welcome_text', title: '进群欢迎词', fallback: '欢迎加入本群' },
  },
  {
    heading: '退群设置',
    toggle: { field: 'member_leave_notice_enabled', title: '退群提醒' },
    text: { field: 'member_leave_notice_text', title: '退群提醒词', fallback: '退出群聊' },
  },
] as const;

/** What everybody is told when somebody enters or leaves. */
export function HallPublicSettingsCard(props: HallPublicSettingsCardProps) {
  const { value, options, editable, onUpdate } = props;
  // A list, since both switches can be waiting at once; the updater functions keep one from
  // undoing the other's entry.
  const [switching, setSwitching] = useState<string[]>([]);
  const flip = async (field: keyof HallPublicFields, on: boolean) => {
    setSwitching((fields) => [...fields, field]);
    try {
      // A failure is told and not thrown on, so the field leaves the list below either way.
      await onUpdate({ [field]: on }, value.version);
    } catch (failure) {
      toast.error(hallErrorText(failure));
    }
    setSwitching((fields) => fields.filter((other) => other !== field));
  };

  return cards.map(({ heading, toggle, text }) => {
    // Without options the range is 1 to 255, and a min_length of 0 is raised to 1. An empty stored
    // text shows the fallback, which isn't written by merely entering and leaving the field.
    const range: HallLengthRange | undefined = options?.text[text.field];
    return (
      <div key={heading} className="zr-hall-public-card">
        <h5>{heading}</h5>
        <HallSwitchRow
          title={toggle.title}
          checked={value[toggle.field]}
          disabled={!editable}
          loading={switching.includes(toggle.field)}
          onChange={(on) => flip(toggle.field, on)}
        />
        <HallInlineTextField
          title={text.title}
          value={value[text.field] || text.fallback}
          placeholder={`请输入${text.title}`}
          concurrencyToken={value.version}
          minLength={Math.max(1, range?.min_length ?? 1)}
          maxLength={range?.max_length ?? 255}
          disabled={!editable}
          shown={
            value[toggle.field] && isHallFieldVisible(options, { public: value }, `public.${text.field}`)
          }
          onSave={(next, version) => onUpdate({ [text.field]: next }, version)}
        />
      </div>
    );
  });
}
