/**
 * Views that the chat page shows and that don't exist yet. Who has built one deletes its line here and imports it
 * from its own file instead.
 */
import type { ComponentType, ReactNode } from 'react';
import type { Channel } from '../../../im/Channel';
import type { ConversationContext } from '../../Service/ConversationContext';

export const ChannelSetting: ComponentType<{
  channel: Channel;
  conversationContext?: ConversationContext;
  onClose: () => void;
}> = () => null;

export const GlobalSearch:
  | ComponentType<{
      compact: boolean;
      toolbarExtra: ReactNode;
      compactHeader: ReactNode;
      compactFallback: ReactNode;
      onClose: () => void;
      onClick: (item: Record<string, unknown>, type: string) => void;
    }>
  | undefined = undefined;
