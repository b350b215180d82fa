/*
 * Shows an animated picture from the address that the data source makes of its `url`. It is sized
 * with 150 where `ImageCell` passes 250, and unlike there a press opens no viewer.
 */
import { ZRApp } from '../../Service/ZRApp';
import type { GifContent } from '../Contents/GifContent';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { boxSize } from '../mediaSize';
import { Picture } from '../Picture';

export class GifCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    const content = message.content as GifContent;
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <Picture
          src={ZRApp.dataSource.commonDataSource.getImageURL(content.url)}
          size={boxSize(content.width, content.height, 150)}
          alt="动图"
        />
      </MessageBase>
    );
  }
}
