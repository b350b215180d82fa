import type { Size } from '../release/geometry';
import type { Box, BubbleLayout, SpriteSpec } from '../release/types';

type Context = Pick<
  CanvasRenderingContext2D,
  'save' | 'restore' | 'clearRect' | 'translate' | 'scale' | 'getTransform' | 'drawImage'
>;

interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Runs a drawing on an emptied canvas, turned left to right when asked. */
function draw(context: Context, width: number, height: number, mirrored: boolean, paint: () => void): void {
  context.save();
  try {
    context.clearRect(0, 0, width, height);
    if (mirrored) {
      context.translate(width, 0);
      context.scale(-1, 1);
    }
    paint();
  } finally {
    context.restore();
  }
}

/** Corners keep the size of their border, edges stretch along one axis and the centre along both. */
function drawNineCells(
  context: Context,
  image: CanvasImageSource,
  source: Rect,
  cuts: Box,
  target: Rect,
  borders: Box,
): void {
  const shrink = Math.min(
    1,
    target.width / (borders.left + borders.right),
    target.height / (borders.top + borders.bottom),
  );
  const along = (size: number, start: number, end: number) => [0, start, size - end, size];
  const sourceX = along(source.width, cuts.left, cuts.right);
  const sourceY = along(source.height, cuts.top, cuts.bottom);
  // Two cells that meet within a pixel both cover only a part of it, which shows as a line.
  const { a: scaleX, d: scaleY } = context.getTransform();
  const onPixels = (places: number[], scale: number) => places.map((at) => Math.round(at * scale) / scale);
  const targetX = onPixels(along(target.width, borders.left * shrink, borders.right * shrink), scaleX);
  const targetY = onPixels(along(target.height, borders.top * shrink, borders.bottom * shrink), scaleY);
  for (let row = 0; row < 3; row++) {
    for (let column = 0; column < 3; column++) {
      const cell = (x: number[], y: number[]) => {
        const [left = 0, right = 0] = x.slice(column);
        const [top = 0, bottom = 0] = y.slice(row);
        return { x: left, y: top, width: right - left, height: bottom - top };
      };
      const from = cell(sourceX, sourceY);
      const to = cell(targetX, targetY);
      if (Math.min(from.width, from.height, to.width, to.height) <= 0) continue;
      context.drawImage(
        image,
        source.x + from.x,
        source.y + from.y,
        from.width,
        from.height,
        target.x + to.x,
        target.y + to.y,
        to.width,
        to.height,
      );
    }
  }
}

const place = (frame: number, columns: number, width: number, height: number): Rect => ({
  x: (frame % columns) * width,
  y: Math.floor(frame / columns) * height,
  width,
  height,
});

export function drawBubbleNineSlice(
  context: Context,
  image: CanvasImageSource,
  layout: BubbleLayout,
  width: number,
  height: number,
  frame = 0,
  columns = 1,
  mirrored = false,
): void {
  const source = place(frame, columns, layout.source_width, layout.source_height);
  draw(context, width, height, mirrored, () =>
    drawNineCells(
      context,
      image,
      source,
      layout.nine_slice,
      { x: 0, y: 0, width, height },
      layout.border_width,
    ),
  );
}

interface SpriteDrawing {
  /** Stretches the frame over the canvas by its cuts; else it is fitted in whole. */
  nineSlice?: boolean;
  mirrored?: boolean;
  /** The picture is a single frame. */
  poster?: boolean;
  layout?: BubbleLayout;
}

export function drawSpriteFrame(
  context: Context,
  image: CanvasImageSource,
  sprite: SpriteSpec,
  index: number,
  width: number,
  height: number,
  { nineSlice = false, mirrored = false, poster = false, layout }: SpriteDrawing = {},
): void {
  const frame = poster ? 0 : index;
  const columns = poster ? 1 : sprite.columns;
  if (nineSlice && layout) {
    drawBubbleNineSlice(context, image, layout, width, height, frame, columns, mirrored);
    return;
  }
  const source = place(frame, columns, sprite.frame_width, sprite.frame_height);
  const fit = Math.min(width / source.width, height / source.height);
  const target = nineSlice
    ? { x: 0, y: 0, width, height }
    : {
        x: (width - source.width * fit) / 2,
        y: (height - source.height * fit) / 2,
        width: source.width * fit,
        height: source.height * fit,
      };
  draw(context, width, height, mirrored, () => {
    if (nineSlice && sprite.nine_slice) {
      drawNineCells(context, image, source, sprite.nine_slice, target, sprite.nine_slice);
    } else {
      const { x, y } = target;
      context.drawImage(
        image,
        source.x,
        source.y,
        source.width,
        source.height,
        x,
        y,
        target.width,
        target.height,
      );
    }
  });
}

const LONGEST_SIDE = 1024;
/** The pictures come at twice their size. */
const MOST_PIXELS = 2;

/**
 * Gives the canvas the pixels that a box takes on this screen. What is drawn goes on counting in those of the page,
 * of which the box has as many as this returns.
 */
export function fitCanvas(canvas: HTMLCanvasElement, box: Size): Size {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(box.width, box.height));
  const density = Math.min(devicePixelRatio, MOST_PIXELS);
  const width = Math.max(1, Math.round(box.width * scale));
  const height = Math.max(1, Math.round(box.height * scale));
  canvas.width = Math.round(width * density);
  canvas.height = Math.round(height * density);
  canvas.getContext('2d')?.scale(canvas.width / width, canvas.height / height);
  return { width, height };
}

/** The same for the canvas's own box, or `otherwise` while it has none. */
export function sizeCanvas(canvas: HTMLCanvasElement, otherwise: Size): Size {
  const { clientWidth: width, clientHeight: height } = canvas;
  return fitCanvas(canvas, width > 0 && height > 0 ? { width, height } : otherwise);
}
