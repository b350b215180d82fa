import type { ComponentType } from 'react';
import { toast } from '../../Components/Look/toast';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import type { ImageContent } from '../Contents/ImageContent';
import type { ImageViewerProps } from '../ImageViewer';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { boxSize } from '../mediaSize';
import { Picture } from '../Picture';
import './mediaCells.css';

interface ImageCellState {
  /** The viewer while it is open; loaded when a picture is first opened. */
  Viewer?: ComponentType<ImageViewerProps>;
}

export class ImageCell extends MessageCell<ImageCellState> {
  override state: ImageCellState = {};

  getImageSrc(content: ImageContent): string {
    // A picture that is still on its way out shows what was picked.
    if (!content.url) return content.imgData ?? '';
    const address = ZRApp.dataSource.commonDataSource.getImageURL(content.url);
    return `${address}${address.includes('?') ? '&' : '?'}filename=image.png`;
  }

  override render() {
    const { message, context } = this.props;
    const { Viewer } = this.state;
    const content = message.content as ImageContent;
    const src = this.getImageSrc(content);
    return (
      <MessageBase message={message} context={context}>
        <button type="button" className="zr-message-image" aria-label="查看图片" onClick={this.open}>
          <Picture src={src} size={boxSize(content.width, content.height, 250)} />
        </button>
        {Viewer && <Viewer pictures={[{ src }]} onClose={this.close} />}
      </MessageBase>
    );
  }

  private readonly open = async () => {
    try {
      const { ImageViewer } = await import('../ImageViewer');
      this.setState({ Viewer: ImageViewer });
    } catch (failure) {
      logFailure('图片查看器加载失败', failure);
      toast.error('图片打开失败，请重试');
    }
  };

  private readonly close = () => this.setState({ Viewer: undefined });
}
