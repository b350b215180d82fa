/*
 * Turns a favourite back into message content and notes when one was used.
 */
import { MessageContentTypeConst } from '../base/Service/Const';
import { ZRApp } from '../base/Service/ZRApp';
import { logFailure } from '../base/Utils/Failure';
import type { JSONRecord } from '../base/Utils/jsonValues';
import { im } from '../im';
import { UnknownContent } from '../im/contents/UnknownContent';
import type { MessageContent } from '../im/MessageContent';
import { ContentType } from '../im/wire';
import { type FavoriteRecord, favoriteText, isFavoriteSendable } from './records';

/** The message that a favourite becomes again, or nothing when this build can't send it. */
export function favoriteToMessageContent(record: FavoriteRecord): MessageContent | undefined {
  const { type = 0 } = record;
  // A missing type counts as 0 and must be in supportFavorites like the others.
  if (!isFavoriteSendable(record) || !ZRApp.shared.supportFavorites.includes(type)) return undefined;
  const content = im.decodeContent({ type, ...contentOf(record) });
  return content instanceof UnknownContent ? undefined : content;
}

function contentOf(record: FavoriteRecord): JSONRecord {
  const { type, payload = {} } = record;
  if (type === ContentType.text) return { content: favoriteText(record) };
  // The url comes first here, while favoriteText prefers the content.
  const url = payload.url || payload.content;
  if (type !== MessageContentTypeConst.image) return { ...payload, url };
  // A missing or zero width or height is replaced, so a picture without sizes gets 240 by 180.
  return { url, width: payload.width || 240, height: payload.height || 180 };
}

/** Puts it among those used lately, here at once and on the service. */
export function markFavoriteUsed(record: FavoriteRecord): void {
  // Changes the given record itself, so the next shownFavorites for 'recent' sorts by the new time
  // without waiting for the service.
  record.last_used_at = new Date().toISOString();
  const key = record.unique_key?.trim() || record.no;
  // Without a key the service can't be told which one it was; the local time stays changed.
  if (!key) return;
  ZRApp.dataSource.commonDataSource
    .markFavoriteUsed(key)
    .catch((failure) => logFailure('收藏使用时间更新失败', failure));
}
