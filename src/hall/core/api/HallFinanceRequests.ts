/*
 * Builds the requests for finance reports, settlements and benefit rules. Each method puts its
 * address together from the path helpers at the end, shapes its query with one of the param
 * helpers, and leaves the sending to the inherited request methods. Figures are read through
 * getSums, exports come back as a Blob through download, and rules are read through getSoon. Rule
 * sets pass through normalized on the way back, after reads and writes alike, so callers get one
 * shape. Rule writes name the version they were based on and may carry a request id.
 */
import type {
  BenefitRule,
  BenefitRuleOptions,
  BenefitRuleSet,
  BenefitRuleSourceApplication,
  BenefitRuleSourceDetail,
  BenefitRuleSourceLibrary,
  BenefitRuleSourceReply,
  BenefitRulesChange,
  BenefitRuleTemplateRequest,
} from '../records/benefitRules';
import type { Version } from '../records/common';
import type {
  BenefitSettlement,
  FinanceReport,
  FinanceReportParam,
  FinanceReportQuery,
  SettlementExportView,
  SettlementHistory,
  SettlementOverview,
  SettlementOverviewQuery,
  SettlementQuery,
  SettlementRecalculation,
  WindowRecalculation,
  WindowSettlementQuery,
} from '../records/finance';
import { HallGuildRequests } from './HallGuildRequests';
import { hallGroupPath, joined, pathOf, type RequestId, writeBody } from './HallRequests';

/**
 * An export has no pages, so page and limit are not accepted; what it takes besides is the view.
 */
type ExportQuery<Query> = Omit<Query, 'page' | 'limit'> & { view?: SettlementExportView };

/**
 * What goes out when a source is applied: the caller's application plus the mode, which the caller
 * doesn't choose.
 */
type Replacement = BenefitRuleSourceApplication & { mode: string };

/** Money: what the halls' people are paid, and the rules for it. */
export class HallFinanceRequests extends HallGuildRequests {
  getBenefitFinanceReport(query: FinanceReportQuery): Promise<FinanceReport> {
    // Uses the same parameters as the export below, so a report and its file are asked for with
    // the same filters. Defaults for page and limit are filled in for both.
    return this.getSums('hall/finance/report', reportParam(query));
  }

  exportBenefitFinanceReport(query: FinanceReportQuery, signal?: AbortSignal): Promise<Blob> {
    return this.download('hall/finance/report/export', reportParam(query), signal);
  }

  getBenefitSettlementOverview(query: SettlementOverviewQuery): Promise<SettlementOverview> {
    // The spread comes first so that the joined text replaces the array: ['g1', 'g2'] goes out as
    // 'g1,g2', and an empty list as an empty text.
    const param = { ...query, group_nos: query.group_nos.join(',') };
    return this.getSums('hall/finance/settlements/overview', param);
  }

  getBenefitSettlements(groupNo: string, query: SettlementQuery): Promise<BenefitSettlement> {
    // The period chooses the settlement, the page parameters choose the part of it. Window
    // settlements below need no period, since the window id in the path takes its place.
    return this.getSums(`${financePath(groupNo)}/settlements`, {
      ...periodParam(query),
      ...pageParam(query),
    });
  }

  getBenefitSettlementHistory(groupNo: string, query: SettlementQuery): Promise<SettlementHistory> {
    // History pages are shorter by default, 10 instead of 20, and a revision in the query is not
    // passed on.
    const param = { ...periodParam(query), ...historyParam(query) };
    return this.getSums(`${financePath(groupNo)}/settlements/history`, param);
  }

  exportBenefitSettlements(
    groupNo: string,
    query: ExportQuery<SettlementQuery>,
    signal?: AbortSignal,
  ): Promise<Blob> {
    // Without a view the export is a 'summary'. Scope falls back to 'mine' as in the reads, and a
    // revision is passed on, so the file can be asked for at the revision that was read.
    const param = { ...periodParam(query), ...exportParam(query) };
    return this.download(`${financePath(groupNo)}/settlements/export`, param, signal);
  }

  getBenefitWindowSettlement(
    groupNo: string,
    windowId: string,
    query: WindowSettlementQuery,
  ): Promise<BenefitSettlement> {
    return this.getSums(windowPath(groupNo, windowId), pageParam(query));
  }

  getBenefitWindowSettlementHistory(
    groupNo: string,
    windowId: string,
    query: WindowSettlementQuery,
  ): Promise<SettlementHistory> {
    return this.getSums(`${windowPath(groupNo, windowId)}/history`, historyParam(query));
  }

  exportBenefitWindowSettlement(
    groupNo: string,
    windowId: string,
    query: ExportQuery<WindowSettlementQuery>,
    signal?: AbortSignal,
  ): Promise<Blob> {
    return this.download(`${windowPath(groupNo, windowId)}/export`, exportParam(query), signal);
  }

  /** The body goes out as it is: its id belongs to the caller's record of recalculations. */
  recalculateBenefitSettlements(groupNo: string, body: SettlementRecalculation): Promise<unknown> {
    return this.post(`${financePath(groupNo)}/settlements/recalculate`, body, { slow: true });
  }

  recalculateBenefitWindowSettlement(
    groupNo: string,
    windowId: string,
    body: WindowRecalculation,
  ): Promise<unknown> {
    // Like the recalculation of a group, this adds no id of its own: the body must be complete
    // when it gets here.
    return this.post(`${windowPath(groupNo, windowId)}/recalculate`, body, { slow: true });
  }

  // Rules

  async getBenefitRules(groupNo: string): Promise<BenefitRuleSet> {
    return normalized(await this.getSoon(`${hallGroupPath(groupNo)}/benefit-rules`));
  }

