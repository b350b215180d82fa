/*
 * Checks how a rule is cleaned before it is validated, how an edit is put on top of rules saved
 * meanwhile, and how nulls are dropped. The first three tests build their rules with one helper,
 * so each states only what differs from a common percentage rule.
 */
import { expect, test } from 'vitest';
import type { BenefitRule, RuleCalculation } from '../../core/records/benefitRules';
import { validateBenefitRule } from '../ruleChecks';
import { emptyCalculation, newBenefitRule, normalizeBenefitRule } from '../ruleModel';
import { cleanRule, rebasedRules } from './ruleDraft';

const catalogue = [
  {
    key: 'gifts',
    name: '礼物',
    business_unit: 'point',
    method: 'numeric_sum',
    authority_profile: 'report_submission',
  },
];

/**
 * The given members are spread last and replace the defaults whole; lists are not merged.
 */
const rule = (calculation: Partial<RuleCalculation>): BenefitRule => ({
  ...newBenefitRule(0),
  category: 'lights_out',
  settlement_type: 'single',
  settlement_method: 'percentage',
  settlement_cycle: 'daily',
  settlement_value: ' 10% ',
  calculation: {
    ...emptyCalculation(),
    scope: 'period',
    input_metric_key: 'gifts',
    input_binding: { metric_key: 'gifts', source: 'report_submission', unit: 'point', method: 'numeric_sum' },
    input_cny_per_unit: '0.1',
    ...calculation,
  },
});

test('blanks that were pasted along are no fault', () => {
  const pasted = rule({
    input_cny_per_unit: ' 0.25\t',
    reward_group: 'bonus ',
    conditions: [{ metric_key: 'gifts', operator: 'gte', value: '100 ' }],
  });
  // Shows that the blanks do matter to validation; without this line the next one would prove
  // little about cleanRule.
  expect(validateBenefitRule(pasted, catalogue)).not.toBe('');
  expect(validateBenefitRule(cleanRule(pasted), catalogue)).toBe('');
});

test('a damaged calculation can be opened, to be mended', () => {
  // The cast puts a string where a list belongs. Cleaning must neither throw on it nor hide it, so
  // that validation can report it.
  const damaged = rule({ conditions: 'gifts>1' as never });
  expect(validateBenefitRule(cleanRule(damaged), catalogue)).toBe('自动计算条件数据无效，请重新编辑后保存');
});

test('a rule that is open without a change takes the place of what a colleague made of it, and says so', () => {
  const [open, other] = [rule({}), rule({})];
  const changed = { ...open, settlement_value: '20%' };
  // Nothing was edited here, so only the open rule counts as written.
  const rebase = (now: BenefitRule[]) => rebasedRules([open, other], [open, other], now, open.rule_no);
  expect(rebase([changed, other])).toEqual({ rules: [open, other], overtaken: 'changed' });
  // The deleted rule comes back at the end, behind those that are still there.
  expect(rebase([other])).toEqual({ rules: [other, open], overtaken: 'deleted' });
  expect(rebase([open, { ...other, settlement_value: '20%' }]).overtaken).toBe('');
  // A service may leave out what holds nothing.
  expect(rebase([{ ...open, related_requirement: undefined }, other]).overtaken).toBe('');
});

test('a rule goes back without the nulls that it came with', () => {
  // The tier of 0 has to survive: null is what goes, not everything falsy.
  const calculation = { tier: 0, conditions: null, staircase: { start: '1', cap: null } };
  const rule = { rule_no: 'a', related_requirement: null, calculation } as unknown as BenefitRule;
  expect(normalizeBenefitRule(rule)).toEqual({
    rule_no: 'a',
    calculation: { tier: 0, conditions: [], staircase: { start: '1' } },
  });
});
