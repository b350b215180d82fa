import { Listeners } from '../../im/Listeners';
import { HallApiClient } from './api/HallApiClient';
import type { RoomProfile } from './records/guild';

interface Entry {
  profile?: RoomProfile;
  /** The read on its way. */
  reading?: Promise<RoomProfile>;
  /** Local clock; 0 when there is no profile. */
  freshUntil: number;
}

const FRESH_MS = 60_000;
const entries = new Map<string, Entry>();
const listeners = new Listeners<[groupNo?: string, profile?: RoomProfile]>();

/**
 * How a hall presents itself: one copy for all screens. Who asks at the same time shares a request. `force` takes
 * no copy from before, but a read on its way is new enough.
 */
export function loadHallRoomProfile(
  groupNo: string,
  repository: Pick<HallApiClient, 'getRoomProfile'> = new HallApiClient(),
  force = false,
): Promise<RoomProfile> {
  // Nobody is told of this drop, nor of that after a failure: listeners load again, and would do so for ever.
  if (force && !entries.get(groupNo)?.reading) entries.delete(groupNo);
  const entry = entries.get(groupNo);
  if (entry?.profile && entry.freshUntil > Date.now()) return Promise.resolve(entry.profile);
  if (entry?.reading) return entry.reading;
  const reading = repository.getRoomProfile(groupNo);
  entries.set(groupNo, { profile: entry?.profile, freshUntil: entry?.freshUntil ?? 0, reading });
  // A profile that was put in meanwhile is newer than the answer.
  const counts = () => entries.get(groupNo)?.reading === reading;
  reading.then(
    (profile) => {
      if (counts()) keep(groupNo, profile);
    },
    () => {
      if (counts()) entries.delete(groupNo);
    },
  );
  return reading;
}

/** The last one read, however old. */
export function peekHallRoomProfile(groupNo: string): RoomProfile | undefined {
  return entries.get(groupNo)?.profile;
}

/** Takes in what a write answered. */
export function putHallRoomProfile(profile: RoomProfile): void {
  keep(profile.group_no, profile);
}

/** Hears of each profile kept, and without one of each that was dropped; without a group, of all. */
export function subscribeHallRoomProfile(
  listener: (groupNo?: string, profile?: RoomProfile) => void,
): () => void {
  return listeners.add(listener);
}

export function invalidateHallRoomProfile(groupNo?: string): void {
  if (groupNo === undefined) entries.clear();
  else entries.delete(groupNo);
  listeners.tell(groupNo);
}

function keep(groupNo: string, profile: RoomProfile): void {
  entries.set(groupNo, { profile, freshUntil: Date.now() + FRESH_MS });
  listeners.tell(groupNo, profile);
}
