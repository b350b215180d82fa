/*
 * Lists the recent searches stored for the logged-in user and lets them be chosen again or
 * cleared. The history lives in storage, not in React state: it is read at each render, so
 * whatever writes to it here must call redraw afterwards. A chosen person or group goes to the
 * host through onClick; anything else puts its keyword back into the view model, which searches
 * again.
 */
import { Channel } from '../../../im/Channel';
import { ZRApp } from '../../Service/ZRApp';
import { useRedraw } from '../../Utils/useRedraw';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Icon } from '../Look/Icon';
import { Empty } from '../Look/States';
import type { GlobalSearchVM } from './GlobalSearchVM';
import {
  channelOfRecent,
  clearRecentSearches,
  type RecentSearch,
  readRecentSearches,
  saveRecentSearch,
} from './recentSearchHistory';
import type { SearchHit, SearchHitType } from './searchHits';

interface RecentListProps {
  vm: GlobalSearchVM;
  onClick?: (item: SearchHit, type: SearchHitType) => void;
}

/** What was found and chosen lately. */
export function RecentList({ vm, onClick }: RecentListProps) {
  const { uid } = ZRApp.loginInfo;
  const redraw = useRedraw();
  const entries = readRecentSearches(uid);

  const clear = () => {
    clearRecentSearches(uid);
    redraw();
  };
  const choose = (entry: RecentSearch) => {
    // Moves the entry to the front. It brings its stored timestamp along, as the order comes from
    // the place in the list and not from the time.
    saveRecentSearch(uid, entry);
    redraw();
    // handleInputChange does nothing when the field already holds this very keyword.
    if (entry.type === 'contacts' || entry.type === 'group') onClick?.(channelOfRecent(entry), entry.type);
    else vm.handleInputChange(entry.keyword);
  };

  if (entries.length === 0) return <Empty text="输入关键词搜索联系人、群聊、聊天记录和收藏" />;
  return (
    <div className="zr-globalsearch-list">
      <div className="zr-globalsearch-title">
        最近搜索
        <button type="button" className="zr-globalsearch-link" onClick={clear}>
          清除
        </button>
      </div>
      {entries.map((entry) => (
        <button
          key={`${entry.type}:${entry.targetId}:${entry.keyword}`}
          type="button"
          className="zr-globalsearch-item"
          onClick={() => choose(entry)}
        >
          <Picture entry={entry} />
          <span className="zr-globalsearch-item-text">
            <span className="zr-globalsearch-item-name">{entry.title}</span>
            <span className="zr-globalsearch-item-digest">{entry.keyword}</span>
          </span>
        </button>
      ))}
    </div>
  );
}

function Picture({ entry }: { entry: RecentSearch }) {
  // Messages and favourites get a clock, since their targetId names no chat that could have an
  // avatar.
  if (entry.type !== 'contacts' && entry.type !== 'group') {
    return (
      <span className="zr-globalsearch-icon is-recent">
        <Icon name="clock" size={18} />
      </span>
    );
  }
  const { channel_id, channel_type } = channelOfRecent(entry);
  return (
    <ZRAvatar className="zr-globalsearch-avatar is-recent" channel={new Channel(channel_id, channel_type)} />
  );
}
