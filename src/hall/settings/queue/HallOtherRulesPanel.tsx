/*
 * Draws the rows for the `other` group of queue rules. The builders from `queueRows` tie each
 * control to a field of that group and to a write key such as `other.buy8`, and every change ends
 * in `onUpdate` from the props. The reminder text has no builder there, so its field repeats by
 * hand what the builders do: the visibility check, the loading state, the version token and a save
 * that rethrows.
 */
import { HallValueModalField } from '../kit/HallValueModalField';
import { hallCapabilityNote } from '../kit/rules';
import { type QueuePanelProps, queueRows } from './panel';

/**
 * `slot` is the prefix of three field names: `buy8` leads to `buy8_enabled`,
 * `buy8_deadline_minute` and `buy8_min_value`. Without `as const` it would be a plain `string`,
 * and the composed names would no longer type-check as fields of the group.
 */
const boughtPlaces = [
  { name: '买8', slot: 'buy8' },
  { name: '买9', slot: 'buy9' },
] as const;

/** Rounds in a row, bought places, standing in for others, and leaving for a while. */
export function HallOtherRulesPanel(props: QueuePanelProps<'other'>) {
  const { value, options, editable, saving, onUpdate } = props;
  // The settings already take the name `value`, so the builder of that name, for decimals held as
  // text, becomes `decimal`.
  const { toggle, whole, value: decimal, isHidden } = queueRows('other', props);
  const { minute, report_return_minutes, report_concurrent_limit, report_per_user_limit } = options.numbers;
  // Rows given this are hidden while `isHallFieldVisible` rejects their field; rows without it are
  // shown in any case.
  const depends = { depends: true };
  return (
    <>
      {toggle('连排开关', 'continuous_queue_enabled', 'other.continuous', {
        accented: true,
        description: hallCapabilityNote(options, 'continuity'),
      })}
      {toggle('任务连排', 'task_continuous_enabled', 'other.task_continuous', depends)}
      {toggle('手速连排', 'normal_continuous_enabled', 'other.normal_continuous', depends)}
      {boughtPlaces.map(({ name, slot }) => [
        toggle(name, `${slot}_enabled`, `other.${slot}`, {
          accented: true,
          description: hallCapabilityNote(options, 'bought_slot'),
        }),
        whole('截止时间', `${slot}_deadline_minute`, `other.${slot}_deadline`, minute, {
          prefix: '麦序开始后',
          inputLabel: `${name}截止时间`,
          description: '以档期开始时间为基准，填写开始后的分钟数',
          ...depends,
        }),
        decimal('任务最低值', `${slot}_min_value`, `other.${slot}_min`, {
          inputLabel: `${name}任务最低值`,
          ...depends,
        }),
      ])}
      {toggle('是否可以代排麦', 'substitution_enabled', 'other.substitution')}
      {toggle('是否可以转麦序', 'queue_transfer_enabled', 'other.transfer')}
      {toggle('离场/返场', 'report_return_enabled', 'other.report_return', { accented: true })}
      {whole('离场有效时间', 'report_return_minutes', 'other.return_minutes', report_return_minutes, depends)}
      {whole(
        '同时离场人数上限',
        'report_concurrent_limit',
        'other.concurrent',
        report_concurrent_limit,
        depends,
      )}
      {whole(
        '每日每人离场次数上限',
        'report_per_user_limit',
        'other.per_user',
        report_per_user_limit,
        depends,
      )}
      {!isHidden('report_reminder_text', true) && (
        <HallValueModalField
          title="离场提醒词"
          value={value.other.report_reminder_text}
          maxLength={options.text.report_reminder_text.max_length}
          multiline
          disabled={!editable}
          loading={saving('other.reminder')}
          concurrencyToken={value.version}
          onSave={(text, token) =>
            onUpdate(
              { key: 'other.reminder', title: '离场提醒词', typedStays: true },
              { report_reminder_text: text },
              true,
              token,
            )
          }
        />
      )}
      {toggle('离场超时自动取排', 'report_auto_cancel_enabled', 'other.auto_cancel', depends)}
    </>
  );
}
