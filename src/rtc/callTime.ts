import { padTwoDigits } from '../base/Utils/timeText';

/** "02:15", with the hours in front from one hour on. */
export function callTime(seconds: number): string {
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
  if (seconds >= 3600) parts.unshift(Math.floor(seconds / 3600));
  return parts.map(padTwoDigits).join(':');
}
