/*
 * Reads and changes the settings of a hall, each part under a version of its own. A write compares
 * the version that the client saw with the stored one through `expectBase`, checks the content,
 * stores it and takes a new version from `store.next()`. Writes enter through `managed`; those of
 * top cards then go through `topCard` and those of statistic types through `report`, which raise
 * the version of the whole part. Apart from the public settings, a write answers with `changed`,
 * which reads the stored part back.
 */
import type { FastifyRequest } from 'fastify';
import type { HallBased, HallItemBased, HallUpdate } from '../../../src/hall/core/records/common.ts';
import type {
  HallManagedGroup,
  HallQueueChanges,
  HallQueueCopy,
  HallQueueModeChange,
  HallQueueRuleGroup,
} from '../../../src/hall/core/records/settings.ts';
import { Fields } from '../../http/fields.ts';
import type { Routes } from '../../http/server.ts';
import { groupKey } from '../../store/channels.ts';
import { hallManager, hallMember, invalid, missing } from '../access.ts';
import {
  checkedFields,
  checkedStatisticType,
  checkedTaskValues,
  checkedTopType,
  checkPublishTimes,
  checkRoom,
} from '../checks.ts';
import { replan, startHall } from '../clock.ts';
import { hallOptions } from '../defaults.ts';
import { stopHall } from '../PlaceList.ts';
import { type Hall, hallRows } from '../rows.ts';
import { endDeleted } from '../schedules.ts';
import {
  changeHall,
  expectBase,
  hallOf,
  ownHall,
  publicView,
  sections,
  settingsView,
  statisticTypesOf,
  taskValues,
  topTypesOf,
} from '../settings.ts';
import { tellRuntime } from '../signals.ts';
import { skins } from '../skins.ts';

type WithNo = { Params: { no: string } };
type Managed = FastifyRequest<{ Params: { no: string; type?: string } }>;

/**
 * The parts of a hall's row that a queue write or a copy may touch. Both go through this list and
 * not through what was sent, so unknown names are passed over and repeated ones count once.
 */
const RULE_GROUPS: HallQueueRuleGroup[] = ['publish_insert', 'repair_queue', 'other'];

