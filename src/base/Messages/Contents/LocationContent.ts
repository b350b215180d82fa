/*
 * Content of a shared location: coordinates, a title, an address and a map picture, all read from
 * the payload.
 */
import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, payloadText } from '../../Utils/jsonValues';

export class LocationContent extends MessageContent {
  lng = 0;
  lat = 0;
  title = '';
  address = '';
  /** Path of a snapshot of the map. */
  img = '';

  get contentType(): number {
    // The payload's own type is kept if it is not 0, else the constant applies.
    return numberOf(this.contentObj.type) || MessageContentTypeConst.location;
  }

  override get conversationDigest(): string {
    return '[位置]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    // numberOf and payloadText turn untyped payload values into the types that the fields declare.
    this.lng = numberOf(payload.lng);
    this.lat = numberOf(payload.lat);
    this.title = payloadText(payload.title);
    this.address = payloadText(payload.address);
    this.img = payloadText(payload.img);
  }
}
