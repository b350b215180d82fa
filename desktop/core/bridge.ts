import type { ShellIPC, ShellOperation } from '../../src/base/Service/shellChannels.ts';
import { shellChannels } from '../../src/base/Service/shellChannels.ts';

/** The runtime's own channel, on the page's side. */
export interface RendererChannel {
  send(name: string, ...payload: unknown[]): void;
  invoke(name: string, ...payload: unknown[]): Promise<unknown>;
  on(name: string, listener: (event: unknown, ...payload: unknown[]) => void): unknown;
  once(name: string, listener: (event: unknown, ...payload: unknown[]) => void): unknown;
}

function allows(operation: ShellOperation, name: string): boolean {
  return (
    Object.hasOwn(shellChannels, name) &&
    shellChannels[name as keyof typeof shellChannels].operation === operation
  );
}

/** What the page gets of the channel: the names of the table, each in its own direction. */
export function createBridge(channel: RendererChannel): ShellIPC {
  // The runtime's event leads back into the shell, so listeners get an empty one.
  const bridge: RendererChannel = {
    send(name, ...payload) {
      if (allows('send', name)) channel.send(name, ...payload);
    },
    async invoke(name, ...payload) {
      if (!allows('invoke', name)) throw new Error(`Unknown channel: ${name}`);
      return channel.invoke(name, ...payload);
    },
    on(name, listener) {
      if (allows('on', name)) channel.on(name, (_event, ...payload) => listener({}, ...payload));
    },
    once(name, listener) {
      if (allows('on', name)) channel.once(name, (_event, ...payload) => listener({}, ...payload));
    },
  };
  return bridge as ShellIPC;
}
