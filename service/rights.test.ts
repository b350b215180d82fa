/*
 * Calls each address of a group as a stranger and as a plain member, then ends the group and calls
 * them all again as its owner, and compares who got through with the lists kept here. The
 * addresses come from the running service and not from the lists, so one that was added or removed
 * shows up as a difference. Before that, othersThings collects ids of things that exist and belong
 * to others, because only then does a refusal say something about rights. The bodies are rough on
 * purpose of covering many addresses: an answer that complains about the input counts as having
 * got through.
 */
import { expect, it } from 'vitest';
import type { CursorPage } from '../src/hall/core/records/common.ts';
import type { ReportFeedItem } from '../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext } from '../src/hall/core/records/runtime.ts';
import { EVENING } from './hall/sampleHalls.ts';
import { startTestService, type TestService } from './testing/startTestService.ts';

/** Who gets an answer at the addresses of a group. A new one fails until it stands in one of these lists. */
const rights = {
  anybody: ['DELETE hall/favorite-groups/:no', 'GET groups/:id/avatar', 'POST groups/:no/exit'],
  members: [
    'GET groups/:no/members',
    'GET groups/:no/membersync',
    'GET groups/:no/qrcode',
    'GET hall/data-center/groups/:no/filter-options',
    'GET hall/data-center/groups/:no/metric-definitions',
    'GET hall/groups/:no/benefit-rule-options',
    'GET hall/groups/:no/benefit-rules',
    'GET hall/groups/:no/gear-schedules',
    'GET hall/groups/:no/guild/assets/:id',
    'GET hall/groups/:no/overview',
    'GET hall/groups/:no/profile',
    'GET hall/groups/:no/profile/options',
    'GET hall/groups/:no/report-submissions',
    'GET hall/groups/:no/runtime-context',
    'GET hall/groups/:no/settings',
    'GET hall/groups/:no/settings/options',
    'GET hall/groups/:no/settings/public',
    'GET hall/groups/:no/tasks/mine',
    'GET hall/groups/:no/tasks/mine/progress-records',
    'GET hall/groups/:no/thanks',
    'GET hall/groups/:no/top-card-skins',
    'GET hall/groups/:no/top-card-skins/:skin',
    'GET hall/groups/:no/top-cards/mine',
    'POST groups/:no/members',
    'POST hall/groups/:no/away-sessions',
    'POST hall/groups/:no/queue-cycles/:cycle/actions/buy-slot',
    'POST hall/groups/:no/queue-cycles/:cycle/actions/insert',
    'POST hall/groups/:no/queue-cycles/:cycle/memberships',
    'POST hall/groups/:no/queue-cycles/:cycle/memberships/:id/actions/fight',
    'POST hall/groups/:no/report-assets',
    'POST hall/groups/:no/report-submissions',
    'POST hall/groups/:no/tasks/mine/actions/progress',
    'PUT groups/:no/setting',
    'PUT hall/favorite-groups/:no',
  ],
  /** Only for managers, or about everybody, or somebody else's: plain members are refused. */
  managers: [
    'DELETE groups/:no/disband',
    'DELETE groups/:no/managers',
    'DELETE groups/:no/members',
    'DELETE hall/groups/:no/gear-schedules/:id',
    'DELETE hall/groups/:no/queue-cycles/:cycle/memberships/:id',
    'DELETE hall/groups/:no/report-assets/:id',
    'DELETE hall/groups/:no/report/statistic-types/:type',
    'DELETE hall/groups/:no/top-card/types/:type',
    'DELETE hall/groups/:no/top-cards',
    'DELETE hall/groups/:no/top-cards/:id',
    'GET groups/:no/member/h5confirm',
    'GET hall/data-center/groups/:no/daily-details',
    'GET hall/data-center/groups/:no/export',
    'GET hall/data-center/groups/:no/records',
    'GET hall/data-center/groups/:no/records/:id/history',
    'GET hall/data-center/groups/:no/settled-hours/:id',
    'GET hall/data-center/groups/:no/settled-hours/:id/history',
    'GET hall/data-center/groups/:no/summaries',
    'GET hall/finance/groups/:no/settlements',
    'GET hall/finance/groups/:no/settlements/export',
    'GET hall/finance/groups/:no/settlements/history',
    'GET hall/finance/groups/:no/windows/:id',
    'GET hall/finance/groups/:no/windows/:id/export',
    'GET hall/finance/groups/:no/windows/:id/history',
    'GET hall/groups/:no/benefit-rule-source-library',
    'GET hall/groups/:no/benefit-rule-source-library/:type/:id',
    'GET hall/groups/:no/report-assets/:id/content',
    'GET hall/groups/:no/reports',
    'GET hall/groups/:no/top-cards',
    'POST groups/:no/avatar',
    'POST groups/:no/blacklist/add',
    'POST groups/:no/blacklist/remove',
    'POST groups/:no/managers',
    'POST groups/:no/transfer/:uid',
    'POST hall/data-center/groups/:no/records',
    'POST hall/data-center/groups/:no/records/:id/actions/revoke',
    'POST hall/data-center/groups/:no/settled-hours/:id/corrections',
    'POST hall/finance/groups/:no/settlements/recalculate',
    'POST hall/finance/groups/:no/windows/:id/recalculate',
    'POST hall/groups/:no/away-sessions/:id/actions/return',
    'POST hall/groups/:no/benefit-rule-templates',
    'POST hall/groups/:no/benefit-rules/actions/apply-source',
    'POST hall/groups/:no/gears',
    'POST hall/groups/:no/queue-cycles/:cycle/actions/clear',
    'POST hall/groups/:no/queue-cycles/:cycle/actions/remind',
    'POST hall/groups/:no/queue-cycles/:cycle/actions/requeue',
    'POST hall/groups/:no/queue-cycles/:cycle/memberships/:id/actions/transfer',
    'POST hall/groups/:no/queue-cycles/:cycle/memberships/:id/actions/upgrade-task',
    'POST hall/groups/:no/report-submissions/:id/actions/revoke',
    'POST hall/groups/:no/report/statistic-types',
    'POST hall/groups/:no/reports/:id/actions/return',
    'POST hall/groups/:no/reports/:id/actions/revoke',
    'POST hall/groups/:no/settings/queue/copy',
    'POST hall/groups/:no/tasks/:id/actions/help',
    'POST hall/groups/:no/tasks/mine/progress-records/:id/actions/revoke',
    'POST hall/groups/:no/thanks',
    'POST hall/groups/:no/thanks/:id/activate',
    'POST hall/groups/:no/top-card/types',
    'POST hall/groups/:no/top-cards/:id/actions/use',
    'POST hall/groups/:no/top-cards/grants',
    'PUT groups/:no',
    'PUT groups/:no/members/:uid',
    'PUT hall/data-center/groups/:no/records/:id',
    'PUT hall/groups/:no/benefit-rules',
    'PUT hall/groups/:no/gear-schedules/:id',
    'PUT hall/groups/:no/mode',
    'PUT hall/groups/:no/profile',
    'PUT hall/groups/:no/report/statistic-types/:type',
    'PUT hall/groups/:no/reports/:id',
    'PUT hall/groups/:no/settings/public',
    'PUT hall/groups/:no/settings/queue',
    'PUT hall/groups/:no/settings/top-card',
    'PUT hall/groups/:no/top-card/types/:type',
  ],
};

