/*
 * Reads a hall's settings and writes them section by section. Most writes wrap their data with
 * `updateEnvelope` or, for a single card type or statistic, with the child envelopes, which add
 * the item's own version to the base version. A caller therefore reads first, then writes with the
 * versions it got. These envelopes make a new request id on every call, so calling a method again
 * is a new write and not a repeat of the last.
 */
import type { ItemList, Version } from '../records/common';
import type {
  HallGroupSettings,
  HallManagedGroup,
  HallPublicFields,
  HallPublicSetting,
  HallQueueChanges,
  HallQueueCopy,
  HallQueueModeChange,
  HallSectionUpdate,
  HallSettingsOptions,
  HallStatisticTypeFields,
  HallTopCardSettings,
  HallTopCardSkin,
  HallTopCardSkinPage,
  HallTopCardTypeFields,
} from '../records/settings';
import { hallGroupPath, pathOf, writeBody } from './HallRequests';
import { HallRuntimeRequests } from './HallRuntimeRequests';

/**
 * Callers choose a page but not its size. Changing this number changes which skins a given page
 * number stands for.
 */
const SKINS_PER_PAGE = 20;

/** The settings of a hall. Each write names the version that it was based on. */
export class HallSettingsRequests extends HallRuntimeRequests {
  listManagedGroups(
    options: { queueModeEnabled?: boolean; page?: number; limit?: number; keyword?: string } = {},
  ): Promise<ItemList<HallManagedGroup>> {
    // Options go on without defaults, so `queueModeEnabled` has three states: true, false, and
    // undefined for no filter. This uses plain `get`, without the time limit of `getSoon`.
    const { queueModeEnabled, page, limit, keyword } = options;
    return this.get('hall/groups', {
      scope: 'managed',
      queue_mode_enabled: queueModeEnabled,
      page,
      limit,
      keyword,
    });
  }

  getSettings(groupNo: string): Promise<HallGroupSettings> {
    return this.getSoon(`${hallGroupPath(groupNo)}/settings`);
  }

  getPublicSetting(groupNo: string): Promise<HallPublicSetting> {
    return this.getSoon(`${hallGroupPath(groupNo)}/settings/public`);
  }

  getOptions(groupNo: string): Promise<HallSettingsOptions> {
    return this.getSoon(`${hallGroupPath(groupNo)}/settings/options`);
  }

  listTopCardSkins(groupNo: string, page = 1): Promise<HallTopCardSkinPage> {
    return this.get(`${hallGroupPath(groupNo)}/top-card-skins`, { page, page_size: SKINS_PER_PAGE });
  }

  /**
   * A skin is asked for by id and release together; the release goes in the query, not in the
   * path.
   */
  getTopCardSkin(groupNo: string, skinId: string, releaseVersion: Version): Promise<HallTopCardSkin> {
    const path = pathOf(`${hallGroupPath(groupNo)}/top-card-skins`, skinId);
    return this.get(path, { release_version: releaseVersion });
  }

  updatePublicSetting(
    groupNo: string,
    changes: Partial<HallPublicFields>,
    baseVersion: Version,
  ): Promise<HallPublicSetting> {
    // The changes sit under `changes`, apart from the version and request id, so a setting's name
    // can't clash with theirs.
    return this.put(`${hallGroupPath(groupNo)}/settings/public`, this.updateEnvelope(baseVersion, changes));
  }

  setQueueMode(
    groupNo: string,
    enabled: boolean,
    baseVersion: Version,
  ): Promise<HallSectionUpdate<'queue_mode'>> {
    // The switch has a path of its own beside `settings`, and its reply covers the `queue_mode`
    // section, not `queue`.
    return this.put(
      `${hallGroupPath(groupNo)}/mode`,
      this.updateEnvelope<HallQueueModeChange>(baseVersion, { enabled }),
    );
  }

