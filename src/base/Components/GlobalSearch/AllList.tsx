/*
 * Draws people, groups, messages and favourites as four sections of one SearchList. The lists come
 * from the view model, and a click goes out through `choose` with the hit and a word for its kind,
 * so what happens next is up to the caller. A further button for more favourites passes the
 * keyword in place of a hit.
 */
import { ChannelItem } from './ChannelItem';
import { FavoriteItem } from './FavoriteItem';
import type { GlobalSearchVM } from './GlobalSearchVM';
import { MessageItem } from './MessageItem';
import { SearchList } from './SearchList';
import { SearchSection } from './SearchSection';
import type { ChooseHit } from './searchHits';

interface AllListProps {
  vm: GlobalSearchVM;
  /**
   * Affects the message rows alone; the other rows look the same in both forms.
   */
  narrow?: boolean;
  choose: ChooseHit;
}

/** Everything that was found, by kind. */
export function AllList({ vm, narrow, choose }: AllListProps) {
  // The rows get the keyword as typed, while a chosen favourite carries it trimmed: " 夜 " goes out
  // as "夜".
  const { keyword, shownResult, shownMessages: messages } = vm;
  // Without a result the lists are empty and the button for more is left out. The defaults cover
  // undefined but not null. With 2 people, 1 group, 20 messages and 3 favourites the count is 26.
  const { friends = [], groups = [], favorites = [], favorites_has_more } = shownResult ?? {};
  return (
    <SearchList vm={vm} count={friends.length + groups.length + messages.length + favorites.length}>
      <SearchSection title="联系人">
        {friends.map((item) => (
          <ChannelItem
            key={item.channel_id}
            item={item}
            keyword={keyword}
            onClick={() => choose(item, 'contacts')}
          />
        ))}
      </SearchSection>
      <SearchSection title="群聊">
        {groups.map((item) => (
          <ChannelItem
            key={item.channel_id}
            item={item}
            keyword={keyword}
            onClick={() => choose(item, 'group')}
          />
        ))}
      </SearchSection>
      <SearchSection title="聊天记录">
        {messages.map((item) => (
          <MessageItem
            key={item.message_idstr}
            item={item}
            narrow={narrow}
            onClick={() => choose(item, 'message')}
          />
        ))}
      </SearchSection>
      <SearchSection title="收藏">
        {favorites.map((item) => (
          <FavoriteItem
            key={item.unique_key || item.no}
            item={item}
            onClick={() => choose({ ...item, search_keyword: keyword.trim() }, 'favorite')}
          />
        ))}
      </SearchSection>
      {favorites_has_more && (
        <button
          type="button"
          className="zr-globalsearch-link is-more"
          onClick={() => choose({ keyword }, 'favorite-more')}
        >
          更多收藏
        </button>
      )}
    </SearchList>
  );
}
