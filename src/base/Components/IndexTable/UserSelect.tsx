/*
 * Offers users in an IndexTable with multiple choice unless cantMulit is set, in which case
 * disableSelectList has no effect, since the table heeds it just for multiple choice.
 */
import { IndexTable } from './IndexTable';
import type { IndexTableItem } from './itemIndex';

export interface UserSelectProps {
  users?: IndexTableItem[];
  onSelect?: (items: IndexTableItem[]) => void;
  disableSelectList?: string[];
  /** A click reports its user at once. */
  cantMulit?: boolean;
}

export function UserSelect({ users = [], onSelect, disableSelectList, cantMulit }: UserSelectProps) {
  return (
    <IndexTable
      items={users}
      canSelect={!cantMulit}
      onSelect={onSelect}
      disableSelectList={disableSelectList}
    />
  );
}
