/*
 * Lets a member leave their place in the running round for a while and come back to it.
 * `leaveCapability` finds the one reason that stands against leaving; `goAway` refuses on that
 * reason, then checks the limits, stores the leave, plans its deadline and tells the group.
 * `comeBack` checks who asks and for which version, and has `endAway` close the record and drop
 * the planned job. A leave is open as long as its `ended_at` is 0.
 */
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type { HallLeaveCapability } from '../../src/hall/core/records/runtime.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import { openOldLeave } from '../reports/rows.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { denied, missing } from './access.ts';
import { nameIn, openAways, placesOf, roundAt } from './lookups.ts';
import { beijingDay, iso, MINUTE } from './rounds.ts';
import { type Away, hallRows, type Place } from './rows.ts';
import { hallOf } from './settings.ts';
import { publicEvent, sendHallMessage, tellRuntime } from './signals.ts';

const conflict = (msg: string) => new Refusal(msg, 409, { code: HallErrorCode.awayConflict });

/** The place that somebody leaves for a while: one of the hour that runs. */
function servedPlace(store: Store, uid: string, groupNo: string, now: number): Place | undefined {
  const round = roundAt(store, groupNo, now);
  return round && placesOf(store, round.cycle_id).find((place) => place.uid === uid);
}

/**
 * Tells whether somebody could leave now, and if not, why. The limits on leaves at one time and
 * per day are not part of the answer; `goAway` checks those itself, so it can still refuse when
 * `can_leave` is true.
 */
export function leaveCapability(
  store: Store,
  uid: string,
  groupNo: string,
  now: number,
): HallLeaveCapability {
  const { mode, other } = hallOf(store, groupNo);
  const enabled = mode.enabled && other.report_return_enabled;
  const round = roundAt(store, groupNo, now);
  // The first reason that applies wins, so the order matters: `round` must be known before its
  // hosts are read, and a host who also holds a place is told about hosting.
  const reason = () => {
    if (!enabled) return 'feature_disabled';
    if (!round) return 'hall_not_running';
    const isAway = openAways(store, groupNo).some((away) => away.uid === uid);
    // A leave found among the rows of the reports blocks a new one just as one stored here does.
    if (isAway || openOldLeave(store, uid, groupNo, now)) return 'already_away';
    if (round.occurrence.host_uids.includes(uid)) return 'occurrence_host';
    return servedPlace(store, uid, groupNo, now) ? '' : 'membership_required';
  };
  const disabled_reason = reason();
  return {
    enabled,
    can_leave: !disabled_reason,
    disabled_reason,
    hall_running: !!round,
    reminder_text: other.report_reminder_text,
    return_minutes: other.report_return_minutes,
  };
}

/**
 * Needs a sentence for each reason that `leaveCapability` can give, since `goAway` looks it up
 * without a fallback.
 */
const refusals: Record<string, string> = {
  feature_disabled: '当前群聊未开启离场返场',
  hall_not_running: '当前群聊尚未开始排档',
  already_away: '你已处于离场状态',
  occurrence_host: '主持人不能离场',
  membership_required: '你当前档没有有效麦序',
};

export function goAway(service: Service, uid: string, groupNo: string): Away {
  const { store, clock } = service;
  const now = clock.now();
  const { aways, by } = hallRows(store);
  const { disabled_reason } = leaveCapability(store, uid, groupNo, now);
  if (disabled_reason) throw conflict(refusals[disabled_reason]!);
  const rules = hallOf(store, groupNo).other;
  // Counts before adding: with a limit of 3, somebody can leave while two are away, but not while
  // three are.
  if (openAways(store, groupNo).length >= rules.report_concurrent_limit) {
    throw conflict('同时离场人数已达上限，请稍后再试');
  }
  // Counts leaves by the day on which they began, ended ones included. One that starts at 23:50
  // and runs past midnight uses up the earlier day.
  const today = by.aways
    .of(groupNo)
    .filter((away) => away.uid === uid && beijingDay(away.started_at) === beijingDay(now));
  if (today.length >= rules.report_per_user_limit) throw conflict('你今天的离场次数已用完');

  // One number serves as id, as the number shown and as first version.
  const number = store.next();
  // There is a place here, because `leaveCapability` has just looked for it with the same `now`
  // and would have given `membership_required`.
  const { cycle_id, membership_id } = servedPlace(store, uid, groupNo, now)!;
  // Worked out once from the rules of this moment and kept in the row: with 15 minutes, a leave at
  // 06:03 is due at 06:18.
  const deadline_at = now + rules.report_return_minutes * MINUTE;
  const away = aways.put(`away_${number}`, {
    away_id: `away_${number}`,
    away_no: String(number),
    group_no: groupNo,
    uid,
    cycle_id,
    membership_id,
    version: String(number),
    leave_ordinal: today.length + 1,
    reminder_text: rules.report_reminder_text,
    started_at: now,
    deadline_at,
    ended_at: 0,
    resolution: '',
  });
  // Planned under the leave's id, by which `endAway` drops it again. With the rule off the
  // deadline is still stored, but no job waits for it.
  if (rules.report_auto_cancel_enabled) service.schedule.plan(deadline_at, 'hall.overdue', away.away_id);
  const event_type = 'hall.away.changed';
  tellRuntime(service, groupNo, { event_type, payload: publicEvent(service, 'away_report', uid, uid) });
  const member_display_name = nameIn(store, groupNo, uid);
  sendHallMessage(
    service,
    groupNo,
    {
      event_type,
      aggregate_type: 'away_session',
      aggregate_id: away.away_id,
      summary: `${member_display_name} 离场了`,
      payload: {
        message_schema_version: 1,
        status: 'active',
        member_uid: uid,
        member_display_name,
        started_at: iso(now),
      },
    },
    { by: uid },
  );
  return away;
}

/**
 * A leave of another group counts as not found. Whether it has ended is asked before the version,
 * because ending changes the version: a second return hears that the leave is over, not that its
 * data is stale.
 */
export function comeBack(service: Service, uid: string, groupNo: string, id: string, version: unknown): Away {
  const { aways } = hallRows(service.store);
  const away = aways.get(id);
  if (away?.group_no !== groupNo) throw missing('离场记录不存在');
  if (away.uid !== uid) throw denied('只能为自己返场');
  if (away.ended_at) throw conflict('离场已结束');
  expectVersion(away, version, HallErrorCode.awayConflict);
  endAway(service, away, 'returned');
  tellRuntime(service, groupNo, { event_type: 'hall.away.changed', payload: {} });
  return aways.get(id)!;
}

/**
 * Closes the leave without telling anybody, which is left to the caller. The new version makes
 * requests that name the old one fail, and the drop keeps the deadline from acting on a leave that
 * is over.
 */
export function endAway({ store, clock, schedule }: Service, { away_id }: Away, resolution: string): void {
  const change = { ended_at: clock.now(), resolution, version: String(store.next()) };
  hallRows(store).aways.patch(away_id, change);
  schedule.drop('hall.overdue', away_id);
}
