/*
 * Describes how a hall presents itself, the guild it can be bound to, and the two applications a
 * user can make: to certify a guild and to have a platform added. A certification can be kept as a
 * draft and then submitted with the company's and the representative's details. Both applications
 * report a status and, where given, a `review_reason`.
 */
import type { Instant, Version } from './common';

export interface HallPlatform {
  code: string;
  display_name: string;
  icon_url?: string | null;
  /** What the platform calls the number of a room. */
  room_id_label?: string;
}

export interface HallRoomType {
  code: string;
  display_name: string;
}

/** GET profile: how a hall presents itself. */
export interface RoomProfile {
  group_no: string;
  group_name: string;
  platform?: HallPlatform | null;
  platform_room_id?: string | null;
  room_type?: HallRoomType | null;
  /**
   * `bound` doesn't narrow the other fields: the name and logo may be null or missing even when it
   * is true, so check them separately.
   */
  guild: { bound: boolean; guild_name?: string | null; logo_asset_id?: string | null };
  permissions: { can_edit: boolean; can_bind_guild: boolean };
  version: Version;
}

/** One thing a write. A new platform empties the room's number. */
export type RoomProfileChanges = Partial<
  Record<'room_type_code' | 'platform_code' | 'platform_room_id', string>
>;

export interface RoomProfileOptions {
  platforms: HallPlatform[];
  room_types: HallRoomType[];
}

export interface HallGuild {
  guild_id: string;
  guild_name: string;
  platform_guild_id: string;
  company_name: string;
  status: string;
  active_group_count: number;
  verified_at?: Instant;
}

export type GuildCertificationStatus = 'UNSUBMITTED' | 'PENDING' | 'APPROVED' | 'REJECTED' | 'REVOKED';

export interface GuildCertificationApplication {
  /**
   * Only `schema_version`, `status` and `version` are certain, which lets an "UNSUBMITTED" answer
   * come without any details. Check the others whatever the status.
   */
  schema_version: number;
  application_id?: string;
  status: GuildCertificationStatus;
  version: Version;
  guild_name?: string;
  platform_guild_id?: string;
  logo_asset_id?: string;
  company_name?: string;
  license_asset_id?: string;
  legal_representative_name?: string;
  /** The full number never comes back from the service. */
  legal_representative_id_masked?: string;
  target_guild_id?: string;
  review_reason?: string;
  submitted_at?: Instant;
  reviewed_at?: Instant;
}

export interface GuildCertificationDraft {
  request_id: string;
  application_id?: string;
  previous_application_id?: string;
  base_version: Version;
  guild_name: string;
  platform_guild_id: string;
  logo_asset_id: string;
}

export interface GuildCertificationSubmission {
  request_id: string;
  target_guild_id?: string;
  company_name: string;
  guild_name: string;
  platform_guild_id: string;
  logo_asset_id: string;
  license_asset_id: string;
  legal_representative_name: string;
  /**
   * The full number, which `GuildCertificationApplication` returns only masked. A form refilled
   * from that answer has to ask for it again.
   */
  legal_representative_id: string;
  /** Sent when a draft is submitted. */
  base_version?: Version;
}

export interface GuildPlatformRequest {
  request_id: string;
  platform_name: string;
  description: string;
}

export interface GuildPlatformApplication {
  application_id: string;
  platform_name: string;
  description: string;
  status: 'PENDING' | 'APPROVED' | 'REJECTED';
  review_reason?: string;
  submitted_at: Instant;
  /**
   * Optional under every status, so "APPROVED" alone doesn't prove to the compiler that a code is
   * there.
   */
  approved_platform_code?: string;
}
