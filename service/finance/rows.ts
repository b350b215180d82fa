import type { BenefitRule } from '../../src/hall/core/records/benefitRules.ts';
import type { Version } from '../../src/hall/core/records/common.ts';
import type { SettlementMember } from '../../src/hall/core/records/finance.ts';
import { Groups } from '../hall/rows.ts';
import { perStore } from '../store/perStore.ts';

/** The rules of a hall as they were saved at one time. Settlements go by the set that was in force then. */
export interface RuleSet {
  group_no: string;
  version: Version;
  since: number;
  rules: BenefitRule[];
}

/** One calculation of a period or window, with names and lines as they were. It never changes. */
export interface Calculation {
  group_no: string;
  /** The period or window. */
  ref: string;
  revision: Version;
  at: number;
  /** Empty for the first one, which happens by itself. */
  actor_uid: string;
  reason: string;
  members: SettlementMember[];
}

export interface RuleTemplate {
  template_id: string;
  /** Empty: for everybody. */
  owner_uid: string;
  name: string;
  description?: string;
  version: Version;
  rules: BenefitRule[];
}

export interface UsedSource {
  source_type: string;
  source_id: string;
}

export const financeRows = perStore((store) => {
  const ruleSets = new Groups<RuleSet>();
  const calculations = new Groups<Calculation>();
  return {
    ruleSets: store.table<RuleSet>(
      'benefitRuleSets',
      ruleSets.watch(({ group_no }) => group_no),
    ),
    calculations: store.table<Calculation>(
      'settlements',
      calculations.watch(({ group_no, ref }) => `${group_no}|${ref}`),
    ),
    templates: store.table<RuleTemplate>('benefitRuleTemplates'),
    /** Of each account, the latest first. */
    used: store.table<{ sources: UsedSource[] }>('benefitRuleSources'),
    /** Up to when each hall's periods have been settled. */
    clocks: store.table<{ at: number }>('settlementClocks'),
    by: { ruleSets, calculations },
  };
});
