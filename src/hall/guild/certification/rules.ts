/*
 * Turns certification applications into form values, checks those values, and works out which
 * result or draft a user should see. It sends no requests and keeps no state. Values run from
 * valuesOf through normalized to the fault functions, which return the first message to show, or
 * an empty string when nothing is wrong. The fault checks don't trim or change case themselves, so
 * normalized has to come first. The lookups in guilds and applications take the first match, so
 * the order of those lists decides the answer.
 */
import type { GuildCertificationApplication, HallGuild } from '../../core/records/guild';

export interface CertificationValues {
  guildName: string;
  platformGuildId: string;
  companyName: string;
  legalRepresentativeName: string;
  legalRepresentativeId: string;
}

export type AssetPurpose = 'logo' | 'license';

/**
 * Compared with String.length, so the unit is UTF-16 code units: an emoji outside the basic plane
 * uses up two.
 */
export const LONGEST: Record<keyof CertificationValues, number> = {
  guildName: 64,
  platformGuildId: 64,
  companyName: 128,
  legalRepresentativeName: 64,
  legalRepresentativeId: 18,
};

export const blankCertification: GuildCertificationApplication = {
  schema_version: 1,
  status: 'UNSUBMITTED',
  version: '0',
};

export const statusLabels: Record<string, string> = {
  UNSUBMITTED: '未认证',
  PENDING: '审核中',
  APPROVED: '已通过',
  REJECTED: '已驳回',
  REVOKED: '已撤销',
};

/** The full number of the representative never comes back: it has to be typed again. */
export const valuesOf = (application: GuildCertificationApplication): CertificationValues => ({
  guildName: application.guild_name ?? '',
  platformGuildId: application.platform_guild_id ?? '',
  companyName: application.company_name ?? '',
  legalRepresentativeName: application.legal_representative_name ?? '',
  legalRepresentativeId: '',
});

/**
 * Trims every field first and then upper-cases the ID number, because companyFault accepts a
 * closing X but not x.
 */
export function normalized(values: CertificationValues): CertificationValues {
  const trimmed = Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, value.trim()]),
  ) as unknown as CertificationValues;
  return { ...trimmed, legalRepresentativeId: trimmed.legalRepresentativeId.toUpperCase() };
}

/**
 * A value of spaces alone counts as filled here; it becomes empty, and so fails, once normalized
 * has trimmed it.
 */
const fits = (values: CertificationValues, name: keyof CertificationValues) =>
  values[name] !== '' && values[name].length <= LONGEST[name];

function nameFault(values: CertificationValues): string {
  if (!fits(values, 'guildName')) return '公会名称不能为空且不能超过 64 个字符';
  return fits(values, 'platformGuildId') ? '' : '请输入公会ID';
}

/** What is wrong with the first step, or nothing. */
export const guildFault = (values: CertificationValues, hasLogo: boolean) =>
  nameFault(values) || (hasLogo ? '' : '请上传公会 LOGO');

/**
 * The name checks of the first step run again, so a draft resumed at the second step can't pass
 * with a missing guild name or ID.
 */
export function companyFault(values: CertificationValues, hasPictures: boolean): string {
  if (!fits(values, 'companyName')) return '公司名称不能为空且不能超过 128 个字符';
  const fault = nameFault(values);
  if (fault) return fault;
  if (!hasPictures) return '请上传公会 LOGO 和企业营业执照';
  if (!fits(values, 'legalRepresentativeName')) return '请输入法人姓名';
  // Tests the form alone: 17 digits, then a digit or a capital X.
  return /^\d{17}[\dX]$/.test(values.legalRepresentativeId) ? '' : '请输入 18 位法人身份证号';
}

const pictureLimits: Record<AssetPurpose, [bytes: number, fault: string]> = {
  logo: [3 * 1024 * 1024, '公会 LOGO 不能超过 3MB'],
  license: [4 * 1024 * 1024, '企业营业执照不能超过 4MB'],
};

export function pictureFault(purpose: AssetPurpose, { type, size }: Pick<File, 'type' | 'size'>): string {
  if (type !== 'image/jpeg' && type !== 'image/png') return '只支持 JPG 或 PNG 图片';
  const [most, fault] = pictureLimits[purpose];
  // The limit itself is allowed: a logo of 3145728 bytes passes and one of 3145729 does not. An
  // empty file gets the same message as one that is too large.
  return size < 1 || size > most ? fault : '';
}

/** A draft whose first step is complete goes on with the second. */
export function isReadyForCompany(application: GuildCertificationApplication): boolean {
  // blankCertification is UNSUBMITTED too, but it has no application_id and so stays on the first
  // step.
  const { status, application_id, guild_name, platform_guild_id, logo_asset_id } = application;
  return (
    status === 'UNSUBMITTED' &&
    !!(application_id && guild_name?.trim() && platform_guild_id?.trim() && logo_asset_id)
  );
}

export const isRefused = (application?: GuildCertificationApplication) =>
  application?.status === 'REJECTED' || application?.status === 'REVOKED';

export function guildOfApplication(
  guilds: HallGuild[],
  application: GuildCertificationApplication | undefined,
): HallGuild | undefined {
  if (!application) return undefined;
  // The target guild's own id wins whatever its status; the fallback by platform ID takes active
  // guilds alone.
  return (
    guilds.find(({ guild_id }) => guild_id === application.target_guild_id) ??
    guilds.find(
      ({ status, platform_guild_id }) =>
        status === 'ACTIVE' && platform_guild_id === application.platform_guild_id,
    )
  );
}

export interface Standing {
  outcome?: 'approved' | 'pending' | 'rejected';
  application?: GuildCertificationApplication;
  guild?: HallGuild;
  /** To go on with. */
  draft?: GuildCertificationApplication;
}

/** Where somebody stands with their guild, of all that they have ever handed in. */
export function standingOf(guilds: HallGuild[], applications: GuildCertificationApplication[]): Standing {
  const draft = applications.find(({ status }) => status === 'UNSUBMITTED');
  // This is the first application in the list that isn't a draft, so it is the latest one just
  // when the list comes newest first.
  const latest = applications.find(({ status }) => status !== 'UNSUBMITTED');
  const active = guilds.find(({ status }) => status === 'ACTIVE');
  // A draft counts when there is no active guild and the latest application, if there is one, was
  // refused. With [UNSUBMITTED, REJECTED] and no active guild the draft is returned; with
  // [UNSUBMITTED, PENDING] the outcome is pending.
  if (draft && !active && (!latest || isRefused(latest))) return { draft };
  if (latest) {
    // A status that is neither refused nor APPROVED falls through to pending, an unknown one
    // included.
    const outcome = isRefused(latest) ? 'rejected' : latest.status === 'APPROVED' ? 'approved' : 'pending';
    return { outcome, application: latest };
  }
  // An active guild with no application handed in still counts as approved. With neither, the
  // empty object means nothing has been started.
  return active ? { outcome: 'approved', guild: active } : {};
}
