/**
 * Views that the chat page shows and that don't exist yet. Who has built one deletes its line here and imports it
 * from its own file instead.
 */
import type { ComponentType, ReactNode } from 'react';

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
