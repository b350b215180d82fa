/*
 * Draws the table of the open view: one row per host for the sums, one per host and period for the
 * details. It holds no state; rows, permissions and loading flags come from the view model, and
 * clicks go back to it through openRow.
 */
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { Empty, Loading } from '../../../base/Components/Look/States';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { DataCenterRow } from '../../core/records/dataCenter';
import { memberDisplayName, metricColumns, summaryCellText, valueInColumn } from '../metrics';
import type { DataCenterVM } from './DataCenterVM';

/**
 * The table isn't narrower than this, however few columns it has.
 */
const NARROWEST = 1288;

/**
 * Pencil and bin do the same thing here: both open the row's facts for managing, where the single
 * fact is picked. The period button opens them just for reading. The row key joins period and uid,
 * since one host can have several periods in the details.
 */
export function StatisticsTable({ vm }: { vm: DataCenterVM }) {
  const { table, view, scope, tableRead, definitionsRead } = vm;
  const loading = tableRead.loading || definitionsRead.loading;
  // The table is taken away as soon as a read begins, so this covers loading as well as a failed
  // read, which leaves the place blank.
  if (!table) {
    return (
      <div className="zr-hall-data-center-content" aria-busy={loading}>
        {loading && <Loading text="正在读取统计数据…" />}
      </div>
    );
  }
  const daily = view === 'detail';
  const all = scope === 'all';
  // An answer without rows, unlike a missing one, gets a text that says so.
  if (!table.items.length) {
    return (
      <div className="zr-hall-data-center-content" aria-busy={loading}>
        <Empty text={daily ? '当前条件下暂无日详情记录' : '当前条件下暂无汇总数据'} />
      </div>
    );
  }
  // The columns follow the definitions that came with this table, not those the view model reads
  // separately.
  const columns = metricColumns(table.metric_definitions);
  // Must be kept in step with the columns below. Eight metrics in everybody's details need 268 +
  // 1180 + 135 = 1583 pixels; five in the sums need 1101.5, so there the minimum of 1288 applies.
  const width = daily ? 268 + 147.5 * columns.length + (all ? 135 : 0) : 174 + 185.5 * columns.length;
  // The permission in the answer isn't enough; the scope must be everybody's, too.
  const mayIdentify = all && table.permissions.can_view_member_identity;
  const nameOf = ({ display_name, uid }: DataCenterRow) => memberDisplayName(display_name, uid, mayIdentify);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the table's own place
    <div
      className="zr-hall-data-center-content"
      role="region"
      aria-label="统计结果"
      aria-busy={loading}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move it
      tabIndex={0}
    >
      <table style={{ minWidth: Math.max(NARROWEST, width) }}>
        <thead>
          <tr>
            <th>主播昵称</th>
            {daily && <th>时间段</th>}
            {columns.map(({ id, name }) => (
              <th key={id} className="is-number">
                {name}
              </th>
            ))}
            {daily && all && <th className="is-actions">操作</th>}
          </tr>
        </thead>
        <tbody>
          {table.items.map((row) => (
            <tr key={`${row.period?.key}|${row.uid}`}>
              <td>
                <span className="zr-hall-data-center-member">
                  <ZRAvatar
                    channel={new Channel(row.uid, ChannelTypePerson)}
                    className="zr-hall-data-center-person"
                  />
                  <span className="zr-hall-data-center-name" title={nameOf(row)}>
                    {nameOf(row)}
                  </span>
                </span>
              </td>
              {daily && (
                <td>
                  <button
                    type="button"
                    className="zr-hall-data-center-period"
                    aria-label={`查看事实明细 ${nameOf(row)} ${row.period?.label}`}
                    title="查看构成本行汇总的事实记录"
                    onClick={() => vm.openRow(row)}
                  >
                    {row.period?.label}
                  </button>
                </td>
              )}
              {columns.map((column) => {
                // The class for zero goes by the finished text, so just an exact "0" gets it.
                const text = summaryCellText(valueInColumn(row.metrics, column), column.definition);
                return (
                  <td key={column.id} className={text === '0' ? 'is-number is-zero' : 'is-number'}>
                    {text}
                  </td>
                );
              })}
              {daily && all && (
                <td className="is-actions">
                  <IconButton
                    small
                    icon="edit"
                    label={`编辑数据统计 ${nameOf(row)} ${row.period?.label}`}
                    title="选择具体事实调整"
                    disabled={!vm.mayManage}
                    onClick={() => vm.openRow(row, true)}
                  />
                  <IconButton
                    small
                    icon="trash"
                    label={`删除数据统计 ${nameOf(row)} ${row.period?.label}`}
                    title="选择具体事实撤销"
                    disabled={!vm.mayManage}
                    onClick={() => vm.openRow(row, true)}
                  />
                </td>
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
