import { Image } from 'antd';
import { useState } from 'react';
import { Icon } from '../Components/Look/Icon';
import './imageViewer.css';

export interface ImageViewerProps {
  pictures: { src: string; alt?: string }[];
  /** The picture that is shown first. */
  start?: number;
  /** The viewer has gone. */
  onClose: () => void;
}

/** Pictures over the whole page, to browse, zoom, move and download. */
export function ImageViewer({ pictures, start = 0, onClose }: ImageViewerProps) {
  const [open, setOpen] = useState(true);
  // Nothing of it may have been seen when it is closed. Its fading, which changes nothing then, would never end.
  const [isThere, setThere] = useState(false);
  const [current, setCurrent] = useState(start);
  return (
    <Image.PreviewGroup
      items={pictures.map(({ src, alt = '图片' }) => ({ src, alt }))}
      preview={{
        open: open || !isThere,
        current,
        onChange: setCurrent,
        onOpenChange: setOpen,
        afterOpenChange: (isOpen) => {
          if (isOpen) setThere(true);
          else onClose();
        },
        closeIcon: (
          <span role="img" aria-label="关闭">
            <Icon name="close" size={20} />
          </span>
        ),
        countRender: (at, total) =>
          total > 1 ? <span className="zr-imageviewer-count">{`${at} / ${total}`}</span> : null,
        actionsRender: (_, { actions }) => (
          <div className="zr-imageviewer-actions">
            <button type="button" aria-label="缩小" onClick={actions.onZoomOut}>
              <span className="zr-imageviewer-minus" />
            </button>
            <button type="button" aria-label="放大" onClick={actions.onZoomIn}>
              <Icon name="plus" size={20} />
            </button>
            <a
              aria-label="下载"
              href={pictures[current]?.src}
              download="image.png"
              target="_blank"
              rel="noopener noreferrer"
            >
              <Icon name="download" size={20} />
            </a>
          </div>
        ),
      }}
    />
  );
}
