// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DecorationApiClient } from '../api/DecorationApiClient';
import { stillRelease } from '../testing/releases';
import { DecorationAppearanceRenderer } from './DecorationAppearanceRenderer';

const released = vi.fn();
// Vitest hoists this above the imports. `released` is read only when an asset is acquired, by
// which time it exists.
vi.mock('../files/assetCache', () => ({
  acquireDecorationAsset: async () => ({ url: 'blob:still', release: released }),
}));

const release = stillRelease();
/**
 * Copied from the release so that `isReleaseOf` accepts the pair.
 */
const worn = {
  renderer: 'static_image' as const,
  item_id: release.item_id,
  release_id: release.release_id,
  appearance_version: '1',
  release_version: release.version,
  manifest_hash: release.manifest_hash,
};
let root: Root;
let host: HTMLElement;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // Fakes `Date.now()` as well as the timers, so the deadlines below are measured from 1000.
  vi.useFakeTimers({ now: 1000 });
  host = document.createElement('div');
  root = createRoot(host);
});
afterEach(() => {
  act(() => root.unmount());
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  // The mock is shared by the whole module, so its calls are cleared here.
  released.mockClear();
});

it('shows what is worn until the deadline, and looks it up once however often that moves', async () => {
  const get = vi.spyOn(DecorationApiClient.prototype, 'getRelease').mockResolvedValue(release);
  const draw = (props: Partial<Parameters<typeof DecorationAppearanceRenderer>[0]>) =>
    act(async () => root.render(<DecorationAppearanceRenderer appearance={worn} deadline={0} {...props} />));

  // 900 is already past at 1000: the inner component never mounts and nothing is requested.
  await draw({ deadline: 900 });
  expect([host.innerHTML, get.mock.calls.length]).toEqual(['', 0]);
  await draw({ deadline: 5000 });
  expect(host.querySelector('img')?.src).toBe('blob:still');
  await draw({ deadline: 9000 });
  // The clock reaches 8000, beyond the old deadline of 5000 but short of 9000. The picture stays,
  // still from one request.
  await act(() => vi.advanceTimersByTimeAsync(7000));
  expect([host.querySelectorAll('img').length, get.mock.calls.length]).toEqual([1, 1]);
  // At 9000 the timer fires, and unmounting releases the picture once.
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect([host.innerHTML, released.mock.calls.length]).toEqual(['', 1]);

  // The new version causes a second request, but the answer has another version and is turned
  // down.
  await draw({ deadline: 99_000, appearance: { ...worn, release_version: '9' } });
  expect(host.innerHTML).toBe('');
  // A still picture ends before the request in fullscreen, so the count stays at two.
  await draw({ deadline: 99_000, presentation: 'fullscreen' });
  expect([host.innerHTML, get.mock.calls.length]).toEqual(['', 2]);
});
