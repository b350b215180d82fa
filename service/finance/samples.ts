/*
 * Fills three halls with sample rules and the settlements that follow from them. `rule` completes
 * each sample from defaults, and `sampleRules` builds the whole list for a given hourly rate.
 * `addFinance` saves two dated sets per hall and then lets `payFor` issue the ended periods by the
 * normal calculation. The order matters: the facts of the halls must be in the store first, and
 * both sets must be saved before anything is issued, since amounts are fixed at that moment.
 */
import type {
  BenefitRule,
  CalculationCondition,
  MetricBinding,
  RuleCalculation,
} from '../../src/hall/core/records/benefitRules.ts';
import { emptyCalculation, settledHourBinding } from '../../src/hall/finance/ruleModel.ts';
import { beijingDay, DAY } from '../hall/rounds.ts';
import { EVENING, NIGHT, SONGS } from '../hall/sampleHalls.ts';
import type { Service } from '../Service.ts';
import { uidOf } from '../seed/people.ts';
import { calendarPeriod, periodsIn } from './periods.ts';
import { financeRows } from './rows.ts';
import { saveRules } from './rules.ts';
import { issue, openStatus, settleEnded } from './settlements.ts';

/**
 * Sets both how far back the first rules begin and how far back `payFor` looks: 6 weeks, or 42
 * days.
 */
const WEEKS_KEPT = 6;

/**
 * These fragments are spread into calculations. This pair is the default input in `rule`;
 * `reported` has the same keys and replaces it.
 */
const mic = { input_metric_key: 'normal_mic', input_binding: settledHourBinding('normal_mic') };
const hours = { hours_metric_key: 'normal_mic', hours_binding: settledHourBinding('normal_mic') };
const lights: MetricBinding = {
  ...{ metric_key: 'black_mic', source: 'report_submission', unit: 'count', method: 'numeric_sum' },
};
const reported = { input_metric_key: 'black_mic', input_binding: lights };
/**
 * Thresholds are text, like the other amounts in rules. Two rules clear the binding again and keep
 * only the metric, operator and value.
 */
const micAtLeast = (value: string): CalculationCondition => ({
  ...{ metric_key: 'normal_mic', operator: 'gte', value, binding: settledHourBinding('normal_mic') },
});
/**
 * Shared by the ranking and the rule for everybody else, so that both look at the same board: the
 * same metric, and only people with at least 3. The second can then leave out the winners of the
 * first.
 */
const board = {
  leaderboard_key: 'weekly_mic_rank',
  rank_metric_key: 'normal_mic',
  rank_binding: settledHourBinding('normal_mic'),
  participation_conditions: [micAtLeast('3')],
};

type Given = Partial<BenefitRule> & Pick<BenefitRule, 'category' | 'item_name' | 'settlement_value'>;

/**
 * Later spreads win: `fields` over the defaults, and `calculation` over the empty one and the
 * normal input. The settlement type is read beforehand because the empty calculation depends on
 * it. `sort_order` stays 0 until `saveRules` numbers the list.
 */
function rule(rule_no: string, fields: Given, calculation: Partial<RuleCalculation>): BenefitRule {
  const { settlement_type = 'single' } = fields;
  return {
    rule_no,
    minimum_requirement: '无',
    settlement_type,
    settlement_method: 'fixed_amount',
    settlement_cycle: 'daily',
    related_project_name: '',
    related_requirement: '',
    sort_order: 0,
    ...fields,
    calculation: { ...emptyCalculation(settlement_type), scope: 'period', ...mic, ...calculation },
  };
}

