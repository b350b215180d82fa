import { answeredInTime } from '../answeredInTime';
import { HallApiClient } from '../api/HallApiClient';
import { HallApiError, isHallAccessLost, settleHallRequest } from '../api/HallApiError';
import { HallErrorCode, type Version } from '../records/common';
import type {
  HallGroupSettings,
  HallPublicFields,
  HallPublicSetting,
  HallQueueChanges,
  HallReportSettings,
  HallSectionUpdate,
  HallSettingsOptions,
  HallStatisticTypeFields,
  HallTopCardSettings,
  HallTopCardTypeFields,
} from '../records/settings';
import { compareHallVersions, isHallVersionAtLeast } from '../versions';
import { HallStore, storeCache } from './HallStore';
import { hasFields, KnownVersions, madeSince, type SettingsItem, type Standing } from './KnownVersions';

/** The parts of the settings screens that are told of failures by themselves. */
export type HallSettingsScope = 'basic' | 'queue' | 'top-card' | 'report';

export interface HallSettingsState {
  groupNo: string;
  settings: HallGroupSettings | null;
  publicSetting: HallPublicSetting | null;
  options: HallSettingsOptions | null;
  /** All three are there, and the options belong to the settings. */
  loaded: boolean;
  /** A reload of all three is running. */
  loading: boolean;
  settingsLoading: boolean;
  publicLoading: boolean;
  optionsLoading: boolean;
  /** Writes on their way, by name. */
  savingKeys: string[];
  /** Local clock until which the service takes no more writes of a scope. */
  rateLimitedUntil: Partial<Record<HallSettingsScope, number>>;
  error: HallApiError | null;
  /** The scope of the write that failed; null when reading did. */
  errorScope: HallSettingsScope | null;
}

interface Snapshots {
  settings: HallGroupSettings;
  publicSetting: HallPublicSetting;
  options: HallSettingsOptions;
}
type Kind = keyof Snapshots;
type Section = 'queue' | 'top_card' | 'report';
/** What has a version of its own, which a write of it is based on. */
type Parts = Pick<HallGroupSettings, Section | 'queue_mode'> & { public: HallPublicSetting };
type Part = keyof Parts;

interface PartWrite<P extends Part, Answer> {
  part: P;
  /** The version that the user saw. */
  seen: Version;
  /** Says whether it may go into the version that is held now. */
  judge: (now: Parts[P]) => Standing;
  send: (base: Version, now: Parts[P]) => Promise<Answer>;
  /** Holds the answer, and gives the version that it has led to. */
  take: (answer: Answer) => Version;
  /** The answer that got lost, as far as it can be told from what is held. */
  found: () => Answer;
  /** Fields that later writes of the same user may change, though he hasn't read them again. */
  changes?: object;
}

/** Others may change the same part again and again while one write looks for its turn. */
export const MOST_TRIES = 8;

const versionOf: { [K in Kind]: (snapshot: Snapshots[K]) => Version } = {
  settings: (settings) => settings.config_version,
  publicSetting: (setting) => setting.version,
  options: (options) => options.options_version,
};
/** What the service works out for the reader anew at each request, whatever the version. */
const rightsOf: { [K in Kind]: (snapshot: Snapshots[K]) => Partial<Snapshots[K]> } = {
  settings: ({ permissions }) => ({ permissions }),
  publicSetting: ({ permissions }) => ({ permissions }),
  options: ({ capabilities }) => ({ capabilities }),
};

const scopeOf = { queue: 'queue', top_card: 'top-card', report: 'report' } as const;
const itemsOf = {
  top_card: {
    key: 'top-type',
    missing: '置顶卡类型不存在，请刷新后重试',
    list: (part: object): SettingsItem[] => (part as HallTopCardSettings).types,
  },
  report: {
    key: 'statistic',
    missing: '报备统计项不存在，请刷新后重试',
    list: (part: object): SettingsItem[] => (part as HallReportSettings).statistic_types,
  },
};

const settingsParts = ['queue_mode', 'queue', 'top_card', 'report'] as const;
/** Of refusals before anything is sent. */
const CLIENT_STATE = 'HALL_CLIENT_STATE';

const ignored = () => {};

/**
 * The settings of one hall. Several reads may be on their way at once, and answers come in any order: an older one
 * never takes the place of a newer one. Writes of one part go one after another, so a screen may ask for the next
 * while the last is still running. A write that somebody else has overtaken goes again, unless both mean the same
 * field: only then the user is asked.
 */
