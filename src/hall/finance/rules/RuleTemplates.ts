/*
 * Holds the state and actions for replacing a hall's rules with those of another source, and for
 * saving the hall's rules as a template. Opening loads the library and selects its first source; a
 * preview then loads that source's rules, and apply sends the choice to the server once they pass
 * the checks. Rights, versions, metrics and the writing itself belong to the page, which is also
 * told when the state changes. A failed write decides by status and code what has to be read
 * again.
 */
import { toast } from '../../../base/Components/Look/toast';
import { LatestRead } from '../../../base/Service/LatestRead';
import { answeredInTime } from '../../core/answeredInTime';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import type {
  BenefitRule,
  BenefitRuleOptions,
  BenefitRuleSet,
  BenefitRuleSource,
  BenefitRuleSourceDetail,
  BenefitRuleSourceLibrary,
} from '../../core/records/benefitRules';
import { HallErrorCode } from '../../core/records/common';
import type { MetricDefinition } from '../../core/records/dataCenter';
import { validateBenefitRule, validateBenefitRuleSet } from '../ruleChecks';
import { normalizeBenefitRule } from '../ruleModel';
import { benefitRuleErrorText, benefitSourceErrorText, ruleWriteErrorText } from './errorTexts';

/** The rules page that the templates are for. */
interface TemplatePage {
  readonly repository: HallApiClient;
  readonly groupNo: string;
  readonly ruleSet?: BenefitRuleSet;
  readonly options: BenefitRuleOptions;
  readonly metrics: MetricDefinition[];
  readonly metricsRead: LatestRead;
  readonly canEdit: boolean;
  readonly submitting: boolean;
  /**
   * The callbacks divide the work: ask gets the request id for the server call, take gets the
   * answer with a question number that is handed on to page.take, and fail gets the failure.
   */
  write<Answer>(
    content: unknown[],
    ask: (requestId: string) => Promise<Answer>,
    take: (answer: Answer, question: number) => void,
    fail: (failure: unknown) => unknown,
  ): Promise<void>;
  take(received: BenefitRuleSet, question: number): void;
  reloadNow(): Promise<void>;
  settle(): void;
  notifyListener(): void;
}

/**
 * Includes the version, so two versions of one source count as different. Preview and apply rely
 * on that to notice a changed source.
 */
export const benefitSourceKey = ({ source_type, source_id, version }: BenefitRuleSource) =>
  `${source_type}:${source_id}:${version}`;

const appliedTexts: Record<string, string> = {
  managed_group: '已复制其他厅的当前福利规则',
  personal_template: '已使用个人福利规则模板',
  public_template: '已使用公共福利规则模板',
};

/** All sources once, at the place of their first mention. */
export function allSources(library: BenefitRuleSourceLibrary): BenefitRuleSource[] {
  // The defaults stand in for missing lists but not for null. withoutHall turns a null list into
  // undefined, so its result can be passed here.
  const { personal_templates = [], public_templates = [], managed_groups = [] } = library;
  // A Map keeps the place of a key's first entry but the value of its last. A source listed as
  // personal in version 1 and as public in version 2 appears once, in the personal place, with
  // version 2.
  const sources = [...personal_templates, ...public_templates, ...managed_groups];
  return [
    ...new Map(sources.map((source) => [`${source.source_type}:${source.source_id}`, source])).values(),
  ];
}

function withoutHall(library: BenefitRuleSourceLibrary, groupNo: string): BenefitRuleSourceLibrary {
  // A hall can't be its own source. Either number may identify it, so both are compared; templates
  // stay in, even those made from this hall.
  const isOther = ({ source_type, source_id, group_no }: BenefitRuleSource) =>
    source_type !== 'managed_group' || (source_id !== groupNo && group_no !== groupNo);
  return Object.fromEntries(
    Object.entries(library).map(([name, list]) => [
      name,
      (list as BenefitRuleSource[] | null)?.filter(isOther),
    ]),
  );
}

