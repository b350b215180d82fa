import { useEffect, useRef } from 'react';
import { loadImage } from '../files/loadImage';
import { drawBubbleNineSlice } from '../playback/drawing';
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
    // Sizes come with the observer alone: to ask for one while many messages arrive lays out the page each time.
    const resizing = new ResizeObserver(([entry]) => {
      const context = image && element.getContext('2d');
      if (!context) return;
      const { width, height } = entry.contentRect;
      element.width = Math.max(1, Math.round(width));
      element.height = Math.max(1, Math.round(height));
      drawBubbleNineSlice(context, image!, layout, element.width, element.height, 0, 1, mirrored);
    });
    const draw = () => {
      resizing.disconnect();
      resizing.observe(element);
    };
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