export class HallSettingsStore extends HallStore<HallSettingsState> {
  private readonly saving = new Map<string, number>();
  private readonly limitTimers = new Map<HallSettingsScope, ReturnType<typeof setTimeout>>();
  /** Raised when the snapshots are dropped: answers from before count no more. */
  private epoch = 0;
  /** Numbers of the reads of each kind: the last one that started, and the newest one that was shown. */
  private readonly started: Record<Kind, number> = { settings: 0, publicSetting: 0, options: 0 };
  private readonly applied: Record<Kind, number> = { settings: 0, publicSetting: 0, options: 0 };
  /** A write has shown that the service is at least this far. */
  private leastConfigVersion: Version = '0';
  /** The last write asked for of each part, until it has settled. */
  private readonly lastWrites = new Map<Part, Promise<void>>();
  private readonly known: { [P in Part]: KnownVersions<Parts[P]> } = {
    queue_mode: new KnownVersions(),
    queue: new KnownVersions(),
    top_card: new KnownVersions(),
    report: new KnownVersions(),
    public: new KnownVersions(),
  };
  private fullReload?: Promise<void>;
  private settingsRead?: Promise<HallGroupSettings>;
  private publicRead?: Promise<HallPublicSetting>;

  constructor(
    private readonly groupNo: string,
    private readonly repository = new HallApiClient(),
  ) {
    super({
      groupNo,
      settings: null,
      publicSetting: null,
      options: null,
      loaded: false,
      loading: false,
      settingsLoading: false,
      publicLoading: false,
      optionsLoading: false,
      savingKeys: [],
      rateLimitedUntil: {},
      error: null,
      errorScope: null,
    });
  }

  /** True also for what belongs to a write on its way: "queue:copy" while "queue" is saved. */
  isSaving(key: string): boolean {
    return this.getState().savingKeys.some(
      (saving) => key === saving || key.startsWith(`${saving}.`) || key.startsWith(`${saving}:`),
    );
  }

  isRateLimited(scope: HallSettingsScope): boolean {
    return (this.getState().rateLimitedUntil[scope] ?? 0) > Date.now();
  }

  async load(): Promise<void> {
    if (!this.getState().loaded) await this.reloadAll();
  }

  reloadAll(): Promise<void> {
    this.fullReload ??= this.readAll().finally(() => {
      this.fullReload = undefined;
    });
    return this.fullReload;
  }

  reloadSettings(): Promise<HallGroupSettings> {
    this.settingsRead ??= this.readSettings().finally(() => {
      this.settingsRead = undefined;
    });
    return this.settingsRead;
  }

  reloadPublic(): Promise<HallPublicSetting> {
    this.publicRead ??= this.readPublic().finally(() => {
      this.publicRead = undefined;
    });
    return this.publicRead;
  }

  /** The answer of a request that leaves after this call. */
  async reloadSettingsFresh(): Promise<HallGroupSettings> {
    await this.settingsRead?.catch(ignored);
    return this.reloadSettings();
  }

  async reloadPublicFresh(): Promise<HallPublicSetting> {
    await this.publicRead?.catch(ignored);
    return this.reloadPublic();
  }

  // Writes. Without a base version they are based on what is held.

  updatePublic(changes: Partial<HallPublicFields>, baseVersion?: Version): Promise<HallPublicSetting> {
    return this.write('public', 'basic', async () => {
      const { epoch } = this;
      const seen = baseVersion ?? this.heldPart('public').version;
      return this.inTurn({
        part: 'public',
        seen,
        changes,
        judge: (now) => this.known.public.standingOf(changes, seen, now),
        send: (base) => this.repository.updatePublicSetting(this.groupNo, changes, base),
        take: (answer) => {
          if (epoch === this.epoch) this.show({ publicSetting: this.newer('publicSetting', answer) });
          return answer.version;
        },
        found: () => this.heldPart('public'),
      });
    });
  }