/** Rules from elsewhere that take the place of a hall's own: chosen, looked through, then applied whole. */
export class RuleTemplates {
  isOpen = false;
  library?: BenefitRuleSourceLibrary;
  selected?: BenefitRuleSource;
  /** The same source may lie in both sections; only the card that was pressed is marked. */
  selectedCard = '';
  previewing = false;
  preview?: BenefitRuleSourceDetail;

  /**
   * The page is looked up inside the callback, when a read reports, and not while the fields are
   * being set up.
   */
  readonly libraryRead = new LatestRead(() => this.page.notifyListener());
  readonly previewRead = new LatestRead(() => this.page.notifyListener());

  constructor(private readonly page: TemplatePage) {}

  /**
   * Doesn't notify the listener itself; close follows it with page.settle.
   */
  reset(): void {
    this.libraryRead.drop();
    this.leavePreview();
    this.isOpen = false;
    this.library = undefined;
    this.selected = undefined;
    this.selectedCard = '';
  }

  /**
   * The error is cleared separately because failToApply also writes to it, not just a failed read.
   */
  leavePreview(): void {
    this.previewRead.drop();
    this.previewRead.error = '';
    this.previewing = false;
    this.preview = undefined;
  }

  readonly backToChoice = () => {
    this.leavePreview();
    this.page.notifyListener();
  };

  open(): void {
    if (!this.page.canEdit || !this.page.groupNo) return;
    this.isOpen = true;
    void this.loadLibrary();
  }

  /**
   * Refused during a write, so that the selection and preview aren't cleared while it is under
   * way.
   */
  readonly close = () => {
    if (this.page.submitting) return;
    this.reset();
    this.page.settle();
  };

  /**
   * The section is part of the card's key: version 3 of public template 7, selected in section
   * all, gives all:public_template:7:3.
   */
  select(section: string, source: BenefitRuleSource): void {
    this.selected = source;
    this.selectedCard = `${section}:${benefitSourceKey(source)}`;
    this.page.notifyListener();
  }

  readonly loadLibrary = async () => {
    // Taken once at the start, so the answer is filtered by the same hall that it was requested
    // for.
    const { groupNo, repository } = this.page;
    this.leavePreview();
    this.library = undefined;
    this.selected = undefined;
    this.selectedCard = '';
    await this.libraryRead.run(
      () => repository.getBenefitRuleSourceLibrary(groupNo),
      (library) => {
        this.library = withoutHall(library, groupNo);
        // With no source left after filtering, nothing is selected and loadPreview returns at
        // once.
        const [first] = allSources(this.library);
        if (first) this.select('all', first);
      },
      benefitRuleErrorText,
    );
  };

  readonly loadPreview = async () => {
    const { selected, page } = this;
    if (!selected || !page.canEdit || page.submitting) return;
    const { source_type, source_id, version } = selected;
    this.previewing = true;
    this.preview = undefined;
    // Filled in while the failure is turned into text and acted on after the read has ended: a 403
    // makes the page reload.
    let status = 0;
    await this.previewRead.run(
      () => page.repository.getBenefitRuleSource(page.groupNo, source_type, source_id, version),
      (source) => {
        // The answer has to match the request in type, id and version; otherwise a source conflict
        // is thrown instead of showing other rules than those selected.
        if (benefitSourceKey(source) !== benefitSourceKey(selected))
          throw new HallApiError(409, HallErrorCode.ruleSourceConflict, '');
        // Normalized before being stored, so the checks below and the preview see the same form of
        // the rules.
        this.preview = { ...source, rules: source.rules.map(normalizeBenefitRule) };
      },
      (failure) => {
        ({ status } = HallApiError.from(failure));
        return benefitSourceErrorText(failure);
      },
    );
    if (status === 403) await page.reloadNow();
  };

  /** Why a rule of the source can't be used here; "" when it can. */
  ruleError(rule: BenefitRule): string {
    const { metrics, metricsRead } = this.page;
    // A missing calculation is reported first because it needs no metrics. Without a usable
    // catalogue the rule counts as unusable rather than as correct.
    if (!rule.calculation) return '缺少计算配置';
    if (metricsRead.loading || metricsRead.error || metrics.length === 0)
      return '当前厅指标目录不可用，暂不能核对来源';
    return validateBenefitRule(rule, metrics);
  }

