/** Dark enough for white signs. */
const colours = ['#4F63B8', '#27756B', '#A34E33', '#806011', '#7A4BBD', '#A33F68', '#46722F', '#5F6577'];
const signs = new Intl.Segmenter('zh');

/** From 0 to below `count`, always the same for the same id. */
export function numberOf(id: string, count: number): number {
  let sum = 0;
  for (const letter of id) sum = (sum * 31 + letter.charCodeAt(0)) % 1_000_003;
  return sum % count;
}

/** What somebody without a picture is shown by: the first sign of the name, on a colour that stays the same. */
export function nameAvatar(uid: string, name: string): string {
  // Blanks and control signs show nothing, or would break the drawing.
  const first = [...signs.segment(name)].find(({ segment }) => /^[\p{L}\p{N}\p{P}\p{S}]/u.test(segment));
  const sign = (first?.segment ?? '?').toUpperCase().replace(/[<>&]/g, (one) => `&#${one.charCodeAt(0)};`);
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64" viewBox="0 0 64 64">',
    `<rect width="64" height="64" fill="${colours[numberOf(uid, colours.length)]}"/>`,
    '<text x="32" y="42" text-anchor="middle" font-size="28" font-weight="600" fill="#fff"',
    ` font-family="PingFang SC, Microsoft YaHei, Noto Sans CJK SC, system-ui, sans-serif">${sign}</text></svg>`,
  ].join('');
}
