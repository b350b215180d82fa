import { type ReactNode, useEffect } from 'react';
import { Icon } from '../Look/Icon';
import { AllList } from './AllList';
import type { GlobalSearchVM } from './GlobalSearchVM';
import { placeholder, SearchField } from './SearchField';
import type { ChooseHit } from './searchHits';

interface CompactSearchProps {
  vm: GlobalSearchVM;
  open: boolean;
  toolbarExtra?: ReactNode;
  compactHeader?: ReactNode;
  /** Shown as long as nothing is searched for. */
  children: ReactNode;
  staysWhenEmpty: boolean;
  choose: ChooseHit;
  onOpen?: () => void;
  onClose?: () => void;
}

/** The form of the left pane: what stands around the field is the same elements, searching or not. */
export function CompactSearch(props: CompactSearchProps) {
  const { vm, open, toolbarExtra, compactHeader, children, staysWhenEmpty, choose, onOpen, onClose } = props;
  const searching = open && vm.keyword.trim() !== '';

  // Opened again, it starts anew.
  useEffect(() => {
    if (!open) vm.finishComposition('');
  }, [open, vm]);

  return (
    <div className="zr-globalsearch is-compact">
      <div className="zr-globalsearch-bar">
        {open ? (
          <SearchField vm={vm} compact staysWhenEmpty={staysWhenEmpty} onClose={onClose} />
        ) : (
          <button type="button" className="zr-search" onClick={onOpen}>
            <Icon name="search" size={18} />
            {placeholder}
          </button>
        )}
        {toolbarExtra}
      </div>
      {compactHeader}
      {/* Hidden and not gone, the conversations keep their place. */}
      <div className="zr-globalsearch-rest" hidden={searching}>
        {children}
      </div>
      {searching && <AllList vm={vm} narrow choose={choose} />}
    </div>
  );
}
