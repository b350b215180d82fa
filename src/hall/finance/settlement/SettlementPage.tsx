/*
 * Renders one hall's settlement in RMB from a single SettlementVM, which every component here
 * reads and to which they hand all clicks. Toolbar changes what is asked for, and Views switches
 * between the detail of one period and the overview with its trend. StateLine tells about loading,
 * errors and notices, while Summary and MemberTable appear only once a settlement is there.
 * Nothing is calculated here: the amounts are shown as the view model received them. Panels carry
 * accessGeneration as their key, so a change of rights mounts them anew instead of leaving old
 * figures in them.
 */
import { Button, Segmented, Select, Tooltip } from 'antd';
import type { ReactNode } from 'react';
import { PageFrame } from '../../../base/Components/Layout/PageFrame';
import { Icon } from '../../../base/Components/Look/Icon';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { shanghaiToday } from '../../../base/Utils/calendar';
import type { HallApiClient } from '../../core/api/HallApiClient';
import type { DataScope } from '../../core/records/dataCenter';
import type { BenefitSettlement, PeriodRef, SettlementExportView } from '../../core/records/finance';
import { DateTimeField } from '../../core/views/DateTimeField';
import { periodKindLabel, SETTLEMENT_CYCLE_LABELS, SETTLEMENT_STATUS_LABELS } from '../labels';
import { currentBeijingInput, formatBeijingTimestamp } from '../periods';
import { MemberTable } from './MemberTable';
import { RecalculationDialog } from './RecalculationDialog';
import { SettlementHistory } from './SettlementHistory';
import { SettlementOverviewPanel } from './SettlementOverviewPanel';
import { SettlementVM, shownDays } from './SettlementVM';
import './settlementPage.css';

interface SettlementPageProps {
  repository: HallApiClient;
  /**
   * Without it the view model starts on the daily period of the present moment and takes the first
   * hall of the list.
   */
  initialPeriod?: PeriodRef;
  initialScope?: DataScope;
  /**
   * The way back is offered only where the caller passes this.
   */
  onBackToReport?: () => void;
}

/** What the rules gave to the people of one hall in one period, and why. */
export function SettlementPage({
  repository,
  initialPeriod,
  initialScope,
  onBackToReport,
}: SettlementPageProps) {
  // The props enter through the constructor alone; from then on hall, period and scope live in the
  // view model and change by its methods.
  return (
    <Provider
      create={() => new SettlementVM(repository, initialPeriod, initialScope)}
      render={(vm) => <Page vm={vm} onBack={onBackToReport} />}
    />
  );
}

function Page({ vm, onBack }: { vm: SettlementVM; onBack?: () => void }) {
  const { context, settlement, view, accessGeneration, reload, blocked, repository } = vm;
  // Shared by the overview and the history. The arrow around loseAccess passes no arguments on, so
  // its default sentences are used whatever a panel hands over.
  const panel = { repository, reload, accessBlocked: blocked, onAccessDenied: () => vm.loseAccess() };
  // A window has no overview. Its ID outweighs a view still set to 'overview', so the detail is
  // shown and Views leaves the overview button out.
  const isOverview = view === 'overview' && !context.windowID;
  return (
    <PageFrame
      dense
      title="财务中心"
      head={
        <>
          <p className="zr-settlement-about">
            按福利规则统计和计算人民币金额，仅供核对与导出，不涉及打款或钱包。
          </p>
          {onBack && (
            <Button icon={<Icon name="back" size={16} />} onClick={onBack}>
              返回范围报表
            </Button>
          )}
        </>
      }
    >
      <div className="zr-settlement-card">
        <Toolbar vm={vm} />
        <Views vm={vm} isOverview={isOverview} />
      </div>
      {isOverview && vm.instant && (
        <SettlementOverviewPanel
          key={accessGeneration}
          {...panel}
          groups={vm.halls}
          groupNo={context.groupNo}
          cycle={context.cycle}
          at={vm.instant}
          scope={context.scope}
          onPermissionsChanged={vm.loseCompared}
        />
      )}
      {!isOverview && vm.historyOpen && (
        <SettlementHistory
          key={accessGeneration}
          {...panel}
          groupNo={context.groupNo}
          windowID={context.windowID}
          cycle={context.cycle}
          at={vm.instant}
          scope={context.scope}
          onSelectRevision={(revision) => vm.selectRevision(revision)}
        />
      )}
      {!isOverview && context.revision && (
        <div className="zr-settlement-card zr-settlement-readonly">
          <Icon name="eye" size={16} />
          <span>{`正在查看计算记录 #${context.revision}（只读）`}</span>
          <Button size="small" onClick={() => vm.selectRevision('')}>
            返回最新结果
          </Button>
        </div>
      )}
      <StateLine vm={vm} />
      {!isOverview && settlement && (
        <>
          <Summary settlement={settlement} vm={vm} />
          <MemberTable vm={vm} settlement={settlement} />
        </>
      )}
      {vm.recalculation.isOpen && <RecalculationDialog recalculation={vm.recalculation} />}
    </PageFrame>
  );
}

