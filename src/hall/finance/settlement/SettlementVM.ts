/*
 * Keeps what the settlement page looks at and reads the matching settlement, hall list and export
 * files. A choice goes through change or goTo into enter, which raises contextGeneration and
 * discards what belonged to the earlier context, and then into load, which asks the server. Reads
 * behind the screen go through accessRead and replace the amounts only when an answer has come. A
 * refusal ends in resetAccess, which falls back to one's own figures or blocks reading altogether.
 * The listener has to be mounted for the first reads to start and unmounted for late answers to be
 * ignored.
 */
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import { formatBeijingDate, toBeijingDateTimeLocal } from '../../../base/Utils/beijingTime';
import { failureMessage } from '../../../base/Utils/Failure';
import { saveBlob } from '../../../base/Utils/saveFile';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import { listHalls } from '../../core/listHalls';
import type { DataCenterGroup, DataScope } from '../../core/records/dataCenter';
import type {
  BenefitSettlement,
  PeriodRef,
  SettlementCycle,
  SettlementExportView,
  WindowKind,
} from '../../core/records/finance';
import { subscribeHallGroupChanges } from '../../core/signals';
import { periodKindLabel } from '../labels';
import { beijingInputToIso, currentBeijingInput } from '../periods';
import { isAccessLoss, untilKnown } from './access';
import { Recalculation } from './Recalculation';

export type SettlementRepository = HallApiClient;

/** What is looked at. Whatever is on its way for another one counts for nothing. */
interface Context {
  /**
   * Empty until a hall is known; load asks for nothing then.
   */
  groupNo: string;
  /** Empty for a period of the calendar. */
  windowID: string;
  /**
   * Counts only while windowID is filled. For a calendar period a leftover value stays here
   * unused.
   */
  windowKind: WindowKind;
  cycle: SettlementCycle;
  /** Beijing time, as the date-time field holds it. */
  at: string;
  scope: DataScope;
  /**
   * Starts at 1. Changes of hall, period, scope or revision go back to 1, since the old number may
   * not exist in the new list.
   */
  page: number;
  /** An earlier calculation, to be read only. */
  revision: string;
}

/**
 * Members per page, and the divisor for the last page when an answer names no limit.
 */
const LIMIT = 20;
const TOO_MANY_HALLS = '厅列表数量超出当前查询范围，请联系管理员';

/** An issued period opens on the very calculation that the report has named. */
const revisionOf = ({ status, revision }: PeriodRef) =>
  status === 'issued' && /^[1-9]\d*$/.test(revision) ? revision : '';

/**
 * Fields left out keep their defaults in the constructor: a window leaves cycle and at as they
 * were. A kind other than 'calendar' without a window ID is treated as a calendar period. An
 * issued period with revision "12" opens on "12"; a preview, or a revision of "0", opens on the
 * latest.
 */
function contextOf(period: PeriodRef, scope: DataScope): Partial<Context> {
  const { kind, window_id: windowID, cycle } = period;
  const shared = { groupNo: period.group_no, scope, page: 1, revision: revisionOf(period) };
  return kind !== 'calendar' && windowID
    ? { ...shared, windowID, windowKind: kind }
    : {
        ...shared,
        windowID: '',
        cycle: cycle || 'daily',
        at: toBeijingDateTimeLocal(new Date(period.start_at)),
      };
}

/** One hall's money in one period or window, member by member. */
export class SettlementVM extends ProviderListener {
  context: Context = {
    groupNo: '',
    windowID: '',
    windowKind: 'overnight',
    cycle: 'daily',
    at: currentBeijingInput(),
    scope: 'mine',
    page: 1,
    revision: '',
  };
  /**
   * One's own halls, plus the hall of the opening period where loadHalls had to add it.
   */
  halls: DataCenterGroup[] = [];
  settlement?: BenefitSettlement;
  view: 'detail' | 'overview' = 'detail';
  historyOpen = false;
  openMember = '';
  exporting?: SettlementExportView;
  notice = '';
  blocked = false;
  /** Raised when rights change, and when everything is to be read again: panels start anew with it. */
  accessGeneration = 0;
  reload = 0;

  readonly hallsRead = new LatestRead(() => this.notifyListener());
  readonly settlementRead = new LatestRead(() => this.notifyListener());
  /**
   * Made without a listener, so a check behind the screen causes no redraw by itself; readBehind
   * notifies when it has something new.
   */
  private readonly accessRead = new LatestRead();
  readonly recalculation: Recalculation = new Recalculation(this);
  /** Counts contexts, so that what was begun in an earlier one can be told apart. */
  contextGeneration = 0;
  private stopListening?: () => void;
  private stopChecking?: () => void;

