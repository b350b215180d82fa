/*
 * Draws the found pictures and videos as month sections of tiles inside SearchList, which scrolls
 * and asks the view model for further pages. Grouping is worked out anew at each render, so a
 * later page can lengthen the last month. A chosen tile goes to choose as a 'message' hit.
 */
import type { GlobalSearchVM } from './GlobalSearchVM';
import { MediaTile } from './MediaTile';
import { groupByMonth } from './monthGroup';
import { SearchList } from './SearchList';
import type { ChooseHit } from './searchHits';

interface MediaGridProps {
  vm: GlobalSearchVM;
  choose: ChooseHit;
}

/** The pictures and videos of a chat, by month. */
export function MediaGrid({ vm, choose }: MediaGridProps) {
  const { shownMessages: messages } = vm;
  return (
    <SearchList vm={vm} count={messages.length}>
      {groupByMonth(messages).map(({ label, items }) => (
        <section key={items[0]!.message_idstr} aria-label={label}>
          <h3 className="zr-globalsearch-title">{label}</h3>
          <div className="zr-globalsearch-tiles">
            {items.map((item) => (
              <MediaTile key={item.message_idstr} item={item} onClick={() => choose(item, 'message')} />
            ))}
          </div>
        </section>
      ))}
    </SearchList>
  );
}
