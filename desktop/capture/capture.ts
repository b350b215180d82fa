/*
 * Lets the user mark a rectangle on a still picture and hands that part back as a PNG, to confirm
 * or to save. The picture arrives over window.captureTool, pointer events change region, draw
 * shows it, and finish cuts it out and sends it back. region is kept in window pixels and
 * converted for the size label and the cut. busy holds off new drags and a second finish while an
 * answer is pending. ready is called last, after the picture is decoded and drawn.
 */
import '../../src/base/Components/Look/tokens.css';
import '../../src/base/Components/Look/page.css';
import './capture.css';
import type { CaptureTool } from '../core/captureChannels.ts';
import { barPlace, inPicture, move, type Point, type Region, resize } from './selection.ts';

declare global {
  interface Window {
    captureTool: CaptureTool;
  }
}

/** A click moves the pointer by this much at most. */
const clickSize = 4;

const tool = window.captureTool;
const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector) as E;
const still = find<HTMLImageElement>('.zr-capture-still');
const selection = find('.zr-capture-selection');
const bar = find('.zr-capture-bar');
const size = find('.zr-capture-size');
const failure = find('.zr-capture-error');

let region: Region | undefined;
let busy = false;

const bounds = () => ({ width: window.innerWidth, height: window.innerHeight });
const pixels = (of: Region) =>
  inPicture(of, bounds(), { width: still.naturalWidth, height: still.naturalHeight });

function draw(settled: boolean): void {
  document.body.classList.toggle('is-selecting', region !== undefined);
  bar.hidden = !region || !settled;
  if (!region) return;
  Object.assign(selection.style, {
    left: `${region.x}px`,
    top: `${region.y}px`,
    width: `${region.width}px`,
    height: `${region.height}px`,
  });
  if (!settled) return;
  const { width, height } = pixels(region);
  size.textContent = `${width} × ${height}`;
  // Clears an old message and also places the bar. It has to follow the change of bar.hidden,
  // since an element that isn't displayed measures 0 by 0.
  showFailure('');
}

function showFailure(text: string): void {
  failure.textContent = text;
  if (!region) return;
  const place = barPlace(region, { width: bar.offsetWidth, height: bar.offsetHeight }, bounds());
  bar.style.transform = `translate(${place.x}px, ${place.y}px)`;
}

async function cut(from: Region): Promise<Uint8Array<ArrayBuffer>> {
  const { x, y, width, height } = pixels(from);
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.drawImage(still, x, y, width, height, 0, 0, width, height);
  const picture = await canvas.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await picture.arrayBuffer());
}

async function finish(how: 'confirm' | 'save'): Promise<void> {
  if (!region || busy) return;
  busy = true;
  // An error in cutting and one in handing over both end as 'failed', so busy is released either
  // way and the user can try again.
  const answer = await cut(region)
    .then((picture) => tool.finish(how, picture))
    .catch(() => 'failed' as const);
  busy = false;
  if (answer === 'failed') showFailure('图片没有写入，请重试');
}

function drag(start: PointerEvent): void {
  if (busy || start.button !== 0 || bar.contains(start.target as Node)) return;
  const from: Point = { x: start.clientX, y: start.clientY };
  // The region at the press. Moves and resizes are worked out from it and the starting point, not
  // from the previous event, so nothing adds up along the way.
  const before = region;
  const side = (start.target as HTMLElement).dataset.side;
  const moving = before && start.target === selection;
  const change = (event: PointerEvent): Region => {
    const to = { x: event.clientX, y: event.clientY };
    if (moving) return move(before, { x: to.x - from.x, y: to.y - from.y }, bounds());
    if (before && side) return resize(before, side, to, bounds());
    // A new region starts with no size at the press and is pulled out by its 'se' corner.
    return resize({ ...from, width: 0, height: 0 }, 'se', to, bounds());
  };
  const follow = (event: PointerEvent) => {
    region = change(event);
    draw(false);
  };
  const release = (event: PointerEvent) => {
    document.removeEventListener('pointermove', follow);
    region = change(event);
    // One short side is enough to count as a click: 3 by 60 brings back the earlier region, or
    // none if there was none.
    if (region.width < clickSize || region.height < clickSize) region = before;
    draw(true);
  };
  document.addEventListener('pointermove', follow);
  document.addEventListener('pointerup', release, { once: true });
}

document.addEventListener('pointerdown', drag);
selection.addEventListener('dblclick', () => finish('confirm'));
bar.addEventListener('click', (event) => {
  const action = (event.target as HTMLElement).dataset.action;
  if (action === 'cancel') tool.cancel();
  if (action === 'confirm' || action === 'save') finish(action);
});
document.addEventListener('keydown', (event) => {
  if (event.key === 'Escape') tool.cancel();
  // Enter on a focused button already clicks it; without this test, Enter on the save button would
  // confirm as well.
  if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) finish('confirm');
});

still.src = URL.createObjectURL(new Blob([await tool.still()], { type: 'image/png' }));
// The natural size that pixels relies on is known once the picture has loaded.
await still.decode();
draw(true);
tool.ready();
