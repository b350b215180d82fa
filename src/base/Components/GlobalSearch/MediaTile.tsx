/*
 * Draws a picture or video hit as a button: its image when there is one that loads, the word for
 * its kind otherwise, and for a video also its length.
 */
import { useState } from 'react';
import { lengthText } from '../../Messages/clockTexts';
import { MessageContentTypeConst } from '../../Service/Const';
import { ZRApp } from '../../Service/ZRApp';
import { stopWhenGone } from '../../Utils/stopWhenGone';
import { Icon } from '../Look/Icon';
import type { MessageHit } from './searchHits';

interface MediaTileProps {
  item: MessageHit;
  onClick: () => void;
}

export function MediaTile({ item: { payload = {} }, onClick }: MediaTileProps) {
  // Once set it stays set as long as the tile is mounted, so an address that fails isn't tried
  // again.
  const [failed, setFailed] = useState(false);
  const isVideo = payload.type === MessageContentTypeConst.smallVideo;
  const label = isVideo ? '视频' : '图片';
  // A video is shown by its cover; without one the tile falls back to the label.
  const path = isVideo ? payload.cover : payload.url;
  return (
    <button type="button" className="zr-globalsearch-tile" aria-label={label} onClick={onClick}>
      {path && !failed ? (
        <img
          ref={stopWhenGone}
          className="zr-picture"
          src={ZRApp.dataSource.commonDataSource.getImageURL(path)}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          onError={() => setFailed(true)}
        />
      ) : (
        label
      )}
      {isVideo && (
        <span className="zr-globalsearch-tile-length">
          <Icon name="video" size={14} />
          {lengthText(payload.second)}
        </span>
      )}
    </button>
  );
}