  constructor(
    readonly repository: SettlementRepository,
    private readonly period?: PeriodRef,
    scope: DataScope = 'mine',
  ) {
    super();
    if (period) Object.assign(this.context, contextOf(period, scope));
  }

  /**
   * Both reads start side by side. Without a hall only the list is read, and loadHalls then starts
   * the settlement through change.
   */
  override didMount(): void {
    this.stopListening = subscribeHallGroupChanges((groupNo, sections) => {
      if (!sections.includes('permissions')) return;
      if (this.halls.some((hall) => hall.group_no === groupNo)) void this.refreshHalls();
      if (groupNo !== this.context.groupNo) return;
      // An earlier check may still be waiting to ask again. It is stopped first, so that repeated
      // changes of rights don't leave several timers running.
      this.stopChecking?.();
      this.stopChecking = untilKnown(this.readBehind);
    });
    void this.loadHalls();
    if (this.context.groupNo) void this.load();
  }

  override didUnMount(): void {
    this.stopListening?.();
    this.stopChecking?.();
    // Makes an export still under way count as outdated: its file is not saved once the page is
    // gone.
    this.contextGeneration += 1;
    this.accessRead.drop();
    this.hallsRead.drop();
    this.settlementRead.drop();
  }

  get instant(): string {
    return beijingInputToIso(this.context.at);
  }

  /** Whether there is something to ask for: a window needs no time. */
  get isAskable(): boolean {
    return this.context.windowID !== '' || this.instant !== '';
  }

  get hasAmounts(): boolean {
    return this.settlement?.status === 'preview' || this.settlement?.status === 'issued';
  }

  get canRecalculate(): boolean {
    const { context, settlement } = this;
    // Recalculating needs the right from the server, the latest result instead of a chosen earlier
    // one, and everybody's figures instead of one's own.
    if (!settlement?.permissions?.can_recalculate || context.revision || context.scope !== 'all')
      return false;
    // A calendar period must be over. A missing end parses to NaN, for which the comparison is
    // false, so it counts as not over.
    return context.windowID !== '' || Date.parse(settlement.end_at ?? '') <= Date.now();
  }

  selectHall(groupNo: string): void {
    this.allow();
    this.change({ groupNo, windowID: '', page: 1, revision: '' });
  }

  /**
   * Leaves a block in place: only selectHall, selectScope and query lift it.
   */
  selectPeriod(period: Partial<Pick<Context, 'cycle' | 'at'>>): void {
    this.change({ ...period, page: 1, revision: '' });
  }

  selectScope(scope: DataScope): void {
    this.allow();
    this.change({ scope, page: 1 });
  }

  /** What is shown stays until the other page is there. */
  goTo(page: number): void {
    // Goes past change, whose load would clear the amounts while the next page is on its way.
    this.enter({ page });
    void this.load({ keepsShown: true });
  }

  selectRevision(revision: string): void {
    this.change({ revision, page: 1 });
  }

  /**
   * An arrow, because it is handed over as a handler without its object. Clearing the settlement
   * first leaves readAgain nothing to keep, so the loading text appears.
   */
  readonly query = () => {
    this.allow();
    this.settlement = undefined;
    this.readAgain();
  };

  show(view: SettlementVM['view']): void {
    this.view = view;
    this.notifyListener();
  }

  toggleHistory(): void {
    this.historyOpen = !this.historyOpen;
    this.notifyListener();
  }

  toggleMember(uid: string): void {
    this.openMember = this.openMember === uid ? '' : uid;
    this.notifyListener();
  }

  /** What is shown stays until the answer is there. */
  readAgain(): void {
    // The context stays the same here, so an open member, the dialog and a running export survive.
    this.reload += 1;
    void this.loadHalls();
    void this.load({ keepsShown: true });
  }

