/*
 * Pins down how the data centre words its metrics, values and changes, which typed values and
 * reasons it accepts, and how exports and page numbers are limited. The cases call plain functions
 * with small literal objects, often cast from partial ones, so a function that starts to read
 * another field may find it undefined here. Nothing is shared between the tests but one builder of
 * metric definitions.
 */
import { expect, test } from 'vitest';
import type {
  DataCenterRecord,
  DataCenterStatisticCard,
  DataCenterTable,
  MetricDefinition,
} from '../core/records/dataCenter';
import {
  isValidCorrectionReason,
  isValidReason,
  isValidRecordValue,
  isValidTextValue,
  isValidUid,
  plainRecordValue,
  reasonFault,
  recordValueFault,
} from './checks';
import {
  changeArrow,
  changeText,
  currentValueOf,
  isSettledHourFact,
  memberDisplayName,
  metricColumns,
  metricLabel,
  metricLabelForColumn,
  overviewCards,
  recordMetricLabel,
  recordValueText,
  summaryCellText,
} from './metrics';
import { exportRangeFault, pageNumbers } from './view/exportRules';

/**
 * The empty name is deliberate in effect: labels then fall back to the key, which is why some
 * expected texts below begin with k.
 */
const metric = (changes: Partial<MetricDefinition>): MetricDefinition => ({ key: 'k', name: '', ...changes });

test('the overview has the cards that the sums will have while they load, and all that is counted without them', () => {
  const definitions = ['normal_mic', 'task_completed'].map((key) =>
    metric({ key, name: key, source: 'mic' }),
  );
  // An empty name with a missing snapshot is what brings in the built-in name, here 普通麦序 for
  // normal_mic.
  const old = { key: 'normal_mic', name: '', snapshot_status: 'missing' };
  const table = { overview: { statistic_cards: [old, { key: 'task_completed', name: '任务' }] } };
  const names = (...given: Parameters<typeof overviewCards>) =>
    overviewCards(...given).map(({ name }) => name);
  // The sums win over the definitions, and the task card is left out of them.
  expect(names(table as DataCenterTable, definitions, false)).toEqual(['普通麦序']);
  expect(names(undefined, definitions, true)).toEqual(['normal_mic']);
  // Once loading is over without sums, the task metric is listed as well; while loading it is held
  // back, as no card will follow for it.
  expect(names(undefined, definitions, false)).toEqual(['normal_mic', 'task_completed']);
});

// A known business unit settles the matter: record gives 条 even with unit_unknown, while other has
// no label and an empty unit, so the unit is reported as unknown. Notes are joined in a fixed
// order, unit first.
test.each([
  [{ name: '麦序时长', business_unit: 'cny', status: 'inactive' }, '麦序时长（元；已停用）'],
  [{ business_unit: 'record', snapshot_status: 'unit_unknown' }, 'k（条）'],
  [{ business_unit: 'other', unit: '', snapshot_status: 'unit_unknown' }, 'k（单位未知）'],
  [{ name: '全麦', unit: '轮', snapshot_status: 'partial' }, '全麦（轮；快照缺失）'],
])('the metric %j reads %s', (changes, label) => {
  expect(metricLabel(metric(changes))).toBe(label);
});

test('metrics with one name are told apart, and cells count texts', () => {
  const twice = [
    metric({ name: '歌', method: 'text' }),
    metric({ key: 'b', name: '歌', method: 'numeric_sum' }),
  ];
  // Both labels read 歌, so each gets its method added; a label that occurs once stays bare.
  expect(metricColumns(twice).map(({ name }) => name)).toEqual(['歌 · 文本', '歌 · 数值合计']);
  const value = { key: 'k', numeric_value: '1234.50', record_count: '3' };
  // The first definition counts texts, so its cell takes record_count 3 and ignores the numeric
  // value of 1234.50.
  expect(summaryCellText(value, twice[0]!)).toBe('3');
  expect(summaryCellText(value, metric({ unit: '元' }))).toBe('1,234.5');
  expect(summaryCellText(undefined, metric({ unit: '元' }))).toBe('0');
});

// The sign comes from the direction and the number is made absolute, so -8.10 with down reads
// -8.1% and not with two minus signs.
test('cards tell their change, and what they don’t know', () => {
  const card = {
    key: 'k',
    name: '黑麦',
    comparable: true,
    change_percent: '-8.10',
    change_direction: 'down',
  };
  expect(changeText(card as DataCenterStatisticCard)).toBe('较昨日 -8.1%');
  expect(changeText({ ...card, comparable: false } as DataCenterStatisticCard)).toBe('较昨日 --');
  expect(changeText({ ...card, change_percent: undefined } as DataCenterStatisticCard)).toBe('较昨日 --');
  const arrows = ['down', 'flat', undefined].map((change_direction) =>
    changeArrow({ ...card, change_direction } as DataCenterStatisticCard),
  );
  expect(arrows).toEqual(['arrowdown', undefined, undefined]);
  const known = { ...card, column_id: 'c' } as DataCenterStatisticCard;
  // The definition matches on both column_id and key and lends its unit; without a match the label
  // says that the snapshot is missing, whatever the card itself holds.
  expect(metricLabelForColumn(known, [metric({ column_id: 'c', business_unit: 'count' })])).toBe(
    '黑麦（次）',
  );
  expect(metricLabelForColumn(known, [])).toBe('黑麦（快照缺失）');
  // A blank name counts as none, and without the right to identify members the uid must not show.
  expect(memberDisplayName(' ', 'u_1', false)).toBe('未命名成员');
});

