import type { PeriodPreset } from '../../base/Utils/calendar';
import { formatDecimalText } from '../../base/Utils/decimals';
import {
  type DataCenterMetricValue,
  type DataCenterRecord,
  type DataCenterStatisticCard,
  type DataCenterTable,
  FactSource,
  type MetricDefinition,
} from '../core/records/dataCenter';

/** How metrics, their values and what produced them are written. */

export const METRIC_UNIT_LABELS: Record<string, string> = {
  cny: '元',
  point: '积分',
  count: '次',
  record: '条',
};

const METHOD_LABELS: Record<string, string> = {
  numeric_sum: '数值合计',
  group_sum: '分组统计',
  text: '文本',
};

const SOURCE_LABELS: Record<string, string> = {
  'hall.mic-session.complete': '完成麦序',
  [FactSource.settledHour]: '麦序结算',
  'hall.report.create': '提交报备',
  [FactSource.report]: '提交新版报备',
  'hall.statistic.record': '聊天关键字统计',
  [FactSource.task]: '完成任务',
  [FactSource.manual]: '人工统计补录',
};

const CORRECTION_LABELS: Record<string, string> = {
  manual_create: '人工新增',
  manual_replace: '人工调整',
  manual_revoke: '人工撤销',
  replace: '业务修正',
  revoke: '业务撤销',
  transfer: '业务转移',
};

export const DATA_CENTER_PERIOD_PRESETS: [PeriodPreset, string][] = [
  ['today', '今日'],
  ['yesterday', '昨日'],
  ['week', '本周'],
  ['lastWeek', '上周'],
  ['month', '本月'],
  ['lastMonth', '上月'],
];

/** What the overview shows as long as the service hasn't named any. */
const BUILT_IN_METRICS = [
  { key: 'normal_mic', name: '普通麦序' },
  { key: 'host_mic', name: '主持麦序' },
  { key: 'black_mic', name: '黑麦' },
  { key: 'all_mic', name: '全麦' },
  { key: 'lights_out', name: '收光' },
];

export const sourceTypeLabel = (type: string | undefined) =>
  SOURCE_LABELS[type?.trim() ?? ''] ?? (type?.trim() || '业务记录');

export const correctionTypeLabel = (type: string) => CORRECTION_LABELS[type] ?? type;

type Labelled = Pick<
  MetricDefinition,
  'key' | 'name' | 'unit' | 'business_unit' | 'status' | 'snapshot_status'
>;

/** The name with its unit and whatever is wrong with it. */
export function metricLabel({ key, name, unit, business_unit, status, snapshot_status }: Labelled): string {
  const known = METRIC_UNIT_LABELS[business_unit ?? ''];
  const notes = [known ?? unit, status === 'inactive' && '已停用'];
  if (snapshot_status === 'missing' || snapshot_status === 'partial') notes.push('快照缺失');
  else if (snapshot_status === 'unit_unknown' && !known) notes.push('单位未知');
  const said = notes.filter(Boolean);
  return (name.trim() || key) + (said.length ? `（${said.join('；')}）` : '');
}

/** By what the fact itself remembers: the metric may be called otherwise by now. */
export function recordMetricLabel(record: DataCenterRecord): string {
  const { metric_key, metric_name_snapshot, original_keyword, business_unit_snapshot, snapshot_status } =
    record;
  return metricLabel({
    key: metric_key,
    name: metric_name_snapshot?.trim() || original_keyword?.trim() || metric_key,
    business_unit: business_unit_snapshot ?? '',
    snapshot_status,
  });
}

export function recordValueText({ text_value, numeric_value, metric_unit_snapshot: unit }: DataCenterRecord) {
  if (text_value?.trim()) return text_value;
  return formatDecimalText(numeric_value || '0') + (!unit || unit === '次' ? '' : unit);
}

/** The value as whoever changes it types it. */
export const currentValueOf = ({
  statistic_method,
  text_value,
  raw_value,
  numeric_value,
}: DataCenterRecord) => (statistic_method === 'text' ? text_value || raw_value : (numeric_value ?? ''));

/** Hours are corrected as a whole, never one fact of them. */
export const isSettledHourFact = ({ source_type, metric_key, slot_id }: DataCenterRecord) =>
  source_type === FactSource.settledHour &&
  (metric_key === 'normal_mic' || metric_key === 'host_mic') &&
  !!slot_id;

