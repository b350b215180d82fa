/*
 * Fetches each picture through the repository and shows it from an object URL, as a thumbnail and,
 * once pressed, in a dialog. Each one loads by itself and ends in `loaded` or `failed`, so one
 * failure doesn't hold up the rest. The effect owns the URLs and revokes them when the pictures
 * change or the component goes.
 */
import { Modal } from 'antd';
import { useEffect, useState } from 'react';
import type { HallApiClient } from '../../core/api/HallApiClient';
import './recordImages.css';

interface ReportSubmissionImagesProps {
  groupNo: string;
  images: { asset_id: string }[];
  repository: Pick<HallApiClient, 'getReportAssetContent'>;
}

interface Loaded {
  id: string;
  url: string;
}

/** The screenshots of one report, which only its readers may fetch. */
export function ReportSubmissionImages({ groupNo, images, repository }: ReportSubmissionImagesProps) {
  const [loaded, setLoaded] = useState<Loaded[]>([]);
  const [failed, setFailed] = useState<string[]>([]);
  const [openID, setOpenID] = useState('');
  const ids = images.map(({ asset_id }) => asset_id.trim()).filter(Boolean);
  // `ids` is a new array at each render, and as a dependency it would start the fetches again each
  // time. The same IDs in the same order give the same string.
  const key = JSON.stringify(ids);

  useEffect(() => {
    let gone = false;
    const made: string[] = [];
    setLoaded([]);
    setFailed([]);
    const load = async (id: string) => {
      try {
        const picture = await repository.getReportAssetContent(groupNo, id);
        // Must come before the URL is made: after the cleanup nobody would revoke it.
        if (gone) return;
        const url = URL.createObjectURL(picture);
        made.push(url);
        // Added to the latest list, as several fetches may end close together. Thumbnails
        // therefore stand in order of arrival.
        setLoaded((before) => [...before, { id, url }]);
      } catch {
        if (!gone) setFailed((before) => [...before, id]);
      }
    };
    for (const id of JSON.parse(key) as string[]) void load(id);
    return () => {
      gone = true;
      for (const url of made) URL.revokeObjectURL(url);
    };
  }, [key, groupNo, repository]);

  if (ids.length === 0) return null;
  // Once the pictures change, the ID is no longer found and the dialog closes.
  const open = loaded.find(({ id }) => id === openID);
  return (
    <fieldset className="zr-hall-record-images" aria-label={`${ids.length} 张报备截图`}>
      {loaded.map(({ id, url }) => (
        <button key={id} type="button" aria-label="查看报备截图" onClick={() => setOpenID(id)}>
          <img src={url} alt="" />
        </button>
      ))}
      {failed.map((id) => (
        <span key={id} title="截图加载失败">
          截图不可用
        </span>
      ))}
      {loaded.length + failed.length === 0 && <small>截图加载中…</small>}
      <Modal
        open={!!open}
        centered
        width="fit-content"
        title="报备截图"
        footer={null}
        className="zr-hall-record-preview"
        onCancel={() => setOpenID('')}
      >
        {open && <img src={open.url} alt="报备截图预览" />}
      </Modal>
    </fieldset>
  );
}
