/*
 * Narrows the statistics to at most two hosts. The hosts are gathered from the gears, which come
 * in pages, so a search has to fetch the remaining pages before it can say that nobody matches.
 * The choice is kept here and gets to the view model only with the confirm button.
 */
import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { HallDialog } from '../../core/views/HallDialog';
import { firstOfEach, HallDualMemberPicker } from '../../core/views/HallDualMemberPicker';
import type { DataCenterVM } from '../view/DataCenterVM';
import './hostDialog.css';

/**
 * The texts shown in the dialog name this number themselves and have to be changed with it.
 */
const MOST = 2;

/** Only what happened under these hosts. */
export function HostDialog({ vm }: { vm: DataCenterVM }) {
  const { gears, loadGears } = vm;
  const { cursor, read } = gears;
  const [chosen, setChosen] = useState(vm.hosts);
  const [keyword, setKeyword] = useState('');
  // `loadGears` must stay the same function between renders, or each render would load again.
  useEffect(loadGears, [loadGears]);
  // A search runs through all pages, but never against a service that has just failed.
  const wantsMore = !!keyword.trim() && !!cursor && !read.loading && !read.error;
  // Runs once per page: `wantsMore` turns false while a page loads and true again when it is
  // there. It ends when no cursor is left, the keyword is emptied or a read fails.
  useEffect(() => {
    if (wantsMore) void gears.more();
  }, [wantsMore, gears]);

  // A host may stand in several gears and is listed once, by uid. Before the first page the list
  // is empty.
  const hosts = firstOfEach(gears.items?.flatMap((gear) => gear.hosts) ?? [], ({ uid }) => uid);
  const isFull = chosen.length >= MOST;
  const remove = (uid: string) => setChosen(chosen.filter((one) => one !== uid));
  return (
    <HallDialog title="选择主持人" size="host" hideHeader hideFooter onCancel={() => vm.open()}>
      <HallDualMemberPicker
        className="zr-hall-hosts"
        groupByInitial
        items={hosts.map(({ uid, display_name }) => {
          // Only those not chosen are disabled. With two chosen, a third cannot be added, but both
          // can still be taken out.
          const disabled = isFull && !chosen.includes(uid);
          const disabledReason = disabled ? '最多选2人' : undefined;
          return { id: uid, uid, name: display_name || uid, disabled, disabledReason };
        })}
        selectedIDs={chosen}
        keyword={keyword}
        onKeywordChange={setKeyword}
        onToggle={(uid) => {
          // Taking out is tried first, so it works with a full choice as well; adding checks the
          // limit once more.
          if (chosen.includes(uid)) remove(uid);
          else if (!isFull) setChosen([...chosen, uid]);
        }}
        onRemove={remove}
        loading={read.loading && !gears.items}
        error={read.error}
        onReload={loadGears}
        searchAriaLabel="搜索主持人"
        searchPlaceholder="搜索名称"
        modeLabel={
          <>
            最多选2人
            {cursor && (
              <Button size="small" disabled={read.loading} onClick={() => void gears.more()}>
                加载更多
              </Button>
            )}
          </>
        }
        selectedTitle="选择主持人"
        emptyText="当前时段暂无主持人"
        noMatchText="没有匹配的主持人"
        selectedEmptyText="未选择时查看全部主持人"
        selectionAriaLabel="已选择的主持人"
        renderSelectedCount={(count) => `已选${count}位`}
        getToggleAriaLabel={({ name }) => `选择主持人 ${name}`}
        getRemoveAriaLabel={({ name }) => `移除主持人 ${name}`}
        secondaryAction={{ label: '取消', onClick: () => vm.open() }}
        primaryAction={{ label: '确认', onClick: () => vm.applyHosts(chosen) }}
      />
    </HallDialog>
  );
}
