/*
 * Takes a guild certification from draft to decision. saveDraft keeps an UNSUBMITTED row, submit
 * turns it (or a new one) into PENDING, and the errands of pendingCertifications end in APPROVED
 * or REJECTED; approval also writes the guild itself. The rows live in guildRows, and each write
 * gives the application a new version from store.next(), which a client has to send back when it
 * names a draft. The last step stores the decision, writes to the applicant in chat and signals
 * groups to read their guild data again.
 */
import { GroupRole } from '../../src/base/Service/Const.ts';
import type {
  GuildCertificationApplication,
  GuildCertificationDraft,
  GuildCertificationSubmission,
  HallGuild,
} from '../../src/hall/core/records/guild.ts';
import { ChannelTypePerson, ContentType } from '../../src/im/wire.ts';
import { invalid, missing } from '../hall/access.ts';
import { iso } from '../hall/rounds.ts';
import { tellMetadata } from '../hall/signals.ts';
import type { Errand } from '../http/Errands.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import { channelKey } from '../store/channels.ts';
import type { Store } from '../store/Store.ts';
import { groupsShowing, guildOfGroup } from './rooms.ts';
import { type Certification, type Guild, guildRows } from './rows.ts';

/** How somebody becomes the owner of a certified guild. */

const LONGEST = { guild_name: 64, platform_guild_id: 64, company_name: 128, legal_representative_name: 64 };
const ID_NUMBER = /^\d{17}[\dX]$/;

/**
 * A stored 0 means "not yet"; it becomes undefined, so that views don't show the start of the
 * epoch as a date.
 */
const time = (at: number) => (at ? iso(at) : undefined);

export function certificationView(row: Readonly<Certification>): GuildCertificationApplication {
  const { uid: _, submitted_at, reviewed_at, ...rest } = row;
  return {
    schema_version: 1,
    ...rest,
    submitted_at: time(submitted_at),
    reviewed_at: time(reviewed_at),
    target_guild_id: row.target_guild_id || undefined,
  };
}

/** The newest first. */
export function certificationsOf(store: Store, uid: string): Certification[] {
  // Newest first holds only as long as values() gives the rows in the order in which they were
  // added.
  return [...guildRows(store).certifications.values()].filter((row) => row.uid === uid).reverse();
}

export function guildsOf(store: Store, uid: string): Guild[] {
  return [...guildRows(store).guilds.values()].filter((guild) => guild.uid === uid);
}

export function guildView(store: Store, guild: Guild): HallGuild {
  // The owner and the logo's asset id stay out of the view. The number of groups is counted on
  // each read instead of being stored, so it can't go stale.
  const { uid: _, logo_asset_id: __, verified_at, ...rest } = guild;
  return {
    ...rest,
    active_group_count: groupsShowing(store, guild).length,
    verified_at: time(verified_at),
  };
}

function text(fields: Fields<Partial<GuildCertificationSubmission>>, name: keyof typeof LONGEST): string {
  const value = fields.name(name);
  if (!value || value.length > LONGEST[name]) throw invalid('认证资料填写不完整，请检查后重试');
  return value;
}

/** Somebody's own picture; those of others can't be taken over. */
function asset(
  store: Store,
  uid: string,
  fields: Fields<Partial<GuildCertificationSubmission>>,
  name: 'logo_asset_id' | 'license_asset_id',
): string {
  const id = fields.text(name, '');
  // An unknown id and a picture of somebody else get the same answer, so a caller can't find out
  // which ids exist.
  if (guildRows(store).assets.get(id)?.uid !== uid) throw invalid('图片已失效，请重新上传');
  return id;
}

const openDraft = (store: Store, uid: string) =>
  certificationsOf(store, uid).find(({ status }) => status === 'UNSUBMITTED');

/**
 * The comparison is strict: a missing version, or a number in place of the string, is refused with
 * 409 just like an old one.
 */
function expectVersion(row: Certification, sent: unknown): void {
  if (row.version !== sent) throw new Refusal('认证资料刚在别处更新过，请核对后重试', 409);
}

/**
 * Start values for a whole row. It has to be spread first, so that the fields named after it win;
 * in submit it also clears an earlier review reason and review time.
 */
const blank = {
  company_name: '',
  license_asset_id: '',
  legal_representative_name: '',
  legal_representative_id_masked: '',
  target_guild_id: '',
  review_reason: '',
  submitted_at: 0,
  reviewed_at: 0,
};

/** The first step. Nobody has more than one draft: without its id a save goes on with the one that is open. */
export function saveDraft(
  { store }: Service,
  uid: string,
  fields: Fields<GuildCertificationDraft>,
): Certification {
  const { certifications } = guildRows(store);
  const id = fields.text('application_id', '');
  const draft = openDraft(store, uid);
  // An id has to be that of the open draft. Once submitted, a draft is no longer UNSUBMITTED, so a
  // late save from another window ends here instead of changing what is under review.
  if (id && draft?.application_id !== id) throw missing('认证草稿不存在，请刷新后重试');
  if (id && draft) expectVersion(draft, fields.any('base_version'));
  // Checked before a number is drawn or a row is written, so a refusal leaves everything as it
  // was.
  const given = {
    guild_name: text(fields, 'guild_name'),
    platform_guild_id: text(fields, 'platform_guild_id'),
    logo_asset_id: asset(store, uid, fields, 'logo_asset_id'),
  };
  // One number serves twice: if store.next() gives 41, a new draft gets version "41" and the id
  // guild_application_41. An existing draft keeps its id and only takes the new version.
  const version = String(store.next());
  if (draft) return certifications.patch(draft.application_id, { ...given, version });
  const application_id = `guild_application_${version}`;
  const before = certifications.get(fields.text('previous_application_id', ''));
  // A new draft may start from an earlier application, but only from the person's own; otherwise
  // the company fields start blank. Of the legal representative's ID number only the masked form
  // can be copied, so submit asks for the full one again.
  const copied = before?.uid === uid ? before : blank;
  return certifications.put(application_id, {
    ...blank,
    company_name: copied.company_name,
    license_asset_id: copied.license_asset_id,
    legal_representative_name: copied.legal_representative_name,
    legal_representative_id_masked: copied.legal_representative_id_masked,
    ...given,
    application_id,
    uid,
    version,
    status: 'UNSUBMITTED',
  });
}

