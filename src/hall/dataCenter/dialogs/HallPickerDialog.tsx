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
import type { DataCenterVM } from '../view/DataCenterVM';
import './hallPickerDialog.css';

/** Chooses the hall whose numbers are shown. */
export function HallPickerDialog({ vm }: { vm: DataCenterVM }) {
  const redraw = useRedraw();
  const [halls] = useState(() => new PagedList<DataCenterGroup>(({ group_no }) => group_no, redraw));
  const [search, setSearch] = useState('');
  const [chosen, setChosen] = useState(vm.group.group_no);
  const { repository, scope } = vm;
  const load = (keyword: string) => {
    halls.clear();
    void halls.open(async (cursor) => {
      const filter = { scope, keyword: keyword.trim(), hallEnabled: true, cursor, limit: 50 };
      const page = await repository.listDataCenterGroups(filter);
      vm.takeGroup(page.items);
      return page;
    });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, at opening
  useEffect(() => {
    load('');
    return () => halls.read.drop();
  }, []);

  const { items, cursor, read } = halls;
  const picked =
    items?.find(({ group_no }) => group_no === chosen) ??
    (chosen === vm.group.group_no ? vm.group : undefined);
  return (
    <HallDialog
      title="厅列表"
      size="hall"
      hideClose
      confirmDisabled={!picked}
      onCancel={() => vm.open()}
      onConfirm={() => picked && vm.selectHall(picked)}
    >
      <form
        className="zr-hall-picker"
        onSubmit={(event) => {
          event.preventDefault();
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
        <div className="zr-hall-picker-list">
          {items?.map(({ group_no, name }) => (
            <button
              key={group_no}
              type="button"
              aria-pressed={group_no === chosen}
              onClick={() => setChosen(group_no)}
            >
              <ZRAvatar channel={new Channel(group_no, ChannelTypeGroup)} />
              <span>{name || group_no}</span>
              {group_no === chosen && <Icon name="check" size={16} />}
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
