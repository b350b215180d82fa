/**
 * Asks the user for a display to share and turns a single frame of it into a PNG. The stream plays
 * in a video element that is not added to the page, a canvas of the same size copies the frame,
 * and the sharing ends whether or not that worked. Failures found here carry one of these codes,
 * while the browser's own errors pass through.
 */
export type ScreenshotCaptureCode = 'unsupported' | 'invalid-frame' | 'canvas-unavailable' | 'encode-failed';

export class ScreenshotCaptureError extends Error {
  override readonly name = 'ScreenshotCaptureError';

  constructor(readonly code: ScreenshotCaptureCode) {
    super(code);
  }
}

export interface DisplayFrame {
  /** A PNG file. */
  blob: Blob;
  width: number;
  height: number;
}

/** One picture of what the user chooses to share. Also rejects with the browser's own error, as when refused. */
export async function captureDisplayFrame(): Promise<DisplayFrame> {
  if (!navigator.mediaDevices?.getDisplayMedia) throw new ScreenshotCaptureError('unsupported');
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: false });
  const video = document.createElement('video');
  try {
    await play(video, stream);
    const { videoWidth: width, videoHeight: height } = video;
    // Without a size there is nothing to draw, and the canvas would be empty.
    if (!width || !height) throw new ScreenshotCaptureError('invalid-frame');
    return { blob: await draw(video, width, height), width, height };
  } finally {
    // Runs after the drawing, since the return above awaits it. Stopping the tracks is what ends
    // the sharing.
    video.pause();
    video.srcObject = null;
    for (const track of stream.getTracks()) track.stop();
  }
}

/** Resolves when a frame is there. */
async function play(video: HTMLVideoElement, stream: MediaStream): Promise<void> {
  video.muted = true;
  video.playsInline = true;
  // The handlers are set before the stream is attached, so neither event can be missed.
  const known = new Promise<void>((resolve, reject) => {
    video.onloadedmetadata = () => resolve();
    video.onerror = () => reject(new ScreenshotCaptureError('invalid-frame'));
  });
  video.srcObject = stream;
  await known;
  await video.play();
  // Playing doesn't mean that a frame has been presented. Browsers without the video callback wait
  // two animation frames instead.
  await new Promise<unknown>((resolve) => {
    if ('requestVideoFrameCallback' in video) video.requestVideoFrameCallback(resolve);
    else requestAnimationFrame(() => requestAnimationFrame(resolve));
  });
}

async function draw(video: HTMLVideoElement, width: number, height: number): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new ScreenshotCaptureError('canvas-unavailable');
  context.drawImage(video, 0, 0, width, height);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  // toBlob reports failure with null instead of throwing, for example when the canvas is too
  // large.
  if (!blob) throw new ScreenshotCaptureError('encode-failed');
  return blob;
}