  updateQueue(
    groupNo: string,
    changes: HallQueueChanges,
    baseVersion: Version,
  ): Promise<HallSectionUpdate<'queue'>> {
    return this.put(`${hallGroupPath(groupNo)}/settings/queue`, this.updateEnvelope(baseVersion, changes));
  }

  copyQueue(groupNo: string, copy: HallQueueCopy): Promise<HallSectionUpdate<'queue'>> {
    // Uses `writeBody` and not an envelope: the fields of `copy` lie at the top level, and there
    // is no separate argument for a base version.
    return this.post(`${hallGroupPath(groupNo)}/settings/queue/copy`, writeBody(copy));
  }

  /**
   * The type leaves out `version` and `types`: the version goes in as `baseVersion`, and card
   * types are changed through their own methods.
   */
  updateTopCard(
    groupNo: string,
    changes: Partial<Omit<HallTopCardSettings, 'version' | 'types'>>,
    baseVersion: Version,
  ): Promise<HallSectionUpdate<'top_card'>> {
    const path = `${hallGroupPath(groupNo)}/settings/top-card`;
    return this.put(path, this.updateEnvelope(baseVersion, changes));
  }

  createTopType(
    groupNo: string,
    fields: HallTopCardTypeFields,
    baseVersion: Version,
  ): Promise<HallSectionUpdate<'top_card'>> {
    // A new type has no version yet, so the base version is the only one sent.
    return this.post(`${hallGroupPath(groupNo)}/top-card/types`, this.updateEnvelope(baseVersion, fields));
  }

  updateTopType(
    groupNo: string,
    typeId: string,
    changes: Partial<HallTopCardTypeFields>,
    baseVersion: Version,
    itemVersion: Version,
  ): Promise<HallSectionUpdate<'top_card'>> {
    // With base version 7 and item version 3 the body holds `base_version` 7, `item_version` 3 and
    // the fields under `changes`. The base version comes first in the arguments; swapping the two
    // still compiles.
    return this.put(
      topTypePath(groupNo, typeId),
      this.childUpdateEnvelope(baseVersion, itemVersion, changes),
    );
  }

  deleteTopType(
    groupNo: string,
    typeId: string,
    baseVersion: Version,
    itemVersion: Version,
  ): Promise<HallSectionUpdate<'top_card'>> {
    // Carries both versions, as an update does, but no `changes`.
    return this.delete(topTypePath(groupNo, typeId), this.childDeleteRequest(baseVersion, itemVersion));
  }

  createStatistic(
    groupNo: string,
    fields: Partial<HallStatisticTypeFields>,
    baseVersion: Version,
  ): Promise<HallSectionUpdate<'report'>> {
    // Statistic types follow the pattern of card types: creating names the base version, while
    // updating and deleting name the item's as well.
    const path = `${hallGroupPath(groupNo)}/report/statistic-types`;
    return this.post(path, this.updateEnvelope(baseVersion, fields));
  }

  updateStatistic(
    groupNo: string,
    typeId: string,
    changes: Partial<HallStatisticTypeFields>,
    baseVersion: Version,
    itemVersion: Version,
  ): Promise<HallSectionUpdate<'report'>> {
    return this.put(
      statisticPath(groupNo, typeId),
      this.childUpdateEnvelope(baseVersion, itemVersion, changes),
    );
  }

  deleteStatistic(
    groupNo: string,
    typeId: string,
    baseVersion: Version,
    itemVersion: Version,
  ): Promise<HallSectionUpdate<'report'>> {
    return this.delete(statisticPath(groupNo, typeId), this.childDeleteRequest(baseVersion, itemVersion));
  }
}

/**
 * Card types lie under `top-card`, not under `settings/top-card`, where `updateTopCard` writes.
 */
function topTypePath(groupNo: string, typeId: string): string {
  return pathOf(`${hallGroupPath(groupNo)}/top-card/types`, typeId);
}

function statisticPath(groupNo: string, typeId: string): string {
  return pathOf(`${hallGroupPath(groupNo)}/report/statistic-types`, typeId);
}
