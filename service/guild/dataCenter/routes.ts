/*
 * Serves the numbers of halls over HTTP: which halls somebody may read, tables and their CSV
 * export, single records and settled hours with their corrections and histories. Tables, exports
 * and record lists go through readQuery, which checks access and turns the query into a filter;
 * the facts it lets through are then grouped into rows or paged. Writes share one wrapper that
 * hands the change to answers.once and answers with the view of what was changed. The only state
 * kept here between requests is the set of people whose export is still being sent.
 */
import type { FastifyRequest } from 'fastify';
import type { ItemList } from '../../../src/hall/core/records/common.ts';
import type {
  DataCenterGearOption,
  DataCenterGroup,
  DataCenterParam,
  DataCenterTable,
  MetricDefinition,
  NewDataCenterRecord,
  RecordReplacement,
  RecordRevocation,
  SettledHourCorrection,
} from '../../../src/hall/core/records/dataCenter.ts';
import { hallManager } from '../../hall/access.ts';
import { named } from '../../hall/lookups.ts';
import { iso } from '../../hall/rounds.ts';
import type { Fact } from '../../hall/rows.ts';
import { hallOf, wasHall } from '../../hall/settings.ts';
import { Fields } from '../../http/fields.ts';
import { Refusal } from '../../http/Refusal.ts';
import type { Routes } from '../../http/server.ts';
import { pageOf } from '../pages.ts';
import { guildRows } from '../rows.ts';
import {
  addManualFact,
  changeRecord,
  correctSettledHour,
  factOf,
  hourView,
  recordView,
  revokeRecord,
  settledHour,
} from './corrections.ts';
import { csvOf } from './csv.ts';
import {
  allowedScopes,
  countedFacts,
  factsIn,
  hallReader,
  hasLeft,
  readableHalls,
  readQuery,
  readRange,
} from './query.ts';
import { cardsOf, columnsOf, daily, metricsOf, type Rows, summary } from './tables.ts';

/**
 * Routes without `:id` use this type too; there `id` is undefined at run time, so they must not
 * read it.
 */
type Params = { no: string; id: string };
type InHall = { Params: Params };

/**
 * The index is the numeric role of a member: 0 is other, 1 owner, 2 manager. Reordering the words
 * would change what the list of halls says.
 */
const roles = ['other', 'owner', 'manager'] as const;

