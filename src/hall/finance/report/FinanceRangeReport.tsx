/*
 * Draws the finance report page: an overview of halls, the trend of one hall, the query card, then
 * people and periods. `FinanceReportVM` holds the data, the filters and the chosen hall; the cards
 * read it and call its methods. A hall pressed in the overview and one confirmed in the picker
 * both go through `selectHall`, and the filter rows and the query card change one set through
 * `change`. The page itself looks after layout: steady heights, and the place of the people
 * section, which is saved before leaving and restored once the details are drawn.
 */
import { Button, Segmented } from 'antd';
import { type ReactNode, type RefObject, useDeferredValue, useId, useLayoutEffect, useRef } from 'react';
import { PageFrame } from '../../../base/Components/Layout/PageFrame';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { formatDecimalText } from '../../../base/Utils/decimals';
import type { DataScope } from '../../core/records/dataCenter';
import type { FinanceReport, FinanceTotals, PeriodRef } from '../../core/records/finance';
import type { DataCenterSourceQuery } from '../../dataCenter/source';
import { FinanceTrendChart } from '../FinanceTrendChart';
import { formatYuanAmount, rosterCountText } from '../labels';
import { FinanceChartFilters, FinanceChartLegend } from './FinanceChartFilters';
import { FinanceHallPicker } from './FinanceHallPicker';
import { FinanceRangeControl } from './FinanceRangeControl';
import { type FinanceReportViewState, FinanceReportVM, type FinanceRepository } from './FinanceReportVM';
import { MemberCard, type MemberCardProps } from './MemberCard';
import { ReportExplanation } from './ReportExplanation';
import { hallBars, incompletePeriodsText } from './reportView';
import './financeRangeReport.css';

interface FinanceRangeReportProps {
  repository: FinanceRepository;
  initialState?: FinanceReportViewState;
  onStateChange: (state: FinanceReportViewState) => void;
  onOpenPeriod: (period: PeriodRef, scope: DataScope) => void;
  onOpenSource?: (source: DataCenterSourceQuery) => void;
}

/** What halls pay over a range of days, in total, over time and for each person. */
export function FinanceRangeReport(props: FinanceRangeReportProps) {
  const create = () => new FinanceReportVM(props.repository, props.initialState, props.onStateChange);
  return <Provider create={create} render={(vm) => <Report {...props} vm={vm} />} />;
}

interface ReportProps extends FinanceRangeReportProps {
  vm: FinanceReportVM;
}

function Report({ vm, onOpenPeriod, onOpenSource }: ReportProps) {
  // Some of the VM's methods, such as `query` and `loadHalls`, are passed on below as bare
  // functions, so they must work without being called on `vm`.
  const { report, hallsRead, reportRead, scope } = vm;
  // A failure to load the halls goes before a notice, and only that failure gets a retry.
  const alert = hallsRead.error || vm.notice;
  const body = useRef<HTMLDivElement>(null);
  const people = useRef<HTMLElement>(null);
  const top = (element: RefObject<HTMLElement | null>) => element.current?.getBoundingClientRect().top ?? 0;
  // Measured from the top of the scrolling body, so the position of the body on the screen cancels
  // out. With the body at 80 and the people at 500 it is 420, and it turns negative once their top
  // has scrolled above the body's.
  const peopleTop = () => top(people) - top(body);
  const keepPlace = () => vm.keepPlace(peopleTop());
  const openPeriod = (period: PeriodRef) => {
    // Has to come before the callback, which may take this page off the screen and leave nothing
    // to measure.
    keepPlace();
    onOpenPeriod(period, scope);
  };
  const openSource = (source: DataCenterSourceQuery) => {
    keepPlace();
    onOpenSource?.(source);
  };
  return (
    <PageFrame
      title="财务中心"
      bodyRef={body}
      head={
        <>
          <Segmented
            aria-label="人民币统计范围"
            value={scope}
            options={[
              { value: 'all', label: '所有数据' },
              { value: 'mine', label: '我的数据' },
            ]}
            onChange={(value: DataScope) => vm.selectScope(value)}
          />
          <IconButton
            icon="refresh"
            iconSize={18}
            label="刷新人民币范围报表"
            disabled={hallsRead.loading || !vm.hall}
            onClick={vm.query}
          />
        </>
      }
    >
      {alert && <Failed inline message={alert} onRetry={hallsRead.error ? vm.loadHalls : undefined} />}
      {scope === 'all' && <OverviewCard vm={vm} />}
      <section className="zr-finance-card is-row">
        <span>厅名称</span>
        <FinanceHallPicker
          groups={vm.halls}
          selectedGroupNo={vm.hall}
          disabled={hallsRead.loading || vm.halls.length === 0}
          onConfirm={(groupNo) => vm.selectHall(groupNo)}
        />
      </section>
      <TrendCard vm={vm} />
      <QueryCard vm={vm} />
      {reportRead.error && (
        <Failed inline message={reportRead.error} onRetry={vm.query} retryText="重新查询" />
      )}
      <Details
        vm={vm}
        report={report}
        onOpenPeriod={openPeriod}
        onOpenSource={onOpenSource && openSource}
        peopleRef={people}
        onDrawn={() => {
          // Compared with `undefined` because 0 is a place too. If the people stood at 420 and now
          // stand at 700, the body scrolls by 280 and they are back where they were.
          const place = vm.takePlace();
          if (place !== undefined) body.current?.scrollBy(0, peopleTop() - place);
        }}
      />
    </PageFrame>
  );
}

