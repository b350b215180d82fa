/*
 * Puts reports, their screenshots and the reports of the old form behind the addresses of a group.
 * The handlers settle who asks and which rows they may see, while the rules for changing a report
 * lie in the functions they call. Both lists work in two steps: rows are filtered into small
 * entries with a time and an id, and pageOf sorts them, cuts out one page and builds the views for
 * that page alone. Rights that come from hosting are looked up at the time of each request, so the
 * same member may see more or less an hour later.
 */
import type { CursorPage } from '../../src/hall/core/records/common.ts';
import type {
  BatchReport,
  LegacyReport,
  LegacyReportQuery,
  ReportFeedItem,
  ReportFeedQuery,
} from '../../src/hall/core/records/reports.ts';
import { denied, hallMember, missing } from '../hall/access.ts';
import { nameIn, roundAt } from '../hall/lookups.ts';
import { iso } from '../hall/rounds.ts';
import { batchRoute } from '../hall/routes/batch.ts';
import { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { sendFile } from '../http/routes/files.ts';
import type { Routes } from '../http/server.ts';
import { receiveFile } from '../http/uploads.ts';
import { dropAsset, keepAsset, screenshots } from './assets.ts';
import { actionsOn, addOldReport, changeOldReport, oldReportView, statusOf } from './oldReports.ts';
import { createReport, isAbout, reportView, revokeReport, seesAllReports } from './reports.ts';
import { reportRows } from './rows.ts';

type WithNo = { Params: { no: string } };
type WithID = { Params: { no: string; id: string } };

const MOST_ROWS = 100;

/**
 * An entry that waits to be paged. Sorting needs only the time and the id, and view is called
 * afterwards: of 500 rows with a limit of 20, only 20 views are built.
 */
interface Listed<Item> {
  at: number;
  id: string;
  view(): Item;
}

export const reportRoutes: Routes = (api, service) => {
  const { store, clock, answers, files } = service;
  const { reports, assets, byGroup } = reportRows(store);
  // Asks anew on each call, since the round and its hosts change with the clock.
  const allSeen = (uid: string, no: string) =>
    seesAllReports(store, uid, no, roundAt(store, no, clock.now()));

  api.get<WithNo>('/hall/groups/:no/report-submissions', async ({ uid, params: { no }, query }) => {
    hallMember(store, uid, no);
    const fields = new Fields<ReportFeedQuery>(query);
    const now = clock.now();
    const all = allSeen(uid, no);
    // Each of the two type filters belongs to one form of report. Giving one leaves the other form
    // out of the feed, and giving both leaves the feed empty.
    const type = fields.text('statistic_type_id', '');
    const oldType = fields.text('legacy_report_type', '');
    // A keyword from somebody who doesn't see everybody's reports is ignored, not refused.
    const keyword = all ? fields.text('keyword', '').trim().toLowerCase() : '';
    // Without a keyword everything passes and no name is looked up. Otherwise one matching member
    // is enough to keep the report.
    const named = (uids: string[]) =>
      !keyword || uids.some((member) => nameIn(store, no, member).toLowerCase().includes(keyword));
    const own = byGroup.reports
      .of(no)
      .filter((one) => !oldType && (!type || one.statistic_type_id === type))
      .filter((one) => isAbout(one, uid, all) && named(one.member_uids))
      .map((one): Listed<ReportFeedItem> => {
        const { report_id: id, created_at: at } = one;
        const view = () => ({
          record_id: id,
          source: 'submission',
          sort_at: iso(at),
          submission: reportView(store, one, uid, all),
        });
        return { at, id, view };
      });
    const old = byGroup.oldReports
      .of(no)
      .filter((one) => !type && (!oldType || one.report_type === oldType))
      .filter((one) => (all || one.uid === uid) && named([one.uid]))
      .map((one): Listed<ReportFeedItem> => {
        const { report_id: id, reported_at: at, report_type } = one;
        const view = () => ({
          record_id: id,
          source: 'legacy',
          sort_at: iso(at),
          legacy: oldReportView(store, one, now),
          legacy_report_type: report_type,
          available_actions: actionsOn(one, uid, all, now),
        });
        return { at, id, view };
      });
    // Both forms are joined before paging, so that they mix by time and one cursor serves for
    // both.
    return pageOf([...own, ...old], fields);
  });

  api.post<WithNo>('/hall/groups/:no/report-submissions', (request) =>
    answers.once(request, () => {
      const { uid, params, body } = request;
      const report = createReport(service, uid, params.no, new Fields(body));
      return reportView(store, report, uid, allSeen(uid, params.no));
    }),
  );

  api.post<WithID>('/hall/groups/:no/report-submissions/:id/actions/revoke', (request) =>
    answers.once(request, () => {
      const { uid, params, body } = request;
      revokeReport(service, uid, params.no, params.id, new Fields(body));
      return {};
    }),
  );

  // Screenshots

  api.post<WithNo>('/hall/groups/:no/report-assets', async (request) => {
    const { uid, params } = request;
    // Membership comes first, so that receiveFile doesn't run for somebody outside the group.
    hallMember(store, uid, params.no);
    const { asset_id } = keepAsset(service, uid, params.no, await receiveFile(request, files, screenshots));
    return { asset_id };
  });

  api.delete<WithID>('/hall/groups/:no/report-assets/:id', async ({ uid, params: { no, id } }) => {
    const asset = assets.get(id);
    // Being the sender is what counts here, not being a member still. Somebody else's screenshot
    // gets the same answer as an unknown one.
    if (asset?.group_no !== no || asset.uid !== uid) throw missing('截图不存在');
    if (asset.report_id) throw new Refusal('截图已用于报备，不能删除', 409);
    dropAsset(service, id);
    return {};
  });

  api.get<WithID & { Querystring: { filename?: string } }>(
    '/hall/groups/:no/report-assets/:id/content',
    (request, reply) => {
      const { uid, params } = request;
      hallMember(store, uid, params.no);
      const asset = assets.get(params.id);
      if (asset?.group_no !== params.no) throw missing('截图不存在');
      // A bound screenshot follows its report, so whoever may see the report may open it, members
      // named in it included. A loose one opens for its sender alone.
      const report = reports.get(asset.report_id);
      const maySee = report ? isAbout(report, uid, allSeen(uid, params.no)) : asset.uid === uid;
      if (!maySee) throw denied();
      // Kept by nobody without asking again: another account of the same browser may not see it.
      return sendFile(request, reply, asset.path, files.folder, false);
    },
  );

  // Reports of the old form

  api.get<WithNo>('/hall/groups/:no/reports', async ({ uid, params: { no }, query }) => {
    hallMember(store, uid, no);
    const fields = new Fields<LegacyReportQuery>(query);
    const now = clock.now();
    const all = fields.text('scope', 'mine') === 'all';
    // Asking for everybody's reports without the right is refused here, whereas the feed of report
    // submissions narrows itself to one's own.
    if (all && !allSeen(uid, no)) throw denied();
    // The status asked for is compared with what statusOf works out for this moment, not with the
    // stored field. The view gets the same moment, so filter and answer agree.
    const [status, type] = [fields.text('status', ''), fields.text('report_type', '')];
    const found = byGroup.oldReports
      .of(no)
      .filter((one) => (all || one.uid === uid) && (!type || one.report_type === type))
      .filter((one) => !status || statusOf(one, now) === status)
      .map((one): Listed<LegacyReport> => {
        const { report_id: id, reported_at: at } = one;
        return { at, id, view: () => oldReportView(store, one, now) };
      });
    return pageOf(found, fields);
  });

  api.put<WithID>('/hall/groups/:no/reports/:id', (request) =>
    answers.once(request, () => {
      const { uid, params, body } = request;
      return changeOldReport(service, uid, params.no, params.id, 'correct', new Fields(body));
    }),
  );

  // The last part of the address is also the action that changeOldReport is told to carry out, so
  // the two can't drift apart.
  for (const action of ['revoke', 'return'] as const) {
    api.post<WithID>(`/hall/groups/:no/reports/:id/actions/${action}`, (request) =>
      answers.once(request, () => {
        const { uid, params, body } = request;
        return changeOldReport(service, uid, params.no, params.id, action, new Fields(body));
      }),
    );
  }

  batchRoute<BatchReport>(api, service, '/hall/batch/reports', (uid, no, item) =>
    addOldReport(service, uid, no, item),
  );
};

/** The newest first. A cursor names the last row that was seen, so that newer ones don't move the next page. */
function pageOf<Item>(
  found: Listed<Item>[],
  fields: Fields<{ limit?: number; cursor?: string }>,
): CursorPage<Item> {
  // Keeps the limit between 1 and 100: 0 becomes 1, and 500 becomes 100.
  const limit = Math.min(Math.max(1, fields.int('limit', 20)), MOST_ROWS);
  // A cursor is a time and an id, such as 1700000000000_at_report_7. An empty one leaves the time
  // empty, and then no row is filtered out below.
  const [at, id = ''] = fields.text('cursor', '').split('_at_');
  // Newest first, and within the same millisecond the greater id as text, so report_9 comes before
  // report_10. Without this second rule, rows of the same time would have no fixed place and a
  // page could repeat or miss one.
  const order = (a: Pick<Listed<Item>, 'at' | 'id'>, b: Pick<Listed<Item>, 'at' | 'id'>) =>
    b.at - a.at || (a.id < b.id ? 1 : a.id > b.id ? -1 : 0);
  // A negative result means that the cursor's row comes before this one, so the row it names is
  // left out itself. That row needn't exist any more, since only its time and id are compared.
  const rest = found.filter((one) => !at || order({ at: Number(at), id }, one) < 0).sort(order);
  const items = rest.slice(0, limit);
  const last = items.at(-1);
  // With a limit of 20, a 21st row is what makes another page. The cursor is empty when there is
  // none.
  const has_more = rest.length > limit;
  return {
    items: items.map((one) => one.view()),
    next_cursor: has_more && last ? `${last.at}_at_${last.id}` : '',
    has_more,
  };
}
