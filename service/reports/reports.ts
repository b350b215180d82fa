/*
 * Turns a submitted value into one stored report and one counted fact for each of its members, and
 * takes both back on revocation. createReport and revokeReport make their checks first and hand
 * the writing to keepReport and takeBack, which check no rights themselves. A report and its facts
 * are tied together only by ids built from the report id and the uid, so the facts are looked up
 * again whenever they are needed. Whether a report is revoked depends on its own status and on its
 * facts, and the view and the refusal use the same test, so the action offered and the action
 * accepted agree.
 */
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type {
  ReportRevocation,
  ReportSubmission,
  ReportSubmissionRequest,
} from '../../src/hall/core/records/reports.ts';
import { isReportableStatisticType } from '../../src/hall/core/statisticTypes.ts';
import { isValidRecordValue } from '../../src/hall/dataCenter/checks.ts';
import {
  MOST_REPORT_MEMBERS,
  normalizeReportValue,
  REPORT_IMAGE_RULES,
  REPORT_TEXT_RULES,
  validateReportText,
} from '../../src/hall/reports/submit/draft.ts';
import { isPaidFor } from '../finance/periods.ts';
import { keepCorrection } from '../guild/dataCenter/corrections.ts';
import { denied, hallMember, invalid, missing } from '../hall/access.ts';
import { addFact, hourOfToken, revokeFact, type ServedHour } from '../hall/facts.ts';
import { named, nameIn, roundAt } from '../hall/lookups.ts';
import { iso } from '../hall/rounds.ts';
import { type Fact, hallRows, type StatisticType } from '../hall/rows.ts';
import { statisticTypesOf } from '../hall/settings.ts';
import { sendHallMessage, tell } from '../hall/signals.ts';
import { permissionsIn } from '../hall/views.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { type Report, reportRows } from './rows.ts';
import { numericValue, plainNumber } from './values.ts';

/** Hosts of the hour, owner and managers see everybody's reports and write them for others. */
export function seesAllReports(store: Store, uid: string, groupNo: string, hour?: ServedHour): boolean {
  // Without an hour the list of hosts is empty, so nobody gets this view by hosting.
  return permissionsIn(store, uid, groupNo, hour?.occurrence.host_uids ?? []).can_view_all_reports;
}

/**
 * The same report and member give the same id again: report_12 and uid u5 make report_12_u5.
 * keepReport writes facts under it and factsOfReport finds them under it, so a change of the form
 * would cut stored reports off from their facts.
 */
const factID = ({ report_id }: Report, uid: string) => `${report_id}_${uid}`;

/** What a report counts, one fact for each of its members. */
export function factsOfReport(store: Store, report: Report): Readonly<Fact>[] {
  const { facts } = hallRows(store);
  // A member without a fact under that id is skipped, so the result can be shorter than
  // member_uids.
  return report.member_uids.flatMap((uid) => facts.get(factID(report, uid)) ?? []);
}

/** Also when its facts were revoked one by one. */
const isRevoked = (store: Store, report: Report) =>
  report.status === 'revoked' || factsOfReport(store, report).every(({ revoked }) => revoked);

/**
 * The part that a caller decides. keepReport adds the rest from the statistic type, the clock and
 * the store's counter.
 */
type NewReport = Pick<Report, 'creator_uid' | 'value' | 'numeric_value' | 'member_uids' | 'asset_ids'>;

/** Keeps a report and counts it for each of its members, in the hour that it is about. */
export function keepReport(
  service: Service,
  type: StatisticType,
  hour: ServedHour,
  report: NewReport,
): Report {
  const { store, clock } = service;
  const { reports, assets } = reportRows(store);
  // One number serves as the id and as the first version. takeBack draws another version from the
  // same counter, so a client that still holds the old one can be told apart.
  const number = store.next();
  const now = clock.now();
  const { type_id, name, method, business_unit, group_no } = type;
  const kept = reports.put(`report_${number}`, {
    ...report,
    report_id: `report_${number}`,
    group_no,
    version: String(number),
    status: 'submitted',
    statistic_type_id: type_id,
    statistic_name: name,
    statistic_method: method,
    created_at: now,
  });
  // From here on the screenshots are bound: createReport refuses them for another report, and they
  // can no longer be deleted one by one.
  for (const id of kept.asset_ids) assets.patch(id, { report_id: kept.report_id });
  const { value, numeric_value } = kept;
  // Each member gets the whole value, not a share of it: 520 reported for two members makes two
  // facts of 520.
  for (const uid of kept.member_uids) {
    // The end of an hour no longer belongs to it, so a late report is dated one millisecond
    // before. For an hour that ends at 21:00, one that arrives at 21:00:30 counts at 20:59:59.999,
    // while created_at of the report keeps the real time.
    const fact = {
      record_id: factID(kept, uid),
      uid,
      metric: { key: type_id, name, business_unit, method, source: 'report' },
      raw_value: value,
      numeric_value,
      text_value: method === 'text' ? value : '',
      // It may arrive a little after its hour.
      at: Math.min(now, hour.end - 1),
      source_type: FactSource.report,
      source_id: kept.report_id,
    };
    addFact(service, group_no, fact, hour);
  }
  return kept;
}

