import { assetURL } from './assetURL';

/** A `url("...")` value for style properties, with its address made absolute: style rules have another base. */
export function iconAssetCssUrl(url: string, base?: string): string {
  if (!url?.trim()) throw new TypeError('An icon asset URL is required');
  const absolute = new URL(base ? url : assetURL(url), base).href;
  const escaped = absolute.replace(/[\p{Cc}"\\]/gu, (character) =>
    character === '"' || character === '\\' ? `\\${character}` : `\\${character.charCodeAt(0).toString(16)} `,
  );
  return `url("${escaped}")`;
}
