/*
 * Turns benefit rules and facts into amounts, with a line for each person and rule that tells how
 * the amount came about or why there is none. Facts are first summed by person and metric, and
 * boards are ranked over everybody, because a place depends on the sums of all others. Then each
 * rule is judged for one person by itself, and the judgements pass through three steps that weigh
 * them against each other: winners by rank are excluded, lower tiers drop out, and add-ons are
 * worked out from the main items left. Each step returns new judgements in the same order. Values
 * stay fractions until a line is written.
 */
import { trimDecimalZeros } from '../../src/base/Utils/decimals.ts';
import type {
  BenefitRule,
  CalculationCondition,
  RuleCalculation,
} from '../../src/hall/core/records/benefitRules.ts';
import type {
  LeaderboardSnapshot,
  SettlementCondition,
  SettlementEventDetail,
  SettlementLine,
} from '../../src/hall/core/records/finance.ts';
import { evaluateFormula, parseFormula } from '../../src/hall/finance/formula.ts';
import {
  add,
  amountText,
  compare,
  decimalText,
  divide,
  type Fraction,
  floor,
  fraction,
  fractionOf,
  hundredthsOf,
  multiply,
  subtract,
  ZERO,
} from '../../src/hall/finance/fractions.ts';
import {
  conditionsIn,
  effectiveRankBinding,
  isAddonCategory,
  isHourMetric,
  paysByHours,
  scopeOf,
} from '../../src/hall/finance/ruleModel.ts';

/** A settled hour or a report, as far as rules read it. A text counts as 1. */
export interface RuleFact {
  /**
   * Names the record in event details, and together with rule_no forms the event_id.
   */
  record_id: string;
  revision: string;
  uid: string;
  metric_key: string;
  /**
   * Decimal text that goes into sums and comparisons; raw_value is only passed on to event
   * details.
   */
  value: string;
  raw_value: string;
  occurred_at: string;
}

export interface CalculatedMember {
  uid: string;
  /**
   * The sum of the amounts in `lines`. It can be negative, as an add-on may deduct without a main
   * item.
   */
  total: string;
  lines: SettlementLine[];
}

/**
 * A rule without a calculation is skipped altogether and gets no line.
 */
type Calculated = BenefitRule & { calculation: RuleCalculation };
/** Metric to its sum. Without a fact there is no entry: missing isn't 0, but for add-ons (`judge`). */
type Values = ReadonlyMap<string, Fraction>;
/**
 * The names are those that formulas use, such as X, h and B, along with steps kept for display.
 * All of them end up in the line.
 */
type Inputs = Record<string, Fraction>;

/** What one rule gives one member, before the rules are weighed against each other. */
interface Judgement {
  rule: Calculated;
  /**
   * 'matched' is the one reason that later steps act on; with any other, a judgement passes
   * through them unpaid.
   */
  reason: string;
  amount: Fraction;
  /**
   * What the amount was taken from: the yuan of a percentage, the main amount before an add-on, or
   * else the amount itself.
   */
  base?: Fraction;
  inputs: Inputs;
  conditions: SettlementCondition[];
  board?: LeaderboardSnapshot;
  events?: SettlementEventDetail[];
  adjustment?: string;
}

/**
 * Each takes the result of compare(actual, limit): for 2 against 3 that is below 0, so 'lt' holds
 * and 'gte' doesn't.
 */
const comparisons: Record<string, (order: number) => boolean> = {
  gt: (order) => order > 0,
  gte: (order) => order >= 0,
  lt: (order) => order < 0,
  lte: (order) => order <= 0,
  eq: (order) => order === 0,
};

/**
 * For display only, cut to 12 decimals; a third can't be written in full, so never calculate on
 * with this text.
 */
const plain = (value: Fraction) => trimDecimalZeros(decimalText(value, 12));
/**
 * Whole hundredths as a fraction again, such as 16.666 to 1667/100, so that sums of rounded
 * amounts stay exact.
 */
const rounded = (value: Fraction) => fraction(hundredthsOf(value), 100n);
/** Only add-ons take something away. */
const mainAmount = (value: Fraction) => (value.n < 0n ? ZERO : rounded(value));
/** An add-on whose amount follows from that of the main items. */
const buildsOnMain = (rule: BenefitRule) =>
  isAddonCategory(rule.category) &&
  rule.settlement_method === 'formula' &&
  rule.settlement_value.includes('B');
/**
 * Recognized by its text, with spaces ignored. 'B*0.5' is no halving: it would add half of the
 * main amount as an ordinary add-on.
 */
