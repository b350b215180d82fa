import type { CaptureAnswer, CaptureEnd } from './ports.ts';

/** Between the capture window's page and the shell; no other page has them. */
export const captureChannels = {
  still: 'capture-still',
  ready: 'capture-ready',
  finish: 'capture-finish',
  cancel: 'capture-cancel',
};

/** What the capture window's page sees as `captureTool`. */
export interface CaptureTool {
  /** The screen as it was when the capture began, a PNG picture. */
  still(): Promise<Uint8Array<ArrayBuffer>>;
  /** The still is drawn, so the window can come up. */
  ready(): void;
  finish(how: CaptureEnd, picture: Uint8Array<ArrayBuffer>): Promise<CaptureAnswer>;
  cancel(): void;
}
