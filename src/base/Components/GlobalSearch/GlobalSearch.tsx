import type { ReactNode } from 'react';
import type { Channel } from '../../../im/Channel';
import { Provider } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { lateView } from '../Look/lateView';
import { CompactSearch } from './CompactSearch';
import { GlobalSearchVM } from './GlobalSearchVM';
import { RecentList } from './RecentList';
import { recentSearchOf, saveRecentSearch } from './recentSearchHistory';
import type { ChooseHit } from './searchHits';
import './globalSearch.css';

export interface GlobalSearchProps {
  /** Searches this chat alone. */
  channel?: Channel;
  /** The form of the left pane: a bar with the field, then the results. */
  compact?: boolean;
  /** Stands in the bar, after the field. */
  toolbarExtra?: ReactNode;
  /** Stands under the bar. */
  compactHeader?: ReactNode;
  /** Stands between that and whatever the pane shows. */
  notice?: ReactNode;
  /** Shown as long as nothing is searched for. */
  compactFallback?: ReactNode;
  /** False shows a button in the field's place that asks for `onOpen`; nothing else moves or is drawn anew. */
  open?: boolean;
  onOpen?: () => void;
  onClose?: () => void;
  onClick?: ChooseHit;
}

const FullSearch = lateView(() => import('./FullSearch').then(({ FullSearch }) => FullSearch));

/** Finds people, groups and messages. It opens nothing by itself: its host gets what was chosen. */
export function GlobalSearch(props: GlobalSearchProps) {
  const { channel, compact, compactFallback, open = true, onClick, onClose } = props;

  const chooser =
    (vm: GlobalSearchVM): ChooseHit =>
    (item, type) => {
      const recent = recentSearchOf(item, type, vm.keyword);
      if (recent) saveRecentSearch(ZRApp.loginInfo.uid, recent);
      onClick?.(item, type);
    };

  return (
    <Provider
      create={() => new GlobalSearchVM(channel, !compact)}
      render={(vm) =>
        compact ? (
          <CompactSearch
            {...props}
            vm={vm}
            open={open}
            staysWhenEmpty={!!compactFallback}
            choose={chooser(vm)}
          >
            {compactFallback ?? <RecentList vm={vm} onClick={onClick} />}
          </CompactSearch>
        ) : (
          <FullSearch vm={vm} choose={chooser(vm)} onClose={onClose} />
        )
      }
    />
  );
}
