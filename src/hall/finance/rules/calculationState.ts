import type {
  CalculationCondition,
  RuleCalculation,
  StaircaseParameters,
} from '../../core/records/benefitRules';
import type { MetricDefinition } from '../../core/records/dataCenter';
import {
  bindingForMetric,
  bindingMatchesCatalogue,
  isHourMetric,
  isPlainObject,
  isSettledHourBinding,
  metricOf,
  needsHoursSource,
  scopeOf,
} from '../ruleModel';

type Metrics = readonly MetricDefinition[];

const isConditionList = (value: unknown): value is CalculationCondition[] =>
  Array.isArray(value) && value.every(isPlainObject);

/** What the editor shows of a calculation, and what in it no longer fits the catalogue. */
export function calculationState(
  calculation: RuleCalculation,
  method: string,
  value: string,
  metrics: Metrics,
) {
  const { input_metric_key: input, hours_metric_key: hours, rank_metric_key: rank } = calculation;
  const { conditions } = calculation;
  const participation = calculation.participation_conditions ?? [];
  const conditionsValid = isConditionList(conditions);
  const participationValid = isConditionList(participation);
  const shownConditions = conditionsValid ? conditions : [];
  const showsHours = (conditionsValid && needsHoursSource(calculation, method, value)) || hours !== '';
  const fits = (binding: RuleCalculation['input_binding'], key: string) =>
    bindingMatchesCatalogue(binding, metricOf(metrics, key));
  const isReport = (key: string) => key !== '' && key !== input && !isHourMetric(key);
  return {
    conditionsValid,
    participationValid,
    shownConditions,
    shownParticipation: participationValid ? participation : [],
    showsHours,
    inputStale: input !== '' && !fits(calculation.input_binding, input),
    hoursStale: showsHours && hours !== '' && !isSettledHourBinding(calculation.hours_binding, hours),
    otherStale:
      shownConditions.some(({ metric_key: key, binding }) =>
        key === input ? binding !== undefined && !fits(binding, key) : isReport(key) && !fits(binding, key),
      ) ||
      (isReport(rank) && !fits(calculation.rank_binding, rank)),
  };
}

/** Only the cap may be left out, and an emptied field is how people take it back. */
export function withStep(
  staircase: StaircaseParameters | undefined,
  key: keyof StaircaseParameters,
  text: string,
): StaircaseParameters {
  const next = { start: '', step: '', base_rate: '', increment: '', ...staircase, [key]: text };
  if (!next.cap) delete next.cap;
  return next;
}

/** The scores that a board of this category may go by. */
export function rankMetrics(category: string, metrics: Metrics): MetricDefinition[] {
  if (category === 'weekly_mic') return metrics.filter(({ key }) => key === 'normal_mic');
  if (category === 'weekly_charm')
    return metrics.filter(({ key }) => !isHourMetric(key) && bindingForMetric(metrics, key));
  return [...metrics];
}

/** Whether a rule may leave out those who won a place on its board. */
export const mayExcludeWinners = (calculation: RuleCalculation, type: string, isAddon: boolean) =>
  scopeOf(calculation) === 'period' && type === 'single' && !isAddon;
