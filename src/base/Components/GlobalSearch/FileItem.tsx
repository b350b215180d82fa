import { assetURL } from '../../Utils/assetURL';
import { FileHelper } from '../../Utils/FileHelper';
import { getTimeStringAutoShort2 } from '../../Utils/timeText';
import { searchResultText } from './highlight';
import { searchResultPlainText } from './markedText';
import type { MessageHit } from './searchHits';
import { senderTitle } from './senderTitle';

interface FileItemProps {
  item: MessageHit;
  onClick: () => void;
}

export function FileItem({ item, onClick }: FileItemProps) {
  const { channel, from_uid, timestamp, payload } = item;
  const marked = String(payload?.name ?? '');
  const name = searchResultPlainText(marked);
  const icon = FileHelper.getFileIconInfo(name || 'file');
  return (
    <button type="button" className="zr-globalsearch-item" onClick={onClick}>
      {icon && <img className="zr-globalsearch-icon" src={assetURL(icon.icon)} alt="" />}
      <span className="zr-globalsearch-item-text">
        <span className="zr-globalsearch-item-name" title={name}>
          {searchResultText(marked)}
        </span>
        <span className="zr-globalsearch-item-facts">
          <span>{from_uid && senderTitle(from_uid)}</span>
          <span>{searchResultPlainText(channel.channel_name)}</span>
          <span>{FileHelper.getFileSizeFormat(Number(payload?.size) || 0)}</span>
          <span>{getTimeStringAutoShort2(timestamp * 1000, true)}</span>
        </span>
      </span>
    </button>
  );
}