  /**
   * Makes one file at a time for the context at the moment of the click. Should the context change
   * meanwhile, neither file nor error reaches the new one.
   */
  async export(view: SettlementExportView): Promise<void> {
    const { settlement, context, repository, contextGeneration } = this;
    if (!settlement || !this.hasAmounts || !this.isAskable || this.exporting) return;
    const { groupNo, windowID, cycle, scope } = context;
    // Issued amounts are exported by their own revision, so the file matches the screen. A preview
    // names none, apart from a revision chosen in the history of a calendar period.
    const revision = settlement.status === 'issued' ? settlement.revision : '';
    this.settlementRead.error = '';
    this.exporting = view;
    this.notifyListener();
    const isCurrent = () => contextGeneration === this.contextGeneration;
    try {
      const file = windowID
        ? await repository.exportBenefitWindowSettlement(groupNo, windowID, { scope, view, revision })
        : await repository.exportBenefitSettlements(groupNo, {
            ...{ cycle, at: this.instant, scope, view },
            revision: revision || context.revision,
          });
      if (isCurrent()) saveBlob(file, this.fileName(settlement, view));
    } catch (failure) {
      if (!isCurrent()) return;
      const { status } = HallApiError.from(failure);
      // This enters a new context and has cleared exporting by then, so the check after the try
      // block returns early.
      if (isAccessLoss(status)) this.loseAccess();
      else this.settlementRead.error = failureMessage(failure, '导出失败');
    }
    if (!isCurrent()) return;
    this.exporting = undefined;
    this.notifyListener();
  }

  /** With all to be seen there is a way back: one's own. */
  readonly loseAccess = (
    all = '全部统计权限已变更，已切换到我的统计。',
    mine = '当前账号已无权查看该厅的人民币统计，请重新登录或切换可访问的厅。',
  ) => this.resetAccess(this.context.scope === 'all' ? all : mine, this.context.scope === 'mine');

  /** A hall that was compared may no longer be seen. */
  readonly loseCompared = () =>
    this.resetAccess(
      this.context.scope === 'all'
        ? '全部统计权限已变更，已切换到我的统计。'
        : '权限已变更，正在刷新我的统计。',
      false,
    );

  /**
   * Reads behind what is shown, and tells whether there was an answer. Only a refusal takes the money off the screen
   * and closes what is open.
   */
  readonly readBehind = async () => {
    // With nothing on the screen an ordinary load does the work and reports its own failures. The
    // answer true keeps untilKnown from asking again.
    if (!this.settlement) {
      this.blocked = false;
      void this.load();
      return true;
    }
    let isKnown = true;
    await this.accessRead.refresh(
      () => this.ask(),
      (settlement) => {
        // A read in the foreground is under way and will bring its own answer; this one must not
        // get in its way.
        if (this.settlementRead.loading) return;
        // Its history has another calculation, too.
        if (settlement.revision !== this.settlement?.revision) this.reload += 1;
        this.settlement = settlement;
        this.notifyListener();
      },
      (failure) => {
        const error = HallApiError.from(failure);
        // Where the outcome is open, the right is still unknown and untilKnown asks again after
        // ten seconds. A refusal counts as an answer.
        isKnown = !error.isOutcomeOpen;
        if (isAccessLoss(error.status)) this.loseAccess();
        return error.message;
      },
    );
    return isKnown;
  };

  private resetAccess(notice: string, blocked: boolean): void {
    // Has to be read before enter sets the scope to 'mine'; afterwards it would be false every
    // time and the notice would vanish with the next good answer.
    const hasSwitched = this.context.scope === 'all';
    this.accessGeneration += 1;
    this.notice = notice;
    this.blocked = blocked;
    this.enter({ scope: 'mine', revision: '', page: 1 });
    // When blocked, load sends no request and only takes the amounts off the screen.
    void this.load({ keepsNotice: hasSwitched });
  }

  private allow(): void {
    this.blocked = false;
    this.notice = '';
  }

  private change(context: Partial<Context>): void {
    const next = { ...this.context, ...context };
    // The same choice again does nothing while its result is shown, but asks anew where there is
    // none, as after a failure. Comparing as JSON works because spreading keeps the order of the
    // keys.
    if (JSON.stringify(next) === JSON.stringify(this.context) && this.settlement) return;
    this.enter(context);
    void this.load();
  }

  /**
   * Every change of context has to pass here: the raised generation outdates a running export, and
   * the open member and the dialog belong to what was shown before. It neither loads nor notifies,
   * so the caller must load.
   */
  private enter(context: Partial<Context>): void {
    this.contextGeneration += 1;
    this.accessRead.drop();
    this.context = { ...this.context, ...context };
    this.exporting = undefined;
    this.openMember = '';
    this.recalculation.close();
  }

