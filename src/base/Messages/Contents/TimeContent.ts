import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';

/** Local row between messages of different days. */
export class TimeContent extends MessageContent {
  /** Seconds. */
  constructor(readonly timestamp: number) {
    super();
  }

  get contentType(): number {
    return MessageContentTypeConst.time;
  }
}
