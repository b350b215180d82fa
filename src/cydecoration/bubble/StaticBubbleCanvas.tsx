import { useEffect, useRef } from 'react';
import { loadImage } from '../files/loadImage';
import { drawBubbleNineSlice, sizeCanvas } from '../playback/drawing';
import type { BubbleLayout } from '../release/types';
import './bubbleArt.css';

interface StaticBubbleProps {
  url?: string;
  layout: BubbleLayout;
  mirrored: boolean;
}

/** The still art of a bubble, stretched to whatever size the text gives it. */
export function StaticBubbleCanvas({ url, layout, mirrored }: StaticBubbleProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const element = canvas.current;
    if (!element || !url) return undefined;
    const gone = new AbortController();
    let image: HTMLImageElement | undefined;
    const draw = () => {
      sizeCanvas(element, { width: 1, height: 1 }, Number.POSITIVE_INFINITY);
      const context = element.getContext('2d');
      if (!context || !image) return;
      drawBubbleNineSlice(context, image, layout, element.width, element.height, 0, 1, mirrored);
    };
    const resizing = new ResizeObserver(draw);
    resizing.observe(element);
    // The browser empties canvases when the graphics driver fails, as after a sleep.
    element.addEventListener('contextrestored', draw);
    loadImage(url, gone.signal).then(
      (loaded) => {
        const { naturalWidth, naturalHeight } = loaded;
        if (naturalWidth !== layout.source_width || naturalHeight !== layout.source_height) return;
        image = loaded;
        draw();
      },
      () => {},
    );
    return () => {
      gone.abort();
      resizing.disconnect();
      element.removeEventListener('contextrestored', draw);
    };
  }, [url, layout, mirrored]);
  return <canvas ref={canvas} className="zr-bubble-canvas" />;
}