  setQueueMode(enabled: boolean, baseVersion?: Version): Promise<HallGroupSettings | null> {
    return this.write('mode', 'basic', async () => {
      const before = this.heldSettings();
      const { epoch } = this;
      const seen = baseVersion ?? before.queue_mode.version;
      const changes = { enabled };
      await this.inTurn({
        part: 'queue_mode',
        seen,
        changes,
        judge: (now) => this.known.queue_mode.standingOf(changes, seen, now),
        send: (base) => this.repository.setQueueMode(this.groupNo, enabled, base),
        take: (answer) => {
          if (epoch === this.epoch) this.takePart('queue_mode', answer);
          return answer.queue_mode.version;
        },
        found: () => this.heldSettings(),
      });
      if (epoch !== this.epoch) return before;
      await this.reloadSettingsFresh().catch(ignored);
      return this.getState().settings;
    });
  }

  updateQueue(changes: HallQueueChanges, baseVersion?: Version) {
    return this.writeFields('queue', 'queue', changes, baseVersion, (base) =>
      this.repository.updateQueue(this.groupNo, changes, base),
    );
  }

  /** Never sent again: it replaces all rules, also those that somebody has changed meanwhile. */
  copyQueue(
    sourceGroupNo: string,
    sourceVersion: Version,
    ruleGroups: string[],
    targetBaseVersion?: Version,
  ) {
    const base = targetBaseVersion ?? this.getState().settings?.queue.version ?? '';
    return this.writeSection('queue:copy', 'queue', {
      seen: base,
      judge: () => 'conflict',
      send: () =>
        this.repository.copyQueue(this.groupNo, {
          source_group_no: sourceGroupNo,
          source_version: sourceVersion,
          target_base_version: base,
          rule_groups: ruleGroups,
        }),
    });
  }

  updateTopCard(changes: Partial<Omit<HallTopCardSettings, 'version' | 'types'>>, baseVersion?: Version) {
    return this.writeFields('top-card', 'top_card', changes, baseVersion, (base) =>
      this.repository.updateTopCard(this.groupNo, changes, base),
    );
  }

  createTopType(fields: HallTopCardTypeFields, baseVersion?: Version) {
    return this.createItem('top_card', fields, baseVersion, (base) =>
      this.repository.createTopType(this.groupNo, fields, base),
    );
  }

  updateTopType(typeId: string, changes: Partial<HallTopCardTypeFields>, base?: Version, item?: Version) {
    return this.writeItem('top_card', typeId, changes, base, item, (...versions) =>
      this.repository.updateTopType(this.groupNo, typeId, changes, ...versions),
    );
  }

  deleteTopType(typeId: string, base?: Version, item?: Version) {
    return this.writeItem('top_card', typeId, undefined, base, item, (...versions) =>
      this.repository.deleteTopType(this.groupNo, typeId, ...versions),
    );
  }

  createStatistic(fields: Partial<HallStatisticTypeFields>, baseVersion?: Version) {
    return this.createItem('report', fields, baseVersion, (base) =>
      this.repository.createStatistic(this.groupNo, fields, base),
    );
  }

  updateStatistic(typeId: string, changes: Partial<HallStatisticTypeFields>, base?: Version, item?: Version) {
    return this.writeItem('report', typeId, changes, base, item, (...versions) =>
      this.repository.updateStatistic(this.groupNo, typeId, changes, ...versions),
    );
  }

  deleteStatistic(typeId: string, base?: Version, item?: Version) {
    return this.writeItem('report', typeId, undefined, base, item, (...versions) =>
      this.repository.deleteStatistic(this.groupNo, typeId, ...versions),
    );
  }

  // Reading

  private async readAll(): Promise<void> {
    const { epoch } = this;
    const settingsTurn = this.nextTurn('settings');
    const publicTurn = this.nextTurn('publicSetting');
    const optionsTurn = this.nextTurn('options');
    this.publish({
      loading: true,
      settingsLoading: true,
      publicLoading: true,
      optionsLoading: true,
      error: null,
      errorScope: null,
    });
    try {
      const [settings, publicSetting, options] = await Promise.all([
        settleHallRequest(this.repository.getSettings(this.groupNo)),
        settleHallRequest(this.repository.getPublicSetting(this.groupNo)),
        settleHallRequest(this.repository.getOptions(this.groupNo)),
      ]);
      if (epoch !== this.epoch) return;
      const failures = [settings, publicSetting, options].flatMap((read) => (read.ok ? [] : [read.error]));
      const lost = failures.find(isHallAccessLost);
      if (lost) {
        this.clear(lost);
        throw lost;
      }
      this.show({
        ...(settings.ok && { settings: this.newer('settings', settings.value, settingsTurn) }),
        ...(publicSetting.ok && {
          publicSetting: this.newer('publicSetting', publicSetting.value, publicTurn),
        }),
        ...(options.ok && { options: this.newer('options', options.value, optionsTurn) }),
        error: failures[0] ?? null,
      });
      if (failures[0]) throw failures[0];
      if (this.getState().settings && !this.getState().loaded) await this.reloadSettingsFresh();
    } finally {
      this.publish({ loading: false, settingsLoading: false, publicLoading: false, optionsLoading: false });
    }
  }