export function createReport(
  service: Service,
  uid: string,
  groupNo: string,
  fields: Fields<ReportSubmissionRequest>,
): Report {
  const { store, clock } = service;
  hallMember(store, uid, groupNo);
  const token = fields.inner('runtime_context').text('report_runtime_token');
  // The token, weighed against the present time, decides which hour the report is about. Without
  // such an hour the submission ends in a 409 before anything is kept.
  const hour = hourOfToken(store, groupNo, token, clock.now());
  if (!hour) throw conflict('这一档已经结束，请刷新后重试');
  const id = fields.text('statistic_type_id');
  const type = statisticTypesOf(store, groupNo).find(({ type_id }) => type_id === id);
  if (!type || !isReportableStatisticType(type)) throw typeChanged();
  // The client sends back the version of the type that it showed. After a change of the settings
  // the value may have been meant for another way of counting, so it is refused instead of
  // counted.
  if (fields.any('statistic_type_version') !== type.version) throw typeChanged();

  const text = normalizeReportValue(fields.lines('value', '')) ?? '';
  // Text stays as it was typed. Elsewhere ６６６＋２ becomes 666+2, which must happen before
  // numericValue, whose patterns know only plain digits and signs.
  const value = type.method === 'text' ? text : plainNumber(text);
  // Only a text must be filled in. For the other methods an empty value is allowed, and
  // numericValue counts it as 1.
  const rules = { ...REPORT_TEXT_RULES, required: type.method === 'text' };
  const [wrong] = validateReportText(value, rules).errors;
  if (wrong) throw invalid(wrong);
  const numeric_value = numericValue(type.method, value);
  if (numeric_value === undefined) throw invalid('报备数值格式不正确，请填写数字');
  // The limit holds for the result, not for what was typed: where amounts are multiplied,
  // 9999999999999999+2 has 16 digits before the plus, but its product has 17.
  if (!isValidRecordValue(numeric_value, false)) throw invalid('报备数值最多 16 位整数、2 位小数');

  const member_uids = fields.texts('member_uids');
  if (!member_uids.length) throw invalid('请至少选择 1 位报备成员');
  if (member_uids.length > MOST_REPORT_MEMBERS)
    throw invalid(`每次最多选择 ${MOST_REPORT_MEMBERS} 位报备成员`);
  // One other uid in the list is enough to need the wider permission, even when the sender is in
  // it too.
  const forOthers = member_uids.some((member) => member !== uid);
  if (forOthers && !seesAllReports(store, uid, groupNo, hour)) throw denied('只能为自己报备');
  if (member_uids.some((member) => !store.isMember(groupNo, member))) {
    throw invalid('报备成员已不在群聊中，请重新选择');
  }

  const asset_ids = fields.texts('image_asset_ids');
  if (asset_ids.length && !type.collect_screenshot) throw invalid('当前报备统计项未开启截图收集');
  if (asset_ids.length > REPORT_IMAGE_RULES.maxCount) {
    throw invalid(`每次报备最多选择 ${REPORT_IMAGE_RULES.maxCount} 张图片`);
  }
  for (const asset of asset_ids.map((asset) => reportRows(store).assets.get(asset))) {
    // An unknown id gives undefined, which fails the first comparison, so it gets the same answer
    // as a screenshot of another group, of another sender or of an earlier report.
    const isFree = asset?.group_no === groupNo && asset.uid === uid && !asset.report_id;
    if (!isFree) throw invalid('报备截图已失效，请重新选择');
  }

  // All checks of this function lie above, so a refused submission leaves no report, no fact and
  // no bound screenshot behind.
  const report = keepReport(service, type, hour, {
    creator_uid: uid,
    value,
    numeric_value,
    member_uids,
    asset_ids,
  });
  tell(service, groupNo, 'hallReportUpdated');
  announce(service, report, hour);
  return report;
}

