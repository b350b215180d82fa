/*
 * Checks that parsing strips what would let an animation file touch the page around it, and that
 * losing file and player together is reported once.
 */
import { expect, it, vi } from 'vitest';
import { loadAnimation, parseAnimation } from './loadAnimation';

it('keeps a received animation from reaching into the page', () => {
  // `cl` is dropped where it is a string, as on the layer, but kept where it is `true`, as on the
  // mask.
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

// Vitest fails on a rejection that nobody handles.
it('makes one failure of a line that loses the animation and its player', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('fetch', async () => Promise.reject(new Error('no line')));
  vi.doMock('lottie-web/build/player/lottie_light', () => {
    throw new Error('no line');
  });
  const onFail = vi.fn();
  // An empty object will do as container, since both loads fail before the player could draw into
  // it.
  loadAnimation({} as HTMLElement, 'a.json', { loop: true, still: false, onFail });
  await vi.dynamicImportSettled();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(onFail).toHaveBeenCalledOnce();
});
