const collator = new Intl.Collator('zh-Hans-CN');

/** The order of names in every list that is sorted by them. */
export function compareZhText(a: string, b: string): number {
  return collator.compare(a, b);
}