const isHalving = (rule: BenefitRule) =>
  rule.settlement_method === 'formula' && rule.settlement_value.replaceAll(' ', '') === 'B/2';

function judgeConditions(
  conditions: readonly CalculationCondition[],
  actualOf: (key: string) => Fraction | undefined,
): SettlementCondition[] {
  return conditions.map(({ metric_key, operator, value }) => {
    const actual = actualOf(metric_key);
    // A missing metric fails every operator, 'lt' included, so "fewer than 2 hours" doesn't hold
    // for want of data.
    const matched = actual !== undefined && comparisons[operator](compare(actual, fractionOf(value)));
    // A fraction is an object, so an actual value of 0 passes this test and is shown. `actual` is
    // absent only where the metric is missing, and conditionFault relies on that.
    return { metric_key, ...(actual && { actual: plain(actual) }), operator, value, matched };
  });
}

/** "" when they hold. */
function conditionFault(conditions: SettlementCondition[], mode = 'all'): string {
  // An empty list holds under 'all' but never under 'any'.
  const holds =
    mode === 'any'
      ? conditions.some((condition) => condition.matched)
      : conditions.every((condition) => condition.matched);
  if (holds) return '';
  // A missing metric outranks a failed comparison: if one condition is too low and another has no
  // data, the missing data is reported.
  return conditions.some((condition) => condition.actual === undefined)
    ? 'required_metric_missing'
    : 'condition_not_met';
}

/** What a rule pays for these inputs; nothing where a divisor is 0 or an input is missing. */
function payOf(rule: Calculated, inputs: Inputs): { amount: Fraction; base?: Fraction } | undefined {
  const value = rule.settlement_value.trim();
  if (rule.settlement_method === 'fixed_amount') return { amount: fractionOf(value) };
  if (rule.settlement_method === 'percentage') {
    // '10%' and '10' mean the same here, 10/100.
    const share = divide(fractionOf(value.replace('%', '')), fractionOf('100'));
    // X_cny exists only where the rule has a factor for its unit; without one, X is taken to be
    // yuan already.
    const yuan = inputs.X_cny ?? inputs.X;
    return { amount: multiply(yuan, share), base: yuan };
  }
  // Both inputs must be there by now: judge adds the rate from the staircase and turns away rules
  // that lack their hours.
  if (rule.settlement_method === 'tiered_hourly')
    return { amount: multiply(inputs.unit_cny_per_hour, inputs.h) };
  // A formula that can't be parsed gives undefined, just as one that can't be evaluated does, and
  // pay reports both as a missing metric.
  const parsed = parseFormula(value, !isAddonCategory(rule.category));
  const amount = 'formula' in parsed ? evaluateFormula(parsed.formula, inputs) : undefined;
  return amount && { amount };
}

/** The steps of a staircase, each as an input of its own: that is how people can follow the amount. */
function staircaseInputs({ staircase }: RuleCalculation, x: Fraction): Inputs | undefined {
  const [start, step, base_rate, increment] = [
    staircase!.start,
    staircase!.step,
    staircase!.base_rate,
    staircase!.increment,
  ].map(fractionOf);
  // Exactly at the start is enough, with 0 steps and the base rate.
  if (compare(x, start) < 0) return undefined;
  // Only completed steps count: with start 100 and step 50, 260 is 160 past the start and makes 3.
  const step_count = fraction(floor(divide(subtract(x, start), step)));
  const cap = staircase!.cap === undefined ? undefined : fractionOf(staircase!.cap);
  const rate = add(base_rate, multiply(step_count, increment));
  // The cap limits the rate for an hour, not the amount, which still grows with the hours.
  const unit_cny_per_hour = cap && compare(rate, cap) > 0 ? cap : rate;
  return { start, step, base_rate, increment, ...(cap && { cap }), step_count, unit_cny_per_hour };
}

/**
 * Pays record by record instead of on the sum. A record counts for this rule if its conditions
 * hold and those of no rival with a higher tier do. Rivals of the same tier don't displace each
 * other, so both would pay for it.
 */
