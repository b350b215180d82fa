/*
 * Answers the requests about a hall's benefit rules and about the money they lead to. Each handler
 * first checks the caller's standing in the hall, then reads and checks the fields, and hands the
 * work to the modules for rules, reports and settlements; a refusal is thrown and ends the
 * request. Writes run inside `answers.once`, and those that replace something compare versions
 * first. Reports span several halls, while settlements are read one period at a time, through the
 * same set of routes for calendar periods and for windows.
 */
import type { FastifyReply, FastifyRequest } from 'fastify';
import { shanghaiDateOf } from '../../src/base/Utils/calendar.ts';
import type {
  BenefitRuleSourceApplication,
  BenefitRulesChange,
  BenefitRuleTemplateRequest,
} from '../../src/hall/core/records/benefitRules.ts';
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type { DataScope } from '../../src/hall/core/records/dataCenter.ts';
import type {
  FinanceGranularity,
  FinanceReportParam,
  SettlementCycle,
  SettlementExportView,
  SettlementOverviewQuery,
  SettlementQuery,
  SettlementRecalculation,
  WindowRecalculation,
} from '../../src/hall/core/records/finance.ts';
import { validateFinanceDateRange } from '../../src/hall/finance/periods.ts';
import { DEFAULT_BENEFIT_RULE_OPTIONS } from '../../src/hall/finance/ruleModel.ts';
import { isRecalculationReason } from '../../src/hall/finance/settlement/recalculationFormat.ts';
import { XLSX_TYPE } from '../../src/hall/finance/xlsx.ts';
import { allowedScopes, hallReader } from '../guild/dataCenter/query.ts';
import { denied, hallManager, hallMember, invalid, missing } from '../hall/access.ts';
import { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { JSON_TYPE, type Routes } from '../http/server.ts';
import { expectVersion } from '../http/versions.ts';
import { CYCLES, calendarPeriod, currentRules, mayKnow, type Period, windowOf } from './periods.ts';
import { pageOfReport, type ReportQuery, reportJSON, reportOf, snapshotOf } from './report.ts';
import {
  applySource,
  changeRules,
  checkRules,
  libraryFor,
  ruleSetView,
  saveTemplate,
  sourceFor,
} from './rules.ts';
import { calculationsOf, issue, resultOf } from './settlements.ts';
import { historyView, numbered, overviewView, ownRows, settlementView } from './settlementViews.ts';
import { reportWorkbook, settlementWorkbook } from './workbooks.ts';

type PeriodQuery = Pick<SettlementQuery, 'cycle' | 'at'>;
/**
 * One shape for all paths here; `id` and `type` are filled where the path names them.
 */
type InHall = { Params: { no: string; id: string; type: string } };

/** Computers whose clock is ahead ask for tomorrow a little early. */
const CLOCK_LEEWAY_MS = 15 * 60_000;

const sendWorkbook = (reply: FastifyReply, bytes: Uint8Array) =>
  reply.type(XLSX_TYPE).send(Buffer.from(bytes));

export const ruleRoutes: Routes = (api, service) => {
  const { store, answers } = service;
  const at = '/hall/groups/:no';

  api.get<InHall>(`${at}/benefit-rules`, async ({ uid, params: { no } }) => {
    // Called for its refusal alone, so it has to come before anything of the hall is read.
    hallMember(store, uid, no);
    return ruleSetView(store, uid, no);
  });

  api.get<InHall>(`${at}/benefit-rule-options`, async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return DEFAULT_BENEFIT_RULE_OPTIONS;
  });

  api.put<InHall>(`${at}/benefit-rules`, (request) =>
    answers.once(request, () => {
      const { uid, body, params } = request;
      // From here to the write nothing is awaited, so no other request can change the rules
      // between the comparison of versions and the saving.
      hallManager(store, uid, params.no);
      const fields = new Fields<BenefitRulesChange>(body);
      expectVersion(
        currentRules(store, params.no),
        fields.any('base_version'),
        HallErrorCode.settingsConflict,
      );
      // Optional: without the field nothing is asked to be removed.
      const removals = fields.has('calculation_removals') ? fields.texts('calculation_removals') : [];
      // The rules are checked before `changeRules` is entered, so a refused set leaves the old one
      // in force.
      changeRules(service, params.no, checkRules(store, params.no, fields.any('rules'), removals));
      return ruleSetView(store, uid, params.no);
    }),
  );

  api.get<InHall>(`${at}/benefit-rule-source-library`, async ({ uid, params: { no } }) => {
    hallManager(store, uid, no);
    return libraryFor(store, uid);
  });

  api.get<InHall>(`${at}/benefit-rule-source-library/:type/:id`, async ({ uid, params }) => {
    hallManager(store, uid, params.no);
    // The rules are taken out of the source and sent beside it, not twice.
    const { rules, ...source } = sourceFor(store, uid, params.type, params.id);
    const { schema_version, options_version } = DEFAULT_BENEFIT_RULE_OPTIONS;
    return { source, schema_version, options_version, rules };
  });

  api.post<InHall>(`${at}/benefit-rules/actions/apply-source`, (request) =>
    answers.once(request, () => {
      const { uid, body, params } = request;
      hallManager(store, uid, params.no);
      const fields = new Fields<BenefitRuleSourceApplication>(body);
      const wanted = fields.inner('source');
      // Two things may have changed since the caller looked: this hall's rules and the source.
      // Each is compared with its own version and has its own error code, so the caller can tell
      // which one to load again.
      expectVersion(
        currentRules(store, params.no),
        fields.any('base_version'),
        HallErrorCode.ruleTargetConflict,
      );
      const source = sourceFor(store, uid, wanted.text('type'), wanted.text('id'));
      expectVersion(source, wanted.any('version'), HallErrorCode.ruleSourceConflict);
      applySource(service, uid, params.no, source);
      return ruleSetView(store, uid, params.no);
    }),
  );

  api.post<InHall>(`${at}/benefit-rule-templates`, (request) =>
    answers.once(request, () => {
      const { uid, body, params } = request;
      hallManager(store, uid, params.no);
      const version = new Fields<BenefitRuleTemplateRequest>(body).any('base_version');
      // The template is made from the rules as they are saved, so the caller has to name the
      // version he saw.
      expectVersion(currentRules(store, params.no), version, HallErrorCode.settingsConflict);
      return { source_group_name: saveTemplate(service, uid, params.no) };
    }),
  );
};

