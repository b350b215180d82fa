/*
 * Compares the settlement sums of several halls over their last periods, as cards and as tables by
 * hall, period and category. The chosen halls and the number of periods form one request, and a
 * change of either reads the overview anew. A second effect listens for permission changes in the
 * compared halls and refreshes quietly, keeping the figures on screen until access is really
 * refused. The result parts at the end keep no state and only turn the overview into text.
 */
import { Checkbox, Segmented } from 'antd';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { useReading } from '../../../base/Service/useReading';
import { BEIJING_TIME_LABEL } from '../../../base/Utils/beijingTime';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import type { DataCenterGroup, DataScope } from '../../core/records/dataCenter';
import type { SettlementCycle, SettlementOverview } from '../../core/records/finance';
import { subscribeHallGroupChanges } from '../../core/signals';
import { formatYuanText, OVERVIEW_PERIOD_COUNTS } from '../labels';
import { formatBeijingMinute } from '../periods';
import { BENEFIT_GROUP_TITLES } from '../ruleModel';
import { isAccessLoss, untilKnown } from './access';
import { canCompare, comparableHalls, keepListed, toggleHall } from './overviewChoice';
import './settlementOverviewPanel.css';

interface SettlementOverviewPanelProps {
  repository: Pick<HallApiClient, 'getBenefitSettlementOverview'>;
  groups: DataCenterGroup[];
  groupNo: string;
  cycle: SettlementCycle;
  at: string;
  scope: DataScope;
  reload: number;
  accessBlocked: boolean;
  onAccessDenied: () => void;
  /**
   * Without it, `onAccessDenied` is called in its place.
   */
  onPermissionsChanged?: () => void;
}

/** Halls beside each other over their last periods. */
export function SettlementOverviewPanel(props: SettlementOverviewPanelProps) {
  // Another hall of the page begins a comparison of its own.
  return <Comparison key={props.groupNo} {...props} />;
}

