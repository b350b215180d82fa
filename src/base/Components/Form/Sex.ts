/**
 * Codes a sex as a number; female is 0 and therefore falsy.
 */
export enum Sex {
  Female = 0,
  Male = 1,
}
