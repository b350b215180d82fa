/*
 * Turns records of both forms into one row shape, so that the list needn't know which form it
 * draws. `submissionRow` takes the common feed's reports and `oldReportRow` the old form's; they
 * share the labels, the time and the choice of actions. What a record lacks is filled step by
 * step, from the record itself to `nameOf` or a general word.
 */
import { formatBeijingDateTime } from '../../../base/Utils/beijingTime';
import type {
  LegacyReport,
  ReportedValue,
  ReportFeedItem,
  ReportSubmission,
} from '../../core/records/reports';
import type { HallStatisticType } from '../../core/records/settings';

export interface ReportRecordAction {
  label: string;
  onClick: () => void;
}

/** One row of the list, ready to be drawn. */
export interface ReportRecordRow {
  id: string;
  /** Of its first member, or "". */
  uid: string;
  name: string;
  memberNames: string[];
  memberUIDs: string[];
  /** "statistic:{id}", or "legacy:{type}" for the old form. */
  typeID: string;
  typeName: string;
  /**
   * Missing when the report says nothing, and for rows of the old form.
   */
  value?: string;
  /**
   * The members of a submission, but the record's own `report_count` in the old form.
   */
  count: number;
  time: string;
  status: string;
  images: { asset_id: string }[];
  actions: ReportRecordAction[];
}

export interface ReportRecordType {
  id: string;
  name: string;
}

export const reportStatuses: Record<string, string> = {
  submitted: '已提交',
  revoked: '已撤销',
  active: '报备中',
  returned: '已返回',
  expired: '已超时',
  cancelled: '已撤销',
};

export const oldReportTypes: Record<string, string> = {
  all_mic: '全麦',
  lights_out: '收光',
  black_mic: '黑麦',
};

/**
 * A code without a label is shown as it came: "new" stays "new".
 */
export const statusLabel = (status: string) => reportStatuses[status] ?? status;
export const oldTypeLabel = (type: string) => oldReportTypes[type] ?? type;

/** "-" for what is no time. */
export function reportTime(instant: string): string {
  return formatBeijingDateTime(new Date(instant)).replaceAll('/', '-') || '-';
}

type Valued = Partial<
  Pick<
    ReportSubmission,
    'statistic_method' | 'value' | 'raw_value' | 'numeric_value' | 'text_value' | 'content'
  >
>;

/** What the report says; services of several ages put it in several places. */
export function reportValueText(report: Valued): string | undefined {
  const { statistic_method, value, raw_value, numeric_value, text_value, content } = report;
  // For each method, the places in order of preference. The sums end in "1", so a report without a
  // number counts as one.
  const places: Record<string, (ReportedValue | undefined)[]> = {
    text: [text_value, value, raw_value, content],
    numeric_sum: [value, raw_value, numeric_value, '1'],
    group_sum: [value, raw_value, numeric_value, '1'],
  };
  // For a method that is missing or not listed above.
  const candidates = places[statistic_method ?? ''] ?? [value, raw_value, text_value, numeric_value, content];
  // Made text before it is tested, so the number 0 counts as "0", while null and blanks are passed
  // over: " " followed by "6+2" gives "6+2".
  return candidates.map((one) => String(one ?? '').trim()).find(Boolean);
}

interface Names {
  types: HallStatisticType[];
  /** What a member is called whose name the record doesn't hold. */
  nameOf: (uid: string) => string;
}

/** What can be done with the record stands in `actions`, by the words of the service. */
type Act = (action: string) => ReportRecordAction | undefined;

/**
 * `order` decides the sequence, not the service: "revoke", "return" come out as return, revoke. A
 * word outside `order`, or one for which `act` gives nothing, leaves no gap.
 */
const actionsOf = (words: string[] | undefined, order: string[], act: Act) =>
  order.filter((word) => words?.includes(word)).flatMap((word) => act(word) ?? []);

export function submissionRow(
  { record_id, sort_at }: ReportFeedItem,
  report: ReportSubmission,
  { types, nameOf }: Names,
  act: Act,
): ReportRecordRow {
  const { member_uids: memberUIDs = [], statistic_type_id: type, report_type = '', status } = report;
  const profiles = new Map((report.member_profiles ?? []).map((one) => [one.uid, one.display_name]));
  // An empty display name counts as missing, too.
  const memberNames = memberUIDs.map((uid) => profiles.get(uid) || nameOf(uid));
  // The default serves a report without members. One member stands alone, and three become 阿等3人.
  const [first = '成员资料暂不可用'] = memberNames;
  // A statistic type goes before an old type, and with neither the ID is "legacy:unknown". The
  // name that the record holds goes before the one in `types`, so a later renaming doesn't change
  // it.
  return {
    id: record_id,
    uid: memberUIDs[0] ?? '',
    name: memberNames.length > 1 ? `${first}等${memberNames.length}人` : first,
    memberNames,
    memberUIDs,
    typeID: type ? `statistic:${type}` : `legacy:${report_type || 'unknown'}`,
    typeName:
      report.statistic_name ||
      types.find(({ type_id }) => type_id === type)?.name ||
      oldTypeLabel(report_type) ||
      '报备统计',
    value: reportValueText(report),
    count: memberUIDs.length,
    time: reportTime(sort_at),
    status: statusLabel(status),
    images: report.images ?? [],
    actions: actionsOf(report.available_actions, ['revoke'], act),
  };
}

/**
 * Read from the record by the caller; `oldReportRow` takes these four as they are given.
 */
interface OldRecord {
  id: string;
  time: string;
  type: string;
  available: string[] | undefined;
}

export function oldReportRow(
  report: LegacyReport,
  { id, time, type, available }: OldRecord,
  nameOf: Names['nameOf'],
  act: Act,
): ReportRecordRow {
  const name = report.display_name || nameOf(report.uid);
  // An old record is about one member, so both lists hold a single entry whatever `count` says.
  return {
    id,
    uid: report.uid,
    name,
    memberNames: [name],
    memberUIDs: [report.uid],
    typeID: `legacy:${type}`,
    typeName: oldTypeLabel(type),
    count: report.report_count,
    time: reportTime(time),
    status: statusLabel(report.status),
    images: [],
    actions: actionsOf(available, ['return', 'correct', 'revoke'], act),
  };
}
