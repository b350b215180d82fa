import { http } from '../../base/Service/APIClient';
import { ZRApp } from '../../base/Service/ZRApp';
import { withoutPlace } from '../../base/Utils/withoutPlace';
import { checkMomentMediaPath } from '../model/publishRules';
import { MomentsApiError } from './MomentsApiError';
import { sharedMomentsRepository, textOfReply } from './MomentsRepository';

interface UploadOptions {
  /** Gives the upload up; it then rejects, which nobody needs to hear of. */
  signal?: AbortSignal;
  /** Gets how much has left, in percent: below 100 until the service has the file. */
  onProgress?: (percent: number) => void;
}

interface MediaSize {
  width: number;
  height: number;
}

/** Brings a picture, a film or the cover of a film to the service. Resolves with its path there. */
export async function uploadMomentMedia(
  file: File,
  size: MediaSize,
  options: UploadOptions = {},
): Promise<string> {
  const path = await upload(file, 'moment', options, momentMediaPath(ZRApp.loginInfo.activeUID, file, size));
  checkMomentMediaPath(path);
  return path;
}

/** Makes the picture the cover of the user's own moments. */
export function uploadMomentsCover(file: File, options: UploadOptions = {}): Promise<string> {
  return upload(file, 'momentcover', options);
}

async function upload(
  file: File,
  type: 'moment' | 'momentcover',
  { signal, onProgress }: UploadOptions,
  path?: string,
): Promise<string> {
  if (!file.size) throw new MomentsApiError('请选择需要上传的媒体文件', 'MOMENTS_UPLOAD_FILE_REQUIRED');
  const url = await sharedMomentsRepository.getUploadURL(type, path, signal);
  const form = new FormData();
  if (file.type) form.append('contenttype', file.type);
  form.append('file', await withoutPlace(file), file.name);
  const { data } = await http.post(url, form, {
    signal,
    onUploadProgress: ({ loaded, total = file.size }) => {
      onProgress?.(Math.min(99, Math.round((loaded / total) * 100)));
    },
  });
  const stored = textOfReply(data, 'path');
  if (stored) return stored;
  throw new MomentsApiError('服务端未返回朋友圈媒体路径', 'MOMENTS_INVALID_UPLOAD_RESPONSE');
}

const typeExtensions: Record<string, string> = { jpeg: 'jpg', quicktime: 'mov', 'x-m4v': 'm4v' };

/** How the page would name the file. The service looks at whose folder it is and at nothing else. */
export function momentMediaPath(uid: string, file: File, { width, height }: MediaSize): string {
  const owner = uid.replace(/[^\w-]/g, '') || 'unknown';
  const id = ZRApp.shared.generateUUID().replaceAll('-', '');
  const ending = file.name.split('.').at(-1)!.toLowerCase();
  const type = file.type.split('/').at(-1)!.toLowerCase();
  const extension = [ending, typeExtensions[type] ?? type].find((one) => /^[a-z\d]{1,8}$/.test(one)) ?? 'bin';
  return `/dynamic/${owner}/${id}.${extension}@${Math.round(width)}x${Math.round(height)}`;
}
