/*
 * Holds the state of a page on which the benefit rules of one selected hall are shown, filtered
 * and edited. Reads pass through `load` or `readBehind` and end in `take`, which weighs versions
 * and question numbers before it replaces anything. While an editor, a delete question, templates
 * or a write is open, refreshes are only marked as pending, and `settle` starts them later.
 * Changes run from `confirmEditor` or `delete` through `save`, `write` and `sendSave`, which keep
 * a request id and a lost save so that a retry is stored once. A change of hall raises `epoch`,
 * which voids answers still under way.
 */
import { toast } from '../../../base/Components/Look/toast';
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';
import { answeredInTime } from '../../core/answeredInTime';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import { listHalls } from '../../core/listHalls';
import type { BenefitRule, BenefitRuleOptions, BenefitRuleSet } from '../../core/records/benefitRules';
import type { DataCenterGroup, MetricDefinition } from '../../core/records/dataCenter';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import { subscribeHallGroupChanges } from '../../core/signals';
import { compareHallVersions } from '../../core/versions';
import { validateBenefitRule, validateBenefitRuleSet } from '../ruleChecks';
import { DEFAULT_BENEFIT_RULE_OPTIONS, newBenefitRule, normalizeBenefitRuleSet } from '../ruleModel';
import type { CompletionDraft } from './BenefitRuleEditorDialog';
import { benefitRuleErrorText, isOvertaken, overtakenTexts, ruleWriteErrorText } from './errorTexts';
import { RuleTemplates } from './RuleTemplates';
import { rebasedRules } from './ruleDraft';
import { filterRules, groupRules, noFilter, type RuleFilter } from './ruleGroups';

/**
 * What the open dialog works on. It is replaced as a whole and not changed in place, so `sendSave`
 * can tell by identity whether the same dialog is still open after a wait.
 */
export interface BenefitEditorState {
  kind: 'add' | 'edit';
  rule: BenefitRule;
  /** What the rule was opened on: a save is based on this, not on what has come since. */
  baseRuleSet: BenefitRuleSet;
  /**
   * Present once a confirmed set still holds rules that fail validation. Its rules then take the
   * place of those in `baseRuleSet` as the starting point of the next confirmation.
   */
  completionDraft?: CompletionDraft;
}

/** A save without an answer: it may be stored. */
interface LostSave {
  requestId: string;
  /** Which the next press names, too. */
  baseVersion: string;
  rules: BenefitRule[];
  /** Sends it as it was, so that it happens once. */
  repeat: () => Promise<BenefitRuleSet>;
}

/**
 * True when a failure leaves unknown whether the write was stored. Request id and lost save must
 * then be kept; after a definite refusal they are dropped.
 */
const isOutcomeOpen = (failure: unknown) => HallApiError.from(failure).isOutcomeOpen;

const POLL_MS = 60_000;
/**
 * Signals that come together, such as focus and visibilitychange when a tab is reopened, restart
 * this short wait and so lead to one load.
 */
const SETTLE_MS = 100;

/** The rules of one hall. What arrives never changes them under somebody who edits. */
export class BenefitRulesVM extends ProviderListener {
  halls: DataCenterGroup[] = [];
  groupNo = '';
  ruleSet?: BenefitRuleSet;
  options: BenefitRuleOptions = DEFAULT_BENEFIT_RULE_OPTIONS;
  metrics: MetricDefinition[] = [];
  /** As typed, and as applied to the table. */
  typed = noFilter;
  applied = noFilter;
  submitting = false;
  editor?: BenefitEditorState;
  deleting?: BenefitRule;
  collapsed: ReadonlySet<string> = new Set();

  readonly hallsRead = new LatestRead(() => this.notifyListener());
  readonly rulesRead = new LatestRead(() => this.notifyListener());
  readonly metricsRead = new LatestRead(() => this.notifyListener());
  readonly templates: RuleTemplates = new RuleTemplates(this);