function judgeEvents(
  rule: Calculated,
  rivals: readonly Calculated[],
  facts: readonly RuleFact[],
  values: Values,
): Pick<Judgement, 'reason' | 'amount' | 'inputs' | 'events'> {
  const { input_metric_key: input } = rule.calculation;
  const holdsFor = ({ calculation }: Calculated, fact: RuleFact) => {
    // A condition on the input metric looks at this one record, while a condition on any other
    // looks at the person's sum. A gift of 100 may so require an hour on the mic, whenever that
    // was.
    const actualOf = (key: string) => (key === input ? fractionOf(fact.value) : values.get(key));
    return !conditionFault(
      judgeConditions(conditionsIn(calculation.conditions), actualOf),
      calculation.condition_mode,
    );
  };
  const higher = rivals.filter((rival) => rival.calculation.tier > rule.calculation.tier);
  const own = facts.filter(
    (fact) =>
      fact.metric_key === input && holdsFor(rule, fact) && !higher.some((rival) => holdsFor(rival, fact)),
  );
  let amount = ZERO;
  const events = own.map((fact): SettlementEventDetail => {
    const pay = payOf(rule, convertedInputs(rule.calculation, fractionOf(fact.value)))!;
    // Rounded for each record, so the details add up to the amount of the line: three records of
    // 0.333 pay 0.99, not 1.00.
    const paid = mainAmount(pay.amount);
    amount = add(amount, paid);
    return {
      event_id: `${rule.rule_no}:${fact.record_id}`,
      record_id: fact.record_id,
      revision: fact.revision,
      occurred_at: fact.occurred_at,
      raw_value: fact.raw_value,
      binding: { unit: rule.calculation.input_binding?.unit ?? '' },
      tier: rule.calculation.tier,
      ...(pay.base && { base_amount: amountText(pay.base) }),
      amount: amountText(paid),
    };
  });
  const reason = own.length > 0 ? 'matched' : 'no_event_matched';
  // `events` is returned even when empty, so the line of such a rule shows a count of 0.
  return { reason, amount, inputs: { event_count: fraction(BigInt(own.length)) }, events };
}

/**
 * X keeps its own unit and the yuan come beside it, so both can be shown: 1234 at 0.01 gives X_cny
 * 12.34.
 */
function convertedInputs({ input_cny_per_unit: factor }: RuleCalculation, x: Fraction): Inputs {
  if (factor === undefined) return { X: x };
  const cny_per_unit = fractionOf(factor);
  return { X: x, cny_per_unit, X_cny: multiply(x, cny_per_unit) };
}

/** Everything but what depends on other rules. */
function judge(
  rule: Calculated,
  values: Values,
  facts: readonly RuleFact[],
  rivals: readonly Calculated[],
  board: LeaderboardSnapshot | undefined,
): Judgement {
  const { calculation } = rule;
  // Starts out as matched and unpaid. The checks below run in a fixed order and the first that
  // fails sets the reason, so moving one changes what people are told.
  const result: Judgement = { rule, reason: 'matched', amount: ZERO, inputs: {}, conditions: [], board };
  // Hours are counted by the hall, so whoever earned a main item without any has 0 of them. Other rules would pay
  // people who never came.
  const read = (key: string) =>
    values.get(key) ?? (buildsOnMain(rule) && isHourMetric(key) ? ZERO : undefined);
  const x = read(calculation.input_metric_key);
  if (!x) return { ...result, reason: 'input_metric_missing' };
  // Leaves before the conditions are judged, since these apply to each record and not to the sums.
  if (scopeOf(calculation) === 'event') return { ...result, ...judgeEvents(rule, rivals, facts, values) };

  result.conditions = judgeConditions(conditionsIn(calculation.conditions), read);
  result.inputs = convertedInputs(calculation, x);
  const h = calculation.hours_metric_key ? read(calculation.hours_metric_key) : undefined;
  if (h) result.inputs.h = h;
  // Checked ahead of the conditions: if hours or a score are lacking, that is the reason shown,
  // whatever the conditions say.
  const missing =
    (!h && paysByHours(rule.settlement_method, rule.settlement_value)) ||
    (rule.settlement_type === 'ranking' && board?.score === undefined);
  const fault = missing
    ? 'required_metric_missing'
    : conditionFault(result.conditions, calculation.condition_mode);
  if (fault) return { ...result, reason: fault };

  if (rule.settlement_method === 'tiered_hourly') {
    // Added to the inputs because payOf reads the hourly rate from there.
    const steps = staircaseInputs(calculation, x);
    if (!steps) return { ...result, reason: 'staircase_start_not_met' };
    Object.assign(result.inputs, steps);
  }
  if (rule.settlement_type === 'ranking') {
    // Someone with a score but no place, such as one who may not take part, counts as 0, which
    // lies outside any range that starts at 1.
    const rank = board?.rank ?? 0;
    if (rank < calculation.rank_from || rank > calculation.rank_to)
      return { ...result, reason: 'rank_out_of_range' };
  }
  // What an add-on pays is known once the main items are.
  return isAddonCategory(rule.category) ? result : pay(result, payOf(rule, result.inputs));
}

