// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import type { ListScroll } from './ListScroll';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it.each([
  ['skipped', 'auto', true],
  ['laid out where the browser can not take skipped ones out', '', false],
])('rows that are far away are %s', async (_, style, canSkip) => {
  vi.useFakeTimers();
  // Sight asks CSS.supports once, while its module loads, so the stub has to come before the
  // import, and resetModules makes the second case load it again.
  vi.stubGlobal('CSS', { supports: () => canSkip });
  vi.resetModules();
  const { Sight } = await import('./Sight');
  const [seen, far] = [document.createElement('div'), document.createElement('div')];
  const sight = new Sight(() => {});
  const around = () => ({ near: [seen], inSight: [seen] });
  sight.start(document.body, { around, outside: () => [far] } as unknown as ListScroll);
  sight.add(far);
  // The first look runs at once and moves the added row on to those that the skip timer handles.
  sight.look();
  vi.runAllTimers();
  expect(far.style.contentVisibility).toBe(style);
  sight.dispose();
});