  /** Another number: another hall, or the page has gone. Answers to earlier questions count for nothing. */
  epoch = 0;
  /**
   * The request id of the latest write and the content it belongs to. It outlives a write only
   * while the outcome is open, so that the same content is sent under the same id.
   */
  private attempt?: HallRequestAttempt;
  private lost?: LostSave;
  /** What a lost save said whose writer has given up, and the version that was shown then: it may be stored all the same. */
  private givenUp?: Pick<BenefitRuleSet, 'version' | 'rules'>;
  /**
   * A refresh was held back while somebody was busy. `settle` makes up for it, so whatever ends
   * such a state has to call `settle`.
   */
  private refreshPending = false;
  private timer?: ReturnType<typeof setTimeout>;
  /** Counts questions about rules; permissions only ever come from the latest of them that was answered. */
  private asked = 0;
  private answered = 0;
  private stops: (() => void)[] = [];

  constructor(readonly repository: HallApiClient) {
    super();
  }

  /**
   * Every listener added here needs its counterpart in `stops`, which `didUnMount` runs through.
   */
  override didMount(): void {
    const refresh = () => {
      if (document.visibilityState === 'visible') this.requestRefresh();
    };
    const connected = (status: ConnectStatus) => {
      if (status === ConnectStatus.Connected) this.requestRefresh();
    };
    const poll = setInterval(refresh, POLL_MS);
    window.addEventListener('focus', refresh);
    window.addEventListener('online', refresh);
    document.addEventListener('visibilitychange', refresh);
    im.connectManager.addConnectStatusListener(connected);
    this.stops = [
      () => clearInterval(poll),
      () => window.removeEventListener('focus', refresh),
      () => window.removeEventListener('online', refresh),
      () => document.removeEventListener('visibilitychange', refresh),
      () => im.connectManager.removeConnectStatusListener(connected),
      subscribeHallGroupChanges((groupNo, sections) => {
        if (groupNo !== this.groupNo || !sections.includes('benefit_rules')) return;
        // A change of permissions is read at once, even under an open editor, because it decides
        // whether saving is allowed at all. Other changes can wait until nobody is busy.
        if (sections.includes('permissions')) void this.readBehind(this.takePermissions);
        else this.requestRefresh();
      }),
    ];
    void this.loadHalls();
  }

  override didUnMount(): void {
    for (const stop of this.stops) stop();
    clearTimeout(this.timer);
    // Timers and listeners are gone by now, but requests already sent can still be answered. The
    // new number makes `write` and `readBehind` ignore them.
    this.epoch += 1;
    for (const read of [this.hallsRead, this.rulesRead, this.metricsRead]) read.drop();
    this.templates.reset();
  }

  get canEdit(): boolean {
    return this.ruleSet?.permissions.can_edit ?? false;
  }

  get isFull(): boolean {
    return (this.ruleSet?.rules.length ?? 0) >= this.options.limits.max_rules;
  }

  get shownRules(): BenefitRule[] {
    return filterRules(this.ruleSet?.rules ?? [], this.applied);
  }

  get groups() {
    return groupRules(this.shownRules, this.options);
  }

  get hallName(): string {
    return this.halls.find((hall) => hall.group_no === this.groupNo)?.name ?? '';
  }

  /**
   * While this is true, `load` without `forced` leaves the shown rules alone. `submitting` counts
   * too, or a refresh could cut in between a write and its answer.
   */
  private get isBusy(): boolean {
    return !!this.editor || !!this.deleting || this.templates.isOpen || this.submitting;
  }

  // What is shown

  type(filter: Partial<RuleFilter>): void {
    this.typed = { ...this.typed, ...filter };
    this.notifyListener();
  }

  readonly applyFilter = () => {
    this.applied = this.typed;
    this.notifyListener();
  };

  readonly resetFilter = () => {
    this.typed = noFilter;
    this.applied = noFilter;
    this.notifyListener();
  };

  toggleGroup(key: string): void {
    const collapsed = new Set(this.collapsed);
    // `delete` returns false if the key was not there, which is the case for adding it. Working on
    // a copy gives `collapsed` a new identity with each toggle.
    if (!collapsed.delete(key)) collapsed.add(key);
    this.collapsed = collapsed;
    this.notifyListener();
  }

