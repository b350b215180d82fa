import type { HallPublishInsertRules } from '../../core/records/settings';

type Times = Pick<
  HallPublishInsertRules,
  'publish_start_minute' | 'publish_end_minute' | 'insert_enabled' | 'insert_deadline_minute'
>;

/**
 * What the times of signing up leave to each other. For the round of an hour, sign-up opens in the hour before
 * and closes by its 58th minute; insertion ends after that, and by the 59th minute.
 */
export function publishBounds(rules: Times) {
  const { publish_start_minute: start, publish_end_minute: duration } = rules;
  const { insert_enabled: inserts, insert_deadline_minute: deadline } = rules;
  const startMax = Math.max(0, Math.min(59, 118 - duration, inserts ? 119 - deadline : 59));
  return {
    startMax,
    /** How one gets a later start than that. */
    startHint: startMax < Math.min(59, 118 - duration) ? '，或先缩短插队截止时长' : '',
    durationMax: Math.max(1, Math.min(60, 118 - start, inserts ? deadline - 1 : 60)),
    deadlineMin: duration + 1,
    deadlineMax: Math.max(1, 119 - start),
  };
}

/** Switching insertion on moves a deadline that would lie outside the bounds, in the same write. */
export function insertionChanges(rules: Times, on: boolean): Partial<Times> {
  if (!on) return { insert_enabled: false };
  const { deadlineMin, deadlineMax } = publishBounds(rules);
  const deadline = Math.min(deadlineMax, Math.max(deadlineMin, rules.insert_deadline_minute));
  return {
    insert_enabled: true,
    ...(deadline !== rules.insert_deadline_minute && { insert_deadline_minute: deadline }),
  };
}
