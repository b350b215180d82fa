import type { ReactNode } from 'react';
import type { ConversationContext } from '../../Service/ConversationContext';

/** What the registry gives every tool of the composer. */
export interface ToolbarProps {
  icon: ReactNode;
  conversationContext: ConversationContext;
}