  readonly loadHalls = async () => {
    await this.hallsRead.run(
      () => listHalls(this.repository, 'mine', '厅列表数量超出当前查询范围，请联系管理员'),
      (halls) => {
        this.halls = halls.filter(({ left }) => !left);
      },
      benefitRuleErrorText,
    );
    const { halls, groupNo } = this;
    // A failed read keeps the current selection. After a good one, a hall that is no longer listed
    // gives way to the first in the list, or to the empty string if there is none, for which
    // nothing is loaded.
    if (!this.hallsRead.error && !halls.some((hall) => hall.group_no === groupNo))
      this.selectHall(halls[0]?.group_no ?? '');
  };

  /**
   * Selecting the same hall again does nothing, so an open editor survives it. Otherwise
   * everything tied to the old hall is cleared before the new reads start.
   */
  selectHall(groupNo: string): void {
    if (groupNo === this.groupNo) return;
    this.groupNo = groupNo;
    this.epoch += 1;
    this.lost = undefined;
    this.givenUp = undefined;
    clearTimeout(this.timer);
    this.ruleSet = undefined;
    this.editor = undefined;
    this.deleting = undefined;
    this.refreshPending = false;
    // The old hall's write returns early once `epoch` has changed and no longer resets this
    // itself. Without this line, saving would stay blocked in the new hall.
    this.submitting = false;
    this.collapsed = new Set();
    this.templates.reset();
    this.rulesRead.drop();
    this.rulesRead.error = '';
    this.resetFilter();
    void this.load();
    void this.loadMetrics();
  }

  // Following the service

  /** While somebody works here, `forced` alone replaces the rules. They stay in sight until newer ones are there. */
  readonly load = async (forced = false) => {
    clearTimeout(this.timer);
    const { groupNo, repository, rulesRead } = this;
    if (!groupNo) return;
    // Numbered when asked, not when answered, so that `take` can recognise an answer that was
    // overtaken by a later question.
    const question = ++this.asked;
    const ask = () =>
      Promise.allSettled([repository.getBenefitRules(groupNo), repository.getBenefitRuleOptions(groupNo)]);
    const take = ([rules, options]: Awaited<ReturnType<typeof ask>>) => {
      // The two answers are judged apart: options that arrive are used even if the rules failed,
      // and if the options fail the previous ones stay in use.
      if (options.status === 'fulfilled') this.options = options.value;
      if (rules.status === 'rejected') {
        if (this.revokeIfLost(rules.reason, question)) rulesRead.error = benefitRuleErrorText(rules.reason);
        throw rules.reason;
      }
      // Checked when the answer arrives, since an editor may have been opened after the question
      // was asked. Permissions still get through, and the rules are fetched again later.
      if (!forced && this.isBusy) {
        this.takePermissions(rules.value, question);
        this.refreshPending = true;
      } else this.take(rules.value, question);
    };
    if (this.ruleSet && !rulesRead.error) await rulesRead.refresh(ask, take, benefitRuleErrorText);
    else await rulesRead.run(ask, take, benefitRuleErrorText);
  };

  readonly loadMetrics = async () => {
    const { groupNo } = this;
    // Emptied first, so that metrics of another hall aren't left in place. Until the answer is in,
    // `confirmEditor` validates against an empty list.
    this.metrics = [];
    if (!groupNo) return;
    await this.metricsRead.run(
      () => this.repository.getDataCenterMetricDefinitions(groupNo),
      ({ items }) => {
        this.metrics = items;
      },
      hallRequestErrorText,
    );
  };

  /** An answer takes the place of what is shown unless that is newer. */
  take(received: BenefitRuleSet, question: number): void {
    const { ruleSet: shown } = this;
    const keepRules =
      shown?.group_no === received.group_no && compareHallVersions(shown.version, received.version) > 0;
    const isLatest = question >= this.answered;
    const permissions = isLatest || !shown ? received.permissions : shown.permissions;
    this.ruleSet = { ...(keepRules ? shown : normalizeBenefitRuleSet(received)), permissions };
    if (isLatest) this.answered = question;
    this.notifyListener();
  }

