// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../../base/Components/Look/toast';
import type { HallApiClient } from '../../core/api/HallApiClient';
import type { BenefitRuleSet } from '../../core/records/benefitRules';
import { DEFAULT_BENEFIT_RULE_OPTIONS, newBenefitRule } from '../ruleModel';
import { BenefitRulesVM } from './BenefitRulesVM';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a save that the line has swallowed locks nobody in, and is the same one when it is tried again', async () => {
  const rule = newBenefitRule(0);
  const set = { group_no: 'g', version: '1', permissions: { can_edit: true }, rules: [rule] };
  const ids: (string | undefined)[] = [];
  const replaceBenefitRules: HallApiClient['replaceBenefitRules'] = (_no, _base, rules, id) => {
    ids.push(id);
    return ids.length === 1
      ? new Promise(() => {})
      : Promise.resolve({ ...set, version: '2', rules } as never);
  };
  const vm = new BenefitRulesVM({
    getBenefitRules: async () => set as unknown as BenefitRuleSet,
    getBenefitRuleOptions: async () => DEFAULT_BENEFIT_RULE_OPTIONS,
    getDataCenterMetricDefinitions: async () => ({ items: [] }),
    replaceBenefitRules,
  } as unknown as HallApiClient);
  const told = vi.spyOn(toast, 'error').mockReturnValue(undefined as never);
  vi.spyOn(toast, 'success').mockReturnValue(undefined as never);
  vm.selectHall('g');
  await vi.advanceTimersByTimeAsync(0);
  vm.edit(rule);
  vm.confirmEditor(rule);
  await vi.advanceTimersByTimeAsync(15_000);
  expect([vm.submitting, !!vm.editor, told.mock.calls.length]).toEqual([false, true, 1]);
  vm.confirmEditor(rule);
  await vi.advanceTimersByTimeAsync(0);
  expect(vm.editor).toBeUndefined();
  expect(ids[1]).toBe(ids[0]);
});
