/*
 * Pins the exact wording that ruleTexts gives for cycles, calculation summaries, pending reasons
 * and workbook percentages. The rules start from newBenefitRule(0) and override just the fields a
 * case is about, so a changed default can alter these results too.
 */
import { expect, test } from 'vitest';
import type { BenefitRule } from '../core/records/benefitRules';
import {
  DEFAULT_BENEFIT_RULE_OPTIONS,
  emptyCalculation,
  newBenefitRule,
  settledHourBinding,
} from './ruleModel';
import { benefitRuleRows, calculationPendingText, calculationSummaryText, ruleCycleLabel } from './ruleTexts';

/**
 * The fields are spread last, so that they win over the defaults.
 */
const rule = (fields: Partial<BenefitRule>): BenefitRule => ({ ...newBenefitRule(0), ...fields });
const overnight = (start_hour: number, end_hour: number) =>
  rule({
    category: 'overnight_mic',
    qualification_window: { kind: 'overnight', overnight: { start_hour, end_hour } },
  });

// A hour of 0 is a real bound and prints as 00:00, while 0.5 is no whole hour and makes the window
// count as unconfigured. The last two rules have no cycle, so their category decides the text.
test.each([
  [rule({ settlement_cycle: 'weekly_wednesday' }), '周三'],
  [overnight(0, 8), '通宵资格窗口（00:00-08:00）'],
  [overnight(0.5, 8), '通宵资格窗口（待配置时段）'],
  [rule({ category: 'acquisition' }), '新人首次资格窗口（待配置）'],
  [rule({ category: 'normal_mic' }), '资格窗口待配置'],
])('the cycle of rule %#', (shown, label) => {
  expect(ruleCycleLabel(shown)).toBe(label);
});

test('a calculation in one line, and what it still lacks', () => {
  const catalogue = [{ key: 'normal_mic', name: '普通麦序' }];
  const hourly = rule({
    category: 'normal_mic',
    settlement_type: 'single',
    settlement_method: 'formula',
    settlement_value: 'X*h',
    settlement_cycle: 'daily',
    calculation: {
      ...emptyCalculation(),
      condition_mode: 'any',
      input_metric_key: 'normal_mic',
      input_binding: settledHourBinding('normal_mic'),
    },
  });
  expect(calculationSummaryText(hourly, catalogue)).toBe(
    'X：普通麦序有效小时（小时）；来源：正式排档有效整小时；档位：0（同组取最高达标档位）；条件（满足任一）：无额外门槛，仍须有有效输入',
  );
  // An empty catalogue is reported first, although the hours are missing as well.
  expect(calculationPendingText(hourly, [], false, false)).toBe('指标目录暂不可用');
  expect(calculationPendingText(hourly, catalogue, false, false)).toBe('待补齐有效小时来源');
  // The formula X*h needs a bound source for h besides the one for X.
  const hours = { hours_metric_key: 'normal_mic', hours_binding: settledHourBinding('normal_mic') };
  const bound = { ...hourly, calculation: { ...hourly.calculation!, ...hours } };
  expect(calculationPendingText(bound, catalogue, false, false)).toBe('待补齐计算配置');
  // Only condition_mode changes here, so it alone was what still kept the rule pending.
  const complete = { ...bound, calculation: { ...bound.calculation, condition_mode: 'all' as const } };
  expect(calculationPendingText(complete, catalogue, false, false)).toBeUndefined();
});

test('a percentage has one sign in the workbook', () => {
  const shares = ['10', '10%'].map((settlement_value) =>
    rule({ settlement_method: 'percentage', settlement_value }),
  );
  // The first row holds the headings and is skipped; column 6 is the settlement value.
  const [, ...rows] = benefitRuleRows(shares, DEFAULT_BENEFIT_RULE_OPTIONS);
  expect(rows.map((row) => row[6])).toEqual(['10%', '10%']);
});
