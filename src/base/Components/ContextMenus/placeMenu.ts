import type { Place, Size } from '../Layer/beside';

/** The menu stands right and below the pointer, or on the other side where the window ends. */
export function placeMenu(pointer: { x: number; y: number }, menu: Size, screen: Size): Place {
  const fitsRight = screen.width - pointer.x > menu.width;
  const fitsBelow = screen.height - pointer.y > menu.height;
  return {
    left: fitsRight ? pointer.x + 5 : pointer.x - menu.width,
    top: fitsBelow ? pointer.y : pointer.y - menu.height,
    transformOrigin: `-3px ${fitsBelow ? 'top' : 'bottom'}`,
  };
}
