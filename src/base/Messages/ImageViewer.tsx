import { Image } from 'antd';
import { useState } from 'react';
import { Icon } from '../Components/Look/Icon';
import './imageViewer.css';

export interface ImageViewerProps {
  src: string;
  /** The viewer has gone. */
  onClose: () => void;
}

/** One picture over the whole page, to zoom, move and download. */
export function ImageViewer({ src, onClose }: ImageViewerProps) {
  const [open, setOpen] = useState(true);
  return (
    <Image.PreviewGroup
      items={[{ src, alt: '图片' }]}
      preview={{
        open,
        onOpenChange: setOpen,
        afterOpenChange: (isOpen) => {
          if (!isOpen) onClose();
        },
        closeIcon: <Icon name="close" size={20} />,
        countRender: () => null,
        actionsRender: (_, { actions }) => (
          <div className="zr-imageviewer-actions">
            <button type="button" aria-label="缩小" onClick={actions.onZoomOut}>
              <span className="zr-imageviewer-minus" />
            </button>
            <button type="button" aria-label="放大" onClick={actions.onZoomIn}>
              <Icon name="plus" size={20} />
            </button>
            <a aria-label="下载" href={src} download="image.png" target="_blank" rel="noopener noreferrer">
              <Icon name="download" size={20} />
            </a>
          </div>
        ),
      }}
    />
  );
}