export interface MetricColumn {
  id: string;
  name: string;
  definition: MetricDefinition;
}

/** Metrics that would read the same are told apart by how they count. */
export function metricColumns(definitions: MetricDefinition[]): MetricColumn[] {
  const labels = definitions.map(metricLabel);
  return definitions.map((definition, index) => {
    const label = labels[index]!;
    const { column_id, key, method = '' } = definition;
    const twice = labels.indexOf(label) !== labels.lastIndexOf(label);
    const name = twice ? `${label} · ${METHOD_LABELS[method] ?? method}` : label;
    return { id: column_id ?? key, name, definition };
  });
}

export function valueInColumn(values: DataCenterMetricValue[], { id }: MetricColumn) {
  return values.find(({ column_id, key }) => (column_id ?? key) === id);
}

/** What a cell adds up: texts are only counted. */
export function countedValue(value: DataCenterMetricValue | undefined, { method }: MetricDefinition): string {
  return (method === 'text' ? value?.record_count : value?.numeric_value) || '0';
}

export function summaryCellText(value: DataCenterMetricValue | undefined, definition: MetricDefinition) {
  // The head of the column names the unit.
  return value ? formatDecimalText(countedValue(value, definition)) : '0';
}

type Card = DataCenterStatisticCard;

/** Old records have kept no name for these two. */
function builtInMetricName({ key, name, snapshot_status }: Card): string {
  if (snapshot_status !== 'missing' || name.trim() || !['normal_mic', 'host_mic'].includes(key)) return '';
  return BUILT_IN_METRICS.find((metric) => metric.key === key)!.name;
}

export function metricLabelForColumn(card: Card, definitions: MetricDefinition[]): string {
  const found = definitions.find(
    ({ column_id, key }) => card.column_id && column_id === card.column_id && key === card.key,
  );
  return metricLabel({
    ...card,
    business_unit: found?.business_unit,
    snapshot_status: found ? card.snapshot_status : 'missing',
  });
}

export interface OverviewCard {
  key: string;
  name: string;
  hint?: string;
  /** Nothing before there is a sum. */
  card?: Card;
}

/** What the service sums up; before that, what the hall counts, without numbers. */
export function overviewCards(
  table: DataCenterTable | undefined,
  definitions: MetricDefinition[],
  isLoading: boolean,
): OverviewCard[] {
  const { statistic_cards: sums, cards } = table?.overview ?? {};
  if (sums) {
    return sums.filter(isSummed).map((card) => {
      const builtIn = builtInMetricName(card);
      return {
        key: card.column_id ?? card.key,
        name: builtIn || metricLabelForColumn(card, table!.metric_definitions),
        hint: builtIn
          ? '历史记录未保存指标名称或单位快照；此处按内置指标标识显示固定中文名，不表示统计值缺失。'
          : undefined,
        card,
      };
    });
  }
  if (cards?.length)
    return cards.map((card) => ({ key: card.key, name: card.name.trim() || card.key, card }));
  const counted = definitions.filter(({ source = '' }) => ['mic', 'report', 'custom'].includes(source));
  if (!counted.length) return BUILT_IN_METRICS;
  // What comes in a moment stands there already, and nothing else.
  return isLoading ? counted.filter(isSummed) : counted;
}

/** Tasks have no card among the sums. */
const isSummed = ({ key }: { key: string }) => key !== 'task_completed';

const arrows: Record<string, 'arrowup' | 'arrowdown' | undefined> = { up: 'arrowup', down: 'arrowdown' };

/** Nothing where nothing has changed, whatever the service calls that. */
export const changeArrow = ({ comparable, change_percent, change_direction = '' }: Card) =>
  comparable && change_percent ? arrows[change_direction] : undefined;

export function changeText({ comparable, change_percent, change_direction }: Card): string {
  if (!comparable || !change_percent) return '较昨日 --';
  const sign = { up: '+', down: '-' }[change_direction ?? ''] ?? '';
  return `较昨日 ${sign}${formatDecimalText(change_percent, { absolute: true })}%`;
}

export const memberDisplayName = (name: string | null | undefined, uid: string, mayIdentify: boolean) =>
  name?.trim() || (mayIdentify ? uid : '未命名成员');