export function revokeReport(
  service: Service,
  uid: string,
  groupNo: string,
  id: string,
  fields: Fields<ReportRevocation>,
): void {
  const { store, clock } = service;
  hallMember(store, uid, groupNo);
  const { reports } = reportRows(store);
  const report = reports.get(id);
  // The hosts asked about are those of the round that runs now, not those of the hour that the
  // report belongs to.
  const all = seesAllReports(store, uid, groupNo, roundAt(store, groupNo, clock.now()));
  // An unknown id, a report of another group and one that this member may not see get the same
  // answer, so it doesn't tell which of them it was.
  if (report?.group_no !== groupNo || !isAbout(report, uid, all)) throw missing('报备记录不存在');
  const refusal = revocationRefusal(store, report, uid, all);
  if (refusal) throw denied(refusal);
  expectVersion(report, fields.any('expected_version'), HallErrorCode.runtimeConflict);
  takeBack(service, report, uid, reasonIn(fields));
  tell(service, groupNo, 'hallReportUpdated');
}

/** From now on the report counts for nobody. */
export function takeBack(service: Service, report: Report, uid: string, reason: string): void {
  const { store } = service;
  reportRows(store).reports.patch(report.report_id, { status: 'revoked', version: String(store.next()) });
  for (const fact of factsOfReport(store, report)) {
    // A fact can have been revoked alone before. It is passed over, so that it doesn't get a
    // second correction.
    if (fact.revoked) continue;
    keepCorrection(service, uid, 'revoke', reason, fact, revokeFact(store, fact.record_id));
  }
}

export function reasonIn(fields: Fields<{ reason?: string }>): string {
  const reason = fields.text('reason', '').trim();
  // Spreading the text counts code points, so a simple emoji is one character here, where length
  // would count two. A reason of nothing but spaces is empty after the trim and is refused.
  if (!reason || [...reason].length > 255) throw invalid('请填写原因，最多 255 个字符');
  return reason;
}

/**
 * Both answer with 409, but the separate codes let a client tell an hour that is over from a
 * statistic type that has changed.
 */
const conflict = (msg: string) => new Refusal(msg, 409, { code: HallErrorCode.runtimeConflict });
const typeChanged = () =>
  new Refusal('报备统计项已更新，请核对后重试', 409, { code: HallErrorCode.statisticTypeConflict });

/**
 * This is about seeing only. A member named in somebody else's report may read it, but
 * revocationRefusal still keeps them from taking it back.
 */
export function isAbout({ creator_uid, member_uids }: Report, uid: string, all: boolean): boolean {
  return all || creator_uid === uid || member_uids.includes(uid);
}

/** Reported again in another period it would be paid a second time. */
const isPaid = (store: Store, report: Report) =>
  factsOfReport(store, report).some(({ group_no, uid, metric_key, occurred_at }) =>
    isPaidFor(store, group_no, uid, metric_key, Date.parse(occurred_at), report.created_at),
  );

/** Why somebody can't take a report back; "" when they can. */
function revocationRefusal(store: Store, report: Report, uid: string, all: boolean): string {
  if (isRevoked(store, report) || !(all || report.creator_uid === uid)) return '这条报备不能撤销';
  // Only managers can calculate anew what was paid for it; whoever hosts this hour may be anybody.
  const manages = !!store.member(report.group_no, uid)?.role;
  return !manages && isPaid(store, report) ? '这条报备已计入结算，请联系管理员更正' : '';
}

/**
 * Shapes a report for one reader. Here uid and all decide only about the offered actions, so the
 * caller must have checked before that the reader may see the report at all.
 */
export function reportView(store: Store, report: Report, uid: string, all: boolean): ReportSubmission {
  const { report_id, version, value, numeric_value, member_uids, group_no } = report;
  const { statistic_type_id, statistic_name, statistic_method } = report;
  return {
    ...{ report_id, version, statistic_type_id, statistic_name, statistic_method },
    status: isRevoked(store, report) ? 'revoked' : 'submitted',
    ...{ value, raw_value: value, numeric_value, member_uids },
    text_value: statistic_method === 'text' ? value : '',
    member_profiles: named(store, group_no, member_uids),
    images: report.asset_ids.map((asset_id) => ({ asset_id })),
    available_actions: revocationRefusal(store, report, uid, all) ? [] : ['revoke'],
    created_at: iso(report.created_at),
  };
}

/** A card in the chat. */
function announce(service: Service, report: Report, hour: ServedHour): void {
  // An empty value is shown as 1 on the card, because that is what numericValue counted for it.
  const { report_id, group_no, creator_uid, statistic_name, value, created_at } = report;
  const creator_name = nameIn(service.store, group_no, creator_uid);
  sendHallMessage(
    service,
    group_no,
    {
      event_type: 'hall.report-submission.changed',
      aggregate_type: 'report_submission',
      aggregate_id: report_id,
      summary: `${creator_name} 报备了${statistic_name}`,
      payload: {
        message_schema_version: 1,
        action: 'created',
        creator_uid,
        creator_name,
        statistic_name,
        display_value: value || '1',
        slot_start_at: iso(hour.start),
        slot_end_at: iso(hour.end),
        created_at: iso(created_at),
      },
    },
    { by: creator_uid },
  );
}