  private async readSettings(): Promise<HallGroupSettings> {
    const { epoch } = this;
    const turn = this.nextTurn('settings');
    this.publish({ settingsLoading: true, error: null, errorScope: null });
    try {
      const answer = await this.repository.getSettings(this.groupNo);
      if (epoch !== this.epoch) return answer;
      const settings = this.newer('settings', answer, turn);
      this.show({ settings });
      if (this.getState().options?.options_version !== settings.options_version) await this.readOptions();
      return settings;
    } catch (failure) {
      throw this.readFailed(failure, epoch);
    } finally {
      this.publish({ settingsLoading: false });
    }
  }

  private async readPublic(): Promise<HallPublicSetting> {
    const { epoch } = this;
    const turn = this.nextTurn('publicSetting');
    this.publish({ publicLoading: true, error: null, errorScope: null });
    try {
      const answer = await this.repository.getPublicSetting(this.groupNo);
      if (epoch !== this.epoch) return answer;
      const publicSetting = this.newer('publicSetting', answer, turn);
      this.show({ publicSetting });
      return publicSetting;
    } catch (failure) {
      throw this.readFailed(failure, epoch);
    } finally {
      this.publish({ publicLoading: false });
    }
  }

  private async readOptions(): Promise<void> {
    const { epoch } = this;
    const turn = this.nextTurn('options');
    this.publish({ optionsLoading: true });
    try {
      const answer = await this.repository.getOptions(this.groupNo);
      if (epoch === this.epoch) this.show({ options: this.newer('options', answer, turn) });
    } finally {
      this.publish({ optionsLoading: false });
    }
  }

  private readFailed(failure: unknown, epoch: number): HallApiError {
    const error = HallApiError.from(failure);
    if (epoch !== this.epoch) return error;
    if (isHallAccessLost(error)) this.clear(error);
    else this.publish({ error });
    return error;
  }

  private nextTurn(kind: Kind): number {
    this.started[kind] += 1;
    return this.started[kind];
  }

  /** What to hold after this answer: `turn` numbers the read that brought it; a write's answer has none. */
  private newer<K extends Kind>(kind: K, answer: Snapshots[K], turn?: number): Snapshots[K] {
    const held = this.getState()[kind] as Snapshots[K] | null;
    const version = versionOf[kind](answer);
    const overtaken = turn !== undefined && turn < this.applied[kind];
    if (held) {
      if (kind === 'settings' && compareHallVersions(version, this.leastConfigVersion) < 0) return held;
      const order = compareHallVersions(version, versionOf[kind](held));
      if (order < 0 || (order === 0 && (turn === undefined || overtaken))) return held;
    }
    this.applied[kind] = Math.max(this.applied[kind], turn ?? 0);
    if (kind === 'settings') this.raiseLeast(version);
    return held && overtaken ? { ...answer, ...rightsOf[kind](held) } : answer;
  }

  private raiseLeast(version: Version): void {
    if (compareHallVersions(version, this.leastConfigVersion) > 0) this.leastConfigVersion = version;
  }

  private show(change: Partial<HallSettingsState>): void {
    const { settings, publicSetting, options } = { ...this.getState(), ...change };
    const loaded = Boolean(
      settings && publicSetting && options && options.options_version === settings.options_version,
    );
    if (change.settings) {
      for (const part of settingsParts) this.remember(part, change.settings[part]);
    }
    if (change.publicSetting) this.remember('public', change.publicSetting);
    this.publish({ ...change, loaded });
  }

  private clear(error: HallApiError | null): void {
    this.epoch += 1;
    this.leastConfigVersion = '0';
    this.show({ settings: null, publicSetting: null, options: null, error, errorScope: null });
  }

  // Writing

  private heldSettings(): HallGroupSettings {
    const { settings } = this.getState();
    if (!settings) throw notLoaded('群聊设置尚未加载，请刷新后重试');
    return settings;
  }

