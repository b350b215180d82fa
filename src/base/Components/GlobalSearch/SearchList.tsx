import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { Empty, Failed, Loading } from '../Look/States';
import type { GlobalSearchVM } from './GlobalSearchVM';

interface SearchListProps {
  vm: GlobalSearchVM;
  /** How many hits the list shows. */
  count: number;
  /** False for a list that is whole from the start. */
  paged?: boolean;
  children: ReactNode;
}

/** Scrolls through what was found, and asks for more at its end. */
export function SearchList({ vm, count, paged = true, children }: SearchListProps) {
  const list = useRef<HTMLDivElement>(null);
  const { searchResult, shownResult, failed, loadFinish } = vm;
  const friends = shownResult?.friends;
  const hasMore = paged && !!searchResult && !loadFinish;

  // Further pages keep the first one's people: only another search starts at the top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    list.current?.scrollTo({ top: 0, behavior: 'instant' });
  }, [friends]);

  const loadMoreAtEnd = () => {
    if (paged && isAtEnd(list.current)) vm.loadMore();
  };
  // A page may be too short to be scrolled. After a failure the user decides.
  useEffect(() => {
    if (!failed) loadMoreAtEnd();
  });

  if (!searchResult && failed) return <Failed message="搜索失败" onRetry={() => vm.searchAgain()} />;
  if (!shownResult) {
    return <div className="zr-globalsearch-loading">{!vm.isComposing && <Loading />}</div>;
  }
  return (
    <div
      ref={list}
      className={searchResult ? 'zr-globalsearch-list' : 'zr-globalsearch-list is-stale'}
      onScroll={loadMoreAtEnd}
    >
      {children}
      {count === 0 && !hasMore && <Empty text="没有找到相关内容" />}
      {hasMore && (
        <div className="zr-globalsearch-more">
          {failed ? <Failed inline message="加载失败" onRetry={() => vm.loadMore()} /> : <Loading />}
        </div>
      )}
    </div>
  );
}

/** Zoomed pages scroll by parts of a pixel, which never quite reach the end. */
function isAtEnd(list: HTMLElement | null): boolean {
  return !!list && list.scrollTop + list.clientHeight >= list.scrollHeight - 1;
}