type DetailsProps = Omit<MemberCardProps, 'report'> & { report?: FinanceReport; onDrawn: () => void };

/** People and periods stand below the charts, and are drawn after them. */
function Details({ report, onDrawn, ...props }: DetailsProps) {
  // Lags behind a new report, so the charts can appear before the people do. It only decides
  // whether the details are drawn: what they show is the current `report`, so the card also goes
  // at once when the report is cleared.
  const shown = useDeferredValue(report);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a report that has come makes the page longer
  useLayoutEffect(() => {
    // Runs before the browser paints, so the jump to the saved place isn't seen.
    if (shown) onDrawn();
  }, [shown]);
  return (
    <>
      {report && shown && <MemberCard {...props} report={report} />}
      {props.vm.hall && <ReportExplanation {...props} report={shown && report} />}
    </>
  );
}

interface ChartCardProps {
  vm: FinanceReportVM;
  title: string;
  total: FinanceReport | undefined;
  overview?: boolean;
  /**
   * The subject is the React key too, so it must differ within a card.
   */
  banners: [subject: string, totals: FinanceTotals | undefined][];
  children: ReactNode;
}

/** A place that stays as high as it was while it is filled anew: what stands below doesn't move up and down. */
function useSteadyHeight(isFilled: boolean): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null);
  const height = useRef(0);
  // Has no dependencies and runs after every render, as the content may change its height while
  // the place stays filled.
  useLayoutEffect(() => {
    const { style } = place.current!;
    // The fixed height has to go before the measuring, or a filled place would measure the height
    // it was held at. Say it was 320px: while empty it is held at 320px, and once filled it takes
    // its natural height, which is remembered for the next time. Before the first filling there is
    // nothing to hold.
    style.height = isFilled || !height.current ? '' : `${height.current}px`;
    if (isFilled) height.current = place.current!.offsetHeight;
  });
  return place;
}

function ChartCard({ vm, title, total, overview = false, banners, children }: ChartCardProps) {
  const id = useId();
  const figure = useSteadyHeight(!!total);
  const amount = total?.totals.calculated;
  return (
    <section className="zr-finance-card" aria-labelledby={id}>
      <div className="zr-finance-card-bar">
        <h2 id={id}>{title}</h2>
        <FinanceChartFilters filters={vm.filters} onChange={(filters) => vm.change(filters)} />
      </div>
      <div ref={figure} className="zr-finance-card-figure">
        <p className="zr-finance-total">
          <span>福利总数</span>
          <strong>{amount ? formatDecimalText(amount) : '—'}</strong>
          {amount && <small>元</small>}
        </p>
        {banners.map(([subject, totals]) => (
          <IncompletePeriodBanner key={subject} subject={subject} totals={totals} />
        ))}
        <FinanceChartLegend overview={overview} comparison={!overview && !!total?.comparison} />
      </div>
      {children}
    </section>
  );
}

function IncompletePeriodBanner({ subject, totals }: { subject: string; totals?: FinanceTotals }) {
  // Missing totals and an empty text both end in no banner.
  const text = totals && incompletePeriodsText(totals);
  if (!text) return null;
  return (
    <p className="zr-finance-incomplete" role="status" title={text}>
      <Icon name="info" size={14} />
      <strong>{`${subject}存在未完成周期`}</strong>
      <span>{text}</span>
    </p>
  );
}

function OverviewCard({ vm }: { vm: FinanceReportVM }) {
  const { shownOverview: overview, overviewRead, hallsRead } = vm;
  // The chart's place keeps its height apart from the figure above it in `ChartCard`, so the cards
  // below stay put while a new overview loads.
  const place = useSteadyHeight(!!overview);
  // The first case that fits wins, so an error or a running load hides an overview that is still
  // there. If none fits, as while the halls themselves are loading, the place stays empty.
  let content: ReactNode = null;
  if (overviewRead.error) content = <Failed inline message={overviewRead.error} />;
  else if (vm.isOverviewLoading) content = <Loading text="正在加载各厅福利数据…" />;
  else if (overview) content = <HallChart vm={vm} overview={overview} />;
  else if (!hallsRead.loading && vm.halls.length === 0)
    content = <p className="zr-finance-status">暂无可访问的厅</p>;
  return (
    <ChartCard
      vm={vm}
      title="各厅福利数据"
      total={overview}
      overview
      banners={[['各厅概览', overview?.totals]]}
    >
      <div ref={place} className="zr-finance-overview">
        {content}
      </div>
    </ChartCard>
  );
}