  private readonly takePermissions = (received: BenefitRuleSet, question: number) => {
    if (question < this.answered) return;
    this.answered = question;
    this.ruleSet = this.ruleSet
      ? { ...this.ruleSet, permissions: received.permissions }
      : normalizeBenefitRuleSet(received);
    if (!this.canEdit) this.templates.leavePreview();
    this.notifyListener();
  };

  /**
   * Only a 403 or 404 counts as a lost right, and only if no later question has been answered
   * already. The rules stay on show without any right to change them, and whatever was open is
   * closed. The result tells `load` to show the error.
   */
  private revokeIfLost(failure: unknown, question: number): boolean {
    const { status } = HallApiError.from(failure);
    if ((status !== 403 && status !== 404) || question < this.answered) return false;
    this.answered = question;
    if (this.ruleSet)
      this.ruleSet = { ...this.ruleSet, permissions: { can_edit: false, can_manage_templates: false } };
    this.editor = undefined;
    this.deleting = undefined;
    this.templates.reset();
    this.notifyListener();
    return true;
  }

  /** Also under an editor. Only a lost right to read is told of. */
  private async readBehind(take: (received: BenefitRuleSet, question: number) => void): Promise<void> {
    const { epoch, groupNo } = this;
    const question = ++this.asked;
    try {
      const received = await this.repository.getBenefitRules(groupNo);
      // The hall may have changed during the wait, and the answer would then belong to the old
      // one.
      if (epoch === this.epoch) take(received, question);
    } catch (failure) {
      if (epoch === this.epoch) this.revokeIfLost(failure, question);
    }
  }

