/*
 * Fills the guild tables and the file store with sample data, writing rows directly instead of
 * going through the checks of the routes. The helpers draw ids and versions from the store's
 * counter. The approved application has to be made before its guild, which copies the uid and the
 * logo from it.
 */
import { readFileSync } from 'node:fs';
import { DAY } from '../hall/rounds.ts';
import { EVENING, NIGHT, SONGS } from '../hall/sampleHalls.ts';
import type { Service } from '../Service.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { PLATFORM_FOLDER } from './rooms.ts';
import { ASSET_FOLDER } from './routes.ts';
import { type Certification, guildRows } from './rows.ts';

const OFFICE = 'g_880214';

/** One certified guild, one in review, one that was refused, and where the halls are to be found. */
export function addGuilds(service: Service): void {
  const { store, clock, files } = service;
  const { assets, certifications, guilds, rooms } = guildRows(store);
  // Resolved against this module, so the working directory doesn't matter.
  const picture = (name: string) => readFileSync(new URL(`../seed/files/${name}`, import.meta.url));
  // These codes must match builtInPlatforms in rooms.ts, whose icon paths point at the files
  // written here.
  for (const code of ['xingyu', 'huisheng']) {
    files.write(`${PLATFORM_FOLDER}/${code}.png`, picture(`platform-${code}.png`));
  }
  const asset = (uid: string, name: string) => {
    const asset_id = `guild_asset_${store.next()}`;
    // Keeps everything from the first dot on: "guild-cangyu.png" may become
    // guilds/guild_asset_12.png. A name with an earlier dot would carry more than its ending
    // along.
    const path = `${ASSET_FOLDER}/${asset_id}${name.slice(name.indexOf('.'))}`;
    files.write(path, picture(name));
    return assets.put(asset_id, { asset_id, uid, path }).asset_id;
  };
  const days = (count: number) => clock.now() - count * DAY;

  // The order of the spreads matters: about overrides the defaults, while the two asset ids come
  // after it and can't be overridden. The counter value serves as version and as part of the
  // application_id.
  const apply = (name: SeedName, logo: string, about: Partial<Certification>) => {
    const uid = uidOf(name);
    const version = String(store.next());
    const application_id = `guild_application_${version}`;
    return certifications.put(application_id, {
      ...{ application_id, uid, version, target_guild_id: '', review_reason: '' },
      status: 'PENDING',
      guild_name: '',
      platform_guild_id: '',
      company_name: '',
      legal_representative_name: '',
      legal_representative_id_masked: '3302**********271X',
      submitted_at: days(1),
      reviewed_at: 0,
      ...about,
      logo_asset_id: asset(uid, logo),
      license_asset_id: asset(uid, 'guild-license.jpg'),
    });
  };

  const about = {
    guild_name: '苍屿公会',
    platform_guild_id: 'cy_100268',
    company_name: '苍屿文化传媒有限公司',
  };
  const approved = apply('顾北', 'guild-cangyu.png', {
    ...about,
    ...{ status: 'APPROVED', target_guild_id: 'guild_cangyu', legal_representative_name: '陆沉' },
    ...{ submitted_at: days(60), reviewed_at: days(58) },
  });
  const { uid, logo_asset_id } = approved;
  // The key has to equal the target_guild_id above and the guild_id given to a room below, or they
  // would point at no guild.
  guilds.put('guild_cangyu', {
    ...{ guild_id: 'guild_cangyu', uid, logo_asset_id, ...about },
    status: 'ACTIVE',
    verified_at: days(58),
  });
  apply('沈星野', 'guild-yuejian.png', {
    guild_name: '月见工作室',
    platform_guild_id: 'yj_20417',
    company_name: '月见文化工作室',
    legal_representative_name: '沈星野',
  });
  // Not one of those as whom people look around first: they would be greeted by a refusal.
  apply('临川', 'guild-cangyu.png', {
    ...{ guild_name: '茶话社', platform_guild_id: 'ch_30582', company_name: '茶话声音工作室' },
    ...{ status: 'REJECTED', review_reason: '营业执照照片不清晰，请重新拍摄后提交。' },
    ...{ legal_representative_name: '临川', submitted_at: days(6), reviewed_at: days(4) },
  });

  const room = (
    group_no: string,
    platform_code: string,
    platform_room_id: string,
    type = '',
    guild_id = '',
  ) =>
    rooms.put(group_no, {
      ...{ group_no, platform_code, platform_room_id, room_type_code: type, guild_id },
      version: String(store.next()),
    });
  // Without a guild_id, a hall shows its owner's guild, if there is one; the next hall names its
  // guild and shows it whoever owns the group.
  room(OFFICE, 'xingyu', '100268');
  room(EVENING, 'xingyu', '880367', 'song', 'guild_cangyu');
  room(NIGHT, 'huisheng', '902118', 'social');
  room(SONGS, 'huisheng', '771960', 'song');
}
