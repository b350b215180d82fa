/*
 * Lists either people or groups as rows, with paging turned off, and hands the clicked hit to the
 * caller, who knows which kind it is.
 */
import { ChannelItem } from './ChannelItem';
import type { GlobalSearchVM } from './GlobalSearchVM';
import { SearchList } from './SearchList';
import type { ChannelHit } from './searchHits';

interface ChannelListProps {
  vm: GlobalSearchVM;
  /**
   * Undefined as long as there is no result, and then treated as empty.
   */
  items?: ChannelHit[];
  onClick: (item: ChannelHit) => void;
}

/** The people or the groups alone. */
export function ChannelList({ vm, items = [], onClick }: ChannelListProps) {
  return (
    <SearchList vm={vm} count={items.length} paged={false}>
      {items.map((item) => (
        <ChannelItem key={item.channel_id} item={item} keyword={vm.keyword} onClick={() => onClick(item)} />
      ))}
    </SearchList>
  );
}
