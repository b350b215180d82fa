/*
 * Shows the settings of a chat. `ChannelSettingVM` loads the data, and each drawing puts its
 * record into the route context, from which the registered sections are built. Until the channel's
 * info is known, a failure with a retry or the loading state takes their place.
 */
import type { Channel } from '../../../im/Channel';
import type { ConversationContext } from '../../Service/ConversationContext';
import { Provider } from '../../Service/Provider';
import type { RouteContext } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import { Failed, Loading } from '../Look/States';
import { RoutePage } from '../RoutePage/RoutePage';
import { ChannelSettingVM } from './ChannelSettingVM';
import { SettingPage } from './SettingPage';

export interface ChannelSettingProps {
  channel: Channel;
  conversationContext?: ConversationContext;
  onClose: () => void;
}

/** The settings panel of an open chat. Features register its sections. */
export function ChannelSetting({ channel, conversationContext, onClose }: ChannelSettingProps) {
  const renderSections = (vm: ChannelSettingVM, context: RouteContext) => {
    const page = vm.routeData;
    // Lets a section redraw the whole panel after it has changed something.
    page.refresh = () => vm.notifyListener();
    page.conversationContext = conversationContext;
    // Has to come before `channelSettings`, which is given nothing but the context.
    context.setRouteData(page);
    if (page.channelInfo) return <SettingPage sections={ZRApp.shared.channelSettings(context)} />;
    if (vm.loadError) return <Failed message={vm.loadError} onRetry={() => vm.requestChannelInfo()} />;
    return <Loading />;
  };
  // The key gives each chat a view model of its own; without it a change of `channel` would keep
  // the one made for the chat before.
  return (
    <Provider
      key={channel.getChannelKey()}
      create={() => new ChannelSettingVM(channel)}
      render={(vm) => (
        <RoutePage title={vm.title} onClose={onClose} render={(context) => renderSections(vm, context)} />
      )}
    />
  );
}
