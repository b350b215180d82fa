// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { RouteContext } from '../../../base/Service/Route';
import { ZRApp } from '../../../base/Service/ZRApp';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import type { HallApiClient } from '../../core/api/HallApiClient';
import type { RoomProfile } from '../../core/records/guild';
import { putHallRoomProfile } from '../../core/roomProfiles';
import { HallGroupSummaryCard } from './HallGroupSummaryCard';
import { GuildRow } from './rows';

test('a hall without a guild says so, though nothing else is known of one', () => {
  // Tells React that updates run inside act; without it React warns about the environment.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.spyOn(ZRApp.shared, 'avatarChannel').mockReturnValue('');
  const guild = { bound: false };
  // Just these three fields are there: permissions, version and platform are missing, and the card
  // has to cope with that.
  putHallRoomProfile({ group_no: 'g', group_name: '晚风', guild } as RoomProfile);
  const context = { routeData: () => ({ channel: new Channel('g', ChannelTypeGroup) }) } as RouteContext;
  const root = createRoot(document.body);
  act(() =>
    root.render(
      <>
        <HallGroupSummaryCard context={context} />
        <GuildRow groupNo="g" guild={guild} repository={{} as HallApiClient} />
      </>,
    ),
  );
  expect(document.body.textContent).toContain('未绑定公会');
  // The label ends here because GuildRow gets no onClick; with one it would go on with ，去认证.
  expect(document.querySelector('[aria-label="公会：未认证"]')).not.toBeNull();
  // Unmounted while the global is still set, since act needs it here as well.
  act(() => root.unmount());
  vi.unstubAllGlobals();
});
