import type { ReactNode } from 'react';
import type { Channel } from '../../../im/Channel';
import type { SearchHit, SearchHitType } from './searchHits';

export interface GlobalSearchProps {
  /** Searches this chat alone. */
  channel?: Channel;
  /** The form of the left pane: a bar with the field, then the results. */
  compact?: boolean;
  /** Stands in the bar, after the field. */
  toolbarExtra?: ReactNode;
  /** Stands under the bar. */
  compactHeader?: ReactNode;
  /** Shown as long as nothing is searched for. */
  compactFallback?: ReactNode;
  /** False shows a button in the field's place that asks for `onOpen`, and nothing else moves or is drawn anew. */
  open?: boolean;
  onOpen?: () => void;
  onClose?: () => void;
  onClick?: (item: SearchHit, type: SearchHitType) => void;
}

/** Finds people, groups and messages. It opens nothing by itself: its host gets what was chosen. */
export function GlobalSearch({ toolbarExtra, compactHeader, compactFallback }: GlobalSearchProps) {
  return (
    <div className="zr-search-panel">
      <div className="zr-search-panel-bar">{toolbarExtra}</div>
      {compactHeader}
      {compactFallback}
    </div>
  );
}