/** The second step, for a draft or with everything at once. */
export function submit(
  { store, clock }: Service,
  uid: string,
  fields: Fields<GuildCertificationSubmission>,
  id?: string,
): Certification {
  const { certifications } = guildRows(store);
  const draft = id === undefined ? undefined : certifications.get(id);
  // With an id the row must be the person's own and still a draft, which also stops a second
  // submission of the same one. Without an id this makes a new application.
  if (id !== undefined) {
    if (draft?.uid !== uid || draft.status !== 'UNSUBMITTED') throw missing('认证草稿不存在，请刷新后重试');
    expectVersion(draft, fields.any('base_version'));
  }
  // Trimmed and put in capitals before the test, so a final small x is accepted.
  const number = fields.text('legal_representative_id', '').trim().toUpperCase();
  if (!ID_NUMBER.test(number)) throw invalid('请输入 18 位法人身份证号');
  const version = String(store.next());
  // A draft keeps its id, so that the submitted row takes the draft's place under the same key.
  const application_id = draft?.application_id ?? `guild_application_${version}`;
  // The text and asset checks run while this object is being built, before put is called, so a
  // refusal in the middle stores nothing. The ID number goes in masked, 4 + 10 + 4 characters:
  // 123456789012345678 becomes 1234**********5678.
  return certifications.put(application_id, {
    ...blank,
    application_id,
    uid,
    version,
    status: 'PENDING',
    target_guild_id: draft?.target_guild_id ?? '',
    guild_name: text(fields, 'guild_name'),
    platform_guild_id: text(fields, 'platform_guild_id'),
    logo_asset_id: asset(store, uid, fields, 'logo_asset_id'),
    company_name: text(fields, 'company_name'),
    license_asset_id: asset(store, uid, fields, 'license_asset_id'),
    legal_representative_name: text(fields, 'legal_representative_name'),
    legal_representative_id_masked: `${number.slice(0, 4)}${'*'.repeat(10)}${number.slice(-4)}`,
    submitted_at: clock.now(),
  });
}

/** What whoever reviews guilds can do. */
export function pendingCertifications(service: Service): Errand[] {
  const { store } = service;
  return [...guildRows(store).certifications.values()]
    .filter(({ status }) => status === 'PENDING')
    .map((row) => ({
      id: row.application_id,
      text: `公会认证：${row.guild_name}（${row.company_name}），${store.users.get(row.uid)?.name}`,
      actions: {
        通过: () => approve(service, row),
        // The reason is a fixed text; review stores it in the row and repeats it in the chat
        // message.
        驳回: () => review(service, row, 'REJECTED', '营业执照照片不清晰，请重新拍摄后提交。'),
      },
    }));
}

function approve(service: Service, row: Certification): void {
  const { store, clock } = service;
  const { uid, guild_name, platform_guild_id, company_name, logo_asset_id } = row;
  const { guilds } = guildRows(store);
  // The same owner with the same platform_guild_id gets the existing guild updated under its old
  // guild_id, so what refers to that id still fits. Anything else creates a new guild.
  const known = guildsOf(store, uid).find((guild) => guild.platform_guild_id === platform_guild_id);
  const guild_id = known?.guild_id ?? `guild_${store.next()}`;
  guilds.put(guild_id, {
    ...{ guild_id, uid, guild_name, platform_guild_id, company_name, logo_asset_id },
    status: 'ACTIVE',
    verified_at: clock.now(),
  });
  // review writes target_guild_id from the row it is given, hence the copy with the id filled in.
  // The guild is stored first, so whoever reacts to the signal already finds it.
  review(service, { ...row, target_guild_id: guild_id }, 'APPROVED', '');
}

function review(
  service: Service,
  { application_id, uid, guild_name, target_guild_id }: Certification,
  status: 'APPROVED' | 'REJECTED',
  review_reason: string,
): void {
  const { store, clock, chat } = service;
  const version = String(store.next());
  guildRows(store).certifications.patch(application_id, {
    ...{ status, review_reason, target_guild_id, version },
    reviewed_at: clock.now(),
  });
  const content =
    status === 'APPROVED'
      ? `公会“${guild_name}”认证已通过。`
      : `公会“${guild_name}”认证未通过：${review_reason}`;
  chat.post({
    channel: channelKey(SYSTEM_UID, uid, ChannelTypePerson),
    from: SYSTEM_UID,
    payload: { type: ContentType.text, content },
  });
  // Two kinds of groups are concerned: those the applicant owns, and those that guildOfGroup links
  // to one of the applicant's guilds, whoever owns them.
  const theirs = [...store.groups.entries()]
    .map(([no]) => no)
    .filter((no) => store.member(no, uid)?.role === GroupRole.owner || guildOfGroup(store, no)?.uid === uid);
  for (const no of theirs) tellMetadata(service, no, ['guild']);
  // Whoever owns no group waits for the answer all the same.
  const [any] = theirs.length ? [] : store.groupsOf(uid);
  // One group is enough to carry the signal, and uids names just the applicant. Somebody who is in
  // no group at all gets only the chat message.
  if (any) tellMetadata(service, any, ['guild'], { uids: [uid] });
}
