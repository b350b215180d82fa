/*
 * Lists found files as rows, in one run or, when a single chat is searched, in sections by month.
 */
import { FileItem } from './FileItem';
import type { GlobalSearchVM } from './GlobalSearchVM';
import { groupByMonth } from './monthGroup';
import { SearchList } from './SearchList';
import { SearchSection } from './SearchSection';
import type { ChooseHit, MessageHit } from './searchHits';

interface FileListProps {
  vm: GlobalSearchVM;
  choose: ChooseHit;
}

/** The files alone; those of one chat by month. */
export function FileList({ vm, choose }: FileListProps) {
  const { shownMessages: files } = vm;
  // Shared by both layouts, so a file looks and reacts the same in either.
  const item = (file: MessageHit) => (
    <FileItem key={file.message_idstr} item={file} onClick={() => choose(file, 'file')} />
  );
  // The count is that of the files, not of the sections. A section's key is the id of its first
  // file, which relies on `groupByMonth` giving no empty group.
  return (
    <SearchList vm={vm} count={files.length}>
      {vm.searchInChannel
        ? groupByMonth(files).map(({ label, items }) => (
            <SearchSection key={items[0]!.message_idstr} title={label}>
              {items.map(item)}
            </SearchSection>
          ))
        : files.map(item)}
    </SearchList>
  );
}