  private heldPart<P extends Part>(part: P): Parts[P] {
    const { publicSetting } = this.getState();
    if (part !== 'public') return this.heldSettings()[part as Exclude<Part, 'public'>] as Parts[P];
    if (!publicSetting) throw notLoaded('群公共设置尚未加载，请刷新后重试');
    return publicSetting as Parts[P];
  }

  private remember<P extends Part>(part: P, value: Parts[P]): void {
    this.known[part].note(value);
  }

  /** Holds the one part that a write answers with; the rest comes with the next read. */
  private takePart<P extends Exclude<Part, 'public'>>(part: P, answer: HallSectionUpdate<P>): void {
    const held = this.heldSettings();
    const { [part]: value, config_version, updated_at } = answer as HallGroupSettings;
    this.raiseLeast(config_version);
    if (!isHallVersionAtLeast(value.version, held[part].version)) return;
    this.show({ settings: { ...held, [part]: value, updated_at } });
  }

  private writeSection<S extends Section>(
    key: string,
    section: S,
    write: Pick<PartWrite<S, HallSectionUpdate<S>>, 'seen' | 'judge' | 'send' | 'changes'>,
  ): Promise<HallSectionUpdate<S>> {
    return this.write(key, scopeOf[section], async () => {
      const answer = await this.inTurn<S, HallSectionUpdate<S>>({
        part: section,
        ...write,
        take: (update) => {
          this.takePart(section, update);
          return update[section].version;
        },
        found: () => this.heldSettings(),
      });
      await this.reloadSettingsFresh().catch(ignored);
      return answer;
    });
  }

  private writeFields<S extends Section>(
    key: string,
    section: S,
    changes: object,
    baseVersion: Version | undefined,
    send: (base: Version) => Promise<HallSectionUpdate<S>>,
  ): Promise<HallSectionUpdate<S>> {
    const seen = baseVersion ?? this.getState().settings?.[section].version ?? '';
    const judge = (now: Parts[S]) => this.known[section].standingOf(changes, seen, now);
    return this.writeSection(key, section, { seen, judge, send, changes });
  }

  /** A new type of a section. It gets into nobody's way, so it is only asked whether it is there already. */
  private createItem<S extends keyof typeof itemsOf>(
    section: S,
    fields: object,
    baseVersion: Version | undefined,
    send: (base: Version) => Promise<HallSectionUpdate<S>>,
  ): Promise<HallSectionUpdate<S>> {
    const { key, list } = itemsOf[section];
    const seen = baseVersion ?? this.getState().settings?.[section].version ?? '';
    const before = this.known[section].at(seen);
    const judge = (now: Parts[S]): Standing => {
      if (!before) return 'conflict';
      return madeSince(fields, list(before), list(now)) ? 'done' : 'free';
    };
    return this.writeSection(`${key}:create`, section, { seen, judge, send });
  }

  /** One type of a section, which has a version of its own beside that of the section. No changes: it is deleted. */
  private writeItem<S extends keyof typeof itemsOf>(
    section: S,
    typeId: string,
    changes: object | undefined,
    baseVersion: Version | undefined,
    itemVersion: Version | undefined,
    send: (base: Version, item: Version) => Promise<HallSectionUpdate<S>>,
  ): Promise<HallSectionUpdate<S>> {
    const { key, missing, list } = itemsOf[section];
    const itemIn = (part: Parts[S]) => list(part).find(({ type_id }) => type_id === typeId);
    const { settings } = this.getState();
    const seen = baseVersion ?? settings?.[section].version ?? '';
    const seenItem = itemVersion ?? (settings && itemIn(settings[section] as Parts[S])?.version);
    const judge = (now: Parts[S]): Standing => {
      const item = itemIn(now);
      if (!item) return changes ? 'conflict' : 'done';
      if (changes && hasFields(item, changes)) return 'done';
      return item.version === seenItem ? 'free' : 'conflict';
    };
    return this.writeSection(`${key}:${typeId}`, section, {
      seen,
      judge,
      send: async (base, now) => {
        if (!itemIn(now)) throw notLoaded(missing);
        return send(base, seenItem!);
      },
    });
  }

  private async write<Result>(
    key: string,
    scope: HallSettingsScope,
    run: () => Promise<Result>,
  ): Promise<Result> {
    this.countSaving(key, 1);
    this.publish({ error: null, errorScope: null });
    try {
      return await run();
    } catch (failure) {
      const error = HallApiError.from(failure);
      await this.catchUp(error, key).catch(ignored);
      if (isRateLimit(error)) this.limit(scope, error);
      this.publish({ error, errorScope: scope });
      throw error;
    } finally {
      this.countSaving(key, -1);
    }
  }

