/*
 * Keeps what a hall says about itself and derives the views that the routes send. A group without
 * a stored row reads as a blank profile, so reading writes nothing. The guild is worked out anew
 * on each read, from the room's guild_id or from the group's owner, and can therefore change while
 * the room row stays the same. Changes go through changeRoom, which checks the caller, the base
 * version and the choices before it stores anything.
 */
import { GroupRole } from '../../src/base/Service/Const.ts';
import type { HallUpdate } from '../../src/hall/core/records/common.ts';
import type {
  HallPlatform,
  HallRoomType,
  RoomProfile,
  RoomProfileChanges,
  RoomProfileOptions,
} from '../../src/hall/core/records/guild.ts';
import { hallManager, hallMember, invalid } from '../hall/access.ts';
import { tellMetadata } from '../hall/signals.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { type Certification, type Guild, guildRows, type Room } from './rows.ts';

/** How a hall presents itself: where it is to be found, and whose it is. */

export const PLATFORM_FOLDER = 'preview/hall/platforms';

/**
 * The icon path follows from the code: "xingyu" gives file/preview/hall/platforms/xingyu.png.
 * Rooms store the code, so renaming one here would leave them with a platform that roomView can't
 * find and shows as null.
 */
const builtInPlatforms: HallPlatform[] = [
  { code: 'xingyu', display_name: '星语', room_id_label: '星语号' },
  { code: 'huisheng', display_name: '回声', room_id_label: '房间号' },
].map((platform) => ({ ...platform, icon_url: `file/${PLATFORM_FOLDER}/${platform.code}.png` }));

const roomTypes: HallRoomType[] = [
  { code: 'entertainment', display_name: '娱乐厅' },
  { code: 'female', display_name: '女神厅' },
  { code: 'male', display_name: '男神厅' },
  { code: 'order', display_name: '点单厅' },
  { code: 'social', display_name: '交友厅' },
  { code: 'song', display_name: '点唱厅' },
];

export function roomOptions(store: Store): RoomProfileOptions {
  return { platforms: [...builtInPlatforms, ...guildRows(store).platforms.values()], room_types: roomTypes };
}

/**
 * The blank row isn't stored, but its version counts: the first change to a group's profile has to
 * name "1" as its base_version.
 */
function roomOf(store: Store, group_no: string): Readonly<Room> {
  const blank = { platform_code: '', platform_room_id: '', room_type_code: '', guild_id: '' };
  return guildRows(store).rooms.get(group_no) ?? { group_no, version: '1', ...blank };
}

function ownerOf(store: Store, groupNo: string): string | undefined {
  return [...store.membersOf(groupNo)].find(({ role }) => role === GroupRole.owner)?.uid;
}

/** The guild that was chosen for a group, else that of its owner. */
export function guildOfGroup(store: Store, groupNo: string): Guild | undefined {
  const { guilds } = guildRows(store);
  // A guild_id that finds no row falls back to the owner's guild. If the owner has several, the
  // first in table order wins; without an owner there is no match.
  const owner = ownerOf(store, groupNo);
  return guilds.get(roomOf(store, groupNo).guild_id) ?? [...guilds.values()].find(({ uid }) => uid === owner);
}

/**
 * Looks through the members of each group that isn't gone to find its owner, so the cost grows
 * with groups and members alike.
 */
export function groupsShowing(store: Store, { guild_id }: Guild): string[] {
  return [...store.groups.entries()]
    .filter(([no, { gone }]) => !gone && guildOfGroup(store, no)?.guild_id === guild_id)
    .map(([no]) => no);
}

/** What the list of conversations says under a group's name; nothing for a group that has told nothing. */
export function roomTags(store: Store, groupNo: string) {
  const { platform_code, platform_room_id } = roomOf(store, groupNo);
  const platform = roomOptions(store).platforms.find(({ code }) => code === platform_code);
  const guild = guildOfGroup(store, groupNo);
  // Applications are looked up only when no guild was found, so a group with a guild shows
  // APPROVED even while its owner has another application pending.
  const wish = guild ? undefined : latestWish(store, ownerOf(store, groupNo));
  if (!platform && !guild && !wish) return undefined;
  return {
    platform_name: platform?.display_name,
    platform_room_id: platform_room_id || undefined,
    guild_name: guild?.guild_name ?? wish?.guild_name,
    guild_verified: !!guild,
    verification_state: guild ? 'APPROVED' : wish?.status,
  };
}

/**
 * Takes the last match in table order and passes over applications in other states. An undefined
 * owner matches nothing.
 */
function latestWish(store: Store, owner: string | undefined): Certification | undefined {
  return [...guildRows(store).certifications.values()].findLast(
    ({ uid, status }) => uid === owner && (status === 'PENDING' || status === 'REJECTED'),
  );
}

export function roomView(store: Store, uid: string, groupNo: string): RoomProfile {
  const { role } = hallMember(store, uid, groupNo);
  const { version, platform_code, platform_room_id, room_type_code } = roomOf(store, groupNo);
  const { platforms } = roomOptions(store);
  const guild = guildOfGroup(store, groupNo);
  return {
    group_no: groupNo,
    group_name: store.groups.get(groupNo)!.name,
    platform: platforms.find(({ code }) => code === platform_code) ?? null,
    platform_room_id,
    room_type: roomTypes.find(({ code }) => code === room_type_code) ?? null,
    guild: {
      bound: !!guild,
      guild_name: guild?.guild_name ?? '',
      logo_asset_id: guild?.logo_asset_id ?? '',
    },
    permissions: { can_edit: role > 0, can_bind_guild: role === GroupRole.owner },
    version,
  };
}

export function changeRoom(
  service: Service,
  uid: string,
  groupNo: string,
  fields: Fields<HallUpdate<RoomProfileChanges>>,
): RoomProfile {
  const { store } = service;
  hallManager(store, uid, groupNo);
  const room = roomOf(store, groupNo);
  // Guards against lost updates: if two managers both loaded version "7" and one has saved, the
  // other still sends "7" and gets a 409 instead of overwriting that change.
  if (fields.any('base_version') !== room.version) {
    throw new Refusal('厅资料已被其他人更新，请重试', 409);
  }
  const changes = fields.inner('changes');
  // Works on a copy, so a choice that is refused halfway leaves the stored row untouched.
  const next = { ...room };
  const { platforms } = roomOptions(store);
  const choose = (name: 'platform_code' | 'room_type_code', options: { code: string }[]) => {
    if (!changes.has(name)) return;
    next[name] = changes.text(name);
    if (!options.some(({ code }) => code === next[name])) throw invalid('所选内容已下架，请刷新后重试');
  };
  choose('platform_code', platforms);
  choose('room_type_code', roomTypes);
  if (changes.has('platform_room_id')) {
    next.platform_room_id = changes.text('platform_room_id', '', 64).trim();
    // The platform is chosen above, so one request can bring both: platform_code "xingyu" with a
    // room number passes on a blank profile, while the number alone is refused.
    if (next.platform_room_id && !next.platform_code) throw invalid('请先选择平台');
  }
  // The version comes from the store's counter, so it may jump by more than one; compare it for
  // equality only.
  guildRows(store).rooms.put(groupNo, { ...next, version: String(store.next()) });
  tellMetadata(service, groupNo, ['room_profile']);
  return roomView(store, uid, groupNo);
}
