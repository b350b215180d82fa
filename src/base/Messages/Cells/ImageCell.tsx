/*
 * Shows a message's picture on a button, and a viewer over it after a press. Each render works out
 * the source once and gives it to both, so the viewer shows the same picture. `isOpen` is the only
 * state, and the viewer is mounted just while it is true.
 */
import { lateView } from '../../Components/Look/lateView';
import { ZRApp } from '../../Service/ZRApp';
import type { ImageContent } from '../Contents/ImageContent';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { boxSize } from '../mediaSize';
import { Picture } from '../Picture';
import './mediaCells.css';

/**
 * The dynamic import keeps the viewer's code out of what this module loads at the start.
 */
const ImageViewer = lateView(() => import('../ImageViewer').then(({ ImageViewer }) => ImageViewer), null);

export class ImageCell extends MessageCell<{ isOpen: boolean }> {
  override state = { isOpen: false };

  getImageSrc(content: ImageContent): string {
    // A picture that is still on its way out shows what was picked.
    if (!content.url) return content.imgData ?? '';
    const address = ZRApp.dataSource.commonDataSource.getImageURL(content.url);
    // The address may have a query already: `a/b` gets `?filename=image.png`, while `a/b?w=1` gets
    // `&filename=image.png`.
    return `${address}${address.includes('?') ? '&' : '?'}filename=image.png`;
  }

  override render() {
    const { message, context } = this.props;
    const content = message.content as ImageContent;
    const src = this.getImageSrc(content);
    return (
      <MessageBase message={message} context={context}>
        <button type="button" className="zr-message-image" aria-label="查看图片" onClick={this.open}>
          <Picture src={src} size={boxSize(content.width, content.height, 250)} />
        </button>
        {this.state.isOpen && <ImageViewer pictures={[{ src }]} onClose={this.close} />}
      </MessageBase>
    );
  }

  private readonly open = () => this.setState({ isOpen: true });
  private readonly close = () => this.setState({ isOpen: false });
}