/**
 * Last step for main items and add-ons alike: rounds and sets the base. A main item below 0
 * becomes 0, an add-on keeps its sign.
 */
function pay(judgement: Judgement, paid: ReturnType<typeof payOf>): Judgement {
  if (!paid) return { ...judgement, reason: 'required_metric_missing' };
  const amount = (isAddonCategory(judgement.rule.category) ? rounded : mainAmount)(paid.amount);
  return { ...judgement, amount, base: paid.base ?? amount };
}

const isMatched = ({ reason }: Judgement) => reason === 'matched';

/** Of the rules of one group only the highest tier that holds pays. */
function keepHighestTiers(judgements: Judgement[]): Judgement[] {
  const groupOf = ({ rule }: Judgement) => {
    // A board goes before a reward group, and that before the category. The prefixes keep a board
    // and a group of the same name apart.
    const { leaderboard_key: board, reward_group: group } = rule.calculation;
    return board ? `board ${board}` : group ? `group ${group}` : `category ${rule.category}`;
  };
  // Ranked rules are told apart by their places, and rules for single records have already been
  // sorted by tier in judgeEvents.
  const takesPart = ({ rule }: Judgement) =>
    rule.settlement_type === 'single' && scopeOf(rule.calculation) !== 'event';
  const highest = new Map<string, number>();
  // Unmatched rules are left out, so a high tier that doesn't hold can't block a lower one that
  // does.
  for (const judgement of judgements.filter(isMatched).filter(takesPart)) {
    const tier = judgement.rule.calculation.tier;
    highest.set(groupOf(judgement), Math.max(tier, highest.get(groupOf(judgement)) ?? 0));
  }
  // Strictly lower tiers drop out; several rules that share the highest tier all stay. Add-ons
  // take part too, before anything is worked out for them.
  return judgements.map((judgement) =>
    isMatched(judgement) &&
    takesPart(judgement) &&
    judgement.rule.calculation.tier < highest.get(groupOf(judgement))!
      ? { ...judgement, reason: 'single_lower_tier', amount: ZERO }
      : judgement,
  );
}

/** Whoever won by rank gets nothing from the rules for all others on the same board. */
function excludeWinners(judgements: Judgement[]): Judgement[] {
  // What this person won on each board, added up over its ranked rules. Those not matched bring 0.
  const awards = new Map<string, Fraction>();
  for (const { rule, amount } of judgements) {
    const key = rule.settlement_type === 'ranking' && rule.calculation.leaderboard_key;
    if (key) awards.set(key, add(awards.get(key) ?? ZERO, amount));
  }
  return judgements.map((judgement) => {
    // '' stands for "no board" and is never a key in `awards`, so such rules get an award of 0 and
    // are never excluded.
    const award = awards.get(judgement.rule.calculation.leaderboard_key ?? '') ?? ZERO;
    const excluded = judgement.rule.calculation.exclude_ranked_winners === true && award.n > 0n;
    // Written to the board of each line, excluded or not, in place of the 0.00 that
    // calculateSettlement put there.
    const board = judgement.board && {
      ...judgement.board,
      ranked_award_amount: amountText(award),
      excluded,
    };
    return excluded && isMatched(judgement)
      ? { ...judgement, board, reason: 'ranked_winner_excluded', amount: ZERO }
      : { ...judgement, board };
  });
}

