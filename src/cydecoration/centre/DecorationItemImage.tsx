/*
 * Draws an item's picture in a box, or a placeholder when there is no url. The box's nearness to
 * the viewport goes into useItemImage with the purpose, and the url and loading flag that come
 * back pick what is drawn.
 */
import { useEffect, useRef, useState } from 'react';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationItem } from '../api/records';
import { useItemImage } from './useItemImage';

interface ItemImageProps {
  className: string;
  item: DecorationItem;
  /** Covers are only there while they are near the visible area. */
  purpose: 'cover' | 'primary';
  repository: DecorationApiClient;
}

export function DecorationItemImage({ className, item, purpose, repository }: ItemImageProps) {
  const box = useRef<HTMLSpanElement>(null);
  const isNear = useIsNear(box, purpose === 'cover');
  const { url, loading } = useItemImage(item, purpose, repository, isNear);
  return (
    <span ref={box} className={className}>
      {url ? (
        <img className="zr-picture" src={url} alt={item.name} />
      ) : (
        <span
          className="zr-decoration-no-image"
          {...((loading || !isNear) && { role: 'img', 'aria-label': '正在加载装扮图片' })}
        >
          {loading || !isNear ? '' : '资源不可用'}
        </span>
      )}
    </span>
  );
}

function useIsNear(element: React.RefObject<Element | null>, isWatched: boolean): boolean {
  // A primary image counts as near from the first render; a cover waits for the observer's first
  // report.
  const [isNear, setNear] = useState(!isWatched);
  useEffect(() => {
    if (!isWatched || !element.current) return undefined;
    // One call may carry several queued changes of the same box, and the last is the newest.
    const follow = (entries: IntersectionObserverEntry[]) => setNear(entries.at(-1)!.isIntersecting);
    // In a viewport 600 px high, a box whose top is at 700 is near, at 800 it isn't.
    const observer = new IntersectionObserver(follow, { rootMargin: '160px 0px' });
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isWatched]);
  return isNear;
}
