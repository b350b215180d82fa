/*
 * Keeps the benefit rules of halls and offers sets to copy from. A list that a client sends passes
 * `checkRules`, which stores nothing; `changeRules` then saves it through `saveRules` and tells
 * the hall, without any check of its own. Saving adds a set under the next version and replaces
 * none, because settlements still read the earlier ones. Copying runs through `sourcesFor`, which
 * alone decides what an account may see, both for the library and for the lookup of a single
 * source. `applySource` expects a source from that lookup and checks its rules again, since they
 * were written for another hall's metrics.
 */
import type {
  BenefitRule,
  BenefitRuleSet,
  BenefitRuleSource,
  BenefitRuleSourceLibrary,
} from '../../src/hall/core/records/benefitRules.ts';
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import { validateRuleFields } from '../../src/hall/finance/fieldChecks.ts';
import { validateBenefitRule, validateBenefitRuleSet } from '../../src/hall/finance/ruleChecks.ts';
import { DEFAULT_BENEFIT_RULE_OPTIONS, isPlainObject } from '../../src/hall/finance/ruleModel.ts';
import { metricsOf } from '../guild/dataCenter/tables.ts';
import { invalid } from '../hall/access.ts';
import { hallOf, wasHall } from '../hall/settings.ts';
import { tellMetadata } from '../hall/signals.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { currentRules } from './periods.ts';
import { financeRows, type RuleSet } from './rows.ts';
import { planSettling } from './settlements.ts';

/**
 * Both permissions come from the role in this group: without a membership, or with an empty role,
 * the rules can be read but not edited.
 */
export function ruleSetView(store: Store, uid: string, groupNo: string): BenefitRuleSet {
  const { version, rules } = currentRules(store, groupNo);
  const manages = !!store.member(groupNo, uid)?.role;
  const permissions = { can_edit: manages, can_manage_templates: manages };
  return { group_no: groupNo, version, permissions, rules };
}

/** Rules take effect from the next period: earlier sets stay for those that have begun. */
export function saveRules(
  service: Service,
  groupNo: string,
  rules: BenefitRule[],
  since = service.clock.now(),
): RuleSet {
  const { store } = service;
  // Versions are decimal text and are counted as BigInt: "9" is followed by "10", and no digits
  // get lost however large the number grows.
  const version = String(BigInt(currentRules(store, groupNo).version) + 1n);
  // The position in the list decides the order, and whatever `sort_order` came with a rule is
  // overwritten. Each rule is copied one level deep, so the caller's objects keep their own value.
  const ordered = rules.map((rule, index) => ({ ...rule, sort_order: index }));
  const set = { group_no: groupNo, version, since, rules: ordered };
  // Planned from the present even where `since` lies in the past. Rules saved at 10:20 get a look
  // at 11:00:01, and from then on each look plans the next one.
  planSettling(service, groupNo, service.clock.now());
  return financeRows(store).ruleSets.put(`${groupNo}|${version}`, set);
}

export function changeRules(service: Service, groupNo: string, rules: BenefitRule[]): void {
  saveRules(service, groupNo, rules);
  tellMetadata(service, groupNo, ['benefit_rules']);
}

/**
 * Looks at the shape only, so that later checks can read these fields as text. The two related
 * fields may be missing, but null is refused, as its type is "object".
 */
const isRule = (value: unknown): value is BenefitRule =>
  isPlainObject(value) &&
  ['rule_no', 'category', 'item_name', 'minimum_requirement', 'settlement_value', 'settlement_cycle'].every(
    (key) => typeof value[key] === 'string',
  ) &&
  ['related_project_name', 'related_requirement'].every((key) =>
    ['string', 'undefined'].includes(typeof value[key]),
  ) &&
  (value.calculation === undefined || isPlainObject(value.calculation));

/** The list as a whole, and each rule that isn't as it was: an old one may not fit today's metrics any more. */
export function checkRules(store: Store, groupNo: string, sent: unknown, removals: string[]): BenefitRule[] {
  if (!Array.isArray(sent) || !sent.every(isRule)) throw invalid('福利规则数据无效');
  const { limits } = DEFAULT_BENEFIT_RULE_OPTIONS;
  if (sent.length > limits.max_rules) throw invalid(`福利规则最多 ${limits.max_rules} 条`);
  // Numbers must be unique because each rule is compared below with the one saved under the same
  // number.
  if (new Set(sent.map((rule) => rule.rule_no)).size < sent.length) throw invalid('福利规则编号重复');
  const before = new Map(currentRules(store, groupNo).rules.map((rule) => [rule.rule_no, rule]));
  const metrics = metricsOf(store, groupNo);
  // Leaves out the position, so a rule that was merely moved counts as unchanged. The text depends
  // on the order of keys: equal values in another order only cause one more check.
  const contentOf = ({ sort_order: _, ...content }: BenefitRule) => JSON.stringify(content);
  for (const rule of sent) {
    const known = before.get(rule.rule_no);
    // A saved calculation may only disappear if the rule's number is listed in `removals`.
    // Otherwise a client that left the field out would silently end the automatic payment.
    if (known?.calculation && !rule.calculation && !removals.includes(rule.rule_no))
      throw invalid(`“${rule.item_name}”的自动计算配置缺失，请刷新后重试`);
    if (known && contentOf(known) === contentOf(rule)) continue;
    // Only the first message is reported, and faults in single fields come before those that need
    // the hall's metrics.
    const [fault] = Object.values(validateRuleFields(rule, DEFAULT_BENEFIT_RULE_OPTIONS)).filter(Boolean);
    const error = fault || validateBenefitRule(rule, metrics);
    if (error) throw invalid(error);
  }
  // Runs even if every rule was skipped above, because it judges the list as a whole.
  const error = validateBenefitRuleSet(sent);
  if (error) throw invalid(error);
  return sent;
}

