/**
 * Views that the registrations beside this file show and that don't exist yet. Nothing here runs: who has built
 * one imports it from its own file instead, deletes its line here, and calls the registration in `module.ts`.
 */
import type { ComponentType, ReactNode } from 'react';
import type { Channel, Subscriber } from '../../im/Channel';
import type { ConversationContext } from '../Service/ConversationContext';
import type { RouteContext } from '../Service/Route';

type ChannelView = ComponentType<{ channel: Channel }>;
type Toolbar = ComponentType<{ icon: ReactNode; conversationContext: ConversationContext }>;

export declare const Subscribers: ComponentType<{
  context: RouteContext;
  channel: Channel;
  onRemove: () => void;
}>;
export declare const SubscriberList: ComponentType<{
  channel: Channel;
  canSelect?: boolean;
  onSelect?: (members: Subscriber[]) => void;
}>;
export declare const ChannelAvatar: ComponentType<{
  channel: Channel;
  showUpload: boolean;
  context: RouteContext;
}>;
export declare const ChannelQRCode: ChannelView;
export declare const ChannelNotifySettingPage: ChannelView;
export declare const HallFavoriteSettingSwitch: ChannelView;

export declare const GlobalSearch: ComponentType<{
  channel?: Channel;
  onClick?: (item: unknown, type: string) => void;
}>;
export declare function handleGlobalSearchClick(item: unknown, type: string, close: () => void): void;

export declare const EmojiToolbar: Toolbar;
export declare const VoiceToolbar: Toolbar;
export declare const ImageToolbar: Toolbar;
export declare const ScreenshotToolbar: Toolbar;