  getBenefitRuleOptions(groupNo: string): Promise<BenefitRuleOptions> {
    return this.getSoon(`${hallGroupPath(groupNo)}/benefit-rule-options`);
  }

  async replaceBenefitRules(
    groupNo: string,
    baseVersion: Version,
    rules: BenefitRule[],
    requestId?: RequestId,
    calculationRemovals?: string[],
  ): Promise<BenefitRuleSet> {
    // An empty list of removals is treated like none at all and becomes undefined. The rules are
    // the whole set, not a difference: the request is a PUT on the same address they are read
    // from.
    const fields: BenefitRulesChange = {
      base_version: baseVersion,
      rules,
      calculation_removals: calculationRemovals?.length ? calculationRemovals : undefined,
    };
    // The answer gets the same treatment as a read, so it can take the place of the set that
    // getBenefitRules gave.
    return normalized(
      await this.put(`${hallGroupPath(groupNo)}/benefit-rules`, writeBody(fields, requestId)),
    );
  }

  getBenefitRuleSourceLibrary(groupNo: string): Promise<BenefitRuleSourceLibrary> {
    return this.getSoon(`${hallGroupPath(groupNo)}/benefit-rule-source-library`);
  }

  async getBenefitRuleSource(
    groupNo: string,
    sourceType: string,
    sourceId: string,
    version: Version,
  ): Promise<BenefitRuleSourceDetail> {
    // Type and id are separate segments of the path, while the version goes into the query: the
    // same source can be read at different versions.
    const path = pathOf(`${hallGroupPath(groupNo)}/benefit-rule-source-library`, sourceType, sourceId);
    const reply = await this.getSoon<BenefitRuleSourceReply>(path, { version });
    const { source, schema_version, options_version, rules } = reply;
    // Flattens the reply: the fields of the source move to the top. The three named fields come
    // last, so they win over fields of the same name inside the source.
    return { ...source, schema_version, options_version, rules };
  }

  async applyBenefitRuleSource(
    groupNo: string,
    application: BenefitRuleSourceApplication,
  ): Promise<BenefitRuleSet> {
    // Picks the fields one by one because request_id must not travel as an ordinary field: it goes
    // to writeBody, as the id of every other rule write does.
    const { options_version, base_version, source } = application;
    // The mode is fixed here, and satisfies checks the object without widening its type.
    const fields = { options_version, base_version, mode: 'replace', source } satisfies Replacement;
    const path = `${hallGroupPath(groupNo)}/benefit-rules/actions/apply-source`;
    return normalized(await this.post(path, writeBody(fields, application.request_id)));
  }

  /**
   * The base version comes before the options version here, while the body lists them the other
   * way round. Both have the same type, so the compiler won't notice when a caller swaps them.
   */
  saveBenefitRuleTemplate(
    groupNo: string,
    baseVersion: Version,
    optionsVersion: Version,
    requestId?: RequestId,
  ): Promise<{ source_group_name?: string }> {
    const fields: BenefitRuleTemplateRequest = { options_version: optionsVersion, base_version: baseVersion };
    return this.post(`${hallGroupPath(groupNo)}/benefit-rule-templates`, writeBody(fields, requestId));
  }
}

function financePath(groupNo: string): string {
  return pathOf('hall/finance/groups', groupNo);
}

function windowPath(groupNo: string, windowId: string): string {
  return pathOf(`${financePath(groupNo)}/windows`, windowId);
}

function reportParam(query: FinanceReportQuery) {
  // Comparison dates go out only with a 'custom' comparison; dates left over from an earlier
  // choice are dropped. With 'none' the comparison itself becomes undefined too, so all three
  // fields are unset.
  const custom = query.comparison === 'custom';
  return {
    group_nos: query.groupNos.join(','),
    start_date: query.startDate,
    end_date: query.endDate,
    cycles: joined(query.cycles),
    granularity: query.granularity,
    scope: query.scope,
    comparison: query.comparison && query.comparison !== 'none' ? query.comparison : undefined,
    compare_start_date: custom ? query.compareStartDate : undefined,
    compare_end_date: custom ? query.compareEndDate : undefined,
    page: query.page ?? 1,
    limit: query.limit ?? 20,
    snapshot: query.snapshot || undefined,
  } satisfies FinanceReportParam;
}

function periodParam({ cycle, at }: Pick<SettlementQuery, 'cycle' | 'at'>) {
  return { cycle, at };
}

/**
 * These defaults stand in for undefined only, so a page of 0 would go out as 0. An empty revision
 * becomes undefined instead of being sent as a value.
 */
function pageParam({ scope = 'mine', page = 1, limit = 20, revision }: WindowSettlementQuery) {
  return { scope, page, limit, revision: revision || undefined };
}

function historyParam({ scope = 'mine', page = 1, limit = 10 }: WindowSettlementQuery) {
  return { scope, page, limit };
}

function exportParam({ scope = 'mine', view = 'summary', revision }: ExportQuery<WindowSettlementQuery>) {
  return { scope, view, revision: revision || undefined };
}

/** The service may send null for a calculation without conditions. */
function normalized(set: BenefitRuleSet): BenefitRuleSet {
  // Only an explicit null becomes an empty list; conditions that are missing stay missing, and so
  // does a missing list of rules. The set and the changed rules are copied, so the reply itself
  // isn't altered, and rules that need no change keep their identity.
  return {
    ...set,
    rules: set.rules?.map((rule) =>
      rule.calculation && (rule.calculation.conditions as unknown) === null
        ? { ...rule, calculation: { ...rule.calculation, conditions: [] } }
        : rule,
    ),
  };
}
