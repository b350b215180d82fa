/*
 * Follows one task through a running service whose clock the test moves by hand. A member reports
 * progress, takes it back before the period closes and reports it again; once the period is over,
 * taking it back is refused. The manager first sets a rule that pays for finished tasks, and at
 * the end reads the settlements to see that a single pass was paid, and in one period alone.
 */
import { afterEach, expect, it } from 'vitest';
import type { BenefitRuleSet } from '../../src/hall/core/records/benefitRules.ts';
import type { BenefitSettlement, SettlementCycle } from '../../src/hall/core/records/finance.ts';
import type { HallMyTasks } from '../../src/hall/core/records/runtime.ts';
import { reportSubmissionBinding } from '../../src/hall/finance/ruleModel.ts';
import { micMetrics } from '../hall/facts.ts';
import { EVENING } from '../hall/sampleHalls.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { sampleRules } from './samples.ts';

let service: TestService;
afterEach(() => service.stop());

/**
 * The offset is written out, so the times are Beijing's whatever zone the machine is in.
 */
const at = (time: string) => Date.parse(`${time}:00+08:00`);

it.each<[SettlementCycle, stillOpen: string, settled: string]>([
  ['daily', '2027-02-01T23:59', '2027-02-02T00:01'],
  ['weekly_monday', '2027-02-07T23:59', '2027-02-08T00:01'],
  ['monthly', '2027-02-28T23:59', '2027-03-01T00:01'],
])(
  'a task is paid once, however often it is taken back and passed again: %s',
  async (cycle, open, settled) => {
    // The evening before a day, a week and a month begin, so that the rules hold for them.
    service = await startTestService({ samples: ['hall'], startAt: at('2027-01-31T23:30') });
    const [manager, member] = await Promise.all([service.login('江晚'), service.login('知夏')]);
    // The clock is moved by a distance, so the present time is subtracted from the wanted one.
    const waitUntil = (time: string) => service.control.advanceClock(at(time) - service.control.now());
    let requests = 0;
    const write = (fields: object) => ({ schema_version: 1, request_id: `task-${++requests}`, ...fields });
    const hall = `hall/groups/${EVENING}`;
    const mine = `${hall}/tasks/mine`;
    const tasks = async () => (await member.ask<HallMyTasks>('GET', mine)).body;
    const pass = async () => {
      const { tasks_version } = await tasks();
      const body = write({ task_value: '10', tasks_version });
      expect((await member.ask('POST', `${mine}/actions/progress`, body)).status).toBe(200);
    };
    // Tries the first record of the list. `removable` is read before the attempt, so the test
    // compares what the list promised with what the service then did.
    const takeBack = async () => {
      const [{ progress_id, version, removable }] = (await tasks()).progress_records as [
        HallMyTasks['progress_records'][0],
      ];
      const path = `${mine}/progress-records/${progress_id}/actions/revoke`;
      const { status, body } = await member.ask('POST', path, write({ progress_version: version }));
      return [removable, status, body.msg];
    };

    const [hourly] = sampleRules('4');
    const binding = reportSubmissionBinding(micMetrics.task_completed)!;
    const calculation = {
      ...hourly!.calculation!,
      input_metric_key: binding.metric_key,
      input_binding: binding,
    };
    // The rules can be replaced by naming the version they replace, so it is read first.
    const { version } = (await manager.ask<BenefitRuleSet>('GET', `${hall}/benefit-rules`)).body;
    // A calendar period takes just the rules of its own cycle, so the rule has to move to the
    // cycle under test.
    const rules = [{ ...hourly!, settlement_cycle: cycle, calculation }];
    const saved = await manager.ask('PUT', `${hall}/benefit-rules`, write({ base_version: version, rules }));
    expect(saved.status).toBe(200);

    waitUntil('2027-02-01T20:10');
    await pass();
    waitUntil(open);
    expect(await takeBack()).toEqual([true, 200, undefined]);
    await pass();
    waitUntil(settled);
    expect(await takeBack()).toEqual([false, 409, '这条任务记录已计入结算，请联系管理员更正']);
    const path = `hall/finance/groups/${EVENING}/settlements?cycle=${cycle}&scope=all`;
    const paidIn = async (time: string) =>
      (await manager.ask<BenefitSettlement>('GET', `${path}&at=${new Date(at(time)).toISOString()}`)).body;
    // `open` lies in the period that was paid, `settled` two minutes later in the next one, which
    // must owe nothing.
    expect(await paidIn(open)).toMatchObject({ status: 'issued', total: '40.00' });
    expect(await paidIn(settled)).toMatchObject({ total: '0.00' });
  },
  60_000,
);
