/*
 * Draws the statistics page of one hall: the head with scope, hall and member search, the
 * overview, the table with its filters, and whichever dialog is open. One DataCenterVM is created
 * for the page and handed to every part. The parts keep no state of their own; they read the model
 * while rendering and answer clicks and typing by calling its methods. Opening a dialog works the
 * same way: a button names it to the model, and the last part of the page picks the component for
 * it.
 */
import { Button, Segmented } from 'antd';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { moveAlong } from '../../../base/Components/ContextMenus/moveAlong';
import { PageFrame } from '../../../base/Components/Layout/PageFrame';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { Failed } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { isComposing } from '../../../base/Utils/isComposing';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import type { HallApiClient } from '../../core/api/HallApiClient';
import type { DataCenterGroup, DataScope } from '../../core/records/dataCenter';
import { FactDetailsDialog } from '../dialogs/FactDetailsDialog';
import { HallPickerDialog } from '../dialogs/HallPickerDialog';
import { HostDialog } from '../dialogs/HostDialog';
import { ManualStatisticDialog } from '../dialogs/ManualStatisticDialog';
import { TimeRangeDialog } from '../dialogs/TimeRangeDialog';
import { DataCenterVM, type TableView } from './DataCenterVM';
import { Overview } from './Overview';
import { PageBar } from './PageBar';
import { StatisticsTable } from './StatisticsTable';
import './dataCenterHallView.css';

/**
 * Given to the model when it is created; from then on the head shows the group and scope that the
 * model holds, not these.
 */
interface DataCenterHallViewProps {
  group: DataCenterGroup;
  scope: DataScope;
  repository?: HallApiClient;
}

/** What happened in one hall, hour by hour. */
export function DataCenterHallView({ group, scope, repository }: DataCenterHallViewProps) {
  return (
    <Provider
      create={() => new DataCenterVM(group, scope, repository)}
      render={(vm) => (
        <PageFrame title="数据汇总" head={<Head vm={vm} />}>
          <Overview vm={vm} />
          <Statistics vm={vm} />
          <Dialogs vm={vm} />
        </PageFrame>
      )}
    />
  );
}

function Head({ vm }: { vm: DataCenterVM }) {
  const { group, scope, search } = vm;
  // A group without permissions gives undefined here, which disables 所有数据 just as a list lacking
  // all does.
  const mayAll = group.permissions?.allowed_scopes.includes('all');
  return (
    <>
      <Segmented<DataScope>
        aria-label="数据范围"
        value={scope}
        options={[
          { value: 'all', label: '所有数据', disabled: !mayAll },
          { value: 'mine', label: '我的数据' },
        ]}
        onChange={(next) => vm.selectScope(next)}
      />
      <span className="zr-hall-data-center-hall-label">厅名称</span>
      <button
        type="button"
        className="zr-hall-data-center-field is-hall"
        aria-label={`选择厅：${vm.name}`}
        aria-haspopup="dialog"
        onClick={() => vm.open('halls')}
      >
        <ZRAvatar channel={new Channel(group.group_no, ChannelTypeGroup)} />
        <span>{vm.name}</span>
        <Icon name="down" size={14} />
      </button>
      <span className="zr-hall-data-center-field is-search">
        <input
          type="search"
          value={search}
          aria-label="搜索指定人"
          placeholder="搜索指定人"
          onChange={({ target }) => vm.type(target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Enter confirms the characters being chosen, so
            // it must not start the search with half a name.
            if (event.key === 'Enter' && !isComposing(event)) vm.applySearch();
          }}
        />
        <IconButton small icon="search" label="执行成员搜索" onClick={vm.applySearch} />
      </span>
      <Button icon={<Icon name="refresh" size={14} />} onClick={vm.refreshData}>
        刷新数据
      </Button>
    </>
  );
}

/**
 * The order here is the order of the tabs, and each value is what the model gets when its tab is
 * clicked.
 */
const views: [TableView, string][] = [
  ['detail', '日详情'],
  ['summary', '汇总'],
];

/**
 * The table with its bar. Adding a statistic by hand is offered only in the scope of all data, and
 * there the button stays disabled without the right to manage; export waits until a loaded table
 * has rows.
 */
