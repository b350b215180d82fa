import { type ReactNode, useEffect, useRef } from 'react';
import { Icon } from '../Look/Icon';
import { AllList } from './AllList';
import type { GlobalSearchVM } from './GlobalSearchVM';
import { moveToResult } from './moveToResult';
import { placeholder, SearchField } from './SearchField';
import type { ChooseHit } from './searchHits';

interface CompactSearchProps {
  vm: GlobalSearchVM;
  open: boolean;
  toolbarExtra?: ReactNode;
  compactHeader?: ReactNode;
  notice?: ReactNode;
  /** Shown as long as nothing is searched for. */
  children: ReactNode;
  staysWhenEmpty: boolean;
  choose: ChooseHit;
  onOpen?: () => void;
  onClose?: () => void;
}

/** The form of the left pane: what stands around the field is the same elements, searching or not. */
export function CompactSearch(props: CompactSearchProps) {
  const { vm, open, toolbarExtra, compactHeader, notice, children, staysWhenEmpty, choose, onOpen, onClose } =
    props;
  const searching = open && vm.keyword.trim() !== '';

  const bar = useRef<HTMLDivElement>(null);
  const hadFocus = useRef(false);
  const close = () => {
    hadFocus.current = !!bar.current?.contains(document.activeElement);
    onClose?.();
  };
  useEffect(() => {
    if (open) return;
    // Opened again, it starts anew.
    vm.finishComposition('');
    if (hadFocus.current) bar.current?.querySelector('button')?.focus();
    hadFocus.current = false;
  }, [open, vm]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows go from the field to the results
    <div className="zr-globalsearch is-compact" onKeyDown={(event) => moveToResult(event, vm)}>
      <div ref={bar} className="zr-pane-bar">
        {open ? (
          <SearchField vm={vm} compact staysWhenEmpty={staysWhenEmpty} onClose={close} />
        ) : (
          <button type="button" className="zr-search" onClick={onOpen}>
            <Icon name="search" size={18} />
            {placeholder}
          </button>
        )}
        {toolbarExtra}
      </div>
      <div className="zr-globalsearch-header" inert={searching}>
        {compactHeader}
      </div>
      {notice}
      {/* Hidden and not gone, the conversations keep their place. */}
      <div className="zr-globalsearch-rest" hidden={searching}>
        {children}
      </div>
      {searching && <AllList vm={vm} narrow choose={choose} />}
    </div>
  );
}
