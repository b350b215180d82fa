import type { ComponentType } from 'react';
import { ContentType } from '../../im/wire';
import type { ConversationContext } from './ConversationContext';
import type { MessageWrap } from './Model';

export interface MessageCellProps {
  message: MessageWrap;
  context: ConversationContext;
}

/** The view that draws a message's row. */
export type MessageCellKind = ComponentType<MessageCellProps>;

/** Which cell draws which content type. */
export class MessageManager {
  private readonly cells = new Map<number, () => MessageCellKind | undefined>();
  private factory?: (contentType: number) => MessageCellKind | undefined;

  registerCell(contentType: number, provider: () => MessageCellKind | undefined): void {
    this.cells.set(contentType, provider);
  }

  /** The one table for all types that no cell was registered for. */
  registerMessageFactor(factory: (contentType: number) => MessageCellKind | undefined): void {
    this.factory = factory;
  }

  getCell(contentType: number): MessageCellKind | undefined {
    const provider = this.cells.get(contentType);
    if (provider) return provider();
    return this.factory?.(contentType) ?? this.cells.get(ContentType.unknown)?.();
  }
}