function Comparison(props: SettlementOverviewPanelProps) {
  const { repository, groups, groupNo, cycle, at, scope, reload, accessBlocked } = props;
  const { onAccessDenied, onPermissionsChanged = onAccessDenied } = props;
  const [chosen, setChosen] = useState(groupNo ? [groupNo] : []);
  const [periods, setPeriods] = useState(1);
  const [refusal, setRefusal] = useState('');
  const [retries, setRetries] = useState(0);
  const [overview, setOverview] = useState<SettlementOverview>();
  const read = useReading();
  const listed = comparableHalls(groups, scope);
  // An empty list says nothing about single halls, so the choice is then left as it is. Otherwise
  // it is narrowed on every draw, while `chosen` itself stays untouched until the next toggle.
  const selected = listed.length > 0 ? keepListed(chosen, listed, groupNo) : chosen;
  // A string compares by value. The array may be a new one on each draw, and as a dependency it
  // would then start the read again every time.
  const selectedKey = selected.join();

  // Keeps its identity until something in the request changes. Both effects depend on it, so a new
  // `ask` means a new read and a new subscription.
  const ask = useCallback(
    () =>
      repository.getBenefitSettlementOverview({
        group_nos: selectedKey.split(','),
        cycle,
        at,
        scope,
        periods,
      }),
    [repository, selectedKey, cycle, at, scope, periods],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: both counters ask for the same again
  useEffect(() => {
    setOverview(undefined);
    // Comes before the check below, so that a read for the former choice is dropped even when
    // there is nothing to ask now.
    read.drop();
    // An empty key must not get through: splitting "" gives a list with one empty hall number, not
    // an empty list.
    if (accessBlocked || !at || !selectedKey) return;
    let status = 0;
    const failed = (failure: unknown) => {
      const error = HallApiError.from(failure);
      status = error.status;
      return error.msg || '无法加载计算概览';
    };
    // The status is set by `failed` while the read runs, so it can be judged only afterwards.
    void read.run(ask, setOverview, failed).then(() => {
      if (isAccessLoss(status)) onAccessDenied();
    });
  }, [ask, reload, retries, accessBlocked, read]);

  // People come and go all evening: a comparison is cleared only once its halls are refused.
  useEffect(() => {
    // Does nothing until the first change has started a check, so the cleanup can call it in any
    // case.
    let stopChecking = () => {};
    const check = async () => {
      let error: HallApiError | undefined;
      // The failure is caught here for its status. Unless it is a loss of access, the figures on
      // screen are left standing.
      await read.refresh(ask, setOverview, (failure) => {
        error = HallApiError.from(failure);
        return error.message;
      });
      if (error && isAccessLoss(error.status)) {
        setOverview(undefined);
        onPermissionsChanged();
      }
      // True once the answer is settled, whether the read succeeded or was clearly refused. An
      // outcome that is still open gives false, which tells `untilKnown` that the matter isn't
      // known yet.
      return !error?.isOutcomeOpen;
    };
    const stopListening = subscribeHallGroupChanges((changed, sections) => {
      // The page's own hall is passed over here; only the others in the comparison count. With "a"
      // as the page's hall and "a,b" selected, a change of "b" starts a check and one of "a" or
      // "c" doesn't.
      const isCompared = changed !== groupNo && selectedKey.split(',').includes(changed);
      if (!isCompared || !sections.includes('permissions')) return;
      // A newer change replaces the check still going on, so two of them never run side by side.
      stopChecking();
      stopChecking = untilKnown(check);
    });
    // A check left running would go on asking for the former halls and could put their figures
    // over the new ones.
    return () => {
      stopListening();
      stopChecking();
    };
  }, [groupNo, selectedKey, ask, onPermissionsChanged, read]);

  const toggle = (hall: string) => {
    // Starts from the narrowed selection and not from `chosen`, so halls no longer listed drop out
    // for good with the next press.
    const next = toggleHall(selected, hall, periods);
    setChosen(next.selected);
    setRefusal(next.error);
  };
  // The retry button serves both kinds of error: it takes away a refused choice and also reads
  // again.
  const again = () => {
    setRefusal('');
    setRetries(retries + 1);
  };
  // A refused choice is the answer to the latest press, so it goes before an older read error.
  const error = refusal || read.error;
  return (
    <section className="zr-settlement-overview" aria-label="福利计算概览">
      <div className="zr-settlement-overview-card">
        <h2>福利计算概览</h2>
        <p>按厅、周期和分类汇总人民币计算结果，金额单位为元。</p>
        <fieldset aria-label="比较厅（最多 20 个）">
          <span>比较厅（最多 20 个）</span>
          {groups.map(({ group_no, name }) => (
            <Checkbox
              key={group_no}
              checked={selected.includes(group_no)}
              disabled={!listed.includes(group_no)}
              onChange={() => toggle(group_no)}
            >
              {name || group_no}
            </Checkbox>
          ))}
        </fieldset>
        <fieldset aria-label="最近周期">
          <span>最近周期</span>
          <Segmented
            aria-label="最近周期"
            value={periods}
            options={OVERVIEW_PERIOD_COUNTS.map((count) => ({
              value: count,
              label: `${count} 个周期`,
              disabled: !canCompare(selected.length, count),
            }))}
            onChange={(count) => {
              // Whether a number of halls is allowed depends on the periods as well, so an earlier
              // refusal may no longer hold.
              setRefusal('');
              setPeriods(count);
            }}
          />
        </fieldset>
        {!at && <p role="status">请选择有效的查询时间</p>}
        {selected.length === 0 && <p role="status">请选择至少一个厅</p>}
        {read.loading && <Loading text="正在加载计算概览…" />}
        {error && <Failed inline message={error} onRetry={again} />}
      </div>
      {overview && !read.loading && <Results overview={overview} groups={groups} />}
    </section>
  );
}

function Results({ overview, groups }: { overview: SettlementOverview; groups: DataCenterGroup[] }) {
  const cards: [string, string | number, string][] = [
    ['已计算金额', formatYuanText(overview.calculated_total), `${overview.calculated_periods ?? 0} 个周期`],
    ['预估金额', formatYuanText(overview.preview_total), `${overview.preview_periods ?? 0} 个周期`],
    ['缺失计算', overview.missing_periods ?? 0, '个周期'],
    ['无规则周期', overview.no_rules_periods ?? 0, '个周期'],
  ];
  // Halls and periods carry the same four figures. Their order here must match `columns` below,
  // since the table pairs cells and headings by position alone.
  const sums = (row: SettlementOverview['groups'][number] | SettlementOverview['trend'][number]) => [
    formatYuanText(row.calculated_total),
    formatYuanText(row.preview_total),
    row.missing_periods ?? 0,
    row.no_rules_periods ?? 0,
  ];
  // A hall that isn't among the groups, or has no name, appears under its number.
  const nameOf = (groupNo: string) => groups.find((group) => group.group_no === groupNo)?.name || groupNo;
  const columns = ['已计算', '预估', '缺失', '无规则'];
  return (
    <>
      <fieldset className="zr-settlement-overview-cards" aria-label="计算汇总">
        {cards.map(([name, figure, unit]) => (
          <p key={name}>
            <span className="is-name">{name}</span>
            <strong>{figure}</strong>
            <small>{unit}</small>
          </p>
        ))}
      </fieldset>
      <div className="zr-settlement-overview-tables">
        <div>
          <SumTable
            title="分厅结果"
            columns={['厅', ...columns]}
            rows={overview.groups.map((row) => [nameOf(row.group_no), ...sums(row)])}
          />
          <SumTable
            title="周期趋势"
            columns={[`周期（${BEIJING_TIME_LABEL}，结束不含）`, ...columns]}
            rows={overview.trend.map((row) => [
              `${formatBeijingMinute(row.start_at)} 至 ${formatBeijingMinute(row.end_at)}`,
              ...sums(row),
            ])}
          />
        </div>
        <SumTable
          title="分类结果"
          columns={['分类', '已计算', '预估']}
          rows={overview.categories.map((row) => [
            BENEFIT_GROUP_TITLES[row.category] ?? '',
            formatYuanText(row.calculated_total),
            formatYuanText(row.preview_total),
          ])}
        />
      </div>
    </>
  );
}

/**
 * Cells are keyed by the heading of their column, so the headings of a table must differ and a row
 * can't have more cells than there are headings. Without rows, a single dash spans the full width.
 */
function SumTable({ title, columns, rows }: { title: string; columns: string[]; rows: ReactNode[][] }) {
  return (
    <section className="zr-settlement-overview-card">
      <h3>{title}</h3>
      <table aria-label={title}>
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column}>{column}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows come and go together
            <tr key={index}>
              {row.map((cell, column) => (
                <td key={columns[column]}>{cell}</td>
              ))}
            </tr>
          ))}
          {rows.length === 0 && (
            <tr>
              <td colSpan={columns.length}>—</td>
            </tr>
          )}
        </tbody>
      </table>
    </section>
  );
}
