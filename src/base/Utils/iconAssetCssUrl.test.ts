// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { iconAssetCssUrl } from './iconAssetCssUrl';

it('makes the address absolute', () => {
  expect(iconAssetCssUrl('./icons/a.svg')).toBe(`url("${new URL('icons/a.svg', document.baseURI).href}")`);
  expect(iconAssetCssUrl('b.svg', 'https://cdn.example/icons/')).toBe(
    'url("https://cdn.example/icons/b.svg")',
  );
});

// Quote, backslash and quote each get a backslash before them; a bare quote would end the
// `url("...")` value early.
it('lets no address leave its quotes', () => {
  expect(iconAssetCssUrl('data:image/svg+xml,<svg a="\\">')).toBe(
    'url("data:image/svg+xml,<svg a=\\"\\\\\\">")',
  );
});

// Resolved against a base, an empty text would give the base's own address, so blanks are refused
// first.
it.each(['', '  '])('refuses %j', (url) => {
  expect(() => iconAssetCssUrl(url)).toThrow(new TypeError('An icon asset URL is required'));
});