function Statistics({ vm }: { vm: DataCenterVM }) {
  const { view, tableRead, definitionsRead, overviewRead, isExporting } = vm;
  // Three reads share one line for errors: that of the table comes first, then the definitions,
  // then the overview. A later one shows only when those before it are empty, and the retry button
  // calls the same method for all three.
  const error = tableRead.error || definitionsRead.error || overviewRead.error;
  // Only the tooltip tells that an export is running; the label for screen readers stays the same,
  // and the button is disabled meanwhile.
  const download = isExporting ? '正在导出全部查询结果（CSV）…' : '导出全部查询结果（CSV）';
  // Only the selected tab can be reached with the Tab key, the others having a tabIndex of -1, so
  // moving between them relies on the key handler of the tablist.
  return (
    <section className="zr-hall-data-center-card">
      <div className="zr-hall-data-center-bar">
        <div role="tablist" aria-label="统计视图" className="zr-hall-data-center-tabs" onKeyDown={moveAlong}>
          {views.map(([value, label]) => (
            <button
              key={value}
              type="button"
              role="tab"
              aria-selected={value === view}
              tabIndex={value === view ? 0 : -1}
              onClick={() => vm.selectView(value)}
            >
              {label}
            </button>
          ))}
        </div>
        <Filters vm={vm} />
        <IconButton
          icon="download"
          iconSize={16}
          className="zr-hall-data-center-export"
          label="导出全部查询结果"
          title={download}
          disabled={isExporting || tableRead.loading || !vm.table?.items.length}
          onClick={() => void vm.export()}
        />
        {vm.scope === 'all' && (
          <Button
            color="primary"
            variant="filled"
            icon={<Icon name="plus" size={14} />}
            disabled={!vm.mayManage}
            onClick={() => vm.open('manual')}
          >
            新增数据统计
          </Button>
        )}
      </div>
      {error && <Failed inline message={error} onRetry={vm.retry} />}
      <StatisticsTable vm={vm} />
      <PageBar vm={vm} />
    </section>
  );
}

/**
 * Shows the chosen time range and hosts on buttons that open their dialogs, followed by the
 * buttons to query and to reset. The query button calls the same method as Enter and the icon in
 * the member search.
 */
function Filters({ vm }: { vm: DataCenterVM }) {
  const { startDate, endDate, startTime, endTime } = vm.range;
  // Maps uid to display name over the hosts of all gears. Someone who hosts in several gears ends
  // up with the name met last, and the map is empty as long as the gears have no items.
  const names = new Map(
    vm.gears.items?.flatMap(({ hosts }) => hosts.map(({ uid, display_name }) => [uid, display_name])),
  );
  const time = `${startDate} ${startTime} 至 ${endDate} ${endTime}`;
  // A host whose name is unknown or empty appears by uid, so a selection is visible before the
  // gears arrive. With two hosts, one of them unnamed, this reads like 小明、u_2; with none it is an
  // empty string, which the button below turns into its placeholder and the is-empty class.
  const hosts = vm.hosts.map((uid) => names.get(uid) || uid).join('、');
  return (
    <>
      <button
        type="button"
        className="zr-hall-data-center-field"
        aria-label={`选择时间：${time}`}
        aria-haspopup="dialog"
        onClick={() => vm.open('time')}
      >
        <Icon name="calendar" size={14} />
        <span>{time}</span>
      </button>
      <button
        type="button"
        className={`zr-hall-data-center-field is-hosts${hosts ? '' : ' is-empty'}`}
        aria-label={hosts ? `选择主持人：${hosts}` : '选择主持人'}
        aria-haspopup="dialog"
        title={hosts}
        onClick={() => vm.open('hosts')}
      >
        <span>{hosts || '请选择主持人'}</span>
        <Icon name="down" size={14} />
      </button>
      <Button type="primary" onClick={vm.applySearch}>
        查询
      </Button>
      <Button onClick={vm.reset}>重置</Button>
    </>
  );
}

/**
 * Renders one dialog at most. A chosen row wins over a named dialog, so the details of its facts
 * show even if the other is still set.
 */
function Dialogs({ vm }: { vm: DataCenterVM }) {
  // The fields of the row become props of the dialog and come after vm, so a field of that name in
  // the row would replace the model.
  if (vm.row) return <FactDetailsDialog vm={vm} {...vm.row} />;
  switch (vm.dialog) {
    case 'halls':
      return <HallPickerDialog vm={vm} />;
    case 'time':
      return <TimeRangeDialog vm={vm} />;
    case 'hosts':
      return <HostDialog vm={vm} />;
    case 'manual':
      return <ManualStatisticDialog vm={vm} />;
    // No dialog is named, or one without a case here: a new name needs its own case, or its button
    // opens nothing.
    default:
      return null;
  }
}
