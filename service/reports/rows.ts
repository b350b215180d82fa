import type { DecimalText, Version } from '../../src/hall/core/records/common.ts';
import type { HallStatisticMethod } from '../../src/hall/core/records/settings.ts';
import { Groups } from '../hall/rows.ts';
import { perStore } from '../store/perStore.ts';
import type { Store } from '../store/Store.ts';

/** Times are milliseconds. */

export interface Report {
  report_id: string;
  group_no: string;
  version: Version;
  status: 'submitted' | 'revoked';
  creator_uid: string;
  statistic_type_id: string;
  /** As it was called and counted then. */
  statistic_name: string;
  statistic_method: HallStatisticMethod;
  value: string;
  numeric_value: DecimalText;
  member_uids: string[];
  asset_ids: string[];
  created_at: number;
}

/** A screenshot. Until a report holds it, it belongs to whoever sent it, and goes after a day. */
export interface Asset {
  asset_id: string;
  group_no: string;
  uid: string;
  path: string;
  report_id: string;
}

/** Of the form that reports had before they were about a statistic. An open one stands for somebody's leave. */
export interface OldReport {
  report_id: string;
  report_no: string;
  group_no: string;
  uid: string;
  report_type: string;
  status: 'submitted' | 'active' | 'returned' | 'cancelled';
  report_count: number;
  reported_at: number;
  deadline_at: number;
  returned_at: number;
  version: Version;
}

export const reportRows = perStore((store) => {
  const byGroup = { reports: new Groups<Report>(), oldReports: new Groups<OldReport>() };
  const groupNo = (row: { group_no: string }) => row.group_no;
  return {
    reports: store.table<Report>('hallReports', byGroup.reports.watch(groupNo)),
    oldReports: store.table<OldReport>('hallOldReports', byGroup.oldReports.watch(groupNo)),
    assets: store.table<Asset>('hallReportAssets'),
    byGroup,
  };
});

/** The leave of somebody that is kept in the old form and goes on. */
export function openOldLeave(
  store: Store,
  uid: string,
  groupNo: string,
  now: number,
): Readonly<OldReport> | undefined {
  return reportRows(store)
    .byGroup.oldReports.of(groupNo)
    .find((report) => report.uid === uid && report.status === 'active' && now < report.deadline_at);
}
