import { loadImage } from './loadImage';

/** By address, as long as the file is there: what was drawn before is drawn again within the same frame. */
const decoded = new Map<string, HTMLImageElement>();

export const decodedPicture = (url: string): HTMLImageElement | undefined => decoded.get(url);

/** The same as `loadImage`, but others find the picture afterwards. The caller holds the file meanwhile. */
export async function decodePicture(url: string, signal: AbortSignal): Promise<HTMLImageElement> {
  const picture = decoded.get(url) ?? (await loadImage(url, signal));
  decoded.set(url, picture);
  return picture;
}

/** To be called when the address ends. */
export function forgetPicture(url: string): void {
  decoded.delete(url);
}
