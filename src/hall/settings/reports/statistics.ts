/*
 * Decides which kinds of statistics a group may have: the units that go with a counting method,
 * the names already taken, and whether a draft may be saved. A form starts from
 * `statisticTypeDraft`; `isStatisticDraftValid` then joins the checks of length, method, unit and
 * name into one answer. The functions share the unit table and the reserved names and change
 * neither, so the existing types and the limits have to come from the caller.
 */
import type {
  HallSettingsOptions,
  HallStatisticMethod,
  HallStatisticType,
  HallStatisticTypeFields,
} from '../../core/records/settings';
import { isSystemStatisticType } from '../../core/statisticTypes';

export interface StatisticUnit {
  unit: string;
  label: string;
  methods: HallStatisticMethod[];
}

/**
 * One array serves the three numeric units, so a change to it reaches them together.
 */
const numeric: HallStatisticMethod[] = ['numeric_sum', 'group_sum'];

export const STATISTIC_BUSINESS_UNITS: StatisticUnit[] = [
  { unit: 'cny', label: '人民币（元）', methods: numeric },
  { unit: 'point', label: '点数（点）', methods: numeric },
  { unit: 'count', label: '数量（次）', methods: numeric },
  { unit: 'record', label: '文本记录（条）', methods: ['text'] },
];

const methodLabels: Record<string, string> = { numeric_sum: '流水式', group_sum: '收光式', text: '文本式' };

export function statisticMethodLabel(method: string): string {
  // A method without an entry is shown by its raw name.
  return methodLabels[method] ?? method;
}

export function statisticUnitsForMethod(method: HallStatisticMethod): StatisticUnit[] {
  return STATISTIC_BUSINESS_UNITS.filter(({ methods }) => methods.includes(method));
}

export function isStatisticUnitAllowed(method: HallStatisticMethod, unit: string): boolean {
  return statisticUnitsForMethod(method).some((allowed) => allowed.unit === unit);
}

/** A type that exists never turns from texts to numbers or back. */
export function isSameStatisticFamily(a: HallStatisticMethod, b: HallStatisticMethod): boolean {
  return (a === 'text') === (b === 'text');
}

export function normalizeStatisticName(name: string): string {
  // Makes "  礼物   流水 " and "礼物 流水" equal for comparing; the draft itself keeps what was typed.
  return name.trim().replace(/\s+/g, ' ').toLowerCase();
}

/** The lineup's own statistics. */
const RESERVED_STATISTIC_NAMES = ['普通麦序', '主持麦序', '通宵麦序', '任务'].map(normalizeStatisticName);

export function statisticTypeDraft(type?: HallStatisticType): HallStatisticTypeFields {
  // For an existing type a missing unit stays "" and a missing screenshot flag reads as false; the
  // defaults "record" and true are for new types alone.
  return {
    name: type?.name ?? '',
    method: type?.method ?? 'text',
    business_unit: type ? (type.business_unit ?? '') : 'record',
    collect_screenshot: type ? (type.collect_screenshot ?? false) : true,
    enabled: type?.enabled ?? true,
  };
}

export function isStatisticNameTaken(
  name: string,
  types: HallStatisticType[],
  edited?: HallStatisticType,
): boolean {
  const wanted = normalizeStatisticName(name);
  // A blank name is not "taken"; refusing it is left to the length check in
  // `isStatisticDraftValid`.
  if (!wanted) return false;
  const others = types.filter(({ type_id }) => type_id !== edited?.type_id);
  return (
    RESERVED_STATISTIC_NAMES.includes(wanted) ||
    others.some((other) => normalizeStatisticName(other.name) === wanted)
  );
}

export function isStatisticDraftValid(
  draft: HallStatisticTypeFields,
  types: HallStatisticType[],
  options: HallSettingsOptions,
  edited?: HallStatisticType,
): boolean {
  const { min_length, max_length } = options.text.statistic_type_name;
  // Outer spaces do not help to reach the minimum, but they do count towards the maximum.
  if (draft.name.trim().length < min_length || draft.name.length > max_length) return false;
  if (edited && !isSameStatisticFamily(edited.method, draft.method)) return false;
  // Only a new type must bring a fitting unit, so an older one whose unit is empty or unfamiliar
  // can still have its other settings saved.
  if (!edited && !isStatisticUnitAllowed(draft.method, draft.business_unit)) return false;
  return !isStatisticNameTaken(draft.name, types, edited);
}

/** How and in what a type is counted, for its line in the list. */
export function statisticFacts(type: HallStatisticType): string {
  const method = statisticMethodLabel(type.method);
  if (isSystemStatisticType(type)) return `${method} · 自动统计`;
  const known = STATISTIC_BUSINESS_UNITS.find(({ unit }) => unit === type.business_unit);
  return `${method} · ${known?.label ?? (type.business_unit ? '单位格式待服务端确认' : '单位待确认')}`;
}

/** What is to be said under the choice of a unit. */
export function statisticUnitHint(draft: HallStatisticTypeFields, edited?: HallStatisticType): string {
  if (edited?.business_unit) {
    const isKnown = STATISTIC_BUSINESS_UNITS.some(({ unit }) => unit === edited.business_unit);
    return isKnown
      ? '业务单位已确认；如需修改请新建统计项。'
      : '单位格式待服务端确认，不能在此修改；如需修改请新建统计项。';
  }
  if (edited) return '单位待确认，可先保存其他设置。';
  if (draft.business_unit) return '保存后不可更改；如需修改请新建统计项。';
  return draft.method === 'text'
    ? '业务单位待确认，可按需选择文本记录（条）。'
    : '数值统计需主动选择业务单位。';
}
