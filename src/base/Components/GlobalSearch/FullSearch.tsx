/*
 * Puts the search field, the tabs and the list of the selected tab below each other, with a
 * heading when a single chat is searched. The view model holds the selected tab: a click reports
 * the new key to it, and the next rendering picks the list from there. That key is also the React
 * key of the list, so changing tabs mounts a new one and no state carries over.
 */
import { Tabs } from 'antd';
import { AllList } from './AllList';
import { ChannelList } from './ChannelList';
import { FileList } from './FileList';
import type { GlobalSearchVM } from './GlobalSearchVM';
import { MediaGrid } from './MediaGrid';
import { moveToResult } from './moveToResult';
import { SearchField } from './SearchField';
import type { ChooseHit } from './searchHits';
import type { SearchTabKey } from './searchTabs';

interface FullSearchProps {
  vm: GlobalSearchVM;
  choose: ChooseHit;
  /**
   * Goes to the search field alone; choosing a hit doesn't call it from here.
   */
  onClose?: () => void;
}

/** The large form, with a tab for each kind of hit. */
export function FullSearch({ vm, choose, onClose }: FullSearchProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows go from the field to the results
    <div className="zr-globalsearch" onKeyDown={(event) => moveToResult(event, vm)}>
      {vm.searchInChannel && <h2 className="zr-globalsearch-heading">{vm.searchTitle}</h2>}
      <SearchField vm={vm} onClose={onClose} />
      <Tabs
        activeKey={vm.selectedTabKey}
        items={vm.tabList}
        onChange={(key) => vm.onTabClick(key as SearchTabKey)}
      />
      <TabList key={vm.selectedTabKey} vm={vm} choose={choose} />
    </div>
  );
}

function TabList({ vm, choose }: Omit<FullSearchProps, 'onClose'>) {
  const { selectedTabKey, shownResult } = vm;
  switch (selectedTabKey) {
    case 'contacts':
      return (
        <ChannelList vm={vm} items={shownResult?.friends} onClick={(item) => choose(item, 'contacts')} />
      );
    // The tab is called `groups`, but the kind handed to `choose` is `group`.
    case 'groups':
      return <ChannelList vm={vm} items={shownResult?.groups} onClick={(item) => choose(item, 'group')} />;
    case 'media':
      return <MediaGrid vm={vm} choose={choose} />;
    case 'files':
      return <FileList vm={vm} choose={choose} />;
    // Any key without a case of its own ends up with the mixed list.
    default:
      return <AllList vm={vm} choose={choose} />;
  }
}
