/**
 * Everything that the page and the desktop shell can say to each other. The page's types, the bridge between
 * the two and the shell's handlers are all made from this table, so a channel exists on every side or on none.
 */

interface Channel<Operation extends string, Payload extends unknown[], Answer> {
  /** The operation by which the page uses the channel. */
  readonly operation: Operation;
  /** Exists in types only. */
  readonly types?: (...payload: Payload) => Answer;
}

/** From the page to the shell, without an answer. */
const send = <Payload extends unknown[]>(): Channel<'send', Payload, void> => ({ operation: 'send' });
/** From the page to the shell, which answers. */
const invoke = <Payload extends unknown[], Answer>(): Channel<'invoke', Payload, Answer> => ({
  operation: 'invoke',
});
/** From the shell to the page. */
const on = <Payload extends unknown[]>(): Channel<'on', Payload, void> => ({ operation: 'on' });

export interface Screenshot {
  /** Full path of the picture, a PNG file in the system's folder for temporary files. */
  filePath: string;
  /** The same picture's bytes: the page can't read files by their path. */
  data: Uint8Array<ArrayBuffer>;
}

export interface ReleaseInfo {
  version: string;
  releaseNotes: string;
}

export interface ShellError {
  name: string;
  message: string;
}

export const shellChannels = {
  'screenshots-start': send<[options: Record<string, never>]>(),
  'screenshots-ok': on<[screenshot: Screenshot]>(),
  'conversation-anager-unread-count': send<[unread: number]>(),
  'show-conversations': on<[]>(),
  /** Brings a window back that was put away; without the focus where the user may be at work elsewhere. */
  'show-window': send<[withFocus: boolean]>(),
  'check-update': send<[]>(),
  'update-available': on<[release: ReleaseInfo]>(),
  'update-not-available': on<[release: ReleaseInfo]>(),
  'update-app': send<[]>(),
  /** Whole percent, 0 to 100. */
  'download-progress': on<[percent: number]>(),
  'update-downloaded': on<[release: ReleaseInfo]>(),
  'install-update': send<[]>(),
  'update-error': on<[error: ShellError]>(),
  /** Asks the user where the system lets the shell ask. The answer is "unknown" where there is no status. */
  'get-media-access-status': invoke<[mediaType: string], string>(),
  'restart-app': send<[]>(),
} as const;

type Table = typeof shellChannels;

export type ShellOperation = Table[keyof Table]['operation'];

/** Names of the channels that the page uses by an operation. */
export type ShellChannelName<Operation extends ShellOperation> = {
  [Name in keyof Table]: Table[Name]['operation'] extends Operation ? Name : never;
}[keyof Table];

type Types<Name extends keyof Table> = NonNullable<Table[Name]['types']>;
export type ShellPayload<Name extends keyof Table> = Parameters<Types<Name>>;
export type ShellAnswer<Name extends keyof Table> = ReturnType<Types<Name>>;

export function shellChannelNames<Operation extends ShellOperation>(
  operation: Operation,
): ShellChannelName<Operation>[] {
  const names = Object.keys(shellChannels) as (keyof Table)[];
  return names.filter((name) => shellChannels[name].operation === operation) as ShellChannelName<Operation>[];
}

type Listener<Name extends keyof Table> = (event: unknown, ...payload: ShellPayload<Name>) => void;

/** The shell's channel as the page sees it. Names outside the table are refused. */
export interface ShellIPC {
  send<Name extends ShellChannelName<'send'>>(name: Name, ...payload: ShellPayload<Name>): void;
  invoke<Name extends ShellChannelName<'invoke'>>(
    name: Name,
    ...payload: ShellPayload<Name>
  ): Promise<ShellAnswer<Name>>;
  /** For every later message. Listeners stay for the page's life. */
  on<Name extends ShellChannelName<'on'>>(name: Name, listener: Listener<Name>): void;
  /** For the next message only. */
  once<Name extends ShellChannelName<'on'>>(name: Name, listener: Listener<Name>): void;
}