export const financeRoutes: Routes = (api, service) => {
  const { store, answers, clock } = service;
  const inHall = '/hall/finance/groups/:no';

  // Anything but 'all' counts as 'mine', also a missing scope. Whoever asks for 'all' without the
  // right to it is refused, not quietly given his own rows.
  const scopeIn = (uid: string, groupNo: string, fields: Fields<{ scope?: DataScope }>): DataScope => {
    hallReader(store, uid, groupNo);
    const scope = fields.text('scope', 'mine') === 'all' ? 'all' : 'mine';
    if (!allowedScopes(store, uid, groupNo).includes(scope)) throw denied('没有权限查看该厅的全部人民币统计');
    return scope;
  };
  const hallName = (groupNo: string) => store.groups.get(groupNo)?.name ?? '';
  /** Each once, or its money would count twice. */
  const hallsIn = (fields: Fields<{ group_nos: unknown }>) => [
    ...new Set(fields.text('group_nos').split(',').filter(Boolean)),
  ];
  // Brought into 1 to 100 without complaint: 0 becomes 1 and 500 becomes 100.
  const limitOf = (fields: Fields<{ limit?: number }>, usual: number) =>
    Math.min(Math.max(1, fields.int('limit', usual)), 100);
  const cycleOf = (fields: Fields<PeriodQuery>): SettlementCycle => {
    const cycle = fields.text('cycle') as SettlementCycle;
    // The type above is a mere claim about the caller's text; this line makes it true.
    if (!CYCLES.includes(cycle)) throw invalid('统计周期无效');
    return cycle;
  };
  const instantOf = (fields: Fields<PeriodQuery>) => {
    const at = fields.time('at');
    if (Number.isNaN(at)) throw invalid('查询时间无效');
    return at;
  };

  /** A range of days over several halls, as its reader may see it. */
  const readReport = ({ uid, query }: FastifyRequest) => {
    // Shared by the pages and the export, so both check the same things and work from the same
    // figures.
    const fields = new Fields<FinanceReportParam>(query);
    const groupNos = hallsIn(fields);
    if (!groupNos.length || groupNos.length > 20) throw invalid('请选择 1 至 20 个厅');
    // Runs for every hall, and a single refusal ends the request. The scope comes from the same
    // field each time, so the first one holds for all; the check above makes sure that there is
    // one.
    const [scope] = groupNos.map((no) => scopeIn(uid, no, fields));
    // Unknown cycles are dropped. Without the field the list is empty, which `periodsIn` takes as
    // all cycles and the windows.
    const asked: ReportQuery = {
      uid,
      groupNos,
      scope: scope!,
      startDate: fields.text('start_date'),
      endDate: fields.text('end_date'),
      cycles: fields
        .text('cycles', '')
        .split(',')
        .filter((cycle) => CYCLES.includes(cycle as SettlementCycle)) as SettlementCycle[],
      granularity: fields.text('granularity', 'day') as FinanceGranularity,
      comparison: fields.text('comparison', ''),
      compareStartDate: fields.text('compare_start_date', ''),
      compareEndDate: fields.text('compare_end_date', ''),
    };
    // At 23:50 in Beijing this is already the next day, since 15 minutes later it is 00:05.
    const today = shanghaiDateOf(clock.now() + CLOCK_LEEWAY_MS);
    // The second pair of dates is checked for a custom comparison alone; the other comparisons
    // derive theirs from the first pair.
    const fault =
      validateFinanceDateRange(asked.startDate, asked.endDate, today) ||
      (asked.comparison === 'custom' &&
        validateFinanceDateRange(asked.compareStartDate, asked.compareEndDate, today));
    if (fault) throw invalid(fault);
    // Must come before the report is built, where the granularity picks the cycle that cuts the
    // range.
    if (!['day', 'week_monday', 'week_wednesday', 'month'].includes(asked.granularity))
      throw invalid('时间粒度无效');
    // An unknown comparison would otherwise fall back on the second pair of dates, which nobody
    // has checked in that case.
    if (!['', 'previous_week', 'previous_day', 'custom'].includes(asked.comparison))
      throw invalid('对比方式无效');
    const report = reportOf(service, asked);
    const snapshot = fields.text('snapshot', '');
    // A later page sends the snapshot of the first. If a settlement has changed in between, rows
    // may have moved from one page to another, so the caller is told to start again. The first
    // request has none to send.
    if (snapshot && snapshot !== snapshotOf(report))
      throw new Refusal('报表数据已变更', 409, { code: HallErrorCode.reportSnapshotStale });
    return { report, fields };
  };

  api.get('/hall/finance/report', async (request, reply) => {
    const { report, fields } = readReport(request);
    const page = pageOfReport(report, fields.int('page', 1), limitOf(fields, 20));
    // The answer is ready as bytes, so its type is set by hand.
    return reply.type(JSON_TYPE).send(reportJSON(page));
  });

  api.get('/hall/finance/report/export', async (request, reply) => {
    // The page and the limit aren't read here: the workbook gets all members.
    const { report } = readReport(request);
    const name = report.groups.map(({ group_no }) => hallName(group_no)).join('、');
    return sendWorkbook(reply, reportWorkbook(name, report));
  });

  api.get('/hall/finance/settlements/overview', async ({ uid, query }) => {
    const fields = new Fields<SettlementOverviewQuery>(query);
    const [cycle, at, count] = [cycleOf(fields), instantOf(fields), fields.int('periods', 1)];
    const groupNos = hallsIn(fields);
    // Five halls with 12 periods make 60 and pass; six would make 72 and are refused.
    if (![1, 3, 6, 12].includes(count) || groupNos.length > 20 || groupNos.length * count > 60)
      throw invalid('厅数量与周期数最多为 60 个组合');
    const halls = groupNos.map((group_no) => {
      // Asked hall by hall, since a reader may be a manager in one and a plain member in another.
      const scope = scopeIn(uid, group_no, fields);
      // The wanted period comes first, and earlier ones are put before it, so the list runs from
      // oldest to newest. One millisecond before a period's start lies in the one before it,
      // whatever their lengths: from the start of March that leads to February.
      const periods = [calendarPeriod(store, group_no, cycle, at)];
      while (periods.length < count)
        periods.unshift(calendarPeriod(store, group_no, cycle, periods[0]!.start - 1));
      return { group_no, scope, periods };
    });
    return overviewView(service, halls, uid);
  });

  /** The same reads and the same write for periods of the calendar and for windows. */
  const settlements = (
    path: string,
    periodOf: (params: InHall['Params'], fields: Fields<PeriodQuery>) => Period,
    recalculate: string,
  ) => {
    const read = ({ uid, params, query }: FastifyRequest<InHall>) => {
      const fields = new Fields<SettlementQuery & { view?: SettlementExportView }>(query);
      const scope = scopeIn(uid, params.no, fields);
      const period = periodOf(params, fields);
      const who = { uid, scope };
      // The period must be known before this can be judged, because a newcomer's window carries
      // his uid. His window is refused to others who read with the scope 'mine'.
      if (!mayKnow(period, who)) throw denied();
      return { fields, period, who };
    };
    const resultFor = (period: Period, fields: Fields<SettlementQuery>) => {
      // Revision '0' is treated like a missing one. The pattern covers the whole text, so '10'
      // stays as it is.
      const result = resultOf(store, period, fields.text('revision', '').replace(/^0$/, ''));
      if (!result) throw missing('该计算记录不存在');
      return result;
    };
    api.get<InHall>(`${inHall}${path}`, async (request) => {
      const { fields, period, who } = read(request);
      const result = resultFor(period, fields);
      return settlementView(service, period, result, who, fields.int('page', 1), limitOf(fields, 20));
    });
    api.get<InHall>(`${inHall}${path}/history`, async (request) => {
      const { fields, period, who } = read(request);
      return historyView(store, period, who, fields.int('page', 1), limitOf(fields, 10));
    });
    api.get<InHall>(`${inHall}${path}/export`, async (request, reply) => {
      const { fields, period, who } = read(request);
      // Rows are narrowed to the reader's own before the workbook is made, so the file holds no
      // more than the page would show him.
      const members = ownRows(resultFor(period, fields).members, who.scope, who.uid);
      const view = fields.text('view', 'summary') as SettlementExportView;
      const name = hallName(period.group_no);
      return sendWorkbook(reply, settlementWorkbook(name, numbered(store, members), view));
    });
    api.post<InHall>(`${inHall}${recalculate}`, (request) =>
      answers.once(request, () => {
        const { uid, params, body } = request;
        // Reading is open to members within their scope, but a recalculation takes a manager.
        hallManager(store, uid, params.no);
        const fields = new Fields<SettlementRecalculation & WindowRecalculation>(body);
        const reason = fields.text('reason');
        if (!isRecalculationReason(reason)) throw invalid('重算原因无效');
        // The same lookup as for reading, with the cycle and the time taken from the body instead
        // of the query.
        const period = periodOf(params, fields);
        // The last calculation is the one in force. Without any there is nothing to replace: a
        // recalculation can't stand in for the first one.
        const issued = calculationsOf(store, period).at(-1);
        if (!issued) throw invalid('该周期尚未完成计算，不能重新计算');
        // A window's recalculation must name the revision it replaces, so a second manager working
        // from the old figures is refused. Calendar periods are recalculated without that
        // comparison.
        if (period.kind !== 'calendar')
          expectVersion(
            { version: issued.revision },
            fields.any('base_revision'),
            HallErrorCode.settingsConflict,
          );
        const { revision } = issue(service, period, clock.now(), uid, reason);
        return { revision };
      }),
    );
  };
  // Any moment within a period names it, so the caller needn't know where it begins.
  settlements(
    '/settlements',
    ({ no }, fields) => calendarPeriod(store, no, cycleOf(fields), instantOf(fields)),
    '/settlements/recalculate',
  );
  settlements(
    '/windows/:id',
    ({ no, id }) => {
      // The id is matched against windows worked out from the rules, so one that the rules don't
      // produce is reported as missing, both for reading and for recalculating.
      const period = windowOf(store, no, id);
      if (!period) throw missing('该资格窗口不存在');
      return period;
    },
    '/windows/:id/recalculate',
  );
};
