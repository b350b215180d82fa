/*
 * Draws one found file as a button with a picture for its type, its name, and a line with sender,
 * chat, size and time. Missing payload fields don't break the row.
 */
import { FileHelper } from '../../Utils/FileHelper';
import { getTimeStringAutoShort2 } from '../../Utils/timeText';
import { FileTypePicture } from '../Look/FileTypePicture';
import { searchResultText } from './highlight';
import { searchResultPlainText } from './markedText';
import type { MessageHit } from './searchHits';
import { senderTitle } from './senderTitle';

interface FileItemProps {
  item: MessageHit;
  onClick: () => void;
}

export function FileItem({ item, onClick }: FileItemProps) {
  // The timestamp is in seconds and is multiplied by 1000 for the time text. A size that is
  // missing or not a number counts as 0.
  const { channel, from_uid, timestamp, payload } = item;
  // Kept in two forms: the marked one for the visible name, the plain one for the tooltip and the
  // picture.
  const marked = String(payload?.name ?? '');
  const name = searchResultPlainText(marked);
  return (
    <button type="button" className="zr-globalsearch-item" onClick={onClick}>
      <FileTypePicture className="zr-globalsearch-icon" name={name} />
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
