import { useDeferredValue } from 'react';
import { lateView } from '../base/Components/Look/lateView';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { ChannelTypeGroup } from '../im/wire';

const LineupPanel = lateView(
  () => import('./lineup/panel/HallMicLineupPanel').then(({ HallMicLineupPanel }) => HallMicLineupPanel),
  null,
);

/** The messages come first. */
function Lineup({ groupNo }: { groupNo: string }) {
  const settled = useDeferredValue(true, false);
  return settled && <LineupPanel groupNo={groupNo} />;
}

/** Voice-chat halls: what groups get beyond chatting. */
export class HallModule implements FeatureModule {
  id(): string {
    return 'HallModule';
  }

  init(): void {
    ZRApp.endpoints.registerChannelHeaderBelowItem(
      'hall.chat.runtime-header',
      ({ channel }) => channel.channelType === ChannelTypeGroup && <Lineup groupNo={channel.channelID} />,
      100,
    );
  }
}
