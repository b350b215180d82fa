/*
 * Pins down the certification rules as pure functions: which company details and pictures are
 * refused, which standing follows from guilds and applications, and when a draft may skip the
 * guild step. Most cases are table rows that vary a single input.
 */
import { expect, test } from 'vitest';
import type { GuildCertificationApplication, HallGuild } from '../../core/records/guild';
import { companyFault, isReadyForCompany, normalized, pictureFault, standingOf } from './rules';

/**
 * Complete and valid, so any fault reported below comes from the ID number that a row puts in.
 */
const values = {
  guildName: '潮汐社',
  platformGuildId: 'cx_1',
  companyName: '潮汐声音工作室',
  legalRepresentativeName: '知夏',
  legalRepresentativeId: '33020319900101271X',
};

// Spaces and a small x are mended by `normalized`; a wrong last letter and a number of 17
// characters are not.
test.each([
  [' 33020319900101271x ', ''],
  ['33020319900101271Y', '请输入 18 位法人身份证号'],
  ['33020319900101271', '请输入 18 位法人身份证号'],
])('the number %j', (legalRepresentativeId, fault) => {
  expect(companyFault(normalized({ ...values, legalRepresentativeId }), true)).toBe(fault);
});

// The limit is inclusive: exactly 3 * 1024 * 1024 = 3145728 bytes pass. An empty file gets the
// same message as one that is too large.
test.each([
  ['image/gif', 10, '只支持 JPG 或 PNG 图片'],
  ['image/png', 0, '公会 LOGO 不能超过 3MB'],
  ['image/png', 3 * 1024 * 1024, ''],
])('a logo of %s with %i bytes', (type, size, fault) => {
  expect(pictureFault('logo', { type, size })).toBe(fault);
});

/**
 * The status doubles as the id, which stays unique as long as no row repeats a status.
 */
const application = (status: string, id = status) =>
  ({ application_id: id, status, version: '1' }) as GuildCertificationApplication;
const active = { guild_id: 'a', status: 'ACTIVE' } as HallGuild;

// Applications are listed latest first. A row expects an outcome or a draft, not both: an active
// guild outweighs a draft, but not a review in progress.
test.each([
  ['a draft after a refusal', [], ['UNSUBMITTED', 'REJECTED'], undefined, 'UNSUBMITTED'],
  ['a draft beside a certified guild', [active], ['UNSUBMITTED'], 'approved', undefined],
  ['the latest in review', [active], ['PENDING', 'APPROVED'], 'pending', undefined],
  ['a revoked one', [], ['REVOKED'], 'rejected', undefined],
  ['nothing', [], [], undefined, undefined],
])('with %s', (_, guilds, statuses, outcome, draft) => {
  const standing = standingOf(
    guilds,
    statuses.map((status) => application(status)),
  );
  expect([standing.outcome, standing.draft?.status]).toEqual([outcome, draft]);
});

test('a draft opens at its company only when the guild is complete', () => {
  // Name and ID are filled in, so the logo alone decides; an empty id counts as none.
  const draft = { ...application('UNSUBMITTED'), guild_name: '潮汐社', platform_guild_id: 'x' };
  expect(isReadyForCompany({ ...draft, logo_asset_id: 'l' })).toBe(true);
  expect(isReadyForCompany({ ...draft, logo_asset_id: '' })).toBe(false);
});
