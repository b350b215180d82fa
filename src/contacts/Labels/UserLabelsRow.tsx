/*
 * Shows a friend's label names in a row and opens the popover on a click. One view model per
 * friend serves both, so saved changes appear in the row too.
 */
import { useRef } from 'react';
import { ListItem } from '../../base/Components/List/ListItem';
import { Provider } from '../../base/Service/Provider';
import type { LabelService } from './LabelService';
import { UserLabelsPopover } from './UserLabelsPopover';
import { UserLabelsVM } from './UserLabelsVM';

interface UserLabelsRowProps {
  uid: string;
  service?: LabelService;
}

/** A friend's labels, on the card and the profile page. */
export function UserLabelsRow({ uid, service }: UserLabelsRowProps) {
  // The view model keeps its `uid` for life; the key makes a new one for another friend.
  return (
    <Provider key={uid} create={() => new UserLabelsVM(uid, service)} render={(vm) => <Row vm={vm} />} />
  );
}

function Row({ vm }: { vm: UserLabelsVM }) {
  const row = useRef<HTMLDivElement>(null);
  // While saving, `hide` does nothing, so a click leaves the popover open.
  const toggle = () => (vm.open ? vm.hide() : vm.show());
  return (
    <div ref={row}>
      <ListItem title="添加标签" subTitle={vm.names.join('，')} onClick={toggle} />
      {vm.open && <UserLabelsPopover vm={vm} anchor={row} />}
    </div>
  );
}
