import type { LocationContent } from './Contents/LocationContent';

/** The page of the map service at `base` that shows a place. */
export function mapAddress(base: string, { lng, lat, title, address }: LocationContent): string {
  const place = `1_800_460_${encode(lng)}_${encode(lat)}`;
  const query = [place, encode(title), encode(address), '', '', ''].join('&=');
  return `${base.replace(/\/*$/, '/')}tools/showmap/?${query}`;
}

/** Half a character, which a sender may put into a text, can't be encoded: it becomes a replacement sign. */
function encode(value: string | number): string {
  const text = new TextDecoder().decode(new TextEncoder().encode(String(value)));
  return encodeURIComponent(text);
}
