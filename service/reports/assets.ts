/*
 * Checks screenshots for reports and keeps them until a report takes them. An upload is first
 * checked by type and size, then gets a row with an empty report_id and a plan to drop it a day
 * later. Dropping spares an asset whose report_id has been filled in by then.
 */
import { REPORT_IMAGE_RULES, REPORT_IMAGE_SIZE } from '../../src/hall/reports/submit/draft.ts';
import { shownType } from '../files/fileTypes.ts';
import { pictureSize } from '../files/pictureSize.ts';
import { invalid } from '../hall/access.ts';
import { DAY } from '../hall/rounds.ts';
import type { FileKind, ReceivedFile } from '../http/uploads.ts';
import type { Service } from '../Service.ts';
import { type Asset, reportRows } from './rows.ts';

/** Read through a route of their own, by those who may read the report. */
export const screenshots: FileKind = {
  folder: 'reports',
  megabytes: REPORT_IMAGE_RULES.maxFileSizeBytes! / 1024 / 1024,
  async check({ path, place }) {
    const { allowedMimeTypes } = REPORT_IMAGE_RULES;
    const size = await pictureSize(place);
    // Both must hold: a type on the list, told from the path, and dimensions that can be read from
    // the file itself.
    if (!allowedMimeTypes.includes(shownType(path) ?? '') || !size) throw invalid('图片格式仅支持 PNG、JPG');
    const [width, height] = size;
    const { maxSide, maxPixelCount } = REPORT_IMAGE_SIZE;
    if (Math.max(width, height) > maxSide || width * height > maxPixelCount) {
      throw invalid('图片分辨率过大，请压缩后重试');
    }
  },
};

/** The same upload sent again gives the same screenshot. */
export function keepAsset(
  { store, schedule, clock, files }: Service,
  uid: string,
  groupNo: string,
  { path, fields }: ReceivedFile,
): Asset {
  const { assets } = reportRows(store);
  const { upload_request_id: request = '' } = fields;
  if (!/^[\w-]{1,128}$/.test(request)) {
    void files.remove(path);
    throw invalid('请求参数不正确');
  }
  // With the uid in it, two members may use the same request id without meeting.
  const asset_id = `asset_${uid}_${request}`;
  const known = assets.get(asset_id);
  if (known) {
    // The row already has a file of its own, so the one just received is surplus.
    void files.remove(path);
    return known;
  }
  schedule.plan(clock.now() + DAY, 'reports.asset', asset_id);
  return assets.put(asset_id, { asset_id, group_no: groupNo, uid, path, report_id: '' });
}

/** Unless a report holds it by now. */
export function dropAsset({ store, files, schedule }: Service, assetID: string): void {
  const { assets } = reportRows(store);
  const asset = assets.get(assetID);
  if (!asset || asset.report_id) return;
  assets.delete(assetID);
  // Otherwise the plan would outlive its row when an asset is dropped early.
  schedule.drop('reports.asset', assetID);
  void files.remove(asset.path);
}
