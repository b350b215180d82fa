/*
 * Plays an animated sticker in an endless loop, without the bubble, from the address that the data
 * source makes of its `url`.
 */
import { LottiePlayer } from '../../Components/LottiePlayer/LottiePlayer';
import { ZRApp } from '../../Service/ZRApp';
import type { LottieSticker } from '../Contents/LottieSticker';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';

export class LottieStickerCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    // The label is the `placeholder`; when that is missing or empty, `conversationDigest` stands
    // in, so the animation still has words to describe it.
    const { url, placeholder, conversationDigest } = message.content as LottieSticker;
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <LottiePlayer
          src={ZRApp.dataSource.commonDataSource.getImageURL(url)}
          loop
          label={placeholder || conversationDigest}
          // Nearly all are square, and have their room before their file tells so.
          style={{ height: 208, minWidth: 208, maxWidth: '100%' }}
        />
      </MessageBase>
    );
  }
}
