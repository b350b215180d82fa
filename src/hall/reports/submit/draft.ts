/*
 * Decides whether a report draft may be sent, and supplies the errors that say why not. The text
 * and image validators return their messages without throwing, whereas the check of a whole draft
 * joins these with faults of its own and throws a single error that carries the list. Space around
 * the value is ignored for checking only; the draft keeps its text. The limits are constants, of
 * which the text and image rules can be replaced by a caller of the single validators.
 */
import type { Version } from '../../core/records/common';
import type { HallStatisticMethod } from '../../core/records/settings';

/** What one report says before it is sent. */
export interface ReportDraft {
  hallId: string;
  /** Whom the value counts for, in the order of their choice. */
  selectedMemberUIDs: string[];
  statisticTypeID: string;
  statisticTypeVersion: Version;
  statisticMethod: HallStatisticMethod;
  value: string;
  collectScreenshot: boolean;
  localImageFiles: File[];
  reportRuntimeToken: string;
}

/** A rule that is null isn't known yet. */
export interface ReportTextRules {
  required: boolean | null;
  maxLength: number | null;
  whitespaceHandling: string | null;
}

/**
 * `required` is only the default here: the check of a whole draft overrides it by the statistic
 * method.
 */
export const REPORT_TEXT_RULES: ReportTextRules = {
  required: false,
  maxLength: 255,
  whitespaceHandling: 'trim-for-validation',
};

export interface ReportImageRules {
  maxCount: number;
  allowedMimeTypes: string[];
  /**
   * Null means no limit, as it is read as Infinity, which no size exceeds.
   */
  maxFileSizeBytes: number | null;
  maxTotalFileSizeBytes: number | null;
}

const MIB = 1024 * 1024;

/**
 * The message about the count is built from `maxCount`, but those about formats and sizes are
 * written out in the validator. Change these values and those texts together.
 */
export const REPORT_IMAGE_RULES: ReportImageRules = {
  maxCount: 9,
  allowedMimeTypes: ['image/png', 'image/jpeg'],
  maxFileSizeBytes: 10 * MIB,
  maxTotalFileSizeBytes: 50 * MIB,
};

/** Only the service measures pictures. */
export const REPORT_IMAGE_SIZE = { maxSide: 8192, maxPixelCount: 25_000_000 };

export const MOST_REPORT_MEMBERS = 100;

/**
 * `satisfies` refuses an entry that is no known method, but doesn't notice a missing one: a method
 * added to the type has to be added here, too. The wider type string[] lets `includes` take
 * whatever a draft holds.
 */
const methods: string[] = ['numeric_sum', 'group_sum', 'text'] satisfies HallStatisticMethod[];

const space = '[\\t-\\r \\u0085\\u00a0\\u1680\\u2000-\\u200a\\u2028\\u2029\\u202f\\u205f\\u3000]+';
/**
 * Without the g flag only the first match would go, and space at the end would stay whenever there
 * is some at the start.
 */
const outerSpace = new RegExp(`^${space}|${space}$`, 'g');

/** Without the space around it; null when nothing else is left. */
export function normalizeReportValue(value: string): string | null {
  // A value of nothing but space becomes '' and then null, while ' a  b ' becomes 'a  b' with its
  // inner spaces kept.
  return value.replace(outerSpace, '') || null;
}

export function validateReportText(value: string, rules: ReportTextRules) {
  const { required, maxLength, whitespaceHandling } = rules;
  const checked = whitespaceHandling === 'trim-for-validation' ? (normalizeReportValue(value) ?? '') : value;
  // Spreading counts code points, so '🎤' is one character, where `length` would say two.
  const characterCount = [...checked].length;
  const errors: string[] = [];
  // An unknown `required` is null and so raises no error; it is listed among the unresolved rules
  // below instead.
  if (required && !checked) errors.push('请输入报备内容');
  if (maxLength !== null && characterCount > maxLength) {
    errors.push(`报备内容不能超过 ${maxLength} 个字符`);
  }
  const unresolvedRules: string[] = [];
  if (required === null) unresolvedRules.push('报备文本是否必填尚未确认');
  if (maxLength === null) unresolvedRules.push('报备文本最大长度尚未确认');
  if (whitespaceHandling === null) unresolvedRules.push('报备文本空白字符处理规则尚未确认');
  return { characterCount, errors, unresolvedRules };
}

