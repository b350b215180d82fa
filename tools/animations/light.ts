/** Colours and curves that all animations share. */
import type { Color } from './writePag.ts';

export const VIOLET: Color = [0x7c, 0x4d, 0xe8];
export const AMBER: Color = [0xf0, 0xa0, 0x30];
/** Half way between the two, which mixed evenly would be grey. */
export const ROSE: Color = [0xe6, 0x6e, 0xa8];
export const PALE_VIOLET: Color = [0xd8, 0xc8, 0xff];
export const PALE_AMBER: Color = [0xff, 0xe6, 0xb8];

export const clamp = (value: number): number => Math.min(1, Math.max(0, value));
export const mix = (from: number, to: number, part: number): number => from + (to - from) * part;
export const blend = (from: Color, to: Color, part: number): Color => [
  mix(from[0], to[0], part),
  mix(from[1], to[1], part),
  mix(from[2], to[2], part),
];
/** From violet at 0 to amber at 1. */
export const warm = (part: number): Color =>
  part < 0.5 ? blend(VIOLET, ROSE, part * 2) : blend(ROSE, AMBER, part * 2 - 1);
/** Goes from 0 to 1 while `value` goes from `start` to `end`, slow at both ends. */
export function rise(start: number, end: number, value: number): number {
  const part = clamp((value - start) / (end - start));
  return part * part * (3 - 2 * part);
}
/** A bell that is 1 at 0 and next to nothing at 2. */
export const bell = (value: number): number => Math.exp(-value * value * 1.5);
/** A number from 0 to 1 that looks random and is the same on every run. */
export function scatter(index: number, row: number): number {
  const far = Math.sin(index * 78.2 + row * 12.9 + 1) * 43758.5;
  return far - Math.floor(far);
}
