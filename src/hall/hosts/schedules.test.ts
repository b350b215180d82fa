/*
 * Checks the schedule helpers by calling them with hand-built input, without a hall or a service
 * behind them. `settings` and `form` are shared starting points, and a case states just what it
 * changes in them. Form faults are compared by their exact text, so changing a message means
 * changing its row here.
 */
import { expect, it } from 'vitest';
import type { HallCycleRuntimeContext, HallGear } from '../core/records/runtime';
import type { HallGroupSettings } from '../core/records/settings';
import {
  clockToMinute,
  defaultScheduleWindow,
  fixedMemberLimit,
  hourLabelOfClock,
  hourMenuPlace,
  insertDeadlineText,
  latestRuleDeadlineMinute,
  minuteToClock,
  runtimeHosts,
  type ScheduleForm,
  scheduleDurationMinutes,
  scheduleFault,
} from './schedules';

/**
 * With the defaults the publish deadlines fall at 0 - 60 + 30 = -30, before the start, so `latest`
 * alone decides the last deadline. The rules that are switched off carry 900, which would win at
 * once if their switches were ignored.
 */
function settings(latest = 60, size: unknown = 3): HallGroupSettings {
  return {
    queue: {
      publish_insert: {
        publish_start_minute: 0,
        publish_end_minute: 30,
        insert_enabled: true,
        insert_deadline_minute: 30,
      },
      repair_queue: {
        queue_size: size,
        repair_limit_enabled: false,
        repair_deadline_minute: 900,
        task_cancel_minute: latest,
        normal_cancel_minute: 0,
      },
      other: {
        buy8_enabled: false,
        buy8_deadline_minute: 900,
        buy9_enabled: false,
        buy9_deadline_minute: 900,
      },
    },
  } as unknown as HallGroupSettings;
}

/**
 * Lasts 120 minutes, so a last deadline of 60 fits and one of 150 doesn't.
 */
const form: ScheduleForm = { start: '20:00', end: '22:00', type: 'normal', hosts: ['h'], fixed: [] };

// Equal times count as a whole day, which is why a deadline of 1440 still passes from 08:00 to
// 08:00.
it.each<[changes: Partial<ScheduleForm>, rules: HallGroupSettings | undefined, fault: string]>([
  [{}, settings(), ''],
  [{ start: '08:00', end: '08:00' }, settings(1440), ''],
  [{}, undefined, '排麦规则尚未加载完成'],
  [{ hosts: [] }, settings(), '请至少选择1位主持人'],
  [{ start: '' }, settings(), '请选择完整的开始时间和结束时间'],
  [{ end: '22:30' }, settings(), '排档开始和结束时间必须为整点'],
  [{}, settings(150), '结束时间不能早于最晚规则截止（档期开始后 150 分钟）'],
  [{ fixed: ['a', 'b', 'c', 'd'] }, settings(), '固定档成员不能超过排麦规则人数 3'],
  [{ fixed: ['h'] }, settings(), '主持人不能同时是固定档成员'],
])('case %#: a schedule is saved or refused', (changes, rules, fault) => {
  expect(scheduleFault('update', { ...form, ...changes }, rules)).toBe(fault);
});

it('the first step looks at the time alone', () => {
  expect(scheduleFault('time', { ...form, hosts: [] }, settings())).toBe('');
  expect(scheduleFault('time', form, undefined)).toBe('排档设置尚未加载完成');
});

// Minutes wrap in both directions, while text that isn't a strict HH:MM gives undefined. From 1380
// to 60 it is 1440 - 1380 + 60 = 120 minutes.
it('clocks know midnight as 24, and days go on', () => {
  expect([1500, -60, 0].map(minuteToClock)).toEqual(['01:00', '23:00', '00:00']);
  expect(['24:00', '8:00', '23:59'].map(clockToMinute)).toEqual([undefined, undefined, 1439]);
  expect(scheduleDurationMinutes(1380, 60)).toBe(120);
  expect(['00:00', '09:00', '09:30'].map(hourLabelOfClock)).toEqual(['24', '9', '09:30']);
  const at = (clock: string) => defaultScheduleWindow(Date.parse(`2026-03-04T${clock}+08:00`));
  expect(at('23:40')).toEqual({ start: '00:00', end: '01:00' });
  expect(at('22:05')).toEqual({ start: '23:00', end: '00:00' });
});

it('rules that are off set no deadline', () => {
  expect(latestRuleDeadlineMinute(settings(0))).toBe(0);
  expect(insertDeadlineText(settings(), '00:00')).toBe('23:30（前一日）');
  // An undefined size would bring in the default of 3, so null is handed over to stand for a
  // missing one.
  expect(['0', '500', 3.7, undefined].map((size) => fixedMemberLimit(settings(0, size ?? null)))).toEqual([
    1, 100, 3, 0,
  ]);
  expect(fixedMemberLimit(undefined)).toBe(0);
});

// A binding without a version throws instead of giving a partial list, and two different rounds in
// the older fields throw even without a gear.
it('hosts are those of running rounds, unless the service isn’t sure', () => {
  const binding = (id: string, version = '1') => ({
    occurrence: { occurrence_id: id, version, hosts: [{ uid: id, display_name: id }] },
  });
  const hosts = (context: object | undefined, gear?: object) =>
    runtimeHosts(context as HallCycleRuntimeContext | undefined, gear as HallGear | undefined).map(
      ({ uid }) => uid,
    );
  expect(hosts({ serving_binding: binding('a'), booking_binding: binding('b') })).toEqual(['a', 'b']);
  expect(hosts({ serving_binding: null, booking_binding: null })).toEqual([]);
  expect(() => hosts({ serving_binding: binding('a', '') })).toThrow('尚未同步完成');
  expect(hosts(undefined)).toEqual([]);
  expect(hosts({}, { session_id: 'x', hosts: [{ uid: 'c' }] })).toEqual(['c']);
  const older = { serving_segment: { occurrence_id: 'a' }, booking_segment: { occurrence_id: 'b' } };
  expect(() => hosts(older)).toThrow('当前服务场次与排麦场次不同');
});

// In the first window the centred top is (658 - 807) / 2, above the edge, so it becomes 16. In the
// second the left of 500 is cut to 560 - 16 - 100 = 444.
it('the hours stand beside their button, inside the window', () => {
  const button = { top: 300, bottom: 358, left: 500, right: 690 };
  expect(hourMenuPlace(button, 'end', { width: 1440, height: 900 })).toEqual({
    maxHeight: 807,
    top: 16,
    left: 590,
  });
  expect(hourMenuPlace(button, 'start', { width: 560, height: 400 })).toEqual({
    maxHeight: 368,
    top: 16,
    left: 444,
  });
});