export const settingsRoutes: Routes = (api, service) => {
  const { store, answers, events } = service;
  const rows = hallRows(store);

  api.get<WithNo>('/hall/groups/:no/settings', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return settingsView(store, uid, no);
  });

  api.get<WithNo>('/hall/groups/:no/settings/public', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return publicView(store, uid, no);
  });

  api.get<WithNo>('/hall/groups/:no/settings/options', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return hallOptions;
  });

  /** A write of owner or managers. `type` is the id at the end of some paths. */
  const managed =
    <Sent extends object = HallUpdate<object>>(
      write: (no: string, fields: Fields<Sent>, request: { uid: string; type: string }) => object,
    ) =>
    (request: Managed) =>
      answers.once(request, () => {
        const { uid, params, body } = request;
        // Covers only the hall in the path. A handler that takes another hall from the body has to
        // check that one itself, as the copy does.
        hallManager(store, uid, params.no);
        return write(params.no, new Fields(body), { uid, type: params.type ?? '' });
      });

  api.put(
    '/hall/groups/:no/settings/public',
    managed((no, fields, { uid }) => {
      const before = hallOf(store, no).public;
      expectBase(before.version, fields.any('base_version'));
      const changes = checkedFields(fields.any('changes'), before);
      // Comes after the checks and before the patch, because a hall that still lives on the
      // defaults has no row.
      ownHall(store, no);
      // The row and the event carry the same text: if `store.next()` gives 42, both say "42". In
      // the patch `version` stands last, so neither the old one nor one among the changes can
      // replace it.
      const version = String(store.next());
      rows.halls.patch(no, { public: { ...before, ...changes, version } });
      const param = { schema_version: 1, group_no: no, version };
      events.command({ group: no }, { channel: groupKey(no), cmd: 'hallGroupPublicSettingsUpdated', param });
      return publicView(store, uid, no);
    }),
  );

  /** The parts of the settings that a write of `section` answers with. */
  const changed = <Section extends 'queue_mode' | 'queue' | 'top_card' | 'report'>(
    no: string,
    section: Section,
  ) => {
    // Reads the settings anew, so it must be called after the write. For "queue" the answer is `{
    // config_version, updated_at, queue }`.
    const { config_version, updated_at, ...rest } = sections(store, no);
    return { config_version, updated_at, [section]: rest[section] };
  };

  api.put(
    '/hall/groups/:no/mode',
    managed<HallUpdate<HallQueueModeChange>>((no, fields) => {
      const { mode } = hallOf(store, no);
      expectBase(mode.version, fields.any('base_version'));
      const enabled = fields.inner('changes').any('enabled');
      // Only a real boolean passes: a missing value, 1 or "true" is refused before anything starts
      // or stops.
      if (typeof enabled !== 'boolean') throw invalid('设置内容不符合要求');
      if (enabled) startHall(service, no);
      else {
        stopHall(service, no);
        endDeleted(service, no);
      }
      // The new mode is stored after the start or stop and before `replan` and `tellRuntime`, so
      // that these two find it in the row. A request that repeats the present mode takes the same
      // way and gets a new version too.
      changeHall(service, no, { mode: { enabled, version: String(store.next()) } });
      replan(service, no);
      tellRuntime(service, no);
      return changed(no, 'queue_mode');
    }),
  );

  api.put(
    '/hall/groups/:no/settings/queue',
    managed<HallUpdate<HallQueueChanges>>((no, fields) => {
      const hall = hallOf(store, no);
      expectBase(hall.queue_version, fields.any('base_version'));
      const changes = fields.inner('changes');
      const values = changes.inner('publish_insert').any('task_assignment');
      // Undefined means that no task values were sent; their row is then left as it is.
      const assignment = values === undefined ? undefined : checkedTaskValues(values);
      const next: Partial<Hall> = {};
      for (const group of RULE_GROUPS) {
        // Spreading an absent group gives an empty object, which is skipped below. The task values
        // are taken out because they have their own row: changes with nothing but
        // `task_assignment` leave `rest` and `next` empty, and only that row gets new values.
        const { task_assignment, ...rest } = { ...(changes.any(group) as Record<string, unknown>) };
        if (!Object.keys(rest).length) continue;
        // The stored group lies underneath, so fields that weren't sent keep their values when the
        // whole group is replaced.
        Object.assign(next, { [group]: { ...hall[group], ...checkedFields(rest, hall[group]) } });
      }
      // Looks at the merged group, since one changed time has to fit the stored ones that weren't
      // sent.
      if (next.publish_insert) checkPublishTimes(next.publish_insert);
      if (!assignment && !Object.keys(next).length) throw invalid('没有可以保存的设置');
      // First write of this handler: the checks above throw while both rows are still untouched.
      if (assignment) rows.taskValues.put(no, assignment);
      // The version rises even if only task values changed. They lie in another row, but clients
      // guard them with this same version.
      changeHall(service, no, { ...next, queue_version: String(store.next()) });
      replan(service, no);
      return changed(no, 'queue');
    }),
  );

  api.post(
    '/hall/groups/:no/settings/queue/copy',
    managed<HallQueueCopy>((no, fields, { uid }) => {
      const from = fields.text('source_group_no');
      // `managed` has checked the target only; the user must manage the source as well.
      hallManager(store, uid, from);
      const source = hallOf(store, from);
      // Two versions are compared: the source must still have the rules that the user saw, and the
      // target must not have changed meanwhile.
      expectBase(source.queue_version, fields.any('source_version'));
      expectBase(hallOf(store, no).queue_version, fields.any('target_base_version'));
      const groups = RULE_GROUPS.filter((group) => fields.texts('rule_groups').includes(group));
      if (!groups.length || from === no) throw invalid('请选择要引用的规则');
      // These rules are spread over two rows. Without this line the target would get the new rules
      // but keep its old task values.
      if (groups.includes('publish_insert')) rows.taskValues.put(no, taskValues(store, from));
      // The chosen groups replace those of the target whole, unlike the field-by-field merge of a
      // queue write; groups not chosen stay.
      changeHall(service, no, {
        ...Object.fromEntries(groups.map((group) => [group, source[group]])),
        queue_version: String(store.next()),
      });
      replan(service, no);
      return changed(no, 'queue');
    }),
  );

  /** The groups whose rules the user may copy. */
  api.get('/hall/groups', async ({ uid, query }) => {
    const fields = new Fields(query);
    // Without a keyword this is an empty text, which every name includes, so nothing is filtered
    // out.
    const keyword = fields.text('keyword', '').trim().toLowerCase();
    const page = Math.max(1, fields.int('page', 1));
    // Held between 1 and 100: a limit of 0 becomes 1, and 500 becomes 100.
    const limit = Math.min(Math.max(1, fields.int('limit', 100)), 100);
    // Groups that are gone or in which the user has no role drop out first, so the later steps
    // read the hall and name of the remaining ones only.
    const found: HallManagedGroup[] = [...store.groupsOf(uid)]
      .filter((no) => store.member(no, uid)?.role && !store.groups.get(no)?.gone)
      .filter((no) => fields.text('queue_mode_enabled', '') !== 'true' || hallOf(store, no).mode.enabled)
      .map((no) => ({
        group_no: no,
        name: store.groups.get(no)!.name,
        avatar: `groups/${encodeURIComponent(no)}/avatar`,
        queue_version: hallOf(store, no).queue_version,
      }))
      .filter((group) => group.name.toLowerCase().includes(keyword) || group.group_no.includes(keyword));
    // Page 2 with a limit of 100 takes the entries 100 to 199. A page past the end is an empty
    // list.
    return { items: found.slice((page - 1) * limit, page * limit) };
  });

  // Top cards

  const topCard = (no: string, fields: Fields<HallBased>, check: () => void, write: () => void) => {
    const { top_card } = hallOf(store, no);
    expectBase(top_card.version, fields.any('base_version'));
    // Runs after the version is compared and before the first write, so a throw here leaves the
    // hall unchanged.
    check();
    ownHall(store, no);
    write();
    const version = String(store.next());
    // The top card is read again because `write` may just have patched it; spreading the one from
    // the start would undo that patch.
    changeHall(service, no, { top_card: { ...hallOf(store, no).top_card, version } });
    return changed(no, 'top_card');
  };

  api.put(
    '/hall/groups/:no/settings/top-card',
    managed((no, fields) => {
      const before = hallOf(store, no).top_card;
      // Called twice: first as the check, with its result dropped, then inside the write for the
      // values.
      const changes = () => checkedFields(fields.any('changes'), before);
      return topCard(no, fields, changes, () =>
        rows.halls.patch(no, { top_card: { ...before, ...changes() } }),
      );
    }),
  );

  const typeOf = (no: string, type_id: string, fields: Fields<HallItemBased>) => {
    const type = topTypesOf(store, no).find((one) => one.type_id === type_id);
    if (!type) throw missing('置顶卡类型不存在');
    // The item has a version besides that of the whole section, which `topCard` compares with
    // `base_version`.
    expectBase(type.version, fields.any('item_version'));
    return type;
  };
  // The values of the enabled task options, which `checkedTopType` gets to judge the weight of a
  // card type.
  const weightsOf = (no: string) =>
    taskValues(store, no)
      .items.filter(({ enabled }) => enabled)
      .map(({ value }) => value);
  const releaseOf = (skin_id: string) => {
    const skin = skins.find((one) => one.skin_id === skin_id);
    // A type may go without a skin, so only an id that was given has to be found.
    if (skin_id && !skin) throw invalid('皮肤不存在或已下架');
    return skin?.release_version ?? '';
  };

  api.post(
    '/hall/groups/:no/top-card/types',
    managed((no, fields) => {
      const changes = checkedTopType(fields.any('changes'), weightsOf(no));
      const effect_skin_release_version = releaseOf(changes.effect_skin_id);
      const type_id = `top_${store.next()}`;
      // One number serves as id and version: 42 gives the id "top_42", and cutting off the four
      // characters of "top_" gives the version "42".
      const type = { ...changes, type_id, group_no: no, kind: '', version: type_id.slice(4) };
      // Passed as a function so that the types are counted inside `topCard`, just before the
      // write.
      const room = () => checkRoom(topTypesOf(store, no).length, 'top_card_types');
      return topCard(no, fields, room, () =>
        rows.topTypes.put(`${no}|${type_id}`, { ...type, effect_skin_release_version }),
      );
    }),
  );

  api.put(
    '/hall/groups/:no/top-card/types/:type',
    managed<HallUpdate<object> & HallItemBased>((no, fields, { type: type_id }) => {
      const before = typeOf(no, type_id, fields);
      // The present weight is added to the list, so a type can still be edited after the task
      // option with that value was disabled.
      const changes = checkedTopType(fields.any('changes'), [...weightsOf(no), before.weight]);
      const kept = changes.effect_skin_id === before.effect_skin_id;
      // An unchanged skin keeps its stored release without a lookup. A type whose skin has left
      // `skins` can thus still be renamed, and its release doesn't move along unasked.
      const release = kept ? before.effect_skin_release_version : releaseOf(changes.effect_skin_id);
      const next = { ...changes, effect_skin_release_version: release, version: String(store.next()) };
      // Nothing is left to check here: item, content and skin were checked above, before `topCard`
      // compares the section's version.
      const nothing = () => {};
      return topCard(no, fields, nothing, () => rows.topTypes.patch(`${no}|${type_id}`, next));
    }),
  );

  api.delete(
    '/hall/groups/:no/top-card/types/:type',
    managed<HallItemBased>((no, fields, { type: type_id }) => {
      // Called for its throws alone; the type it returns isn't used.
      const check = () => typeOf(no, type_id, fields);
      return topCard(no, fields, check, () => rows.topTypes.delete(`${no}|${type_id}`));
    }),
  );

  api.get<WithNo>('/hall/groups/:no/top-card-skins', async ({ uid, params: { no }, query }) => {
    hallMember(store, uid, no);
    const fields = new Fields(query);
    const page_size = Math.min(Math.max(1, fields.int('page_size', 20)), 100);
    // Page 3 with a size of 20 starts at 40. Page and size are both raised to at least 1, so the
    // start is never negative.
    const start = (Math.max(1, fields.int('page', 1)) - 1) * page_size;
    return { items: skins.slice(start, start + page_size), total: skins.length, page_size };
  });

  api.get<{ Params: { no: string; skin: string } }>(
    '/hall/groups/:no/top-card-skins/:skin',
    async ({ uid, params }) => {
      hallMember(store, uid, params.no);
      const skin = skins.find((one) => one.skin_id === params.skin);
      if (!skin) throw missing('皮肤不存在或已下架');
      return skin;
    },
  );

  // What members report

  const report = (no: string, fields: Fields<HallBased>, write: () => void) => {
    expectBase(hallOf(store, no).report_version, fields.any('base_version'));
    // The callbacks do their own checks before they write. If one throws, the version below isn't
    // raised.
    write();
    changeHall(service, no, { report_version: String(store.next()) });
    return changed(no, 'report');
  };
  // Read-only types are left out, so changing or deleting one ends as "not found", and they take
  // up no room in the limit.
  const ownTypes = (no: string) => statisticTypesOf(store, no).filter((type) => !type.read_only);
  const statisticOf = (no: string, type_id: string, fields: Fields<HallItemBased>) => {
    const type = ownTypes(no).find((one) => one.type_id === type_id);
    if (!type) throw missing('报备统计项不存在');
    expectBase(type.version, fields.any('item_version'));
    return type;
  };

  api.post(
    '/hall/groups/:no/report/statistic-types',
    managed((no, fields) => {
      return report(no, fields, () => {
        const others = ownTypes(no);
        checkRoom(others.length, 'statistic_types');
        const changes = checkedStatisticType(fields.any('changes'), others);
        // The number goes into key, id and version alike. The new type is sorted last: orders 1
        // and 3 give 4, the first type gets 1, and a type without an order counts as 0.
        const number = store.next();
        rows.statisticTypes.put(`${no}|stat_${number}`, {
          ...changes,
          enabled: true,
          type_id: `stat_${number}`,
          group_no: no,
          version: String(number),
          sort_order: Math.max(0, ...others.map(({ sort_order = 0 }) => sort_order)) + 1,
        });
      });
    }),
  );

  api.put(
    '/hall/groups/:no/report/statistic-types/:type',
    managed<HallUpdate<object> & HallItemBased>((no, fields, { type: type_id }) => {
      return report(no, fields, () => {
        const before = statisticOf(no, type_id, fields);
        // Compares objects, not ids, so both calls of `ownTypes` must hand out the same row
        // object; otherwise the type would be counted among its own others.
        const others = ownTypes(no).filter((type) => type !== before);
        const changes = checkedStatisticType(fields.any('changes'), others, before);
        rows.statisticTypes.patch(`${no}|${type_id}`, { ...changes, version: String(store.next()) });
      });
    }),
  );

  api.delete(
    '/hall/groups/:no/report/statistic-types/:type',
    managed<HallItemBased>((no, fields, { type: type_id }) => {
      return report(no, fields, () => {
        // Refuses an unknown type or an outdated item version before the row is deleted.
        statisticOf(no, type_id, fields);
        rows.statisticTypes.delete(`${no}|${type_id}`);
      });
    }),
  );
};
