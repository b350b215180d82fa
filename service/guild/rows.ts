import type { Version } from '../../src/hall/core/records/common.ts';
import type {
  DataCenterRecord,
  RecordCorrection,
  SettledHourRevision,
} from '../../src/hall/core/records/dataCenter.ts';
import type {
  GuildCertificationStatus,
  GuildPlatformApplication,
  HallPlatform,
} from '../../src/hall/core/records/guild.ts';
import { Groups } from '../hall/rows.ts';
import { perStore } from '../store/perStore.ts';

/** Times are milliseconds; 0 is never. */

/** What somebody says about a guild and the company behind it. */
export interface Certification {
  application_id: string;
  uid: string;
  status: GuildCertificationStatus;
  version: Version;
  guild_name: string;
  platform_guild_id: string;
  logo_asset_id: string;
  company_name: string;
  license_asset_id: string;
  legal_representative_name: string;
  /** The full number is never kept. */
  legal_representative_id_masked: string;
  target_guild_id: string;
  review_reason: string;
  submitted_at: number;
  reviewed_at: number;
}

export interface Guild {
  guild_id: string;
  uid: string;
  guild_name: string;
  platform_guild_id: string;
  company_name: string;
  logo_asset_id: string;
  status: 'ACTIVE';
  verified_at: number;
}

export interface GuildAsset {
  asset_id: string;
  uid: string;
  path: string;
}

/** How a hall presents itself. */
export interface Room {
  group_no: string;
  version: Version;
  platform_code: string;
  platform_room_id: string;
  room_type_code: string;
  /** Of a guild other than the owner's. */
  guild_id: string;
}

export interface PlatformWish extends GuildPlatformApplication {
  uid: string;
}

/** What somebody changed about one fact, and why. */
export interface Correction extends RecordCorrection {
  record_id: string;
  last: NonNullable<DataCenterRecord['last_correction']>;
}

export interface HourRevision extends SettledHourRevision {
  /** Group and slot. */
  hour: string;
}

export const guildRows = perStore((store) => {
  const corrections = new Groups<Correction>();
  const hourRevisions = new Groups<HourRevision>();
  return {
    certifications: store.table<Certification>('guildCertifications'),
    guilds: store.table<Guild>('guilds'),
    assets: store.table<GuildAsset>('guildAssets'),
    rooms: store.table<Room>('hallRooms'),
    /** Those beside the built-in ones. */
    platforms: store.table<HallPlatform>('hallPlatforms'),
    wishes: store.table<PlatformWish>('hallPlatformWishes'),
    corrections: store.table<Correction>(
      'factCorrections',
      corrections.watch(({ record_id }) => record_id),
    ),
    hourRevisions: store.table<HourRevision>(
      'hourRevisions',
      hourRevisions.watch(({ hour }) => hour),
    ),
    by: { corrections, hourRevisions },
  };
});