/**
 * A share of the track as a CSS length: 0.25 gives "25%".
 */
const percent = (share: number) => `${share * 100}%`;

/** A bar a hall; pressing it shows that hall below. */
function HallChart({ vm, overview }: { vm: FinanceReportVM; overview: FinanceReport }) {
  // An amount starts at `bar.start`, the people at the left edge, and each has a scale of its own,
  // so their lengths can't be compared with each other within a bar.
  const { bars, ticks } = hallBars(overview);
  if (bars.length === 0) return <p className="zr-finance-status">当前范围暂无厅数据</p>;
  return (
    <fieldset className="zr-finance-bars" aria-label="各厅人民币金额与有效排档人数对比图">
      {bars.map((bar) => (
        <button
          key={bar.groupNo}
          type="button"
          className="zr-finance-bar"
          aria-label={`查看${vm.hallName(bar.groupNo)}详情`}
          aria-pressed={bar.groupNo === vm.hall}
          onClick={() => vm.selectHall(bar.groupNo)}
        >
          <span className="is-name">{vm.hallName(bar.groupNo)}</span>
          <span className="zr-finance-bars-track">
            <span className="is-amount" style={{ left: percent(bar.start), width: percent(bar.length) }} />
            <span className="is-people" style={{ width: percent(bar.people) }} />
          </span>
          <strong className="is-sum">{formatYuanAmount(bar.amount)}</strong>
          <span className="is-roster">{rosterCountText(bar.roster ?? {})}</span>
        </button>
      ))}
      <p className="zr-finance-bars-axis">
        <span>元 · 人数使用独立比例</span>
        <span className="zr-finance-bars-ticks">
          {ticks.map(({ position, label }) => (
            <span key={label} style={{ left: percent(position) }}>
              {formatDecimalText(label)}
            </span>
          ))}
        </span>
      </p>
    </fieldset>
  );
}

function TrendCard({ vm }: { vm: FinanceReportVM }) {
  const { report, reportRead, hallsRead } = vm;
  // The comparison gets a banner of its own, as its periods may be unfinished when the current
  // ones are not, or the other way round.
  const banners: ChartCardProps['banners'] = [['当前厅', report?.totals]];
  if (report?.comparison) banners.push(['对比范围', report.comparison.totals]);
  let content: ReactNode;
  // While another page of people is on its way, the report stays.
  if (report) {
    content = (
      <FinanceTrendChart buckets={report.buckets} comparison={report.comparison} showLegend={false} />
    );
  } else if (reportRead.loading || hallsRead.loading) {
    content = <Loading text="正在加载人民币范围报表…" />;
  } else {
    // The text about having no halls needs both an empty list and no errors; with halls at hand, a
    // missing report counts as one that didn't load.
    const isFailed = reportRead.error || hallsRead.error || vm.halls.length > 0;
    const text = isFailed ? '当前报表未能加载，请重新查询' : '暂无可访问的厅';
    content = (
      <p className="zr-finance-status" role="status">
        {text}
      </p>
    );
  }
  return (
    <ChartCard vm={vm} title="总数据" total={report} banners={banners}>
      <div className="zr-finance-trend-place">{content}</div>
    </ChartCard>
  );
}

function QueryCard({ vm }: { vm: FinanceReportVM }) {
  const { report, reportRead, hallsRead, exportRead, filters } = vm;
  // Blocks only a new query: the range can still be changed and the filters reset meanwhile. The
  // export has its own condition, a report that has come and no other export running.
  const busy = reportRead.loading || hallsRead.loading;
  return (
    <section className="zr-finance-card is-row" aria-label="人民币报表条件">
      <span>时间范围</span>
      <FinanceRangeControl
        startDate={filters.startDate}
        endDate={filters.endDate}
        onChange={(startDate, endDate) => vm.change({ startDate, endDate })}
      />
      <Button className="zr-finance-query" type="primary" disabled={busy || !vm.hall} onClick={vm.query}>
        {reportRead.loading ? '查询中…' : '查询'}
      </Button>
      <Button onClick={vm.reset}>重置</Button>
      <IconButton
        icon="download"
        iconSize={18}
        title="导出当前厅人民币报表（Excel）"
        label={exportRead.loading ? '导出中…' : '导出范围 Excel'}
        disabled={!report || exportRead.loading}
        onClick={() => void vm.export()}
      />
    </section>
  );
}
