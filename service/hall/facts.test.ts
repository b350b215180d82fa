import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { Clock } from '../Clock.ts';
import type { Service } from '../Service.ts';
import { Store } from '../store/Store.ts';
import { correctHour, factsOf, hourOf, settleHour } from './facts.ts';
import { occurrenceOn, roundsOfOccurrence, segmentID } from './rounds.ts';

it('everybody is settled once in an hour, and its facts follow every correction', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  const store = new Store(folder);
  const service = { store, clock: new Clock() } as Service;
  const schedule = {
    schedule_id: 's',
    group_no: 'g',
    version: '1',
    gear_type: 'normal' as const,
    start_minute: 60,
    end_minute: 180,
    host_uids: ['host'],
    fixed_member_uids: [],
    since: 0,
  };
  const [round] = roundsOfOccurrence(occurrenceOn(schedule, 20_000));
  const counted = () =>
    factsOf(store, 'g')
      .filter(({ revoked }) => !revoked)
      .map(({ uid, metric_key }) => `${uid} ${metric_key}`)
      .sort();
  const slot = segmentID(round!.cycle_id);
  const correct = (uid: string, action: 'include' | 'exclude' | 'reset') =>
    correctHour(service, hourOf(store, 'g', slot)!, [{ uid, metric_key: 'normal_mic', action }]);

  settleHour(service, round!, ['a', 'b']);
  correct('a', 'exclude');
  correct('c', 'include');
  expect(counted()).toEqual(['b normal_mic', 'c normal_mic', 'host host_mic']);
  // Lineup mode was off for a moment, and the hour went on.
  settleHour(service, round!, ['a', 'c', 'd']);
  expect(counted()).toEqual(['b normal_mic', 'c normal_mic', 'd normal_mic', 'host host_mic']);
  // Whoever is added belongs to the hour, too, though its schedule has gone.
  const places = factsOf(store, 'g').map((fact) => [fact.slot_id, fact.gear_id, fact.primary_host_uid]);
  expect(places).toEqual(Array(5).fill([slot, round!.occurrence.occurrence_id, 'host']));
  // One in the morning is still the day before in UTC.
  expect(new Set(factsOf(store, 'g').map((fact) => fact.business_date))).toEqual(new Set(['2024-10-04']));
  correct('e', 'include');
  expect(counted()).toContain('e normal_mic');
  for (const uid of ['a', 'c', 'e']) correct(uid, 'reset');
  // The one who was added by hand has also come; nobody has seen the last one.
  expect(counted()).toEqual([
    'a normal_mic',
    'b normal_mic',
    'c normal_mic',
    'd normal_mic',
    'host host_mic',
  ]);
  const { entries, revision } = hourOf(store, 'g', slot)!;
  expect([entries.length, revision]).toEqual([5, '8']);
  store.close();
  rmSync(folder, { recursive: true });
});
