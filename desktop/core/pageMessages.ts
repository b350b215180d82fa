/*
 * Connects the channels on which the page speaks to their handlers. Each message passes the check
 * of its sender first; then its payload is spread into the handler's arguments.
 */
import type { ShellAnswer, ShellChannelName, ShellPayload } from '../../src/base/Service/shellChannels.ts';
import { shellChannelNames } from '../../src/base/Service/shellChannels.ts';
import type { Ports, Sender } from './ports.ts';

type FromPage = ShellChannelName<'send' | 'invoke'>;

/** One for every channel on which the page speaks. */
export type PageHandlers = {
  /**
   * A channel added to the table without a handler here fails to compile.
   */
  [Name in FromPage]: (...payload: ShellPayload<Name>) => ShellAnswer<Name> | Promise<ShellAnswer<Name>>;
};

/** Lets the handlers hear the app's own page, and nobody else. */
export function handlePageMessages(
  messages: Ports['messages'],
  isOwnPage: (from: Sender) => boolean,
  handlers: PageHandlers,
): void {
  const handlerOf = (name: FromPage) => handlers[name] as (...payload: unknown[]) => unknown;
  for (const name of shellChannelNames('send')) {
    messages.on(name, (from, payload) => {
      // Nobody waits for an answer to these, so a foreign message is dropped silently.
      if (isOwnPage(from)) handlerOf(name)(...payload);
    });
  }
  for (const name of shellChannelNames('invoke')) {
    messages.handle(name, (from, payload) => {
      // Here an answer is expected, and returning nothing could pass for one.
      if (!isOwnPage(from)) throw new Error('refused');
      return handlerOf(name)(...payload);
    });
  }
}
