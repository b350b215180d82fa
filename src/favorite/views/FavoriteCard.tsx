/*
 * Draws one favourite: a body that depends on its kind, and below it the author and the date. The
 * body takes its texts from the helpers of the records and asks the data source for the address of
 * pictures and films. Whether onPreview is given decides if the card acts: with it pictures are
 * buttons and links can be opened, without it both are plain elements. That lets the same card
 * stand inside a row that is itself a button.
 */
import type { MouseEvent, ReactNode } from 'react';
import { FileTypePicture } from '../../base/Components/Look/FileTypePicture';
import { Icon } from '../../base/Components/Look/Icon';
import { PictureMark } from '../../base/Components/Look/PictureMark';
import { ZRApp } from '../../base/Service/ZRApp';
import { onlyText } from '../../base/Utils/jsonValues';
import { stopWhenGone } from '../../base/Utils/stopWhenGone';
import { linkPieces } from '../links';
import {
  type FavoriteRecord,
  favoriteDateLabel,
  favoriteFileDescription,
  favoriteFileName,
  favoriteHistoryLines,
  favoriteKind,
  favoriteText,
  favoriteVoiceLabel,
} from '../records';
import './favoriteCard.css';

interface FavoriteCardProps {
  item: FavoriteRecord;
  id?: string;
  /** Gets the address of a picture that is pressed. Without it the card is only looked at: nothing in it acts. */
  onPreview?: (address: string) => void;
}

/** What a favourite holds, who wrote it and when it was kept. */
export function FavoriteCard({ item, id, onPreview }: FavoriteCardProps) {
  return (
    <div id={id} className={`zr-favorite is-${favoriteKind(item)}`}>
      <div className="zr-favorite-body">
        <Body item={item} onPreview={onPreview} />
      </div>
      <div className="zr-favorite-origin">
        <span>{item.author_name?.trim()}</span>
        <span>{favoriteDateLabel(item.created_at)}</span>
      </div>
    </div>
  );
}

function Body({ item, onPreview }: FavoriteCardProps) {
  const text = favoriteText(item);
  // An empty text stays '' and is not looked up, so the branches below can test the address for
  // being there.
  const address = text && ZRApp.dataSource.commonDataSource.getFileURL(text);
  switch (favoriteKind(item)) {
    case 'image':
      return <Picture address={address} onPreview={onPreview} />;
    // The mark is drawn even without an address. Asking for the metadata alone spares loading
    // whole films for a list.
    case 'video':
      return (
        <span className="zr-favorite-picture">
          {address && <video className="zr-picture" src={address} preload="metadata" muted playsInline />}
          <PictureMark text="视频" />
        </span>
      );
    // The same name serves the picture and the heading; the description works it out once more
    // from the record for the type.
    case 'file': {
      const name = favoriteFileName(item);
      return (
        <>
          <FileTypePicture className="zr-favorite-file" name={name} alt="文件" />
          <span className="zr-favorite-lines">
            <b>{name}</b>
            <span className="zr-favorite-note">{favoriteFileDescription(item)}</span>
          </span>
        </>
      );
    }
    case 'voice':
      return (
        <>
          <span className="zr-favorite-voice" role="img" aria-label="语音">
            <Icon name="mic" size={16} />
          </span>
          {favoriteVoiceLabel(item)}
        </>
      );
    // Falls back from the chat's title to its text and then to a fixed heading, so the bold line
    // is never empty.
    case 'history':
      return (
        <span className="zr-favorite-lines">
          <b>{onlyText(item.payload?.title) || text || '聊天记录'}</b>
          {favoriteHistoryLines(item).map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two lines that never change
            <span key={index}>{line}</span>
          ))}
        </span>
      );
    // Takes text, links and 'other'. Links are found piece by piece in the text, so a record of
    // kind 'text' can also hold some.
    default:
      return <span className="zr-favorite-text">{text ? linked(text, !!onPreview) : '收藏内容为空'}</span>;
  }
}

function Picture({ address, onPreview }: { address: string; onPreview?: (address: string) => void }) {
  // No img is made without an address; the word stands in the same frame.
  if (!address) return <span className="zr-favorite-picture">图片</span>;
  const picture = (
    <img
      ref={stopWhenGone}
      className="zr-picture"
      src={address}
      alt="收藏图片"
      loading="lazy"
      draggable={false}
    />
  );
  // A button is made only when a press does something. In the dialog for sending, the card stands
  // within a button, where another button is not allowed.
  if (!onPreview) return <span className="zr-favorite-picture">{picture}</span>;
  return (
    <button
      type="button"
      className="zr-favorite-picture"
      aria-label="预览收藏图片"
      onClick={() => onPreview(address)}
    >
      {picture}
    </button>
  );
}

/**
 * Keeps a press on a link from also counting as a press on what surrounds the card.
 */
const keepRow = (event: MouseEvent) => event.stopPropagation();

function linked(text: string, acts: boolean): ReactNode {
  // Inside the callback `text` is the single piece and hides the whole text of the outer function.
  // Pieces without an address are plain words.
  return linkPieces(text).map(({ text, address }, index) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: a text's pieces never change places
    if (!address) return <span key={index}>{text}</span>;
    // When the card doesn't act, a link keeps a look of its own but can't be opened or reached by
    // Tab.
    return acts ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: see above
      <a key={index} href={address} target="_blank" rel="noopener noreferrer" onClick={keepRow}>
        {text}
      </a>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: see above
      <span key={index} className="zr-favorite-link">
        {text}
      </span>
    );
  });
}
