import { contentText } from '../../../base/Utils/jsonValues';
import type { BenefitRule, QualificationWindow, RuleCalculation } from '../../core/records/benefitRules';
import type { WindowKind } from '../../core/records/finance';
import { normalizeCalculation } from '../ruleChecks';
import { isPlainObject, leavingOut, windowKindOf } from '../ruleModel';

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

/** Blanks come along with whatever is pasted. What an older version has stored may have any form. */
function trimmed<Value>(value: Value): Value {
  if (typeof value === 'string') return value.trim() as Value;
  if (Array.isArray(value)) return value.map(trimmed) as Value;
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, trimmed(inner)])) as Value;
}

function cleanCalculation(calculation: RuleCalculation): RuleCalculation {
  const clean = trimmed(calculation);
  for (const key of ['input_cny_per_unit', 'reward_group', 'leaderboard_key'] as const)
    if (!clean[key]) delete clean[key];
  if (!clean.exclude_ranked_winners) delete clean.exclude_ranked_winners;
  if (!clean.staircase?.cap) delete clean.staircase?.cap;
  return clean;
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

const isEmpty = (member: unknown) => !member || (Array.isArray(member) && member.length === 0);

/** A service may leave out what holds nothing: the rule is the same. */
const contentOf = ({ sort_order: _, ...content }: BenefitRule) => contentText(leavingOut(content, isEmpty));

/**
 * Puts what somebody has written (`mine`, begun on `before`) on top of what others have saved meanwhile. `overtaken`
 * says whether they have touched one of the same rules. The one that is `open` will be saved as it stands there, also
 * when nothing in it was changed. `sent` is what the same person has sent before without hearing whether it was stored:
 * it isn't the work of others.
 */
export function rebasedRules(
  before: readonly BenefitRule[],
  mine: readonly BenefitRule[],
  now: readonly BenefitRule[],
  open: string,
  sent = before,
): { rules: BenefitRule[]; overtaken: 'changed' | 'deleted' | '' } {
  const textsIn = (rules: readonly BenefitRule[]) =>
    new Map(rules.map((rule) => [rule.rule_no, contentOf(rule)]));
  const [old, current, own] = [textsIn(before), textsIn(now), textsIn(sent)];
  const written = mine.filter((rule) => rule.rule_no === open || old.get(rule.rule_no) !== contentOf(rule));
  const known = written.filter(({ rule_no }) => old.has(rule_no));
  const isChanged = known.some((rule) => {
    const text = current.get(rule.rule_no);
    const expected = [undefined, old.get(rule.rule_no), own.get(rule.rule_no), contentOf(rule)];
    return !expected.includes(text);
  });
  const isDeleted = known.some(({ rule_no }) => !current.has(rule_no) && own.has(rule_no));
  return {
    rules: [
      ...now.map((rule) => written.find(({ rule_no }) => rule_no === rule.rule_no) ?? rule),
      ...written.filter(({ rule_no }) => !current.has(rule_no)),
    ],
    overtaken: isChanged ? 'changed' : isDeleted ? 'deleted' : '',
  };
}