// Up to 16 digits before the point and two after it pass. Leading zeros, a plus sign, exponents
// and full-width digits do not.
test.each([
  ['-0', true],
  ['0.50', true],
  ['9'.repeat(16), true],
  ['9'.repeat(17), false],
  ['00', false],
  ['1.234', false],
  ['+1', false],
  ['1e5', false],
  ['１', false],
])('the value %s', (value, valid) => {
  expect(isValidRecordValue(value, false)).toBe(valid);
});

// Full-width digits, signs and stops become plain ones before the check. A number still being
// typed, such as 12. with nothing after the point, raises no fault, and too many decimals are kept
// and reported instead of cut.
test.each([
  ['66。6', '66.6', ''],
  ['－１．５', '-1.5', ''],
  ['12。', '12.', ''],
  ['1.234', '1.234', '数值最多 16 位整数、2 位小数'],
])('a number typed as %s is read as %s', (typed, value, fault) => {
  expect(plainRecordValue(typed, false)).toBe(value);
  expect(recordValueFault(value, false)).toBe(fault);
});

// A line break at the end is tolerated, one inside the text is not.
test.each([
  ['补录\n', true, ''],
  ['补录\n昨晚', false, '原因不能包含换行'],
  ['补录\t昨晚', false, '原因不能包含控制字符'],
  ['字'.repeat(256), false, '原因最多 255 个字符'],
])('a reason that is refused says why: %j', (reason, valid, fault) => {
  expect([isValidReason(reason), reasonFault(reason)]).toEqual([valid, fault]);
});

test('texts are measured as people and the service count them', () => {
  // Each emoji takes two UTF-16 units, so 255 of them have a length of 510 and still pass:
  // characters are counted, not units.
  expect([isValidTextValue('😀'.repeat(255)), isValidTextValue('😀'.repeat(256))]).toEqual([true, false]);
  expect([isValidTextValue(' \n'), isValidTextValue('a\u0085')]).toEqual([false, false]);
  // In UTF-8 these are 498 and 501 bytes, though both stay far below 255 characters.
  expect([isValidCorrectionReason('字'.repeat(166)), isValidCorrectionReason('字'.repeat(167))]).toEqual([
    true,
    false,
  ]);
  expect([isValidCorrectionReason(' 字'), isValidUid('u_1 '), isValidUid('\ud800')]).toEqual([
    false,
    false,
    false,
  ]);
});

test('a fact shows what it has, since numbers carry no text and old ones no names', () => {
  const fact = {
    metric_key: 'normal_mic',
    statistic_method: 'numeric_sum',
    raw_value: '2',
  } as DataCenterRecord;
  // The order is label, shown text, then the value offered for editing.
  const shown = (changes: Partial<DataCenterRecord>) =>
    [recordMetricLabel, recordValueText, currentValueOf].map((text) => text({ ...fact, ...changes }));
  // The shown text loses the trailing zero, but the value to edit stays 2.50 as stored. With no
  // number at all, the text says 0 and the value to edit is empty.
  expect(shown({ numeric_value: '2.50' })).toEqual(['normal_mic', '2.5', '2.50']);
  expect(shown({ text_value: null, metric_unit_snapshot: null })).toEqual(['normal_mic', '0', '']);
  expect(shown({ statistic_method: 'text', text_value: '好' })).toEqual(['normal_mic', '好', '好']);
});

test('only a fact of a settled hour is corrected with its hour', () => {
  const fact = { source_type: 'hall.queue-segment.settle', metric_key: 'host_mic', slot_id: 's' };
  expect(isSettledHourFact(fact as DataCenterRecord)).toBe(true);
  // The source and metric still fit; the empty slot_id alone rules it out, as there is no hour to
  // open.
  expect(isSettledHourFact({ ...fact, slot_id: '' } as DataCenterRecord)).toBe(false);
});

// Beijing is eight hours ahead of UTC, so the first range runs from 1 February 00:00 to 4 March
// 00:00, exactly 31 days. The second starts a minute before that month, and the third is one
// minute longer than 31 days.
test.each([
  ['2026-01-31T16:00:00Z', '2026-03-03T16:00:00Z', ''],
  [
    '2026-01-31T15:59:00Z',
    '2026-02-01T16:00:00Z',
    '导出开始时间不能早于上一个完整自然月月初（2026-02-01 00:00）',
  ],
  ['2026-02-01T16:00:00Z', '2026-03-04T16:01:00Z', '单次导出最多支持 31 天，请缩小时间范围后重试'],
])('an export from %s to %s', (startAt, endAt, fault) => {
  expect(exportRangeFault({ startAt, endAt }, '2026-03-04')).toBe(fault);
});

// A 0 stands for a gap. Page 7 of 13 shows its two neighbours and both ends, while at either end
// the row reaches three pages inward.
test.each([
  [1, 1, [1]],
  [1, 13, [1, 2, 3, 4, 0, 13]],
  [7, 13, [1, 0, 6, 7, 8, 0, 13]],
  [13, 13, [1, 0, 10, 11, 12, 13]],
])('at page %i of %i', (page, pages, shown) => {
  expect(pageNumbers(page, pages)).toEqual(shown);
});
