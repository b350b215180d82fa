import { MessageContent } from '../MessageContent';
import { type CommandParam, type Commands, ContentType } from '../wire';

/** An instruction of the service to the client. It is never shown and never sent by a client. */
export class CMDContent extends MessageContent {
  cmd = '';
  param: unknown = {};

  get contentType(): number {
    return ContentType.command;
  }

  /** What it carries, if it is this command. */
  read<Name extends keyof Commands>(name: Name): CommandParam<Name> | undefined {
    return this.cmd === name ? (this.param as CommandParam<Name>) : undefined;
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.cmd = typeof payload.cmd === 'string' ? payload.cmd : '';
    this.param = payload.param ?? {};
  }
}
