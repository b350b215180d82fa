/*
 * Describes the rules by which a hall pays its people, along with the messages that read, copy and
 * replace them. A `BenefitRuleSet` is what gets read; `BenefitRulesChange` sends a list of rules
 * back with the version the edit was based on. A rule's optional `calculation` names the metrics
 * and conditions it works with, and bindings tell where a metric's values come from and in which
 * unit. Rules from a source library bring a version of their own, apart from that of the hall.
 * Apart from the category list, these are types and leave nothing at run time.
 */
import type { DecimalText, Version } from './common';
import type { SettlementCycle, WindowKind } from './finance';

/** What people are paid for. */
export const BENEFIT_CATEGORIES = [
  'normal_mic',
  'host_mic',
  'overnight_mic',
  'weekly_mic',
  'weekly_charm',
  'lights_out',
  'all_mic',
  'take_away',
  'interaction',
  'acquisition',
  'mic_reward_addon',
  'host_welfare_addon',
] as const;
/**
 * Derived from the array, so editing the list changes the type with it. `as const` keeps the
 * literals; without it this would be plain `string`.
 */
export type BenefitCategory = (typeof BENEFIT_CATEGORIES)[number];

/** The rules by which a hall pays its people: read and written as a whole. */
export interface BenefitRuleSet {
  group_no: string;
  version: Version;
  permissions: { can_edit: boolean; can_manage_templates: boolean };
  rules: BenefitRule[];
}

export type SettlementType = 'single' | 'multiple' | 'ranking';
export type SettlementMethod = 'fixed_amount' | 'percentage' | 'formula' | 'tiered_hourly';

export interface BenefitRule {
  rule_no: string;
  /**
   * Wider than `BenefitCategory`: a value outside the list still compiles, so code that branches
   * on it needs a fallback.
   */
  category: string;
  item_name: string;
  minimum_requirement: string;
  settlement_type: SettlementType;
  settlement_method: SettlementMethod;
  /** "" for rules with a window. */
  settlement_cycle: SettlementCycle | '';
  /**
   * Plain text and not `DecimalText`, so the type doesn't promise that it parses as a number.
   */
  settlement_value: string;
  related_project_name?: string;
  related_requirement?: string;
  sort_order: number;
  qualification_window?: QualificationWindow;
  /** Without it the rule is only shown, and pays nothing. */
  calculation?: RuleCalculation;
}

export interface QualificationWindow {
  kind: WindowKind;
  overnight?: { start_hour: number; end_hour: number };
}

export type ConditionMode = 'all' | 'any';
export type ConditionOperator = 'gt' | 'gte' | 'lt' | 'lte' | 'eq';

/**
 * The metric keys, `tier` and the rank bounds are required whatever the settlement method, while
 * the bindings may be missing. A rule that doesn't use ranks therefore still has to carry values
 * for them.
 */
export interface RuleCalculation {
  /** Missing: "period". */
  scope?: 'period' | 'event' | 'window';
  condition_mode?: ConditionMode;
  conditions: CalculationCondition[];
  tier: number;
  input_metric_key: string;
  input_binding?: MetricBinding;
  hours_metric_key: string;
  hours_binding?: MetricBinding;
  rank_metric_key: string;
  rank_binding?: MetricBinding;
  rank_from: number;
  rank_to: number;
  input_cny_per_unit?: DecimalText;
  reward_group?: string;
  leaderboard_key?: string;
  participation_conditions?: CalculationCondition[];
  exclude_ranked_winners?: boolean;
  staircase?: StaircaseParameters;
}

export interface CalculationCondition {
  metric_key: string;
  operator: ConditionOperator;
  /**
   * Compare as a decimal, not as text: "9" < "12.50" is false for strings, because "9" sorts after
   * "1".
   */
  value: DecimalText;
  binding?: MetricBinding;
}

export interface MetricBinding {
  metric_key: string;
  source: 'settled_hour_slots' | 'report_submission';
  unit: 'hour' | 'cny' | 'point' | 'count' | 'record';
  method?: 'numeric_sum' | 'group_sum' | 'text';
}

/** `start` and `step` in the unit of X, the others in yuan an hour. */
export interface StaircaseParameters {
  start: DecimalText;
  step: DecimalText;
  base_rate: DecimalText;
  increment: DecimalText;
  cap?: DecimalText;
}

export interface OptionEntry<Value extends string = string> {
  value: Value;
  label: string;
}

export interface BenefitRuleOptions {
  schema_version: 1;
  options_version: Version;
  categories: OptionEntry[];
  settlement_types: OptionEntry<SettlementType>[];
  settlement_methods: OptionEntry<SettlementMethod>[];
  settlement_cycles: OptionEntry<SettlementCycle>[];
  qualification_windows?: OptionEntry<WindowKind>[];
  formula_variables: string[];
  limits: {
    max_rules: number;
    max_item_name: number;
    max_requirement: number;
    max_settlement_value: number;
    max_related_project: number;
    max_related_requirement: number;
  };
}

/** Rules to copy from: a template or another hall. */
export interface BenefitRuleSource {
  source_type: string;
  source_id: string;
  version: Version;
  name: string;
  group_no?: string;
  description?: string;
}

export interface BenefitRuleSourceLibrary {
  recent?: BenefitRuleSource[];
  personal_templates?: BenefitRuleSource[];
  public_templates?: BenefitRuleSource[];
  managed_groups?: BenefitRuleSource[];
}

/** How the service answers for one source; the client hands it on as `BenefitRuleSourceDetail`. */
export interface BenefitRuleSourceReply {
  source: BenefitRuleSource;
  schema_version: number;
  options_version: Version;
  rules: BenefitRule[];
}

/**
 * The source's fields move up to the top level: { source: { name: "A", version: "7" }, rules }
 * becomes { name: "A", version: "7", rules }. `version` is then the source's, and
 * `options_version` stays beside it.
 */
export type BenefitRuleSourceDetail = BenefitRuleSource & Omit<BenefitRuleSourceReply, 'source'>;

export interface BenefitRulesChange {
  base_version: Version;
  rules: BenefitRule[];
  calculation_removals?: string[];
}

export interface BenefitRuleTemplateRequest {
  options_version: Version;
  base_version: Version;
}

/**
 * Three versions travel together: of the options, of the rules being changed and of the source.
 * `HallErrorCode` has separate codes for a source conflict and a target conflict, so the two can
 * be told apart.
 */
export interface BenefitRuleSourceApplication {
  options_version: Version;
  base_version: Version;
  request_id?: string;
  source: { type: string; id: string; version: Version };
}
