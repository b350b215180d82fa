/*
 * Checks the visible fields of a benefit rule and gives one message per faulty field. Choices are
 * looked up in the option lists, texts share one length and character check, and the settlement
 * value is judged by its method and by whether the rule has a calculation. Two checks look across
 * fields: a window category excludes a cycle, and the related project and requirement go together.
 */
import type { BenefitRule, BenefitRuleOptions, OptionEntry } from '../core/records/benefitRules';
import { isPercentage } from './ruleChecks';
import { PLAIN_AMOUNT_PATTERN, windowKindOf } from './ruleModel';

/** The order in which the editor looks for the first fault. */
export const RULE_FIELD_ORDER = [
  'category',
  'settlement_type',
  'settlement_method',
  'settlement_cycle',
  'item_name',
  'minimum_requirement',
  'related_project_name',
  'related_requirement',
  'settlement_value',
] as const;

export type RuleField = (typeof RULE_FIELD_ORDER)[number];
/**
 * A missing key and an empty message both mean that the field is fine, so test the message and not
 * the presence of the key.
 */
export type RuleFieldErrors = Partial<Record<RuleField, string>>;

/**
 * Tabs and line breaks count as control characters too.
 */
export const hasControlCharacter = (text: string) => /\p{Cc}/u.test(text);

/**
 * Counts code points, so an emoji stored as a surrogate pair is one character and not two.
 */
const lengthOf = (text: string) => [...text].length;

/** An optional field has no message for "required". */
export function textFieldError(
  value: string,
  limit: number,
  required: string,
  tooLong: string,
  control: string,
): string {
  // Blanks around the text are removed first, so they count neither as content nor towards the
  // limit, and a trailing line break is no fault.
  const text = value.trim();
  if (!text) return required;
  if (lengthOf(text) > limit) return tooLong;
  return hasControlCharacter(text) ? control : '';
}

/**
 * Up to eight whole digits without a leading zero, and up to four decimals.
 */
const FACTOR = String.raw`[1-9]\d{0,7}(?:\.\d{1,4})?`;
/**
 * Either one amount with an optional r, as in 10r, or a chain of factors that each carry their
 * sign, as in *4/2.
 */
const SHOWN_AMOUNT = new RegExp(`^(?:${FACTOR}r?|(?:[*/]${FACTOR})+)$`);

/**
 * Keeps the open brackets on a stack, so crossed pairs such as ([)] fail. Popping an empty stack
 * gives undefined, which also fails a bracket closed too early.
 */
function bracketsPair(text: string): boolean {
  const open: string[] = [];
  for (const sign of text) {
    if (sign === '(' || sign === '[') open.push(sign);
    else if (sign === ')' && open.pop() !== '(') return false;
    else if (sign === ']' && open.pop() !== '[') return false;
  }
  return open.length === 0;
}

function isFormulaLike(text: string, calculated: boolean): boolean {
  // With a calculation B is allowed but square brackets are not; without one it is the other way
  // round. This looks at characters and brackets, not at grammar.
  const allowed = calculated ? /^[\dXhB+\-*/(). ]*$/ : /^[\dXh+\-*/().[\] ]*$/;
  return allowed.test(text) && /[\dXhB]/.test(text) && !text.includes('//') && bracketsPair(text);
}

/** What a rule without a calculation may say is looser: people read it, nothing calculates with it. */
function settlementValueError(rule: BenefitRule, limit: number): string {
  const value = rule.settlement_value.trim();
  const calculated = Boolean(rule.calculation);
  const method = rule.settlement_method;
  // Its steps stand in the calculation, so that is what comes next.
  if (!value && method === 'tiered_hourly') return calculated ? '' : '满档阶梯请先补齐自动计算';
  if (!value) return '请输入结算值';
  if (lengthOf(value) > limit) return '结算值过长';
  if (hasControlCharacter(value)) return '结算值不能包含控制字符';
  // An empty value has already returned above, so whatever arrives here for this method is surplus
  // text.
  if (method === 'tiered_hourly') return '满档阶梯不填写结算值';
  if (method === 'fixed_amount') {
    if (calculated) return PLAIN_AMOUNT_PATTERN.test(value) ? '' : '自动计算的固定金额请输入非负纯金额';
    return SHOWN_AMOUNT.test(value) ? '' : '固定金额请输入正数或乘除倍率，例如 10、10r、*4';
  }
  if (method === 'percentage') {
    // The percent sign has to go first, as Number('50%') is NaN. The bounds admit 0.01 and 100 but
    // not 0.
    const share = Number(value.replace(/%$/, ''));
    const shown = /^\d{1,3}(\.\d{1,2})?%?$/.test(value) && share > 0 && share <= 100;
    return (calculated ? isPercentage(value) : shown) ? '' : '百分比需大于 0 且不超过 100';
  }
  if (method === 'formula' && !isFormulaLike(value, calculated))
    return '公式仅支持数字、X、h、四则运算和配对括号';
  return '';
}

/** The faults of what a rule shows; its calculation is checked apart. */
export function validateRuleFields(rule: BenefitRule, options: BenefitRuleOptions): RuleFieldErrors {
  const { limits } = options;
  const errors: RuleFieldErrors = {};
  const unlisted = (entries: readonly OptionEntry[], value: string) =>
    !entries.some((entry) => entry.value === value);
  if (unlisted(options.categories, rule.category)) errors.category = '请选择分类';
  if (unlisted(options.settlement_types, rule.settlement_type)) errors.settlement_type = '请选择结算类型';
  if (unlisted(options.settlement_methods, rule.settlement_method))
    errors.settlement_method = '请选择结算方式';
  // A window category must leave the cycle empty, while the others must pick a listed one.
  if (windowKindOf(rule.category)) {
    if (rule.settlement_cycle) errors.settlement_cycle = '资格窗口规则不使用日、周或月结算周期';
  } else if (unlisted(options.settlement_cycles, rule.settlement_cycle)) {
    errors.settlement_cycle = '请选择结算时间';
  }
  errors.item_name = textFieldError(
    rule.item_name,
    limits.max_item_name,
    '请输入项目名称',
    '项目名称过长',
    '项目名称不能包含控制字符',
  );
  errors.minimum_requirement = textFieldError(
    rule.minimum_requirement,
    limits.max_requirement,
    '请输入最低要求',
    '最低要求过长',
    '最低要求不能包含控制字符',
  );
  const { related_project_name: project = '', related_requirement: requirement = '' } = rule;
  errors.related_project_name = textFieldError(
    project,
    limits.max_related_project,
    '',
    '关联项目名称过长',
    '关联项目名称不能包含控制字符',
  );
  errors.related_requirement = textFieldError(
    requirement,
    limits.max_related_requirement,
    '',
    '关联要求过长',
    '关联要求不能包含控制字符',
  );
  const relatedFault = errors.related_project_name || errors.related_requirement;
  // Only runs when both texts are fine by themselves, so it can't overwrite a more precise
  // message. Both fields get the message, since filling either or clearing the other settles it.
  if (!relatedFault && Boolean(project.trim()) !== Boolean(requirement.trim())) {
    errors.related_project_name = '关联项目名称和关联要求需要同时填写';
    errors.related_requirement = errors.related_project_name;
  }
  errors.settlement_value = settlementValueError(rule, limits.max_settlement_value);
  return errors;
}