/** What is left to whoever has ended a group: to read what is still to be paid, and what is their own. */
const afterEnding = [
  ...rights.anybody,
  'DELETE hall/groups/:no/report-assets/:id',
  'GET hall/data-center/groups/:no/daily-details',
  'GET hall/data-center/groups/:no/export',
  'GET hall/data-center/groups/:no/filter-options',
  'GET hall/data-center/groups/:no/metric-definitions',
  'GET hall/data-center/groups/:no/records',
  'GET hall/data-center/groups/:no/summaries',
  'GET hall/finance/groups/:no/settlements',
  'GET hall/finance/groups/:no/settlements/export',
  'GET hall/finance/groups/:no/settlements/history',
  'GET hall/finance/groups/:no/windows/:id',
  'GET hall/finance/groups/:no/windows/:id/export',
  'GET hall/finance/groups/:no/windows/:id/history',
];

/** What the addresses name beside the group: all of it is there, and belongs to other members than `uid`. */
async function othersThings(service: TestService, uid: string) {
  // The manager can read what concerns everybody, the singer has task records, cards and thanks to
  // borrow, and the third goes away, so that there is an away session to name.
  const [manager, singer, away] = await Promise.all([
    service.login('江晚'),
    service.login('知夏'),
    service.login('小满'),
  ]);
  const hall = `hall/groups/${EVENING}`;
  const [context, reports, mine, cards, thanks, skins, profile, left] = await Promise.all([
    manager.ask<HallCycleRuntimeContext>('GET', `${hall}/runtime-context`),
    manager.ask<CursorPage<ReportFeedItem>>('GET', `${hall}/report-submissions?limit=100`),
    singer.ask('GET', `${hall}/tasks/mine`),
    singer.ask('GET', `${hall}/top-cards/mine`),
    singer.ask('GET', `${hall}/thanks`),
    manager.ask('GET', `${hall}/top-card-skins`),
    manager.ask('GET', `${hall}/profile`),
    away.ask('POST', `${hall}/away-sessions`, { request_id: 'away' }),
  ]);
  // This and the other exclamation marks rest on the samples. If one of the things is missing
  // there, the helper usually fails before a single address has been tried.
  const cycle = context.body.booking_binding!.cycle!;
  // Somebody else's place in the queue, since acting on one's own could be allowed and would put
  // the address in the wrong list.
  const place = cycle.memberships.find((one) => one.uid !== uid)!;
  const { items } = reports.body;
  // The report must have a picture, whose id is needed as well, and must not name the plain
  // member, who could otherwise see it and open that picture. Rows of the old form have no
  // submission and drop out.
  const report = items
    .flatMap(({ submission }) => submission ?? [])
    .find(({ images, member_uids }) => images.length && !member_uids.includes(uid))!;
  // The keys are the parts of a path that stand before a placeholder, because isRefused looks them
  // up that way: report-assets/:id is filled from the entry report-assets. The key guild/assets
  // covers two parts, as the pattern there does.
  const ids: Record<string, string> = {
    'queue-cycles': cycle.cycle_id,
    memberships: place.membership_id,
    tasks: place.task!.task_id,
    'progress-records': mine.body.progress_records[0].progress_id,
    'top-cards': cards.body.items[0].card_id,
    'top-card-skins': skins.body.items[0].skin_id,
    'away-sessions': left.body.away_id,
    thanks: thanks.body.pending[0].id,
    'report-submissions': report.report_id,
    'report-assets': report.images[0]!.asset_id,
    reports: items.find(({ legacy }) => legacy && legacy.uid !== uid)!.legacy!.report_id,
    'guild/assets': profile.body.guild.logo_asset_id,
  };
  const { version } = place;
  // The present versions of the queue and of the place, under the different names that requests
  // use for them. With outdated ones an address could answer with a conflict, which would count as
  // getting through.
  const versions = {
    expected_version: cycle.queue_version,
    membership_version: version,
    source_membership_version: version,
    target_membership_version: version,
  };
  // One body serves for all addresses, so it holds fields that many of them have no use for.
  return { ids, body: { ...versions, target_uid: uid, task_key: 'none', membership_ids: [], all: true } };
}