export const dataCenterRoutes: Routes = (api, service) => {
  const { store, answers, clock } = service;
  const at = '/hall/data-center/groups';

  api.get(at, async ({ uid, query }) => {
    const fields = new Fields(query);
    const keyword = fields.text('keyword', '').trim().toLowerCase();
    const onlyRunning = fields.text('hall_enabled', '') === 'true';
    // Any word but `all` means `mine`, as in readQuery. Since allowedScopes always includes
    // `mine`, that scope hides no hall below, while `all` keeps those where the member record has
    // a role.
    const scope = fields.text('scope', 'mine') === 'all' ? 'all' : 'mine';
    const halls: DataCenterGroup[] = readableHalls(store, uid)
      .filter((no) => wasHall(hallOf(store, no)))
      .filter((no) => !onlyRunning || (hallOf(store, no).mode.enabled && !store.groups.get(no)!.gone))
      .map((group_no) => ({
        group_no,
        name: store.groups.get(group_no)!.name,
        role: roles[store.member(group_no, uid)?.role ?? 0],
        permissions: { allowed_scopes: allowedScopes(store, uid, group_no) },
        ...(hasLeft(store, uid, group_no) && { left: true as const }),
      }))
      .filter(({ permissions }) => permissions!.allowed_scopes.includes(scope))
      .filter(({ name, group_no }) => `${name}\n${group_no}`.toLowerCase().includes(keyword));
    // Whoever opens a page sees the first hall: an open one, and of these one that is theirs to run.
    const rank = { owner: 2, manager: 1, other: 0 };
    const open = ({ group_no, left }: DataCenterGroup) => !left && hallOf(store, group_no).mode.enabled;
    // Text that is compared from the left: being open outweighs the role, and the number of the
    // group makes the key unique. An open hall of its owner gets `1|2|…`, a closed one of a
    // manager `0|1|…`.
    const place = (hall: DataCenterGroup) => `${open(hall) ? 1 : 0}|${rank[hall.role!]}|${hall.group_no}`;
    return pageOf(halls, place, fields);
  });

  api.get<InHall>(
    `${at}/:no/metric-definitions`,
    async ({ uid, params }): Promise<ItemList<MetricDefinition>> => {
      hallReader(store, uid, params.no);
      return { items: metricsOf(store, params.no) };
    },
  );

  const table =
    ({ groups, row }: Rows) =>
    async ({ uid, params, query }: FastifyRequest<InHall>) => {
      // Has to come first: it throws for whoever may not see this hall or asks for a scope beyond
      // their own, before any fact is read.
      const asked = readQuery(store, uid, params.no, query);
      const fields = new Fields<DataCenterParam>(query);
      const limit = Math.min(Math.max(1, fields.int('limit', 10)), 100);
      // Pages count from 1, and smaller numbers are raised to 1. With a limit of 10, page 3 starts
      // at row 20; a page past the end has no items but still the full total.
      const start = (Math.max(1, fields.int('page', 1)) - 1) * limit;
      const facts = countedFacts(store, asked);
      // Grouping needs all facts, since the order of the rows and the total depend on them. The
      // costly sums are made by `row`, only for the slice that is shown.
      const rows = groups(store, facts);
      const metrics = columnsOf(store, params.no, facts);
      const answer: DataCenterTable = {
        items: rows.slice(start, start + limit).map((own) => row(store, own)),
        pagination: { total: rows.length, limit },
        permissions: { can_view_member_identity: asked.scope === 'all' },
        metric_definitions: metrics,
        overview: { statistic_cards: cardsOf(store, asked, facts, metrics, clock.now()) },
        query: { start_at: iso(asked.from), end_at: iso(asked.to) },
      };
      return answer;
    };
  api.get<InHall>(`${at}/:no/summaries`, table(summary));
  api.get<InHall>(`${at}/:no/daily-details`, table(daily));

  // Whoever is in here has a file on its way and is refused a second one with 429. One person's
  // export doesn't hold up another's.
  const exporting = new Set<string>();
  api.get<InHall>(`${at}/:no/export`, async ({ uid, params, query }, reply) => {
    const asked = readQuery(store, uid, params.no, query);
    if (exporting.has(uid)) throw new Refusal('已有导出正在进行，请稍后重试', 429);
    const isDaily = new Fields(query).text('view') === 'daily_detail';
    const { groups, row } = isDaily ? daily : summary;
    const facts = countedFacts(store, asked);
    const rows = groups(store, facts).map((own) => row(store, own));
    const file = csvOf(rows, columnsOf(store, params.no, facts), isDaily);
    // Added only once the file is built, so an error above leaves nobody locked out. Nothing is
    // awaited between the check and this line, so two requests can't both slip through.
    exporting.add(uid);
    // `close` comes after a finished answer and also after a broken connection, so an aborted
    // download frees its place as well.
    reply.raw.once('close', () => exporting.delete(uid));
    return reply.type('text/csv; charset=utf-8').send(file);
  });

  /** Whoever hosted in this time, by gear. */
  api.get<InHall>(`${at}/:no/filter-options`, async ({ uid, params: { no }, query }) => {
    hallReader(store, uid, no);
    const fields = new Fields(query);
    const gears = new Map<string, Set<string>>();
    const { from, to } = readRange(fields);
    // Whoever has left without a role in their record gets only the gears and hosts of their own
    // facts. Current members get those of everybody, whatever their role.
    const onlyOwn = hasLeft(store, uid, no) && !allowedScopes(store, uid, no).includes('all');
    const matches = (fact: Fact) => !onlyOwn || fact.uid === uid;
    // factsIn only reads `groupNo` and `matches` from this; scope and range just complete the
    // type.
    const asked = { groupNo: no, scope: 'all', from, to, matches } as const;
    // Revoked facts are included here, so a host stays on offer even if all of their records in
    // this time were revoked.
    for (const { gear_id, primary_host_uid, secondary_host_uid } of factsIn(store, asked, from, to)) {
      const hosts = gears.get(gear_id!) ?? new Set();
      for (const host of [primary_host_uid, secondary_host_uid]) if (host) hosts.add(host);
      // A gear without any host is left out. Facts with hosts A and none, then B and A, give the
      // one set A, B.
      if (hosts.size) gears.set(gear_id!, hosts);
    }
    const options = [...gears].map(([gear_id, hosts]) => ({ gear_id, hosts: named(store, no, [...hosts]) }));
    return pageOf<DataCenterGearOption>(options, ({ gear_id }) => gear_id, fields);
  });

  // Facts

  api.get<InHall>(`${at}/:no/records`, async ({ uid, params, query }) => {
    const asked = readQuery(store, uid, params.no, query);
    const fields = new Fields<DataCenterParam>(query);
    // Both take the same arguments; countedFacts is factsIn without the revoked ones. Anything but
    // the word `true` leaves those out.
    const read = fields.text('include_revoked', '') === 'true' ? factsIn : countedFacts;
    const facts = read(store, asked, asked.from, asked.to);
    const { items, next_cursor } = pageOf(
      facts,
      ({ occurred_at, record_id }) => `${occurred_at}|${record_id}`,
      fields,
    );
    return { items: items.map((fact) => recordView(store, fact)), next_cursor };
  });

  // Makes a handler from a change. The change is passed on as a function, so it runs only when
  // answers.once calls it, and its result becomes the answer.
  const write =
    <Sent extends object>(change: (uid: string, params: Params, fields: Fields<Sent>) => object) =>
    (request: FastifyRequest<InHall>) =>
      answers.once(request, () => change(request.uid, request.params, new Fields(request.body)));

  api.post(
    `${at}/:no/records`,
    write<NewDataCenterRecord>((uid, { no }, fields) =>
      recordView(store, addManualFact(service, uid, no, fields)),
    ),
  );
  api.put(
    `${at}/:no/records/:id`,
    write<RecordReplacement>((uid, { no, id }, fields) =>
      recordView(store, changeRecord(service, uid, no, id, fields)),
    ),
  );
  api.post(
    `${at}/:no/records/:id/actions/revoke`,
    write<RecordRevocation>((uid, { no, id }, fields) =>
      recordView(store, revokeRecord(service, uid, no, id, fields)),
    ),
  );

  api.get<InHall>(`${at}/:no/records/:id/history`, async ({ uid, params: { no, id }, query }) => {
    // Stricter than the list of records: this asks for a manager of the hall, not just for a
    // reader.
    hallManager(store, uid, no);
    const items = guildRows(store)
      .by.corrections.of(factOf(store, no, id).record_id)
      .map(({ last: _, record_id: __, ...correction }) => correction);
    return pageOf(
      items,
      ({ created_at, correction_id }) => `${created_at}|${correction_id}`,
      new Fields(query),
    );
  });

  // Settled hours

  api.get<InHall>(`${at}/:no/settled-hours/:id`, async ({ uid, params: { no, id } }) =>
    hourView(store, settledHour(store, uid, no, id)),
  );

  api.get<InHall>(`${at}/:no/settled-hours/:id/history`, async ({ uid, params: { no, id }, query }) => {
    // The result isn't needed, but this is the only call here that gets the uid, so access to the
    // history rests on it.
    settledHour(store, uid, no, id);
    const items = guildRows(store)
      .by.hourRevisions.of(`${no}|${id}`)
      .map(({ hour: _, ...revision }) => revision);
    // Revisions are numbers in text, and as text `10` would come before `9`. Filled up with zeros
    // to twenty digits they sort by value.
    return pageOf(items, ({ revision }) => revision.padStart(20, '0'), new Fields(query));
  });

  api.post(
    `${at}/:no/settled-hours/:id/corrections`,
    write<SettledHourCorrection>((uid, { no, id }, fields) =>
      hourView(store, correctSettledHour(service, uid, no, id, fields)),
    ),
  );
};
