/*
 * Describes what halls owe their people, from totals across halls down to the condition that
 * decided one amount. A `FinanceReport` sums up a range of dates and refers to the periods behind
 * it through `PeriodRef`; a `BenefitSettlement` then explains one period or window by member and
 * line. Recalculation requests carry a reason, and `SettlementHistory` lists the revisions of a
 * settlement with their totals. Amounts are decimal text throughout, so convert them with a
 * decimal type before adding: "1.5" + "2" on strings gives "1.52".
 */
import type { DecimalText, Instant, NamedMember, Pagination, Version } from './common';
import type { DataScope } from './dataCenter';

export type SettlementCycle = 'daily' | 'weekly_monday' | 'weekly_wednesday' | 'monthly';
export type SettlementStatus = 'issued' | 'preview' | 'no_rules' | 'unavailable' | 'configuration_required';
export type WindowKind = 'overnight' | 'newcomer';
export type FinanceGranularity = 'day' | 'week_monday' | 'week_wednesday' | 'month';
export type FinanceComparison = 'none' | 'previous_week' | 'previous_day' | 'custom';

/** Dates are Beijing calendar days; `endDate` is exclusive. */
export interface FinanceReportQuery {
  groupNos: string[];
  startDate: string;
  /**
   * For the 5th alone, `startDate` is the 5th and `endDate` the 6th; two equal dates would span no
   * day.
   */
  endDate: string;
  cycles?: SettlementCycle[];
  granularity: FinanceGranularity;
  scope: DataScope;
  comparison?: FinanceComparison;
  compareStartDate?: string;
  compareEndDate?: string;
  page?: number;
  limit?: number;
  /**
   * `FinanceReport` answers with a field of the same name, and `HallErrorCode.reportSnapshotStale`
   * is the code for a stale one.
   */
  snapshot?: string;
}

/** The same as it travels. */
export interface FinanceReportParam {
  /**
   * The array `groupNos` has to be joined into one string here, and `cycles` likewise.
   */
  group_nos: string;
  start_date: string;
  end_date: string;
  cycles?: string;
  granularity: FinanceGranularity;
  scope: DataScope;
  comparison?: FinanceComparison;
  compare_start_date?: string;
  compare_end_date?: string;
  /**
   * Required here but optional in `FinanceReportQuery`, so the conversion has to supply a page and
   * a limit when the caller gave none.
   */
  page: number;
  limit: number;
  snapshot?: string;
}

/** One settled period or window. `key` differs across halls, too. */
export interface PeriodRef {
  key: string;
  group_no: string;
  attribution_date: string;
  kind: 'calendar' | WindowKind;
  /**
   * Rule out "" before passing this on as the `cycle` of a `SettlementQuery`, which doesn't accept
   * it.
   */
  cycle: SettlementCycle | '';
  status: SettlementStatus;
  start_at: Instant;
  end_at: Instant;
  /**
   * Required for calendar periods as well, so its presence doesn't mark a window; `kind` does.
   */
  window_id: string;
  /** "0" for a window that wasn't issued yet, never absent. */
  revision: Version;
}

/** A missing count comes with the reason for it. */
export interface FinanceRoster {
  /**
   * Test for `undefined` and not for falsiness: 0 is a known count, and only a missing one calls
   * for `reason`.
   */
  count?: number;
  reason?: string;
  status?: string;
}

/** "" where there is no amount, never "0". */
export interface FinanceTotals {
  /**
   * Check for "" before parsing, since `Number("")` is 0 and would show a missing amount as a real
   * zero.
   */
  calculated?: DecimalText;
  preview?: DecimalText;
  roster?: FinanceRoster;
  /**
   * A status may have no entry. With { issued: 3 }, reading `preview` gives `undefined`, and
   * adding that to a number gives NaN, so fall back to 0.
   */
  statuses?: Partial<Record<SettlementStatus, number>>;
}

export interface FinanceCategoryAmount {
  category: string;
  amounts: { calculated?: DecimalText };
}

export interface FinanceBucket {
  start_date: string;
  end_date?: string;
  totals?: { calculated?: DecimalText };
  roster?: FinanceRoster;
}

/** Somebody with money. Names can be changed and shared, the number can't. */
interface PaidMember extends NamedMember {
  short_no?: string;
}

export interface FinanceReportMember extends PaidMember {
  group_no: string;
  categories: FinanceCategoryAmount[];
  amounts: { calculated?: DecimalText; preview?: DecimalText };
  period_refs: PeriodRef[];
}

export interface FinanceReport {
  start_date: string;
  end_date: string;
  snapshot: string;
  pagination: Pagination;
  totals: FinanceTotals;
  categories: FinanceCategoryAmount[];
  members: FinanceReportMember[];
  buckets: FinanceBucket[];
  comparison?: { start_date: string; end_date: string; totals: FinanceTotals; buckets: FinanceBucket[] };
  groups: { group_no: string; totals: FinanceTotals; roster?: FinanceRoster; periods: PeriodRef[] }[];
  periods: PeriodRef[];
}

