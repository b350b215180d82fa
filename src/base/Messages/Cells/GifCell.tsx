import { ZRApp } from '../../Service/ZRApp';
import type { GifContent } from '../Contents/GifContent';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { boxSize } from '../mediaSize';
import './mediaCells.css';

export class GifCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    const content = message.content as GifContent;
    const { width, height } = boxSize(content.width, content.height, 150);
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <div className="zr-message-image" style={{ width, height }}>
          <img
            src={ZRApp.dataSource.commonDataSource.getImageURL(content.url)}
            alt="动图"
            width={width}
            height={height}
            loading="lazy"
            decoding="async"
          />
        </div>
      </MessageBase>
    );
  }
}
