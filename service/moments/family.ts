import type { Family } from '../Family.ts';
import { shownType } from '../files/fileTypes.ts';
import { Refusal } from '../http/Refusal.ts';
import { checkPicture, type ReceivedFile, type Upload } from '../http/uploads.ts';
import { momentRoutes } from './routes.ts';
import { momentRows } from './rows.ts';
import { addMoments } from './samples.ts';

const LARGEST_PICTURE = 10 * 1024 * 1024;

async function checkMomentPicture(file: ReceivedFile): Promise<void> {
  if (file.bytes > LARGEST_PICTURE) throw new Refusal('单张图片不能超过 10 MiB');
  await checkPicture(file);
}

/** Pictures, films and the covers of films. */
const media: Upload = {
  folder: 'preview/moment',
  megabytes: 200,
  // The name that the page asks for counts for nothing else: the service names each file itself.
  allow(_service, uid, path) {
    const own = `/dynamic/${uid.replace(/[^\w-]/g, '')}/`;
    if (!path.startsWith(own) || /\p{Cc}/u.test(path)) throw new Refusal('文件路径不正确');
  },
  async check(file) {
    if (!shownType(file.path)?.startsWith('video/')) await checkMomentPicture(file);
  },
  received({ store }, uid, { path }) {
    momentRows(store).media.put(`file/${path}`, { uid });
  },
};

/** The picture above somebody's own moments. It takes the place of the one before. */
const cover: Upload = {
  folder: 'preview/momentcover',
  megabytes: 10,
  check: checkMomentPicture,
  async received({ store, files }, uid, { path }) {
    const { covers } = momentRows(store);
    const before = covers.get(uid);
    covers.put(uid, { path });
    if (before) await files.remove(before.path);
  },
};

export const moments: Family = {
  name: 'moments',
  routes: [momentRoutes],
  samples: addMoments,
  uploads: { moment: media, momentcover: cover },
};