export interface SettlementQuery {
  cycle: SettlementCycle;
  at: string;
  scope?: DataScope;
  page?: number;
  limit?: number;
  revision?: Version;
}

/**
 * What remains is `scope`, `page`, `limit` and `revision`, all optional, so {} is valid. The
 * window itself has to be named outside the query.
 */
export interface WindowSettlementQuery extends Omit<SettlementQuery, 'cycle' | 'at'> {}

export type SettlementExportView = 'summary' | 'detail';

export interface SettlementCondition {
  metric_key: string;
  /**
   * May be missing even though `matched` is always given, so show the outcome from `matched` and
   * don't work it out again from the two values.
   */
  actual?: DecimalText;
  operator: string;
  value: DecimalText;
  matched: boolean;
}

export interface SettlementEventDetail {
  event_id: string;
  record_id: string;
  revision: Version;
  occurred_at: Instant;
  raw_value: string;
  binding?: { unit: string };
  tier?: number;
  base_amount?: DecimalText;
  amount: DecimalText;
}

/** Where somebody stood on a shared board, and what that gave or cost. */
export interface LeaderboardSnapshot {
  metric_key: string;
  binding?: { unit: string };
  score?: DecimalText;
  rank?: number;
  /** "eligible", "rank_metric_missing", "non_positive_score" or "participation_not_met". */
  reason: string;
  participation_conditions: SettlementCondition[];
  award_kind: 'ranked' | 'inclusive';
  ranked_award_amount: DecimalText;
  excluded: boolean;
}

/** What one rule gave to one member, and why. */
export interface SettlementLine {
  rule_no: string;
  category: string;
  item_name: string;
  /**
   * Always filled in here, whereas `RuleCalculation.scope` may be left out to mean "period".
   */
  scope: 'period' | 'event' | 'window';
  matched: boolean;
  base_amount?: DecimalText;
  amount: DecimalText;
  rank?: number;
  reason: string;
  settlement_method: string;
  settlement_value: string;
  condition_mode?: 'all' | 'any';
  conditions?: SettlementCondition[];
  adjustment_kind?: string;
  inputs?: Record<string, string>;
  metric_names?: Record<string, string>;
  leaderboard?: LeaderboardSnapshot;
  event_count?: number;
  event_details?: SettlementEventDetail[];
}

export interface SettlementMember extends PaidMember {
  total: DecimalText;
  lines: SettlementLine[];
}

export interface BenefitSettlement {
  status: SettlementStatus;
  /** Why there are no amounts. */
  message?: string;
  total: DecimalText;
  revision: Version;
  start_at?: Instant;
  end_at?: Instant;
  permissions: { can_recalculate: boolean };
  members: SettlementMember[];
  pagination: Pagination;
}

export interface SettlementRevision {
  revision: Version;
  is_current: boolean;
  total: DecimalText;
  change_amount?: DecimalText;
  calculated_at: Instant;
  actor_uid?: string;
  reason?: string;
}

export interface SettlementHistory {
  items: SettlementRevision[];
  pagination: Pagination;
}

export interface SettlementOverviewQuery {
  /**
   * Already spelt as it travels but still an array, unlike `FinanceReportQuery` with its separate
   * param type.
   */
  group_nos: string[];
  cycle: SettlementCycle;
  at: string;
  scope: DataScope;
  periods: number;
}

/**
 * Shared by the whole overview, its halls and its trend, so a field added here appears in all
 * three. Periods without rules are counted apart from missing ones.
 */
interface SettlementSums {
  calculated_total?: DecimalText;
  preview_total?: DecimalText;
  missing_periods: number;
  no_rules_periods: number;
}

export interface SettlementOverview extends SettlementSums {
  calculated_periods: number;
  preview_periods: number;
  groups: (SettlementSums & { group_no: string })[];
  trend: (SettlementSums & { start_at: Instant; end_at: Instant })[];
  /**
   * Takes the two totals only: there are no counts of missing periods by category.
   */
  categories: (Pick<SettlementSums, 'calculated_total' | 'preview_total'> & { category: string })[];
}

/** The only write without `schema_version`. */
export interface SettlementRecalculation {
  cycle: SettlementCycle;
  at: string;
  reason: string;
  request_id: string;
}

export interface WindowRecalculation {
  schema_version: 1;
  /**
   * `SettlementRecalculation` has no such field. An unissued window has revision "0" in its
   * `PeriodRef`, so there is a value to send for it, too.
   */
  base_revision: Version;
  reason: string;
  request_id: string;
}