  /** Sends a write after those of the same part that were asked for before. */
  private async inTurn<P extends Part, Answer>(write: PartWrite<P, Answer>): Promise<Answer> {
    const last = this.lastWrites.get(write.part);
    const turn = last ? last.then(() => this.carryOut(write)) : this.carryOut(write);
    const settled = turn.then(ignored, ignored).then(() => {
      if (this.lastWrites.get(write.part) === settled) this.lastWrites.delete(write.part);
    });
    this.lastWrites.set(write.part, settled);
    return turn;
  }

  /**
   * A write is based on the newest version that is held, as long as its author knows what he changes in it. After a
   * conflict, and when nobody knows what became of it, the part is read anew: it may be there, or may go again.
   */
  private async carryOut<P extends Part, Answer>(write: PartWrite<P, Answer>): Promise<Answer> {
    const { part, seen, judge, send, take, found, changes } = write;
    for (let tries = 1; ; tries += 1) {
      const now = this.heldPart(part);
      try {
        const answer = await answeredInTime(send(judge(now) === 'conflict' ? seen : now.version, now));
        const version = take(answer);
        if (changes) this.known[part].noteOwn(version, changes);
        return answer;
      } catch (failure) {
        const error = HallApiError.from(failure);
        const isConflict = error.status === 409;
        const isOver = error.code === CLIENT_STATE || isRateLimit(error);
        if (isOver || !(isConflict || error.isOutcomeOpen)) throw error;
        const isRead = await this.reread(part).then(
          () => true,
          () => false,
        );
        const standing = isRead ? judge(this.heldPart(part)) : 'conflict';
        if (standing === 'done') {
          if (changes) this.known[part].noteOwn(this.heldPart(part).version, changes);
          return found();
        }
        if (!isConflict || standing === 'conflict' || tries === MOST_TRIES) throw error;
      }
    }
  }

  private reread(part: Part): Promise<unknown> {
    return part === 'public' ? this.reloadPublicFresh() : this.reloadSettingsFresh();
  }

  /** After a refusal that says that what is held is out of date. */
  private async catchUp(error: HallApiError, key: string): Promise<unknown> {
    if (isHallAccessLost(error)) {
      this.clear(null);
      await this.fullReload?.catch(ignored);
      return this.reloadAll();
    }
    if (error.code === HallErrorCode.resourceNotFound) return this.reloadSettingsFresh();
    if (error.code === CLIENT_STATE) return this.reread(key === 'public' ? 'public' : 'queue');
  }

  private countSaving(key: string, change: 1 | -1): void {
    const count = (this.saving.get(key) ?? 0) + change;
    if (count > 0) this.saving.set(key, count);
    else this.saving.delete(key);
    this.publish({ savingKeys: [...this.saving.keys()].sort() });
  }

  private limit(scope: HallSettingsScope, { details }: HallApiError): void {
    const wished = details?.retry_after_seconds;
    const seconds = Math.max(1, typeof wished === 'number' && Number.isFinite(wished) ? wished : 1);
    const until = Date.now() + seconds * 1000;
    this.publish({ rateLimitedUntil: { ...this.getState().rateLimitedUntil, [scope]: until } });
    clearTimeout(this.limitTimers.get(scope));
    this.limitTimers.set(
      scope,
      setTimeout(() => this.endLimit(scope), seconds * 1000 + 50),
    );
  }

  private endLimit(scope: HallSettingsScope): void {
    if (this.isRateLimited(scope)) return;
    const { rateLimitedUntil, error, errorScope } = this.getState();
    const { [scope]: _over, ...others } = rateLimitedUntil;
    const told = errorScope === scope && error?.code === HallErrorCode.rateLimited;
    this.publish({ rateLimitedUntil: others, ...(told && { error: null, errorScope: null }) });
  }
}

function notLoaded(message: string): HallApiError {
  return new HallApiError(0, CLIENT_STATE, message);
}

function isRateLimit({ status, code }: HallApiError): boolean {
  return status === 429 || code === HallErrorCode.rateLimited;
}

export const getHallSettingsStore = storeCache((groupNo) => new HallSettingsStore(groupNo));
