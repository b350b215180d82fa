// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { RouteContext } from '../../../base/Service/Route';
import { hasUnsent } from '../../../base/Service/unsent';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import * as groupNotice from '../../core/groupNotice';
import { HallGroupProfileFieldEditor } from './HallGroupProfileFieldEditor';

// With `spy` the module keeps its real functions, so the notice is parsed as usual and only the
// one save below is replaced.
vi.mock('../../core/groupNotice', { spy: true });

test('a notice that another one has overtaken while it was saved doesn’t pass for the group’s', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const channel = new Channel('g1', ChannelTypeGroup);
  const channelInfo = Object.assign(new ChannelInfo(), { channel, orgData: { notice_can_edit: true } });
  const context = { routeData: () => ({ channel, channelInfo }) } as object as RouteContext;
  // Filled with the promise's resolver, so the test decides when the save is answered.
  let answer = (_saved: groupNotice.SavedNotice) => {};
  vi.mocked(groupNotice.saveGroupNotice).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));

  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  // Renders into the same root each time, so a new value reaches the mounted field and its state
  // survives.
  const show = (value: string) =>
    act(async () => root.render(<HallGroupProfileFieldEditor kind="notice" {...{ context, value }} />));
  await show('八点开麦');
  const area = place.querySelector('textarea')!;
  await act(async () => area.focus());
  await act(async () => {
    // React tracks values set on the element itself and would take the event for no change. The
    // prototype's setter gets round that tracking.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(area, '九点开麦');
    area.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await act(async () => area.blur());
  // Arrives while the save is pending: the known text is now 十点开麦, but the field keeps 九点开麦.
  await show('十点开麦');
  // A stale answer gives nothing to show. As the known text differs both from the one at the start
  // and from the one typed, the field has to ask.
  await act(async () => answer({ stale: true, refreshFailed: false }));
  expect(place.textContent).toContain('群公告已被其他成员更新');
  expect(hasUnsent()).toBe(true);
  act(() => root.unmount());
});
