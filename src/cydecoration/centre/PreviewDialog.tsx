/*
 * Shows an item in a dialog the way it will look in use. useItemImage supplies a url, a release
 * and a loading flag; the release's manifest decides which player draws it, and the url serves as
 * the poster or, without a player, as the picture itself.
 */
import { Button } from 'antd';
import { Loading } from '../../base/Components/Look/States';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationItem } from '../api/records';
import { ConfiguredBubblePreview } from '../bubble/ConfiguredBubbleArt';
import { PagPlayer } from '../playback/PagPlayer';
import { SpriteAnimation } from '../playback/SpriteAnimation';
import { DecorationModal } from './DecorationModal';
import { type ItemImage, useItemImage } from './useItemImage';

interface PreviewProps {
  item: DecorationItem;
  repository: DecorationApiClient;
  onClose: () => void;
}

/** The item as it will look, moving if it moves. */
export function DecorationPreviewDialog({ item, repository, onClose }: PreviewProps) {
  const image = useItemImage(item, 'primary', repository);
  // The manifest knows what is really played, so it wins; the item's own renderer stands in until
  // a release is there, and the caption may change with it.
  const renderer = image.release?.manifest.renderer ?? item.renderer;
  // Anything but static_image counts as moving. The night backdrop leaves bubbles out, moving or
  // not.
  const isMoving = renderer !== 'static_image';
  const isBubble = item.category === 'chat_bubble';
  return (
    <DecorationModal title="外观预览" kind="preview" closeLabel="关闭预览" onClose={onClose}>
      <div className={`zr-decoration-stage${isMoving && !isBubble ? ' is-night' : ''}`}>
        <Look item={item} image={image} />
      </div>
      <h3>{item.name}</h3>
      <p>
        {item.description}（{isMoving ? '动态外观预览' : '静态外观预览'}）
      </p>
      <Button className="zr-decoration-main" type="primary" size="large" onClick={onClose}>
        知道了
      </Button>
    </DecorationModal>
  );
}

function Look({ item, image }: { item: DecorationItem; image: ItemImage }) {
  const { url, release, loading } = image;
  const isBubble = item.category === 'chat_bubble';
  // Has to come before the renderer checks: a bubble with schema version 2 whose renderer is
  // sprite_animation would otherwise be drawn by the branch below.
  if (release?.manifest.schema_version === 2 && isBubble) {
    return (
      <ConfiguredBubblePreview release={release} poster={url}>
        你好，这是一条气泡消息。
        <br />
        边角和固定装饰保持大小。
      </ConfiguredBubblePreview>
    );
  }
  // Bubbles get sample text over the animation to show the frame around words; other items are
  // drawn bare and looped.
  if (release?.manifest.renderer === 'sprite_animation') {
    const drawing = { release, poster: url, alt: item.name };
    if (!isBubble) return <SpriteAnimation {...drawing} loop />;
    return (
      <div className="zr-decoration-moving-bubble">
        <SpriteAnimation {...drawing} presentation="bubble" />
        <span>
          你好，这是一条动态气泡消息。
          <br />
          边框随文字长度伸缩。
        </span>
      </div>
    );
  }
  if (release?.manifest.renderer === 'pag') {
    return <PagPlayer release={release} poster={url} alt={item.name} loop />;
  }
  // Reached by static items and while no release is there. The url is tried before loading, so a
  // picture that is already known isn't hidden by the spinner.
  if (url) return <img className="zr-picture" src={url} alt={item.name} />;
  return loading ? <Loading /> : <span className="zr-decoration-missing">资源不可用</span>;
}