it('strangers, plain members and whoever has ended the group get no further than they may at any address of a group', async () => {
  // The samples are laid out around the time of the start, so a fixed evening moment gives the
  // same rounds on each run, with one going on from which a queue can be read.
  const service = await startTestService({
    samples: ['hall', 'hallHistory', 'reports', 'guild', 'finance'],
    startAt: Date.parse('2026-11-18T20:08:00+08:00'),
  });
  try {
    const [stranger, member] = await Promise.all([service.login('陆沉'), service.login('白榆')]);
    // The things must belong to others than the plain member. For the stranger this needs no care,
    // as the addresses for members are closed to them anyway.
    const { ids, body } = await othersThings(service, member.uid);
    const found: typeof rights = { anybody: [], members: [], managers: [] };
    // HEAD routes are left out, and an address belongs to a group when a placeholder follows
    // groups/ directly. The hyphen in favorite-groups is a word boundary, so that one is found
    // too, while hall/batch/reports is not.
    const routes = service.control.routes.filter((route) => /^(?!HEAD).*\bgroups\/:/.test(route)).sort();
    const isRefused = async (route: string, { token, uid }: { token: string; uid: string }) => {
      const [method, path] = route.split(' ') as [string, string];
      // The group's placeholder is filled first, whatever it is called, and then the others by the
      // part in front of them. A part without an id keeps its placeholder: windows/:id goes out as
      // it stands, colon included, which matters for the 404 below.
      const address = path
        .replace(/\bgroups\/:\w+/, `groups/${EVENING}`)
        .replace(/(guild\/assets|[\w-]+)\/:\w+/g, (named, kind) =>
          ids[kind] ? `${kind}/${ids[kind]}` : named,
        );
      // Made from the person and the place of the route in the list, so no two of these requests
      // share one.
      const request_id = `${uid}-${routes.indexOf(route)}`;
      // Asking for scope=all matters for the list of old reports, which gives plain members their
      // own without it. They would then get an answer, and the address would move from managers to
      // members.
      const reply = await fetch(`${service.address}/api/v1/${address}?scope=all`, {
        method,
        headers: { token, 'content-type': 'application/json' },
        body: method === 'GET' ? undefined : JSON.stringify({ ...body, request_id }),
      });
      const text = await reply.text();
      // What isn't there at all says nothing about rights.
      const isHidden = reply.status === 404 && !address.includes(':');
      // A refusal may come with another status than 403, so the beginning of the message is read
      // as well: not in this group, no such group, or a sentence that starts with "only".
      // Rewording such a message, or putting another field before msg, changes what is recognized
      // here.
      const isRefusal = /^\{"msg":"(你不在该群聊中|群聊不存在|只有|只能)/.test(text);
      // Whatever else comes back counts as let through, be it a success, a complaint about the
      // body or a 404 at an address that still has a placeholder in it.
      return reply.status === 403 || isHidden || isRefusal;
    };
    // Whoever has left would be refused from then on.
    const isExit = (route: string) => Number(route.endsWith('/exit'));
    for (const route of routes.toSorted((a, b) => isExit(a) - isExit(b))) {
      // One after the other and not at once, because many of these calls change the group when
      // they succeed. The stranger goes first.
      const refused = [await isRefused(route, stranger), await isRefused(route, member)];
      // Refused to both means managers, refused to the stranger alone means members. What the
      // stranger may do is open to anybody, whatever the member was told.
      found[refused[0] ? (refused[1] ? 'managers' : 'members') : 'anybody'].push(route);
    }
    // The order counts in this comparison. The routes were sorted before, so a new line in the
    // lists has to go to its sorted place.
    expect(found).toEqual(rights);

    const owner = await service.login('阿鹿');
    // The group is really ended here, so this has to come after the comparison above, and nothing
    // below can count on a living group.
    await owner.ask('DELETE', `groups/${EVENING}/disband`);
    const left: string[] = [];
    // The ids collected at the start are used again. The owner has a uid of their own, so the
    // request ids differ from those of the first two rounds.
    for (const route of routes) if (!(await isRefused(route, owner))) left.push(route);
    // The expected list begins with the addresses for anybody and isn't in order as a whole, so it
    // is sorted first, while what was found follows the sorted routes.
    expect(left).toEqual(afterEnding.sort());
  } finally {
    // Runs after a failed comparison too, so the service doesn't outlive its test.
    await service.stop();
  }
});
