import { MessageContent } from '../../im/MessageContent';
import { MessageContentTypeConst } from './Const';

/** Local row of somebody who is writing. */
export class TypingContent extends MessageContent {
  constructor(
    readonly fromUID: string,
    readonly fromName: string,
  ) {
    super();
  }

  get contentType(): number {
    return MessageContentTypeConst.typing;
  }
}
