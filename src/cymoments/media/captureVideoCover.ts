/*
 * Loads a film into a video element that is never put on the page, moves a little way in, and
 * draws that frame as a JPEG. Each wait has its own time limit, and the element lets go of the
 * film whether this succeeds or fails. The film's address stays the caller's to release; the
 * cover's is created last, so a failure leaves none behind.
 */
import { withinTime } from '../../im/withinTime';
import { READ_LIMIT_MS } from '../model/mediaRules';

/** Longest side of a cover. */
const LONGEST = 1920;

export interface VideoCover {
  file: File;
  /** Local address of the cover; whoever gets it releases it. */
  objectURL: string;
  /** Of the film. */
  width: number;
  height: number;
  coverWidth: number;
  coverHeight: number;
}

/** Makes a picture of a film's first moments, since no film is shared without one. */
export async function captureVideoCover(film: File, address: string): Promise<VideoCover> {
  // All listeners are attached in the same run of code that triggers the loading or seeking, so no
  // event can slip by before somebody listens.
  const video = document.createElement('video');
  video.muted = true;
  video.playsInline = true;
  video.preload = 'auto';
  try {
    video.src = address;
    const loaded = heard(video, 'loadeddata', '当前设备无法读取此视频');
    await withinTime(loaded, READ_LIMIT_MS, new Error('读取视频超时，请检查文件是否完整'));
    const { videoWidth: width, videoHeight: height, duration } = video;
    if (!width || !height) throw new Error('视频尺寸无效');
    // A film of 10 seconds is taken at 0.2, one of 0.3 seconds at 0.15. When the length is unknown
    // or endless the result is 0, and the first loaded frame serves without a seek.
    const time = Math.min(0.2, Number.isFinite(duration) ? duration / 2 : 0);
    if (time > 0) {
      const seeked = heard(video, 'seeked', '无法读取视频画面');
      video.currentTime = time;
      await withinTime(seeked, READ_LIMIT_MS, new Error('读取视频画面超时，请检查文件是否完整'));
    }
    const { width: coverWidth, height: coverHeight } = coverSize(width, height);
    const file = await drawCover(video, coverWidth, coverHeight, `${film.name || 'video'}-cover.jpg`);
    return { file, objectURL: URL.createObjectURL(file), width, height, coverWidth, coverHeight };
  } finally {
    // Only so the browser lets go of the file.
    video.removeAttribute('src');
    // Taking the attribute away doesn't unload anything by itself; this call makes the element
    // drop its source.
    video.load();
  }
}

/**
 * Shrinks but never enlarges, keeping the proportions: 3840 by 2160 becomes 1920 by 1080. No side
 * falls below 1, since a very narrow film could otherwise round to 0.
 */
export function coverSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, LONGEST / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  return { width: scaled(width), height: scaled(height) };
}

/**
 * Whichever event comes first settles the promise; the other one then changes nothing.
 */
function heard(video: HTMLVideoElement, event: string, failed: string): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error(failed)), { once: true });
  });
}

async function drawCover(
  video: HTMLVideoElement,
  width: number,
  height: number,
  name: string,
): Promise<File> {
  // The size is set before drawing, because setting it clears a canvas.
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('当前设备无法生成视频封面');
  context.drawImage(video, 0, 0, width, height);
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.86));
  // The browser hands over null when it can't encode the canvas.
  if (!picture) throw new Error('无法生成视频封面');
  return new File([picture], name, { type: 'image/jpeg' });
}
