import { expect, it } from 'vitest';
import { parseAnimation } from './loadAnimation';

it('keeps a received animation from reaching into the page', () => {
  const layer = { nm: 'layer', ln: 'viewport', cl: 'zr-message-system', masksProperties: [{ cl: true }] };
  const font = {
    fName: 'F',
    fFamily: 'serif',
    fOrigin: 'g',
    fPath: 'http://evil/all.css',
    fClass: 'zr-toast',
  };
  const file = { w: 1, layers: [layer], assets: [{ layers: [layer] }], fonts: { list: [font] } };
  const clean = { nm: 'layer', masksProperties: [{ cl: true }] };
  expect(parseAnimation(JSON.stringify(file))).toEqual({
    w: 1,
    layers: [clean],
    assets: [{ layers: [clean] }],
    fonts: { list: [{ fName: 'F', fFamily: 'serif', fOrigin: 'g' }] },
  });
});
