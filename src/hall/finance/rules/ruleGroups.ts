/*
 * Narrows a list of benefit rules by a filter and arranges rules into titled groups for display.
 * The two functions don't call each other, and neither changes the array it is given.
 */
import type { BenefitRule, BenefitRuleOptions } from '../../core/records/benefitRules';
import { BENEFIT_GROUP_TITLES, benefitOptionLabel } from '../ruleModel';
import { ruleCycleLabel } from '../ruleTexts';

/**
 * An empty string in a member means no limit.
 */
export interface RuleFilter {
  category: string;
  method: string;
  cycle: string;
  keyword: string;
}

export const noFilter: RuleFilter = { category: '', method: '', cycle: '', keyword: '' };

export function filterRules(rules: BenefitRule[], filter: RuleFilter): BenefitRule[] {
  // A keyword of blanks becomes '', which every text includes, so it filters nothing out.
  const keyword = filter.keyword.trim().toLowerCase();
  const fits = (wanted: string, value: string) => !wanted || wanted === value;
  return rules.filter(
    (rule) =>
      fits(filter.category, rule.category) &&
      fits(filter.method, rule.settlement_method) &&
      fits(filter.cycle, rule.settlement_cycle) &&
      [rule.item_name, rule.minimum_requirement, rule.related_project_name, rule.related_requirement]
        .join(' ')
        .toLowerCase()
        .includes(keyword),
  );
}

export interface RuleGroup {
  key: string;
  title: string;
  cycle: string;
  isWeekly: boolean;
  type: string;
  rules: BenefitRule[];
}

/** Rules of one kind stand together, in the order in which the hall has put them. */
export function groupRules(rules: BenefitRule[], options: BenefitRuleOptions): RuleGroup[] {
  const groups = new Map<string, RuleGroup>();
  // Sorts a copy. Groups arise in the order of their first rule: A at 1, B at 2 and A at 3 give A
  // with two rules, then B.
  for (const rule of rules.toSorted((a, b) => a.sort_order - b.sort_order)) {
    const cycle = ruleCycleLabel(rule, options);
    const { category, settlement_cycle, settlement_type, settlement_method } = rule;
    // The cycle label is part of the key beside the raw cycle, so rules whose labels differ never
    // share a heading.
    const key = [category, settlement_cycle, cycle, settlement_type, settlement_method].join('|');
    const group = groups.get(key) ?? {
      key,
      title: BENEFIT_GROUP_TITLES[category] ?? benefitOptionLabel(options.categories, category),
      cycle,
      isWeekly: settlement_cycle.startsWith('weekly_'),
      type: benefitOptionLabel(options.settlement_types, settlement_type),
      rules: [],
    };
    group.rules.push(rule);
    groups.set(key, group);
  }
  return [...groups.values()];
}
