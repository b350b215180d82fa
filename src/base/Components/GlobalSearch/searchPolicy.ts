/** Whether it is worth asking the service. */
export function shouldRequestGlobalSearch(keyword: string, searchWhenEmpty: boolean): boolean {
  return searchWhenEmpty || keyword.trim() !== '';
}
