/*
 * Draws the rows for the `repair_queue` group through the builders of `queueRows`. The rows are
 * independent except for one limit: the number of places for speed may not exceed the size of the
 * queue, which is read from `expected` so that a size still being saved counts already.
 */
import { hallCapabilityNote } from '../kit/rules';
import { type QueuePanelProps, queueRows } from './panel';

const fromStart = { prefix: '麦序开始后', description: '以本轮麦序开始时间为基准，填写开始后的分钟数' };

/** How places are given up and filled again. */
export function HallRepairRulesPanel(props: QueuePanelProps<'repair_queue'>) {
  const { expected, options } = props;
  const { toggle, whole, value: decimal } = queueRows('repair_queue', props);
  const { minute, queue_size, speed_priority_count } = options.numbers;
  // If the service allows up to 10 and the queue size is being changed from 8 to 5, the limit is 5
  // at once. This only narrows the field; lowering the queue size does not rewrite a stored count
  // above it.
  const speedMax = Math.min(speed_priority_count.max, expected.queue_size);
  return (
    <>
      {whole('任务取排时间', 'task_cancel_minute', 'repair.task_cancel_minute', minute, fromStart)}
      {whole('普通取排时间', 'normal_cancel_minute', 'repair.normal_cancel_minute', minute, fromStart)}
      {toggle('取麦序顺延', 'queue_delay_enabled', 'repair.delay')}
      {whole('排麦人数', 'queue_size', 'repair.queue_size', queue_size)}
      {toggle('手速置顶开关', 'speed_priority_enabled', 'repair.speed', {
        accented: true,
        description: hallCapabilityNote(options, 'speed_priority'),
      })}
      {whole(
        '手速置顶人数',
        'speed_priority_count',
        'repair.speed_count',
        { ...speed_priority_count, max: speedMax },
        { depends: true },
      )}
      {decimal('手速任务值', 'speed_priority_task_value', 'repair.speed_value', { depends: true })}
      {toggle('随机取手速', 'random_speed_pick_enabled', 'repair.random_speed', { depends: true })}
      {toggle('启用超时任务补排', 'repair_limit_enabled', 'repair.limit', { accented: true })}
      {whole(
        '任务补排开始分钟',
        'repair_deadline_minute',
        'repair.task_at',
        { ...minute, max: 59 },
        {
          description: '目标小时的第几分钟；此前免费，达到该分钟后补排会自动附加任务',
          depends: true,
        },
      )}
      {decimal('任务补排任务值', 'overdue_repair_task_value', 'repair.overdue', { depends: true })}
    </>
  );
}