/** Add-ons change what a main category paid: first it is halved, once, then the others follow in their order. */
function payAddons(judgements: Judgement[]): Judgement[] {
  // Filed by rule_no, which must be unique among the rules: two with the same number would both
  // end up with the later result.
  const paid = new Map(judgements.map((judgement) => [judgement.rule.rule_no, judgement]));
  for (const [addon, main] of [
    ['mic_reward_addon', 'normal_mic'],
    ['host_welfare_addon', 'host_mic'],
  ]) {
    const mains = judgements.filter((judgement) => judgement.rule.category === main && isMatched(judgement));
    // Undefined if no main item matched, which isn't the same as main items that matched and paid
    // 0: those can be built on.
    let net = mains.length > 0 ? mains.reduce((sum, { amount }) => add(sum, amount), ZERO) : undefined;
    const addons = judgements.filter(
      (judgement) => judgement.rule.category === addon && isMatched(judgement),
    );
    const halvings = addons.filter(({ rule }) => isHalving(rule));
    // `net` changes along the way, so the order decides the amounts. From 20, halving first and
    // then adding 10% gives 10 + 1 = 11; the other way round it would be 22 / 2, with different
    // lines.
    for (const judgement of [...halvings, ...addons.filter((other) => !halvings.includes(other))]) {
      const { rule, inputs } = judgement;
      let result: Judgement;
      // Also covers halvings, whose text contains B, so `net` is there when the subtraction below
      // needs it.
      if (buildsOnMain(rule) && !net) result = { ...judgement, reason: 'no_primary_amount' };
      else if (halvings.indexOf(judgement) > 0) result = { ...judgement, reason: 'half_already_applied' };
      else {
        const withMain = net ? { ...inputs, B: net } : inputs;
        // For net = 20, 'B/2' gives 10, the line gets 10 - 20 = -10, and the next add-on finds B =
        // 10.
        const ownPay = payOf(rule, withMain);
        // Half of it is what stays, so the line holds what goes.
        const change =
          ownPay && halvings[0] === judgement ? subtract(rounded(ownPay.amount), net!) : ownPay?.amount;
        // `base` comes after the result of pay to replace it: the line shows the main amount as it
        // was before this add-on.
        result = {
          ...pay({ ...judgement, inputs: withMain }, change && { amount: change }),
          base: net,
          ...(halvings[0] === judgement && { adjustment: 'halve_once' }),
        };
        // An add-on by itself is no main item that others could build on.
        if (net && isMatched(result)) net = add(net, result.amount);
      }
      paid.set(rule.rule_no, result);
    }
  }
  // Back in the order of the rules, though halvings were worked out first.
  return judgements.map((judgement) => paid.get(judgement.rule.rule_no)!);
}

/** Places of everybody on one board: equal scores share a place, and the next one comes after all of them. */
function rankBoard({ calculation }: Calculated, members: ReadonlyMap<string, Values>) {
  const key = calculation.rank_metric_key;
  const binding = effectiveRankBinding(calculation);
  const standings = [...members].map(([uid, values]) => {
    const score = values.get(key);
    const participation = judgeConditions(conditionsIn(calculation.participation_conditions), (metric) =>
      values.get(metric),
    );
    let reason = 'eligible';
    // The order matters: the score is looked at only once it is known to exist, and conditions for
    // taking part come last.
    if (!score) reason = 'rank_metric_missing';
    else if (score.n <= 0n) reason = 'non_positive_score';
    else if (!participation.every((condition) => condition.matched)) reason = 'participation_not_met';
    return { uid, score, participation, reason };
  });
  // Only eligible scores count, so someone who may not take part pushes nobody down.
  const scores = standings.flatMap(({ reason, score }) => (reason === 'eligible' && score ? [score] : []));
  // A place is 1 plus the number of higher scores: 9, 7, 7 and 3 give 1, 2, 2 and 4. People who
  // aren't eligible stay on the board with a reason but no rank.
  return new Map(
    standings.map(({ uid, score, participation, reason }) => [
      uid,
      {
        metric_key: key,
        ...(binding && { binding: { unit: binding.unit } }),
        ...(score && { score: plain(score) }),
        ...(reason === 'eligible' && {
          rank: 1 + scores.filter((other) => compare(other, score!) > 0).length,
        }),
        reason,
        participation_conditions: participation,
      },
    ]),
  );
}

/**
 * Must name every metric that judge or rankBoard looks up: facts of any other are dropped before
 * they are summed, and would then count as missing. Unset keys are filtered out.
 */
const metricsOf = ({ calculation }: Calculated) =>
  [
    calculation.input_metric_key,
    calculation.hours_metric_key,
    calculation.rank_metric_key,
    ...[calculation.conditions, calculation.participation_conditions]
      .flatMap(conditionsIn)
      .map((condition) => condition.metric_key),
  ].filter(Boolean);

const isCalculated = (rule: BenefitRule): rule is Calculated => rule.calculation !== undefined;

/** Whatever can change an amount by these rules. */
export const metricsReadBy = (rules: readonly BenefitRule[]) =>
  new Set(rules.filter(isCalculated).flatMap(metricsOf));

