import { toast } from '../../../base/Components/Look/toast';
import { ProviderListener } from '../../../base/Service/Provider';
import { ZRApp } from '../../../base/Service/ZRApp';
import { StorageService } from '../../../base/Utils/StorageService';
import { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallErrorText, hallWriteErrorText } from '../../core/api/HallApiError';
import type { Version } from '../../core/records/common';
import type { HallCycleRuntimeContext, HallQueueCycle, HallTaskOption } from '../../core/records/runtime';
import { bindingWindowSignature } from '../../core/runtime/bindings';
import {
  type HallHeaderMode,
  type HallVisibleHeaderMode,
  hallHeaderExpandedKey,
  hallHeaderVisibleModeKey,
  normalizeHeaderMode,
  resolveVisibleHeaderMode,
} from '../../core/runtime/panelModes';
import type { HallCycleRuntimeContextStore } from '../../core/stores/HallCycleRuntimeContextStore';
import type { HallRuntimeOverviewStore } from '../../core/stores/HallRuntimeOverviewStore';
import { untilAnswered } from '../../core/untilAnswered';
import type { LineupTarget, Situation } from '../rules/checks';
import { cycleStageLabel } from '../rules/labels';
import { enabledTaskOptions } from '../rules/places';
import { heldCycle, type LineupScene, lineupScene } from '../rules/scene';
import type { LineupTab } from '../rules/tabs';
import { lineupJoinWindow } from '../rules/windows';
import { CycleActions } from './CycleActions';
import type { Confirmation, LineupDialog } from './dialogs';
import { EntryActions } from './EntryActions';
import { LineupMembers } from './LineupMembers';
import { LineupTimers } from './LineupTimers';
import { type Attempts, persist } from './persist';
import { SignUp } from './SignUp';

/** One write to the lineup, from the press to the list that it leads to. */
interface Write<Answer> extends Attempts<Answer> {
  /** What the controls read to show which write runs. */
  key: string;
  done(answer: Answer): void;
  /** How a failure is told. */
  tell(text: string): void;
  fallback: string;
  /** Answers that say that the list on screen is old: it is read again before the failure is told. */
  stale?: number[];
  /** What no longer makes sense over a new list. */
  close?(): void;
  textOf?(error: HallApiError): string;
  /** Told when the write succeeded but the new list didn't come; "" keeps silent. */
  late?: string;
}

/** The lineup panel of one group, for as long as its chat is open. Whatever comes back later changes nothing. */
export class LineupVM extends ProviderListener {
  readonly api = new HallApiClient();
  readonly members: LineupMembers;
  readonly signUp = new SignUp(this);
  readonly entries = new EntryActions(this);
  readonly cycles = new CycleActions(this);

  mode: HallHeaderMode;
  /** The service's clock as it is drawn: it moves once a second. */
  clock = Date.now();
  /** The service's clock minus the local one. */
  serverOffset = 0;
  /** Names the one write that runs; "" when none does. */
  busy = '';
  notice = '';
  /** The tab that the user chose; the scene knows which one counts. */
  selected = 'booking';
  chosenKind: 'normal' | 'task' = 'normal';
  taskValue = '';
  confirmation?: Confirmation;
  dialog?: LineupDialog;
  gone = false;

  private lastVisible: HallVisibleHeaderMode;
  private drawn?: { inputs: unknown[]; scene: LineupScene };
  private seenContext: HallCycleRuntimeContext | null = null;
  /** The rounds in which sign-up was open when last looked at; none before the first look. */
  private openWindows?: Set<string>;
  /** Since sign-up opened last, for whatever round. */
  private choseCurrent = false;
  /** The next hour while its tab is chosen. */
  private followedNext = '';
  private followedCycle?: string;
  private readonly timers: LineupTimers;
  private stops: (() => void)[] = [];

  constructor(
    readonly groupNo: string,
    readonly overviews: HallRuntimeOverviewStore,
    readonly contexts: HallCycleRuntimeContextStore,
  ) {
    super();
    const storage = StorageService.shared;
    this.mode = normalizeHeaderMode(storage.getItem(hallHeaderExpandedKey(groupNo)));
    const visible = storage.getItem(hallHeaderVisibleModeKey(groupNo));
    this.lastVisible = resolveVisibleHeaderMode(visible, this.mode);
    this.members = new LineupMembers(groupNo, this.api, () => this.notifyListener());
    this.timers = new LineupTimers(contexts);
    this.follow();
  }

  override didMount(): void {
    this.gone = false;
    const tick = setInterval(() => {
      if (this.context) this.clock = Date.now() + this.serverOffset;
      this.changed();
    }, 1000);
    this.stops = [
      this.overviews.subscribe(() => this.changed()),
      this.contexts.subscribe(() => this.changed()),
      () => clearInterval(tick),
      this.timers.start(),
    ];
    this.changed();
  }

  override didUnMount(): void {
    this.gone = true;
    this.members.drop();
    for (const stop of this.stops) stop();
  }

