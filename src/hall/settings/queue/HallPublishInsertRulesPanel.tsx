/*
 * Draws the rows for the `publish_insert` group, whose times limit one another. Controls show the
 * stored rules from `value`, while the limits come from `expected`, which already includes writes
 * on their way. So a field is bounded by what its neighbours are about to be, not by what they
 * were. `publishBounds` works out those limits, and `insertionChanges` keeps the deadline within
 * them when insertion is switched on.
 */
import type { RouteContext } from '../../../base/Service/Route';
import { HallSelectRow } from '../kit/rows';
import { HallTaskValueListEntry } from '../tasks/HallTaskValueListEntry';
import { type QueuePanelProps, queueRows } from './panel';
import { insertionChanges, publishBounds } from './publishBounds';

/**
 * Keyed by plain `string` so that a value without a label can be looked up too.
 */
const insertTypes: Record<string, string> = {
  max_task_value: '最大任务值插队',
  min_task_value: '最低任务值插队',
  none: '没有插队',
  double_min_task_value: '最低任务翻倍插队',
  min_task_plus_task_value: '最低任务+任务插队',
};

/**
 * A type without a label here is shown as its raw value instead of as a blank.
 */
export function insertTypeLabel(value: string): string {
  return insertTypes[value] ?? value;
}

/** When sign-up opens and closes, and how one gets ahead of others. */
export function HallPublishInsertRulesPanel(
  props: QueuePanelProps<'publish_insert'> & { context: RouteContext },
) {
  const { context, value, expected, options, editable, saving, onUpdate } = props;
  const rules = value.publish_insert;
  const { toggle, whole, value: decimal, isHidden } = queueRows('publish_insert', props);
  // With start 48, duration 10, insertion on and deadline 20, the start may go up to 59, the
  // duration up to 19 (one below the deadline), and the deadline from 11 to 71 (119 − 48). With
  // insertion off, the deadline no longer limits the other two.
  const { startMax, startHint, durationMax, deadlineMin, deadlineMax } = publishBounds(expected);
  const { minute } = options.numbers;
  // `none` can't be picked: switching insertion off has its own row. A stored `none` leaves the
  // select without a value.
  const offered = options.enums.insert_type.filter((type) => type !== 'none');
  return (
    <>
      {toggle('打指定人', 'fight_enabled', 'publish.fight')}
      <HallTaskValueListEntry
        context={context}
        value={rules.task_assignment}
        options={options}
        editable={editable}
        loading={saving('publish.task_assignment')}
        concurrencyToken={value.version}
        onSave={(list, token) =>
          onUpdate(
            { key: 'publish.task_assignment', title: '任务分值配置', typedStays: true },
            { task_assignment: list },
            true,
            token,
          )
        }
      />
      {toggle('发麦序@所有人', 'mention_all_on_publish', 'publish.mention_all', {
        description: '开启后，实际排麦开放时发送“@所有人”通知；不发布完整麦序列表',
      })}
      {whole(
        '麦序开始时间',
        'publish_start_minute',
        'publish.start',
        { ...minute, min: 0, max: startMax },
        {
          rangeHint: startHint,
          description: '填写目标小时前一小时的开放分钟；例如 13 点档填 48 分，会在 12:48 开放报名',
        },
      )}
      {whole(
        '报名持续时长',
        'publish_end_minute',
        'publish.end',
        { ...minute, min: 1, max: durationMax },
        {
          prefix: '麦序开始后',
          description: `填写开放后的报名持续时长；按当前开始时间最多 ${durationMax} 分钟`,
        },
      )}
      {toggle('插队开关', 'insert_enabled', 'publish.insert', {
        accented: true,
        // Switching on may send the deadline along. With start 48, duration 30 and a stored
        // deadline of 20, the range is 31 to 71, so 31 goes out in the same write. Switching off
        // sends the flag alone and leaves the deadline stored.
        changes: (on) => insertionChanges(expected, on),
      })}
      {whole(
        '插队截止时长',
        'insert_deadline_minute',
        'publish.insert_deadline',
        { ...minute, min: deadlineMin, max: deadlineMax },
        {
          prefix: '麦序开放后',
          description: `从报名开放时间起算，必须晚于报名截止；当前可填 ${deadlineMin}–${deadlineMax} 分钟`,
          depends: true,
        },
      )}
      <HallSelectRow
        title="插队类型"
        hidden={isHidden('insert_type', true)}
        value={rules.insert_type === 'none' ? undefined : rules.insert_type}
        options={offered.map((type) => ({ value: type, label: insertTypeLabel(type) }))}
        disabled={!editable}
        loading={saving('publish.insert_type')}
        onChange={(next) => {
          const type = offered.find((other) => other === next);
          // The lookup turns the select's value back into one of the offered types; anything else
          // sends nothing. No `rethrow` is asked for, as the row has no use for the failure.
          if (type) void onUpdate({ key: 'publish.insert_type', title: '插队类型' }, { insert_type: type });
        }}
      />
      {decimal('任务值', 'task_value', 'publish.task_value')}
      {decimal('插队最低值', 'insert_min_value', 'publish.insert_min', { depends: true })}
      {toggle('截止后不更新任务', 'stop_task_update_after_deadline', 'publish.stop_update')}
      {toggle('任务累积', 'task_accumulation_enabled', 'publish.accumulation')}
    </>
  );
}
