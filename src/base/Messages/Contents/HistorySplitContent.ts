import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';

/** Local divider above the first unread message. */
export class HistorySplitContent extends MessageContent {
  get contentType(): number {
    return MessageContentTypeConst.historySplit;
  }
}