  get context(): HallCycleRuntimeContext | null {
    return this.contexts.getState().context;
  }

  get scene(): LineupScene {
    const { overview } = this.overviews.getState();
    const inputs = [overview, this.context, this.selected];
    if (!this.drawn || this.drawn.inputs.some((input, index) => input !== inputs[index])) {
      // The panel is only there while the overview is; its last drawing may come after that.
      if (!overview) return this.drawn!.scene;
      this.drawn = { inputs, scene: lineupScene(overview, this.context, this.selected) };
    }
    return this.drawn.scene;
  }

  /** "Now" for all rules: a press counts from the moment in which it is made. */
  get now(): string {
    if (this.context) return new Date(Date.now() + this.serverOffset).toISOString();
    return this.overviews.getState().overview?.server_time ?? '';
  }

  get syncError(): string {
    const { error } = this.contexts.getState();
    return error ? hallErrorText(error) : '';
  }

  get situation(): Situation {
    return {
      scene: this.scene,
      uid: ZRApp.loginInfo.activeUID,
      now: this.now,
      loading: this.contexts.getState().loading,
      syncError: this.syncError,
      busy: this.busy,
      chosenKind: this.chosenKind,
      taskValue: this.taskValue,
    };
  }

  /** For the write that runs: it doesn't stand in its own way. */
  get ownSituation(): Situation {
    return { ...this.situation, busy: '' };
  }

  /** One attempt of a write, which names the state of the list that it is based on. */
  attempt<Answer>(
    cycle: HallQueueCycle,
    send: (seen: Version, requestId: string) => Promise<Answer>,
    requestId?: string,
  ): Promise<Answer> {
    const { queue_version } = heldCycle(this.scene, cycle.cycle_id) ?? cycle;
    return untilAnswered((id) => send(queue_version, id), requestId);
  }

  /** How far the round on show has come. */
  get stage(): string {
    const { displayPanel, shown } = this.scene;
    return displayPanel === 'serving' ? '当前排档' : cycleStageLabel(shown.cycle, this.now);
  }

  /** As the rounds name somebody. */
  nameOf(uid: string): string | undefined {
    const entries = this.scene.bindings.flatMap(({ cycle }) => [
      ...(cycle?.memberships ?? []),
      ...(cycle?.standby_memberships ?? []),
    ]);
    return entries.findLast((entry) => entry.uid === uid && entry.display_name)?.display_name;
  }

  get taskOptions(): HallTaskOption[] {
    return enabledTaskOptions(this.scene.shown.binding?.cycle);
  }

  get chosenOption(): HallTaskOption | undefined {
    return this.taskOptions.find(({ value }) => value === this.taskValue);
  }

  /** The round that the buttons on top act on: the one on show, or the one that the bar speaks of. */
  get target(): LineupTarget {
    const { effective, shown, summary, isServing } = this.scene;
    const current = '本档麦序';
    const next = '下一档麦序';
    if (this.mode !== 'expanded') return { ...summary, label: isServing ? current : next };
    const later = effective.startsWith('supplemental:');
    return { ...shown, label: later ? '待上档麦序' : effective === 'booking' ? next : current };
  }

  setMode(mode: HallHeaderMode): void {
    this.mode = mode;
    if (mode !== 'hidden') this.lastVisible = mode;
    if (mode !== 'expanded') this.dialog = undefined;
    this.storeMode();
    this.notifyListener();
  }

  select(panel: string): void {
    this.selected = panel;
    this.choseCurrent = panel === 'serving';
    if (this.dialog?.kind === 'task') this.dialog = undefined;
    this.changed();
  }

  open(dialog: LineupDialog): void {
    this.dialog = dialog;
    if (dialog.kind === 'proxy' || dialog.kind === 'transfer') this.members.load();
    this.notifyListener();
  }

  /** Something else is chosen in the open dialog. */
  amend(change: Partial<LineupDialog>): void {
    if (this.dialog) this.dialog = { ...this.dialog, ...change } as LineupDialog;
    this.notifyListener();
  }

  closeDialog(): void {
    this.dialog = undefined;
    this.members.drop();
    this.notifyListener();
  }

  confirm(confirmation: Confirmation | undefined): void {
    this.confirmation = confirmation;
    this.notifyListener();
  }

  showNotice(text: string): void {
    if (this.gone) return;
    this.notice = text;
    if (this.confirmation?.kind !== 'pass') this.confirmation = undefined;
    if (this.dialog?.kind === 'task') this.dialog = undefined;
    this.notifyListener();
  }

  closeNotice(): void {
    this.notice = '';
    this.notifyListener();
  }

  /** Reads everything anew; resolves with whether some of it failed. */
  async reload(): Promise<boolean> {
    if (this.gone) return false;
    const context = this.contexts.load(true).then(
      () => true,
      () => false,
    );
    const read = await Promise.all([context, this.overviews.load(true)]);
    return !this.gone && read.some((part) => !part);
  }