// Sources

type Source = BenefitRuleSource & { rules: BenefitRule[] };

function hallSource(store: Store, groupNo: string): Source {
  const { version, rules } = currentRules(store, groupNo);
  const name = store.groups.get(groupNo)!.name;
  return { source_type: 'managed_group', source_id: groupNo, version, name, group_no: groupNo, rules };
}

/**
 * An account gets the public templates and its own. Those of others are dropped here, and the
 * owner's uid isn't passed on.
 */
function templateSources(store: Store, uid: string): Source[] {
  return [...financeRows(store).templates.values()]
    .filter(({ owner_uid }) => !owner_uid || owner_uid === uid)
    .map(({ template_id, owner_uid, ...rest }) => ({
      source_type: owner_uid ? 'personal_template' : 'public_template',
      source_id: template_id,
      ...{ version: rest.version, name: rest.name, description: rest.description, rules: rest.rules },
    }));
}

/**
 * Besides templates, these are halls in which the account has a role, that aren't gone and that
 * have at least one rule. Whoever loses the role loses the source with it.
 */
function sourcesFor(store: Store, uid: string): Source[] {
  const managed = [...store.groupsOf(uid)]
    .filter((no) => store.member(no, uid)?.role && !store.groups.get(no)?.gone && wasHall(hallOf(store, no)))
    .filter((no) => currentRules(store, no).rules.length)
    .map((no) => hallSource(store, no));
  return [...templateSources(store, uid), ...managed];
}

/**
 * Rules and descriptions are left out of the list. `recent` holds only references, which are
 * looked up among the sources allowed now: one that has vanished becomes an empty array, which
 * `flatMap` drops.
 */
export function libraryFor(store: Store, uid: string): BenefitRuleSourceLibrary {
  const sources = sourcesFor(store, uid).map(({ rules: _, description: __, ...source }) => source);
  const used = financeRows(store).used.get(uid)?.sources ?? [];
  const ofType = (type: string) => sources.filter(({ source_type }) => source_type === type);
  return {
    recent: used.flatMap(
      (one) =>
        sources.find(
          ({ source_type, source_id }) => source_type === one.source_type && source_id === one.source_id,
        ) ?? [],
    ),
    personal_templates: ofType('personal_template'),
    public_templates: ofType('public_template'),
    managed_groups: ofType('managed_group'),
  };
}

/**
 * A source that doesn't exist and one that isn't allowed get the same answer.
 */
export function sourceFor(store: Store, uid: string, type: string, id: string): Source {
  const source = sourcesFor(store, uid).find((one) => one.source_type === type && one.source_id === id);
  if (!source)
    throw new Refusal('所选来源不存在或无权访问', 409, { code: HallErrorCode.ruleSourceUnavailable });
  return source;
}

/** Puts the whole set of another source in place of a hall's own. */
export function applySource(service: Service, uid: string, groupNo: string, source: Source): void {
  const { store } = service;
  const metrics = metricsOf(store, groupNo);
  // Stricter than `checkRules`: every rule needs a calculation and is checked against the metrics
  // of the receiving hall, even if it works where it comes from.
  const faults = source.rules.map((rule) =>
    rule.calculation ? validateBenefitRule(rule, metrics) : '来源规则缺少计算配置',
  );
  const fault = faults.find(Boolean) || validateBenefitRuleSet(source.rules);
  if (fault || !source.rules.length) throw invalid(fault || '来源没有规则');
  // A deep copy, as `saveRules` copies only the top level of a rule; conditions and bindings would
  // otherwise be shared with the source.
  changeRules(service, groupNo, structuredClone(source.rules));
  const { source_type, source_id } = source;
  const { used } = financeRows(store);
  const others = (used.get(uid)?.sources ?? []).filter(
    (one) => one.source_type !== source_type || one.source_id !== source_id,
  );
  // Reached only after the rules were saved. The source moves to the front without a duplicate:
  // applying C to A, B, C leaves C, A, B. An eleventh entry falls off the end.
  used.put(uid, { sources: [{ source_type, source_id }, ...others].slice(0, 10) });
}

/**
 * The template takes the group's present name and a deep copy of its rules, so later changes in
 * the hall don't reach it. Each call takes a new id instead of replacing an earlier template.
 */
export function saveTemplate({ store }: Service, uid: string, groupNo: string): string {
  const { rules } = currentRules(store, groupNo);
  if (!rules.length) throw invalid('当前厅没有可保存的福利规则');
  const template_id = `template_${store.next()}`;
  const { name } = store.groups.get(groupNo)!;
  const template = { template_id, owner_uid: uid, name, version: '1', rules: structuredClone(rules) };
  financeRows(store).templates.put(template_id, template);
  return name;
}