  get setError(): string {
    return validateBenefitRuleSet(this.preview?.rules ?? []);
  }

  /**
   * Sources are applied whole or not at all: one unusable rule among five blocks them all. An
   * error left on the preview blocks too, until it is cleared.
   */
  get canApply(): boolean {
    const { preview, previewRead } = this;
    if (!preview?.rules.length || previewRead.loading || previewRead.error || this.setError) return false;
    return !preview.rules.some((rule) => this.ruleError(rule));
  }

  readonly apply = async () => {
    const { page, preview, selected } = this;
    const { ruleSet, groupNo, options } = page;
    if (!ruleSet || !page.canEdit || page.submitting || !preview || !selected || !this.canApply) return;
    // Selecting another source doesn't clear the preview, so this makes sure that the rules looked
    // through are the ones applied.
    if (benefitSourceKey(preview) !== benefitSourceKey(selected)) return;
    const { source_type: type, source_id: id, version } = preview;
    // Names the versions of the options, of the hall's current rules and of the source that the
    // choice was based on. The request id is added only in the call.
    const application = {
      options_version: options.options_version,
      base_version: ruleSet.version,
      source: { type, id, version },
    };
    await page.write(
      [groupNo, application],
      (request_id) =>
        answeredInTime(page.repository.applyBenefitRuleSource(groupNo, { ...application, request_id })),
      (applied, question) => {
        // The page takes over the new rules before the selection is cleared; the type for the
        // message was copied beforehand.
        page.take(applied, question);
        this.reset();
        toast.success(appliedTexts[type]);
      },
      (failure) => this.failToApply(failure),
    );
  };

  /**
   * The specific codes are tested before the general 409, since a source conflict can carry that
   * status too. Source trouble reloads the library, a changed target the hall's rules.
   */
  private async failToApply(failure: unknown): Promise<void> {
    const { status, code } = HallApiError.from(failure);
    const text = ruleWriteErrorText(failure, benefitSourceErrorText);
    toast.error(text);
    if (status === 403) {
      this.reset();
      await this.page.reloadNow();
    } else if (code === HallErrorCode.ruleSourceConflict || code === HallErrorCode.ruleSourceUnavailable) {
      await this.loadLibrary();
    } else if (code === HallErrorCode.ruleTargetConflict) {
      await this.page.reloadNow();
      // Returns to the choice of source with the library still loaded; only the preview is
      // discarded.
      this.leavePreview();
    } else if (status === 409) {
      // A conflict without a known code doesn't tell which side changed, so both are read again,
      // side by side.
      await Promise.all([this.page.reloadNow(), this.loadLibrary()]);
    } else {
      // Stays with the preview, where canApply reads it as a reason not to apply.
      this.previewRead.error = text;
    }
  }

  /** Keeps the rules of this hall for other halls. */
  readonly save = async () => {
    const { page } = this;
    const { ruleSet, groupNo, options } = page;
    // Saving needs the right to manage templates, not the right to edit, and at least one rule.
    if (!ruleSet?.permissions.can_manage_templates || page.submitting || ruleSet.rules.length === 0) return;
    await page.write(
      [groupNo, ruleSet.version, options.options_version],
      (requestId) =>
        answeredInTime(
          page.repository.saveBenefitRuleTemplate(
            groupNo,
            ruleSet.version,
            options.options_version,
            requestId,
          ),
        ),
      ({ source_group_name: name }) => toast.success(`“${name ?? ''}”模板保存成功`),
      (failure) => {
        toast.error(ruleWriteErrorText(failure));
        // Both statuses suggest that the page's rights or versions are out of date, so it is
        // reloaded; after other failures it stays as it is.
        if ([403, 409].includes(HallApiError.from(failure).status)) return page.reloadNow();
      },
    );
  };
}
