import { MessageContent } from '../MessageContent';
import { ContentType } from '../wire';

/** An instruction of the service to the client. It is never shown and never sent by a client. */
export class CMDContent extends MessageContent {
  cmd = '';
  // biome-ignore lint/suspicious/noExplicitAny: every command has its own parameters
  param: any = {};

  get contentType(): number {
    return ContentType.command;
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.cmd = typeof payload.cmd === 'string' ? payload.cmd : '';
    this.param = payload.param ?? {};
  }
}
