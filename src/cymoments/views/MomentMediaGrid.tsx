import { useState } from 'react';
import { lateView } from '../../base/Components/Look/lateView';
import { stopWhenGone } from '../../base/Utils/stopWhenGone';
import { momentMediaURL } from '../api/MomentsRepository';
import type { MomentRecord } from '../model/records';
import './momentMediaGrid.css';

const ImageViewer = lateView(
  () => import('../../base/Messages/ImageViewer').then(({ ImageViewer }) => ImageViewer),
  null,
);

interface MomentMediaGridProps {
  moment: Pick<MomentRecord, 'imagePaths' | 'videoPath' | 'videoCoverPath'>;
  /** What the pictures are, for those who don't see them. */
  alt: string;
}

/** A moment's film, or its pictures, which open in the viewer. */
export function MomentMediaGrid({ moment, alt }: MomentMediaGridProps) {
  const [open, setOpen] = useState<number>();
  const { imagePaths, videoPath, videoCoverPath } = moment;
  if (videoPath) {
    return (
      // biome-ignore lint/a11y/useMediaCaption: people's own films come without captions
      <video
        className="zr-moment-video"
        src={momentMediaURL(videoPath)}
        poster={videoCoverPath && momentMediaURL(videoCoverPath)}
        controls
        playsInline
        preload="metadata"
      >
        当前环境不支持视频播放。
      </video>
    );
  }
  if (!imagePaths.length) return null;
  const pictures = imagePaths.map((path, index) => ({
    src: momentMediaURL(path),
    alt: imagePaths.length > 1 ? `${alt} ${index + 1}` : alt,
  }));
  return (
    <div className={`zr-moment-pictures is-${pictures.length}`}>
      {pictures.map((picture, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may stand there twice
          key={index}
          type="button"
          aria-label={`查看${picture.alt}`}
          onClick={() => setOpen(index)}
        >
          <img
            ref={stopWhenGone}
            className="zr-picture"
            src={picture.src}
            alt={picture.alt}
            loading="lazy"
            // On a slow line a like or a comment goes first.
            fetchPriority="low"
            decoding="async"
            draggable={false}
          />
        </button>
      ))}
      {open !== undefined && open < pictures.length && (
        <ImageViewer pictures={pictures} start={open} onClose={() => setOpen(undefined)} />
      )}
    </div>
  );
}