function lineOf(judgement: Judgement, names: Record<string, string>): SettlementLine {
  const { rule, reason, amount, base, inputs, conditions, board, events, adjustment } = judgement;
  const mode = rule.calculation.condition_mode ?? 'all';
  // base_amount is left out of unmatched lines, even if an earlier step had set a base before the
  // rule lost its place.
  return {
    rule_no: rule.rule_no,
    category: rule.category,
    item_name: rule.item_name,
    scope: scopeOf(rule.calculation),
    matched: reason === 'matched',
    ...(base && reason === 'matched' && { base_amount: amountText(base) }),
    amount: amountText(amount),
    ...(board?.rank && { rank: board.rank }),
    reason,
    settlement_method: rule.settlement_method,
    settlement_value: rule.settlement_value,
    condition_mode: mode,
    conditions,
    ...(adjustment && { adjustment_kind: adjustment }),
    inputs: Object.fromEntries(Object.entries(inputs).map(([name, value]) => [name, plain(value)])),
    metric_names: Object.fromEntries(
      metricsOf(rule).flatMap((key) => (names[key] ? [[key, names[key]]] : [])),
    ),
    ...(board && { leaderboard: board }),
    ...(events && { event_count: events.length, event_details: events }),
  };
}

/**
 * What the rules of one period give to each person with a fact that they read, one line a rule. `rules` share a
 * cycle or a window, and `facts` lie within it. All sums are exact; each line is rounded once.
 */
export function calculateSettlement(
  rules: readonly BenefitRule[],
  facts: readonly RuleFact[],
  names: Record<string, string>,
): CalculatedMember[] {
  // `filter` makes a new array, so sorting leaves the caller's rules as they were. Rules with the
  // same sort_order keep the order given.
  const calculated = rules.filter(isCalculated).sort((a, b) => a.sort_order - b.sort_order);
  const read = metricsReadBy(rules);
  const members = new Map<string, Map<string, Fraction>>();
  const factsOf = new Map<string, RuleFact[]>();
  for (const fact of facts) {
    // Whoever has only facts like this doesn't appear in the result.
    if (!read.has(fact.metric_key)) continue;
    const values = members.get(fact.uid) ?? new Map<string, Fraction>();
    // A fact with value 0 creates an entry, so the metric counts as present from then on.
    values.set(fact.metric_key, add(values.get(fact.metric_key) ?? ZERO, fractionOf(fact.value)));
    members.set(fact.uid, values);
    const own = factsOf.get(fact.uid);
    if (own) own.push(fact);
    else factsOf.set(fact.uid, [fact]);
  }

  // Ranked once all facts are summed and before anyone is judged, since one late fact could change
  // everybody's place.
  const boards = new Map<string, ReturnType<typeof rankBoard>>();
  for (const rule of calculated) {
    const key = rule.calculation.leaderboard_key;
    // The first rule of a board, by sort_order, decides its metric and the conditions for taking
    // part; what later rules of that board say about these isn't used.
    if (key && !boards.has(key)) boards.set(key, rankBoard(rule, members));
  }
  // Includes the rule itself, which does no harm as only higher tiers are looked at. Event rules
  // without a reward group are rivals of one another.
  const rivalsOf = (rule: Calculated) =>
    calculated.filter(
      (other) =>
        scopeOf(other.calculation) === 'event' &&
        other.calculation.reward_group === rule.calculation.reward_group,
    );

  return [...members].map(([uid, values]) => {
    const judged = calculated.map((rule) => {
      const standing = boards.get(rule.calculation.leaderboard_key ?? '')?.get(uid);
      // A copy for each rule, as award_kind differs between the rules of one board. excludeWinners
      // fills in the last two fields.
      const board = standing && {
        ...standing,
        award_kind: rule.settlement_type === 'ranking' ? ('ranked' as const) : ('inclusive' as const),
        ranked_award_amount: '0.00',
        excluded: false,
      };
      // factsOf has an entry for each member, because the loop above fills both maps together.
      return judge(rule, values, factsOf.get(uid)!, rivalsOf(rule), board);
    });
    // The order counts. Exclusion comes first, so an excluded rule can't beat a lower tier that
    // may still pay, and add-ons come last, so B holds only main items that survived both.
    const weighed = payAddons(keepHighestTiers(excludeWinners(judged)));
    // Adds amounts that are already rounded, so the total is what a reader gets by adding up the
    // lines.
    const total = weighed.reduce((sum, { amount }) => add(sum, amount), ZERO);
    return { uid, total: amountText(total), lines: weighed.map((judgement) => lineOf(judgement, names)) };
  });
}