  private async loadHalls(): Promise<void> {
    const { groupNo } = this.context;
    const taken = await this.hallsRead.run(
      () => listHalls(this.repository, 'mine', TOO_MANY_HALLS),
      (halls) => {
        this.halls = halls;
      },
      '无法加载厅列表',
    );
    // If another hall was chosen while the list was on its way, that choice stands.
    if (!taken || groupNo !== this.context.groupNo) return;
    const { period, halls } = this;
    if (halls.some((hall) => hall.group_no === groupNo)) return;
    // The period that was asked for stays, with its hall, though that one is in no list of one's own.
    if (period && period.group_no === groupNo) {
      this.halls = [...halls, { group_no: groupNo, name: groupNo }];
      this.notifyListener();
    } else this.change({ groupNo: halls[0]?.group_no ?? '', windowID: '', page: 1, revision: '' });
  }

  /** Whose money may be compared follows from it. */
  private refreshHalls(): Promise<boolean> {
    return this.hallsRead.refresh(
      () => listHalls(this.repository, 'mine', TOO_MANY_HALLS),
      (halls) => {
        // A list without the current hall is not taken, so the hall in use doesn't drop out of the
        // selection during a background read.
        if (halls.some((hall) => hall.group_no === this.context.groupNo)) this.halls = halls;
      },
      '无法加载厅列表',
    );
  }

  private ask(): Promise<BenefitSettlement> {
    const { groupNo, windowID, cycle, scope, page, revision } = this.context;
    const query = { scope, page, limit: LIMIT, ...(revision && { revision }) };
    return windowID
      ? this.repository.getBenefitWindowSettlement(groupNo, windowID, query)
      : this.repository.getBenefitSettlements(groupNo, { cycle, at: this.instant, ...query });
  }

  /** `keepsNotice`: why only one's own money is shown by now has to stay beside it, or nobody could read it. */
  private async load({ keepsNotice = false, keepsShown = false } = {}): Promise<void> {
    const { page, groupNo } = this.context;
    this.settlementRead.drop();
    const isReadable = !this.blocked && groupNo !== '' && this.isAskable;
    // Old amounts may stay only if a new read really follows; otherwise nothing would ever replace
    // them.
    if (!keepsShown || !isReadable) this.settlement = undefined;
    if (!isReadable) {
      this.notifyListener();
      return;
    }
    // Stays 0 unless the read fails, so a read that was merely overtaken is not mistaken for a
    // lost right.
    let status = 0;
    let message = '';
    const taken = await this.settlementRead.run(
      () => this.ask(),
      (settlement) => {
        this.settlement = settlement;
        if (!keepsNotice) this.notice = '';
      },
      (failure) => {
        this.settlement = undefined;
        ({ status, msg: message } = HallApiError.from(failure));
        return message || '无法加载人民币计算结果';
      },
    );
    if (taken) {
      const { total, limit } = this.settlement!.pagination;
      // With 41 members and a limit of 20 the last page is 3; with none it is still 1. Someone on
      // page 5 is then taken to page 3, and the next answer stops there.
      const last = Math.max(1, Math.ceil(total / (limit || LIMIT)));
      if (page > last) this.goTo(last);
    } else if (isAccessLoss(status)) {
      this.loseAccess(
        `无权查看全部计算记录：${message || '权限不足'}。已切换到我的统计。`,
        message || '当前账号无权查看人民币统计',
      );
    }
  }

  private fileName({ status, start_at, end_at }: BenefitSettlement, view: SettlementExportView): string {
    const { windowID, windowKind, cycle } = this.context;
    const name = periodKindLabel({ kind: windowID ? windowKind : 'calendar', cycle });
    const [first, last] = shownDays({ start_at, end_at });
    // A daily period has one day and names it once instead of as a range.
    const dates = first === last ? first : `${first}至${last}`;
    const kind = `${status === 'preview' ? '预估' : ''}${view === 'summary' ? '报表' : '福利明细'}`;
    return `福利金额-${name}-${dates}-${kind}.xlsx`;
  }
}

/** The first and the last day of a settlement, both included. */
export function shownDays({ start_at, end_at }: Pick<BenefitSettlement, 'start_at' | 'end_at'>): string[] {
  // The end itself is excluded, so one millisecond less falls on the last day. From midnight of
  // the 7th to midnight of the 8th both days are the 7th. A missing end gives an empty text.
  const end = Date.parse(end_at ?? '');
  return [formatBeijingDate(start_at), Number.isNaN(end) ? '' : formatBeijingDate(end - 1)];
}