  /** Carries out one write at a time. Resolves with whether it succeeded, and the panel is still there. */
  async write<Answer>(write: Write<Answer>): Promise<boolean> {
    if (this.busy) return false;
    this.busy = write.key;
    this.changed();
    try {
      const { answer, refusal } = await persist(write, this.readRounds);
      if (this.gone) return false;
      if (refusal !== undefined) {
        write.close?.();
        write.tell(refusal);
        return false;
      }
      write.done(answer);
      const { late = '已成功，最新名单同步中' } = write;
      if ((await this.reload()) && late) toast.warning(late);
      return !this.gone;
    } catch (failure) {
      if (this.gone) return false;
      const error = HallApiError.from(failure);
      if ((write.stale ?? [409, 403, 422]).includes(error.status)) {
        write.close?.();
        await this.reload();
      }
      if (!this.gone) write.tell(write.textOf?.(error) || hallWriteErrorText(error, write.fallback));
      return false;
    } finally {
      if (!this.gone) {
        this.busy = '';
        this.changed();
      }
    }
  }

  private readonly readRounds = async () => {
    if (!this.gone) await this.contexts.load(true).catch(() => {});
    return !this.gone;
  };

  /** To be called whenever time has passed, or something that the panel is made of has changed. */
  changed(): void {
    this.follow();
    this.notifyListener();
  }

  private follow(): void {
    this.leaveGoneTab();
    this.takeContext();
    const { shown } = this.scene;
    const cycleId = shown.cycle?.cycle_id;
    if (cycleId !== this.followedCycle && this.dialog?.kind === 'task') this.dialog = undefined;
    this.followedCycle = cycleId;
    const options = this.taskOptions;
    if (!options.length) this.chosenKind = 'normal';
    if (!this.chosenOption) this.taskValue = options[0]?.value ?? '';
    this.signUp.follow();
    this.entries.follow();
  }

  /** A new context sets the clock, and shows the round whose sign-up has just begun. */
  private takeContext(): void {
    const { context } = this;
    const isNew = context !== this.seenContext;
    if (isNew) {
      this.seenContext = context;
      const serverTime = Date.parse(context?.server_time ?? '');
      if (!context) this.serverOffset = 0;
      else if (!Number.isNaN(serverTime)) {
        // Another view of the chat may have had it for a while.
        this.serverOffset = serverTime - (this.contexts.getState().contextReceivedAt ?? Date.now());
        this.clock = Date.now() + this.serverOffset;
      }
      this.timers.follow(this.scene, this.serverOffset);
    }
    if (!context || this.syncError || (isNew && Number.isNaN(Date.parse(context.server_time)))) return;
    const keyOf = (cycle: HallQueueCycle) => `${cycle.cycle_id}:${cycle.collection_open_at}`;
    const cycles = this.scene.bindings.flatMap(({ cycle }) => cycle ?? []);
    const open = cycles.filter((cycle) => lineupJoinWindow(cycle, this.now).open);
    const before = this.openWindows;
    this.openWindows = new Set(open.map(keyOf));
    const opened = before && open.find((cycle) => !before.has(keyOf(cycle)));
    if (!opened) return;
    this.mode = 'expanded';
    this.lastVisible = 'expanded';
    this.storeMode();
    if (!this.staysWithCurrent()) this.selected = this.panelOf(opened);
    this.choseCurrent = false;
  }

  /** Whoever serves the running hour, or asked for it, isn't taken elsewhere when the next sign-up begins. */
  private staysWithCurrent(): boolean {
    const { members, hosts } = this.scene.serving;
    const uid = ZRApp.loginInfo.activeUID;
    return this.choseCurrent || [...members, ...hosts].some((one) => one.uid === uid);
  }

  private panelOf({ cycle_id }: HallQueueCycle): string {
    const { next, supplemental } = this.scene.tabs;
    const shows = (tab: LineupTab | null) => tab?.cycle?.cycle_id === cycle_id;
    if (shows(next)) return 'booking';
    return supplemental.find(shows)?.panel ?? 'serving';
  }

  /** Whoever looked at the next hour stays with it when it becomes the current one. */
  private leaveGoneTab(): void {
    const next = () => {
      const { tabs, hasNext } = this.scene;
      if (!hasNext || this.selected !== 'booking' || !tabs.next) return '';
      return bindingWindowSignature({ segment: tabs.next.segment });
    };
    const key = next();
    if (this.followedNext && this.selected === 'booking' && key !== this.followedNext) {
      this.selected = 'serving';
    }
    this.followedNext = next();
  }

  private storeMode(): void {
    const stored = { expanded: '1', compact: '0', hidden: 'hidden' }[this.mode];
    StorageService.shared.keep(hallHeaderVisibleModeKey(this.groupNo), this.lastVisible);
    StorageService.shared.keep(hallHeaderExpandedKey(this.groupNo), stored);
  }
}
