import { useDeferredValue } from 'react';
import { lateView } from '../base/Components/Look/lateView';
import { installGroupChannelInfoProviderFence } from '../base/Service/GroupChannelInfo';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { ChannelTypeGroup } from '../im/wire';
import { hallCommandListener } from './commandListener';
import { gatherBasicSettings, registerGroupSetting } from './settings/decorators';

const HallBasicSettings = lateView(() =>
  import('./settings/basic/HallBasicSettings').then((module) => module.HallBasicSettings),
);
const HallBusinessSettings = lateView(
  () => import('./settings/HallBusinessSettings').then((module) => module.HallBusinessSettings),
  null,
);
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
    installGroupChannelInfoProviderFence();
    gatherBasicSettings(HallBasicSettings);
    im.chatManager.addCMDListener(hallCommandListener);
    ZRApp.endpoints.registerChannelHeaderBelowItem(
      'hall.chat.runtime-header',
      ({ channel }) => channel.channelType === ChannelTypeGroup && <Lineup groupNo={channel.channelID} />,
      100,
    );
    registerGroupSetting('channel.hall.business-setting', HallBusinessSettings, 5000);
  }
}
