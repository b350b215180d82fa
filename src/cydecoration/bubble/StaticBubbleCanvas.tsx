import { useLayoutEffect, useRef } from 'react';
import { decodedPicture, decodePicture } from '../files/pictures';
import { drawBubbleNineSlice, fitCanvas } from '../playback/drawing';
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
  // Before the first painting: text in the colours of a bubble can't be read without its ground.
  useLayoutEffect(() => {
    const element = canvas.current;
    if (!element || !url) return undefined;
    const gone = new AbortController();
    let image: HTMLImageElement | undefined;
    // Sizes come with the observer alone: to ask for one while many messages arrive lays out the page each time.
    const resizing = new ResizeObserver(([entry]) => {
      const context = image && element.getContext('2d');
      if (!context) return;
      const { width, height } = fitCanvas(element, entry!.contentRect);
      drawBubbleNineSlice(context, image!, layout, width, height, 0, 1, mirrored);
    });
    const draw = () => {
      resizing.disconnect();
      resizing.observe(element);
    };
    // The browser empties canvases when the graphics driver fails, as after a sleep.
    element.addEventListener('contextrestored', draw);
    const show = (picture: HTMLImageElement) => {
      const { naturalWidth, naturalHeight } = picture;
      if (naturalWidth !== layout.source_width || naturalHeight !== layout.source_height) return;
      image = picture;
      draw();
    };
    const known = decodedPicture(url);
    if (known) show(known);
    else decodePicture(url, gone.signal).then(show, () => {});
    return () => {
      gone.abort();
      resizing.disconnect();
      element.removeEventListener('contextrestored', draw);
    };
  }, [url, layout, mirrored]);
  return <canvas ref={canvas} className="zr-bubble-canvas" />;
}
