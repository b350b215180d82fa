import { withinTime } from '../../im/withinTime';
import { READ_LIMIT_MS } from '../model/mediaRules';

/** The size of a picture in pixels. Rejects when it can't be shown. */
export async function readImageSize(address: string): Promise<{ width: number; height: number }> {
  const image = new Image();
  image.src = address;
  await withinTime(image.decode(), READ_LIMIT_MS, new Error('读取图片超时，请检查文件是否完整'));
  return { width: image.naturalWidth, height: image.naturalHeight };
}
