/*
 * Lists the halls page by page and lets one be picked. Searching starts the list again, while the
 * pick is kept apart from it and so outlives a search. Nothing is selected in the view model
 * before the confirm button hands over the pick. The first page is asked for at opening, the
 * others by the button at the end of the list.
 */
import { Button, Input } from 'antd';
import { useEffect, useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Icon } from '../../../base/Components/Look/Icon';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { useRedraw } from '../../../base/Utils/useRedraw';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { PagedList } from '../../core/PagedList';
import type { DataCenterGroup } from '../../core/records/dataCenter';
import { HallDialog } from '../../core/views/HallDialog';
import { moveInEntries } from '../../core/views/moveInEntries';
import type { DataCenterVM } from '../view/DataCenterVM';
import './hallPickerDialog.css';

/** Chooses the hall whose numbers are shown. */
export function HallPickerDialog({ vm }: { vm: DataCenterVM }) {
  const redraw = useRedraw();
  const [halls] = useState(() => new PagedList<DataCenterGroup>(({ group_no }) => group_no, redraw));
  const [search, setSearch] = useState('');
  // A pick of its own, starting with the hall now shown, so that clicking through the list does
  // not yet change the page behind.
  const [chosen, setChosen] = useState(vm.group);
  const { repository, scope } = vm;
  // The word comes as an argument and stays the same for all pages of this search, even if
  // somebody types on without submitting.
  const load = (keyword: string) => {
    // The old entries go first, so that results of two searches are never mixed.
    halls.clear();
    void halls.open(async (cursor) => {
      const filter = { scope, keyword: keyword.trim(), hallEnabled: true, cursor, limit: 50 };
      const page = await repository.listDataCenterGroups(filter);
      // The view model gets the halls of a page, too, before the list does.
      vm.takeGroup(page.items);
      return page;
    });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, at opening
  useEffect(() => {
    load('');
    return () => halls.read.drop();
  }, []);

  // Taking the pick from the list where possible gives the newest data of that hall. It also
  // matters for the mark: entries are compared with `===`, and after a new load the same hall is
  // another object.
  const { items, cursor, read } = halls;
  // A search may have taken it off the list; it stays chosen.
  const picked = items?.find(({ group_no }) => group_no === chosen.group_no) ?? chosen;
  // Loading and failure fill the list only while it has no entries. Once there are some, they
  // stay, and a failure adds a line that asks for the next page again rather than for the first.
  return (
    <HallDialog
      title="厅列表"
      size="hall"
      hideClose
      onCancel={() => vm.open()}
      onConfirm={() => vm.selectHall(picked)}
    >
      <form
        className="zr-hall-picker"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // The search runs on Enter, not with each letter.
          load(search);
        }}
      >
        <Input
          prefix={<Icon name="search" size={16} />}
          value={search}
          aria-label="搜索厅名称"
          placeholder="搜索厅名称"
          onChange={({ target }) => setSearch(target.value)}
        />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its entries */}
        <div className="zr-hall-picker-list" onKeyDown={moveInEntries}>
          {items?.map((hall) => (
            <button
              key={hall.group_no}
              type="button"
              aria-pressed={hall === picked}
              onClick={() => setChosen(hall)}
            >
              <ZRAvatar channel={new Channel(hall.group_no, ChannelTypeGroup)} />
              <span>{hall.name || hall.group_no}</span>
              {hall === picked && <Icon name="check" size={16} />}
            </button>
          ))}
          {!items?.length && read.loading && <Loading text="正在加载厅列表…" />}
          {!items?.length && read.error && <Failed message={read.error} onRetry={() => load(search)} />}
          {items?.length === 0 && !read.loading && <p>没有匹配的厅</p>}
          {!!items?.length && read.error && (
            <Failed inline message={read.error} retryText="重试加载" onRetry={() => void halls.more()} />
          )}
          {cursor && !read.error && (
            <Button size="small" disabled={read.loading} onClick={() => void halls.more()}>
              {read.loading ? '加载中…' : '加载更多厅'}
            </Button>
          )}
        </div>
      </form>
    </HallDialog>
  );
}