function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="zr-settlement-field">
      <span>{label}</span>
      {children}
    </div>
  );
}

/** Both as the context holds them. */
function upToNow(at: string): string {
  // Compares as text, which gives the order of time as long as both have the same fixed-width form
  // with the largest unit first: on one day "T09:00" is greater than "T08:30", so 08:30 is taken.
  // The date field limits only the day through maxDate; this cuts off a later hour of today.
  const now = currentBeijingInput();
  return at > now ? now : at;
}

/**
 * For a window only the name of its kind is shown, without cycle or date, because a window is
 * asked for by its ID. Choosing a hall leaves the window and brings both fields back.
 */
function Toolbar({ vm }: { vm: SettlementVM }) {
  const { context, halls } = vm;
  // A text without "T" leaves the time empty instead of undefined, so the field gets a string in
  // either case.
  const [date, time = ''] = context.at.split('T');
  return (
    <div className="zr-settlement-toolbar">
      <Field label="厅">
        <Select
          aria-label="统计厅"
          className="zr-settlement-halls"
          placeholder="请选择厅"
          value={context.groupNo || undefined}
          options={halls.map(({ group_no, name }) => ({ value: group_no, label: name || group_no }))}
          onChange={(groupNo) => vm.selectHall(groupNo)}
        />
      </Field>
      {context.windowID ? (
        <Field label="统计周期">
          <strong>{periodKindLabel({ kind: context.windowKind, cycle: '' })}</strong>
        </Field>
      ) : (
        <>
          <Field label="统计周期">
            <Select
              aria-label="统计周期"
              value={context.cycle}
              options={Object.entries(SETTLEMENT_CYCLE_LABELS).map(([value, label]) => ({ value, label }))}
              onChange={(cycle) => vm.selectPeriod({ cycle })}
            />
          </Field>
          <Field label="查询日期（北京时间）">
            <DateTimeField
              label="查询日期（北京时间）"
              title="查看该日期所属的统计周期"
              text={context.at.replace('T', ' ')}
              date={date}
              time={time}
              maxDate={shanghaiToday()}
              onChange={(date, time) => vm.selectPeriod({ at: upToNow(`${date}T${time}`) })}
            />
          </Field>
        </>
      )}
      <Segmented
        aria-label="统计范围"
        value={context.scope}
        options={[
          { value: 'mine', label: '我的统计' },
          { value: 'all', label: '全部统计' },
        ]}
        onChange={(scope: DataScope) => vm.selectScope(scope)}
      />
      <Button type="primary" disabled={!vm.isAskable} onClick={vm.query}>
        查询
      </Button>
      {vm.view === 'detail' && (
        <div className="zr-settlement-actions">
          <ExportButton vm={vm} view="summary" />
          <ExportButton vm={vm} view="detail" />
          {vm.canRecalculate && (
            <Button
              color="primary"
              variant="filled"
              icon={<Icon name="refresh" size={16} />}
              disabled={vm.recalculation.submitting}
              onClick={() => vm.recalculation.open()}
            >
              重新计算
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

/**
 * Captions and tooltips by kind of file and by whether the amounts are still an estimate. The
 * detail has the same caption in both states, so there only the tooltip tells that an estimate is
 * worked out again on export.
 */
const exportTexts: Record<
  SettlementExportView,
  { preview: string; issued: string; previewTip: string; tip: string }
> = {
  summary: {
    preview: '导出预估报表',
    issued: '导出报表',
    previewTip: '导出 Excel 预估报表：金额可能随统计数据变化，导出时将重新计算最新预估',
    tip: '导出 Excel 报表：所选周期的福利金额',
  },
  detail: {
    preview: '导出福利明细',
    issued: '导出福利明细',
    previewTip: '导出 Excel 福利明细：金额可能随统计数据变化，导出时将重新计算最新预估',
    tip: '导出 Excel 福利明细：各项福利的计算明细',
  },
};

function ExportButton({ vm, view }: { vm: SettlementVM; view: SettlementExportView }) {
  const texts = exportTexts[view];
  // With no settlement yet this is false and the texts for issued amounts appear, on a button that
  // hasAmounts keeps disabled.
  const isPreview = vm.settlement?.status === 'preview';
  const caption = isPreview ? texts.preview : texts.issued;
  // Only the button whose file is being made shows progress, yet both are disabled meanwhile,
  // since the view model runs one export at a time.
  const running = vm.exporting === view;
  return (
    <Tooltip title={isPreview ? texts.previewTip : texts.tip}>
      <Button
        icon={<Icon name="download" size={16} />}
        aria-label={running ? '导出中…' : caption.replace('导出', '导出 Excel ')}
        disabled={!vm.hasAmounts || vm.exporting !== undefined}
        onClick={() => void vm.export(view)}
      >
        {running ? '导出中…' : caption}
      </Button>
    </Tooltip>
  );
}

function Views({ vm, isOverview }: { vm: SettlementVM; isOverview: boolean }) {
  // Must agree with isOverview in Page: a button for the overview beside a window would lead to a
  // view that Page never shows for it.
  const isWindow = vm.context.windowID !== '';
  return (
    <nav className="zr-settlement-views" aria-label="人民币计算视图">
      <button type="button" aria-pressed={!isOverview} onClick={() => vm.show('detail')}>
        {isWindow ? '福利明细' : '周期明细'}
      </button>
      {!isWindow && (
        <button type="button" aria-pressed={isOverview} onClick={() => vm.show('overview')}>
          金额总览与趋势
        </button>
      )}
      {!isOverview && (
        <button
          type="button"
          className="is-toggle"
          aria-expanded={vm.historyOpen}
          onClick={() => vm.toggleHistory()}
        >
          <Icon name="clock" size={14} />
          历史计算记录
        </button>
      )}
    </nav>
  );
}

/**
 * Shows at most one state, and the order of the branches decides which. With a settlement on the
 * screen an error shrinks to its inline form and the amounts stay beside it.
 */
function StateLine({ vm }: { vm: SettlementVM }) {
  // The notice comes last, so a failed read hides it until the error is gone. It passes through
  // Failed as well, which gives it a retry that runs the query again.
  const error = vm.hallsRead.error || vm.settlementRead.error || vm.notice;
  let content: ReactNode = null;
  // Loading is told only while there is nothing to show. Turning a page or reading again keeps the
  // old amounts and stays silent here.
  if (vm.settlementRead.loading && !vm.settlement) content = <Loading text="正在加载计算结果…" />;
  else if (!vm.isAskable) content = <p role="status">请选择有效的查询日期</p>;
  else if (error) content = <Failed inline={!!vm.settlement} message={error} onRetry={vm.query} />;
  else if (!vm.context.groupNo && !vm.hallsRead.loading) content = <p role="status">暂无可查看的厅</p>;
  // Null when there is nothing to tell, so no empty card is left in the page.
  return content && <div className="zr-settlement-card zr-settlement-state">{content}</div>;
}

function Summary({ settlement, vm }: { settlement: BenefitSettlement; vm: SettlementVM }) {
  // A missing start or end becomes an empty text for the formatter below.
  const { status, message, total, start_at = '', end_at = '' } = settlement;
  // Only the two statuses with amounts have a fixed sentence. Any other one falls back to the
  // message that came with the settlement.
  const notes: Record<string, string | undefined> = {
    preview: '金额尚未确定，可能随统计数据变化。',
    issued: '已完成福利计算，不表示已经发放。',
  };
  const [first, last] = shownDays(settlement);
  // A window is told with its exact end, which no longer belongs to it. A calendar period is told
  // in whole days, both included: one that ends at midnight as the 8th begins shows the 7th as its
  // last day.
  const span = vm.context.windowID
    ? `统计时段：${formatBeijingTimestamp(start_at)} 起，至 ${formatBeijingTimestamp(end_at)} 前（北京时间）`
    : `周期：${first}～${last}（北京时间，含首尾日期）`;
  return (
    <section className={`zr-settlement-card zr-settlement-summary is-${status}`}>
      <h2>{SETTLEMENT_STATUS_LABELS[status]}</h2>
      <p>{notes[status] ?? message}</p>
      <p className="is-span">{span}</p>
      <strong>{vm.hasAmounts ? `¥ ${total}` : '—'}</strong>
    </section>
  );
}