/** One rule of each kind. The hourly rate is what has changed since last week. */
export const sampleRules = (rate: string): BenefitRule[] => [
  rule(
    'hourly',
    {
      category: 'normal_mic',
      item_name: '麦序时薪',
      settlement_method: 'formula',
      settlement_value: `X*${rate}`,
      related_project_name: '时长（h）',
      related_requirement: '按已结算整小时',
    },
    {},
  ),
  rule(
    'half',
    {
      category: 'mic_reward_addon',
      item_name: '不足两档减半',
      minimum_requirement: '<2',
      settlement_method: 'formula',
      settlement_value: 'B/2',
    },
    { conditions: [{ metric_key: 'normal_mic', operator: 'lt', value: '2' }] },
  ),
  rule(
    'steps',
    {
      category: 'interaction',
      item_name: '黑麦满档阶梯',
      minimum_requirement: '≥500',
      settlement_method: 'tiered_hourly',
      settlement_cycle: 'weekly_monday',
      settlement_value: '',
    },
    {
      ...reported,
      ...hours,
      staircase: { start: '500', step: '500', base_rate: '2', increment: '0.5', cap: '5' },
    },
  ),
  rule(
    'first',
    {
      category: 'weekly_mic',
      item_name: '周麦序前三',
      settlement_type: 'ranking',
      settlement_cycle: 'weekly_monday',
      settlement_value: '88',
    },
    { ...board, rank_from: 1, rank_to: 3 },
  ),
  rule(
    'everybody',
    {
      category: 'weekly_mic',
      item_name: '周麦序普惠',
      minimum_requirement: '≥5',
      settlement_cycle: 'weekly_monday',
      settlement_value: '18',
    },
    { ...board, exclude_ranked_winners: true, conditions: [{ ...micAtLeast('5'), binding: undefined }] },
  ),
  rule(
    'single',
    {
      category: 'lights_out',
      item_name: '单笔黑麦奖励',
      minimum_requirement: '≥300',
      settlement_method: 'percentage',
      settlement_value: '5%',
    },
    {
      ...reported,
      scope: 'event',
      reward_group: 'black_mic',
      input_cny_per_unit: '0.1',
      conditions: [{ metric_key: 'black_mic', operator: 'gte', value: '300' }],
    },
  ),
  {
    ...rule(
      'night',
      {
        category: 'overnight_mic',
        item_name: '通宵整场',
        minimum_requirement: '≥2',
        settlement_cycle: '',
        settlement_value: '30',
      },
      {
        scope: 'window',
        reward_group: 'overnight',
        conditions: [{ ...micAtLeast('2'), binding: undefined }],
      },
    ),
    qualification_window: { kind: 'overnight', overnight: { start_hour: 22, end_hour: 6 } },
  },
];

/**
 * Drops the two rules that take reported counts as input. Five of the seven remain, in their
 * order.
 */
const hoursOnly = (rules: BenefitRule[]) =>
  rules.filter(({ rule_no }) => !['steps', 'single'].includes(rule_no));

/** Issues what has ended in the last days, as if the service had run all the time. */
export function payFor(service: Service, groupNo: string, days: number): void {
  // Meant to run once for a hall: `issue` always adds a revision, so a second run over the same
  // days would calculate every period again.
  const now = service.clock.now();
  const today = beijingDay(now);
  for (const period of periodsIn(service.store, groupNo, today - days, today + 1, now)) {
    // Dated to the end of the period and not to the present, as a regular first settlement is.
    // Periods without rules or without any calculation are passed over.
    if (period.end <= now && openStatus(period) === 'preview') issue(service, period, period.end);
  }
  // Comes last, so that it finds the periods issued and only adds revisions for late reports that
  // change an amount. It also sets the hall's clock and plans the next look.
  settleEnded(service, groupNo, now);
}

/** Three halls with weeks of payments behind them. Everything is calculated from what their people did. */
export function addFinance(service: Service): void {
  const { store, clock } = service;
  const now = clock.now();
  for (const groupNo of [EVENING, SONGS, NIGHT]) {
    // The older set goes first because versions count up in the order of the calls. `saveRules` is
    // used directly, so nobody is told of a change.
    saveRules(service, groupNo, sampleRules('8'), now - WEEKS_KEPT * 7 * DAY);
    // Takes over a week ago: the hourly formula goes from `X*8` to `X*10`, while periods that
    // began earlier keep the old one.
    saveRules(service, groupNo, sampleRules('10'), now - 7 * DAY);
    payFor(service, groupNo, WEEKS_KEPT * 7);
  }
  const lastWeek = calendarPeriod(store, EVENING, 'weekly_monday', now - 7 * DAY);
  // `payFor` has already issued this week, so this adds a further revision. The uid and the reason
  // mark it as asked for by a person, 11 hours after the week ended.
  issue(service, lastWeek, lastWeek.end + 11 * 3_600_000, uidOf('江晚'), '补录两笔黑麦报备后重新核对');

  const { templates } = financeRows(store);
  const add = (template_id: string, owner_uid: string, name: string, rules: BenefitRule[]) =>
    templates.put(template_id, { template_id, owner_uid, name, version: '1', rules });
  // No owner, so everybody can see it. The slice keeps just the hourly rule and the one that
  // halves.
  add('template_start', '', '新厅起步', hoursOnly(sampleRules('6')).slice(0, 2));
  add('template_evening', '', '晚场标准福利', hoursOnly(sampleRules('8')));
  // Belongs to one account and keeps all seven rules, including those for reported counts.
  add('template_own', uidOf('知夏'), '星野点歌厅', sampleRules('8'));
}
