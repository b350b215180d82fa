import type {
  BenefitRule,
  CalculationCondition,
  MetricBinding,
  QualificationWindow,
  RuleCalculation,
} from '../../core/records/benefitRules';
import type { WindowKind } from '../../core/records/finance';
import { normalizeCalculation } from '../ruleChecks';
import { windowKindOf } from '../ruleModel';

/** Changes of one rule while it is being edited. Its calculation always fits its type, method and value. */

const NIGHT = { start_hour: 22, end_hour: 6 };

/** A calculation without a scope is one of periods, but only where it says so does it keep its board. */
export function copyOf(rule: BenefitRule): BenefitRule {
  const copy = structuredClone(rule);
  if (copy.calculation) copy.calculation.scope ??= 'period';
  return copy;
}

export function withFittingCalculation(rule: BenefitRule, calculation = rule.calculation): BenefitRule {
  if (!calculation) {
    const { calculation: _, ...plain } = rule;
    return plain;
  }
  const { settlement_type: type, settlement_method: method, settlement_value: value } = rule;
  return {
    ...rule,
    calculation: normalizeCalculation(calculation, type || 'single', method || 'fixed_amount', value),
  };
}

const newWindow = (kind: WindowKind): QualificationWindow =>
  kind === 'overnight' ? { kind, overnight: NIGHT } : { kind };

export function withCategory(rule: BenefitRule, category: string): BenefitRule {
  const kind = windowKindOf(category);
  const { qualification_window: window, calculation, ...rest } = rule;
  if (!kind) {
    const scope = calculation?.scope === 'window' ? 'period' : calculation?.scope;
    return withFittingCalculation({ ...rest, category }, calculation && { ...calculation, scope });
  }
  return withFittingCalculation(
    {
      ...rest,
      category,
      settlement_cycle: '',
      qualification_window: window?.kind === kind ? window : newWindow(kind),
    },
    calculation && { ...calculation, scope: 'window' },
  );
}

export function withWindow(rule: BenefitRule, kind: WindowKind): BenefitRule {
  const { overnight = NIGHT } = rule.qualification_window ?? {};
  return { ...rule, qualification_window: kind === 'overnight' ? { kind, overnight } : { kind } };
}

/** What is typed stays in its field; only a number gets into the rule. */
export function withHour(rule: BenefitRule, end: 'start_hour' | 'end_hour', text: string): BenefitRule {
  const hour = Number(text);
  if (text.trim() === '' || !Number.isFinite(hour)) return rule;
  const { overnight = NIGHT } = rule.qualification_window ?? {};
  return { ...rule, qualification_window: { kind: 'overnight', overnight: { ...overnight, [end]: hour } } };
}

export function overnightError(rule: BenefitRule, hours: string[]): string {
  if (rule.category !== 'overnight_mic') return '';
  const valid = hours.every((hour) => /^\d+$/.test(hour) && Number(hour) <= 23);
  const isNight = rule.qualification_window?.kind === 'overnight';
  return isNight && valid && Number(hours[0]) !== Number(hours[1])
    ? ''
    : '通宵资格窗口开始和结束必须是不同的整点（0 至 23）';
}

const cleanBinding = (binding: MetricBinding): MetricBinding => ({
  ...binding,
  metric_key: binding.metric_key.trim(),
});

const cleanCondition = ({ binding, ...condition }: CalculationCondition): CalculationCondition => ({
  ...condition,
  metric_key: condition.metric_key.trim(),
  value: condition.value.trim(),
  ...(binding && { binding: cleanBinding(binding) }),
});

function cleanCalculation(calculation: RuleCalculation): RuleCalculation {
  const { input_binding, hours_binding, rank_binding, participation_conditions, staircase, ...rest } =
    calculation;
  const { input_cny_per_unit, reward_group, leaderboard_key, exclude_ranked_winners, ...plain } = rest;
  const texts = Object.entries({ input_cny_per_unit, reward_group, leaderboard_key })
    .map(([key, text]) => [key, text?.trim()])
    .filter(([, text]) => text);
  const { cap = '', ...steps } = staircase ?? {};
  return {
    ...plain,
    ...Object.fromEntries(texts),
    input_metric_key: rest.input_metric_key.trim(),
    hours_metric_key: rest.hours_metric_key.trim(),
    rank_metric_key: rest.rank_metric_key.trim(),
    conditions: rest.conditions.map(cleanCondition),
    ...(input_binding && { input_binding: cleanBinding(input_binding) }),
    ...(hours_binding && { hours_binding: cleanBinding(hours_binding) }),
    ...(rank_binding && { rank_binding: cleanBinding(rank_binding) }),
    ...(participation_conditions && {
      participation_conditions: participation_conditions.map(cleanCondition),
    }),
    ...(exclude_ranked_winners && { exclude_ranked_winners }),
    ...(staircase && {
      staircase: {
        ...(Object.fromEntries(
          Object.entries(steps).map(([key, text]) => [key, text.trim()]),
        ) as unknown as typeof staircase),
        ...(cap.trim() && { cap: cap.trim() }),
      },
    }),
  };
}

/** The rule as it is handed on: without blanks around its texts and without what doesn't apply. */
export function cleanRule(rule: BenefitRule): BenefitRule {
  const { qualification_window: window, calculation, ...rest } = withFittingCalculation(rule);
  return {
    ...rest,
    item_name: rest.item_name.trim(),
    minimum_requirement: rest.minimum_requirement.trim(),
    settlement_value: rest.settlement_value.trim(),
    related_project_name: rest.related_project_name?.trim() ?? '',
    related_requirement: rest.related_requirement?.trim() ?? '',
    ...(windowKindOf(rest.category) && window && { qualification_window: structuredClone(window) }),
    ...(calculation && { calculation: cleanCalculation(calculation) }),
  };
}