export function validateReportImages(
  files: Pick<File, 'type' | 'size'>[],
  rules = REPORT_IMAGE_RULES,
): { errors: string[] } {
  const { maxCount, allowedMimeTypes, maxFileSizeBytes, maxTotalFileSizeBytes } = rules;
  // Summed over the whole list, pictures of a refused type or size included.
  const total = files.reduce((sum, { size }) => sum + size, 0);
  const errors: string[] = [];
  if (files.length > maxCount) errors.push(`每次报备最多选择 ${maxCount} 张图片`);
  // `some` gives one message however many pictures break the rule. The comparison is exact, so an
  // empty type is refused.
  if (files.some(({ type }) => !allowedMimeTypes.includes(type))) errors.push('图片格式仅支持 PNG、JPG');
  if (files.some(({ size }) => size > (maxFileSizeBytes ?? Infinity))) errors.push('单张图片不能超过 10 MiB');
  if (total > (maxTotalFileSizeBytes ?? Infinity)) errors.push('图片总大小不能超过 50 MiB');
  return { errors };
}

export class HallReportDraftValidationError extends Error {
  override readonly name = 'HallReportDraftValidationError';
  readonly code = 'HALL_REPORT_DRAFT_INVALID';

  constructor(readonly errors: string[]) {
    // The message is only the first fault; whoever wants to show them all reads `errors`.
    super(errors[0] ?? '报备草稿无效');
  }
}

/** Nobody knows whether the report was taken: only the same one may be sent again. */
export class HallReportDraftOutcomeUnknownError extends Error {
  override readonly name = 'HallReportDraftOutcomeUnknownError';
  readonly code = 'HALL_REPORT_OUTCOME_UNKNOWN';

  constructor() {
    super('上次报备结果暂时无法确认，请保持原草稿并重试确认');
  }
}

export class HallReportDraftSubmissionCancelledError extends Error {
  override readonly name = 'HallReportDraftSubmissionCancelledError';
  readonly code = 'HALL_REPORT_SUBMISSION_CANCELLED';

  constructor() {
    super('报备页面已关闭或群聊已切换');
  }
}

/** Throws all that is wrong with a draft at once. */
export function assertValidReportDraft(draft: ReportDraft): void {
  const { statisticMethod, localImageFiles: files, value } = draft;
  // A copy, so the shared constant stays as it is. Only the method 'text' needs a value; with the
  // others an empty one passes.
  const rules = { ...REPORT_TEXT_RULES, required: statisticMethod === 'text' };
  // Empty IDs are dropped before counting: [''] is nobody, and ['a', '', 'a'] is two members, one
  // of them a duplicate.
  const members = draft.selectedMemberUIDs.filter(Boolean);
  // Each row is a condition and its message. The order of the rows is the order in which the
  // messages come out.
  const faults: [wrong: boolean, message: string][] = [
    [!draft.hallId.trim(), '缺少群聊标识'],
    [!draft.reportRuntimeToken.trim(), 'Hall 运行状态尚未加载，请刷新后重试'],
    [!draft.statisticTypeID.trim(), '请选择报备统计项'],
    [!draft.statisticTypeVersion.trim(), '报备统计项版本无效'],
    [!methods.includes(statisticMethod), '报备统计方式无效'],
    [!draft.collectScreenshot && files.length > 0, '当前报备统计项未开启截图收集'],
    [members.length === 0, '请至少选择 1 位报备成员'],
    [members.length > MOST_REPORT_MEMBERS, `每次最多选择 ${MOST_REPORT_MEMBERS} 位报备成员`],
    [new Set(members).size < members.length, '报备成员不能重复'],
  ];
  // Text faults come first and so provide the message of the error when there are any.
  const errors = [
    ...validateReportText(value, rules).errors,
    ...validateReportImages(files).errors,
    ...faults.filter(([wrong]) => wrong).map(([, message]) => message),
  ];
  if (errors.length > 0) throw new HallReportDraftValidationError(errors);
}

/**
 * Items are compared by identity, so two objects with equal content count as different.
 */
export function sameOrderedList<Item>(a: readonly Item[], b: readonly Item[]): boolean {
  return a.length === b.length && a.every((item, index) => item === b[index]);
}

/** In any order, but each as often as in the other. */
export function sameMemberSet(a: readonly string[], b: readonly string[]): boolean {
  // toSorted works on copies, so the callers' lists keep their order. Duplicates count: ['a', 'a',
  // 'b'] doesn't match ['a', 'b', 'b'].
  return sameOrderedList(a.toSorted(), b.toSorted());
}
