import type {
  DataCenterRecord,
  RecordCorrection,
  SettledHourRevision,
} from '../../src/hall/core/records/dataCenter.ts';
import { Groups } from '../hall/rows.ts';
import { perStore } from '../store/perStore.ts';

/** What somebody changed about one fact, and why. */
export interface Correction extends RecordCorrection {
  record_id: string;
  last: NonNullable<DataCenterRecord['last_correction']>;
}

export interface HourRevision extends SettledHourRevision {
  /** Group and slot. */
  hour: string;
}

export const guildRows = perStore((store) => {
  const corrections = new Groups<Correction>();
  const hourRevisions = new Groups<HourRevision>();
  return {
    corrections: store.table<Correction>(
      'factCorrections',
      corrections.watch(({ record_id }) => record_id),
    ),
    hourRevisions: store.table<HourRevision>(
      'hourRevisions',
      hourRevisions.watch(({ hour }) => hour),
    ),
    by: { corrections, hourRevisions },
  };
});
