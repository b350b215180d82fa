import { compareDigitStrings, stripLeadingZeros } from '../../base/Utils/decimals';
import type { Version } from './records/common';

/** 1, 0 or -1. Versions have any length, so they are never made into numbers. */
export function compareHallVersions(a: Version, b: Version): number {
  if (!isDigits(a)) return -1;
  if (!isDigits(b)) return 1;
  return compareDigitVersions(a, b);
}

export function isHallVersionAtLeast(a: Version, b: Version): boolean {
  return compareHallVersions(a, b) >= 0;
}

/** A version that a command carries; whatever isn't a text of digits is none. */
export function parseDigitVersion(value: unknown): Version | null {
  return typeof value === 'string' && isDigits(value) ? value : null;
}

/** For texts known to be digits. */
export function compareDigitVersions(a: Version, b: Version): number {
  return compareDigitStrings(stripLeadingZeros(a), stripLeadingZeros(b));
}

export function maxDigitVersion(a: Version, b: Version): Version {
  return compareDigitVersions(a, b) > 0 ? a : b;
}

function isDigits(text: string): boolean {
  return /^\d+$/.test(text);
}