  private requestRefresh(): void {
    if (!this.groupNo) return;
    if (this.isBusy) {
      this.refreshPending = true;
      return;
    }
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.load(), SETTLE_MS);
  }

  /** Called whenever something that held refreshes back may have ended. */
  settle(): void {
    if (this.refreshPending && !this.isBusy) {
      // Cleared before loading, because `load` sets it again if somebody has become busy by the
      // time the answer arrives.
      this.refreshPending = false;
      void this.load();
    }
    this.notifyListener();
  }

  /** What is shown is out of date, whoever waits for it. */
  reloadNow(): Promise<void> {
    this.refreshPending = false;
    return this.load(true);
  }

  // Changing rules

  add(): void {
    const { ruleSet } = this;
    if (ruleSet)
      this.openEditor({ kind: 'add', rule: newBenefitRule(ruleSet.rules.length), baseRuleSet: ruleSet });
  }

  edit(rule: BenefitRule): void {
    const { ruleSet } = this;
    // The editor gets a copy, so that typing can't change the rule in the shown set, which is also
    // the base for comparison.
    if (ruleSet) this.openEditor({ kind: 'edit', rule: structuredClone(rule), baseRuleSet: ruleSet });
  }

  private openEditor(editor: BenefitEditorState): void {
    this.editor = editor;
    void this.loadMetrics();
    this.notifyListener();
  }

  /**
   * The order matters: the editor must be gone for `settle` to find nobody busy, and `dropLost`
   * must have marked the refresh before `settle` looks for it.
   */
  readonly closeEditor = () => {
    this.editor = undefined;
    this.dropLost();
    this.settle();
  };

  /** Whoever gives up after an answer that was lost sees what has been stored. */
  private dropLost(): void {
    if (!this.lost) return;
    this.refreshPending = true;
    this.givenUp = { version: this.ruleSet!.version, rules: this.lost.rules };
    this.lost = undefined;
  }

  /**
   * Called without a rule it takes the question back. It is refused during a write, whose answer
   * would clear `deleting` itself.
   */
  askToDelete(rule?: BenefitRule): void {
    if (this.submitting) return;
    this.deleting = rule;
    this.dropLost();
    this.settle();
  }

  readonly delete = () => {
    const { deleting, ruleSet } = this;
    if (!deleting || !ruleSet) return;
    void this.save(
      ruleSet.rules.filter((rule) => rule.rule_no !== deleting.rule_no),
      '福利规则已删除',
    );
  };

  /**
   * Puts the rule into the whole set, as the service is always sent all rules. The set is saved
   * only when no rule with a calculation fails validation; until then it is kept as a draft and
   * `continueCompletion` leads to the next one.
   */
  readonly confirmEditor = (rule: BenefitRule) => {
    const { editor } = this;
    if (!editor || !this.canEdit || this.submitting) return;
    const { baseRuleSet, completionDraft } = editor;
    const before = completionDraft?.rules ?? baseRuleSet.rules;
    // Decided by number and not by `kind`: a rule added in the first round is already in the draft
    // in the second, and would otherwise be appended twice.
    const replaces = before.some((other) => other.rule_no === rule.rule_no);
    const rules = replaces
      ? before.map((other) => (other.rule_no === rule.rule_no ? rule : other))
      : [...before, rule];
    const error = validateBenefitRuleSet(rules);
    if (error) {
      toast.error(error);
      return;
    }
    const remainingRuleNos = rules
      .filter((other) => other.calculation && validateBenefitRule(other, this.metrics))
      .map((other) => other.rule_no);
    if (remainingRuleNos.length === 0) {
      // The version the editor was opened on goes along, so that a change made by others in the
      // meantime leads to a conflict instead of being overwritten silently.
      void this.save(rules, replaces ? '福利规则已更新' : '福利规则已新增', baseRuleSet.version);
      return;
    }
    const draft = { rules, remainingRuleNos, awaitingContinuation: true };
    this.editor = { kind: replaces ? 'edit' : 'add', rule, baseRuleSet, completionDraft: draft };
    this.notifyListener();
  };

  readonly continueCompletion = () => {
    const { editor } = this;
    const draft = editor?.completionDraft;
    // Takes the first unfinished rule in the order of the draft. It counts as an edit even if it
    // was added just now, because the draft already contains it.
    const next = draft?.rules.find((rule) => draft.remainingRuleNos.includes(rule.rule_no));
    if (!editor || !draft || !next) return;
    this.editor = {
      ...editor,
      kind: 'edit',
      rule: next,
      completionDraft: { ...draft, awaitingContinuation: false },
    };
    this.notifyListener();
  };

  /**
   * One write at a time; its answer counts as long as the same hall is shown. `content` is all that it says: sent
   * again after no answer came, it happens once.
   */
  async write<Answer>(
    content: unknown[],
    ask: (requestId: string) => Promise<Answer>,
    take: (answer: Answer, question: number) => void,
    fail: (failure: unknown) => unknown,
  ): Promise<void> {
    // The caller has to make sure that no other write is running, as `save` does; nothing here
    // refuses a second one.
    const { epoch } = this;
    const question = ++this.asked;
    this.attempt = attemptFor(this.attempt, JSON.stringify(content));
    this.submitting = true;
    this.notifyListener();
    try {
      const answer = await ask(this.attempt.requestId);
      // By now another hall's write may be on its way, with an id of its own.
      if (epoch !== this.epoch) return;
      this.attempt = undefined;
      take(answer, question);
    } catch (failure) {
      if (epoch !== this.epoch) return;
      if (!isOutcomeOpen(failure)) this.attempt = undefined;
      // Awaited while `submitting` is still true, so that nobody can press again while a conflict
      // is being read and the editor rebased.
      await fail(failure);
    }
    if (epoch !== this.epoch) return;
    this.submitting = false;
    this.settle();
  }

  private async save(rules: BenefitRule[], message: string, baseVersion?: string): Promise<void> {
    const { ruleSet, groupNo } = this;
    if (!ruleSet || !this.canEdit || !groupNo || this.submitting) return;
    // Names the rules that lose a calculation they have in the shown set. A new rule without one
    // isn't listed, since there is nothing shown for it to lose.
    const removals = rules
      .filter(({ rule_no, calculation }) => {
        const shown = ruleSet.rules.find((rule) => rule.rule_no === rule_no);
        return !calculation && shown?.calculation;
      })
      .map((rule) => rule.rule_no);
    // Positions are renumbered from the order of the list: deleting the middle one of 0, 1, 2
    // leaves 0 and 1, without a gap.
    const ordered = rules.map((rule, index) => ({ ...rule, sort_order: index }));
    const version = baseVersion ?? ruleSet.version;
    await this.write(
      [groupNo, version, ordered],
      (requestId) =>
        this.sendSave(requestId, version, ordered, (base) =>
          answeredInTime(this.repository.replaceBenefitRules(groupNo, base, ordered, requestId, removals)),
        ),
      (saved, question) => {
        this.take(saved, question);
        this.editor = undefined;
        this.deleting = undefined;
        toast.success(message);
      },
      async (failure) => {
        const { epoch } = this;
        // With an editor open, a conflict must not cost what was typed: the current rules are read
        // and the editor is moved onto them. A delete has nothing to preserve and falls through to
        // the reload.
        if (this.editor && isOvertaken(failure)) {
          await this.readBehind((received, question) => this.take(received, question));
          if (epoch !== this.epoch) return;
          // Unless the right to edit has gone meanwhile.
          if (this.editor) return this.rebaseEditor(this.editor, ordered);
        }
        toast.error(ruleWriteErrorText(failure));
        // Other failures leave the dialog open for another try. After a 403 or a conflict, what is
        // shown no longer holds, so it is closed and the rules are loaded by force.
        if (HallApiError.from(failure).status !== 403 && !isOvertaken(failure)) return;
        this.editor = undefined;
        this.deleting = undefined;
        return this.reloadNow();
      },
    );
  }

  /** What somebody has written stays open, on the rules as they are now: the next press saves both. */
  private rebaseEditor(editor: BenefitEditorState, written: BenefitRule[]): void {
    const baseRuleSet = this.ruleSet!;
    const { rule, completionDraft: draft, baseRuleSet: before } = editor;
    // Counts only if the editor was opened on the version shown when the save was given up.
    // `rebasedRules` can then tell the user's own earlier save from a colleague's change.
    const sent = this.givenUp?.version === before.version ? this.givenUp.rules : undefined;
    const now = baseRuleSet.rules;
    const { rules, overtaken } = rebasedRules(before.rules, written, now, rule.rule_no, sent);
    // An existing draft needs the rebased rules as well, because `confirmEditor` starts from the
    // draft and not from `baseRuleSet` when there is one.
    this.editor = { ...editor, baseRuleSet, completionDraft: draft && { ...draft, rules } };
    toast.error(overtakenTexts[overtaken]);
  }

  /** Based on what an earlier save has left, if nobody knows yet how that one ended. */
  private async sendSave(
    requestId: string,
    baseVersion: string,
    rules: BenefitRule[],
    send: (baseVersion: string) => Promise<BenefitRuleSet>,
  ): Promise<BenefitRuleSet> {
    let base = baseVersion;
    // A different id means the content was changed after a save got lost. Say that one was sent on
    // version 1: repeating it yields version 2, and the new save goes out on 2. Sent on 1, it
    // would be refused because of the user's own change.
    if (this.lost && this.lost.requestId !== requestId) {
      const { lost: earlier, editor } = this;
      try {
        const saved = await earlier.repeat();
        if (earlier.baseVersion === baseVersion) {
          base = saved.version;
          // Or one's own earlier save would later pass for somebody else's.
          if (editor && editor === this.editor)
            this.editor = { ...editor, baseRuleSet: normalizeBenefitRuleSet(saved) };
        }
      } catch (failure) {
        // If the earlier save is still open, the new one isn't sent and the next press asks again.
        // After a definite refusal the new save goes out on its own base.
        if (isOutcomeOpen(failure)) throw failure;
      }
      this.lost = undefined;
    }
    // Noted before sending, so that closing the editor during the request already finds it. With
    // the same id the existing entry stays and is repeated on its original base, even if the
    // caller names another.
    this.lost ??= { requestId, baseVersion: base, rules, repeat: () => send(base) };
    try {
      const saved = await this.lost.repeat();
      this.lost = undefined;
      return saved;
    } catch (failure) {
      // Only an open outcome keeps the entry for the next press; a refused save has left nothing
      // behind to ask about.
      if (!isOutcomeOpen(failure)) this.lost = undefined;
      throw failure;
    }
  }
}
