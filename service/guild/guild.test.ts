/*
 * Runs the guild features against a real test service over HTTP and its pushed commands:
 * certification from a refused draft to approval, room profiles with versions, and wishes for
 * missing platforms. Reviews are decided through the errands of the service, as a reviewer would.
 * All tests share one service with sample data, so whatever one of them changes is still there for
 * the next.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ItemList } from '../../src/hall/core/records/common.ts';
import type {
  GuildCertificationApplication,
  HallGuild,
  RoomProfile,
} from '../../src/hall/core/records/guild.ts';
import { EVENING } from '../hall/sampleHalls.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

const TEA = 'g_700502';

let service: TestService;
let me: Peer;
let owner: Peer;
// The service starts at a fixed time with samples of halls and guilds, and has to be up before
// anybody can connect.
beforeAll(async () => {
  const startAt = Date.parse('2026-03-04T20:35:00+08:00');
  service = await startTestService({ samples: ['hall', 'guild'], startAt });
  [me, owner] = await Promise.all([service.connect('知夏'), service.connect('阿鹿')]);
});
afterAll(() => service.stop());

let requests = 0;
/**
 * Each call counts up the request id, so sending the same body twice makes two separate requests
 * and not a repeat of one. Fields in `body` win over the defaults.
 */
const write = <Answer>(peer: Peer, method: string, path: string, body: object) =>
  peer.ask<Answer>(method, path, { schema_version: 1, request_id: `g${++requests}`, ...body });

async function upload(purpose: string, file: string, peer = me) {
  const form = new FormData();
  form.append('purpose', purpose);
  const bytes = readFileSync(new URL(`../seed/files/${file}`, import.meta.url));
  // The name is the same for every file, so the refusal of the GIF below can't come from its
  // extension.
  form.append('file', new Blob([new Uint8Array(bytes)]), 'x.png');
  return peer.ask<{ asset_id: string }>('POST', 'hall/guild/assets', form);
}

const profile = async (no: string, peer = me) =>
  (await peer.ask<RoomProfile>('GET', `hall/groups/${no}/profile`)).body;

it('a refused certification is redone, reviewed and shown at the groups of its owner', async () => {
  const applicant = await service.connect('临川');
  const mine = async () =>
    (await applicant.ask<ItemList<GuildCertificationApplication>>('GET', 'hall/guild-certifications/mine'))
      .body.items;
  const [refused] = await mine();
  expect(refused!.status).toBe('REJECTED');
  expect((await upload('logo', 'beat.gif', applicant)).status).toBe(422);
  const logo_asset_id = (await upload('logo', 'guild-yuejian.png', applicant)).body.asset_id;
  const license_asset_id = (await upload('license', 'guild-license.jpg', applicant)).body.asset_id;
  const guild = { guild_name: '茶话社', platform_guild_id: 'cx_1', logo_asset_id };
  // Version 0 stands for a draft that doesn't exist yet; the refused application is named as the
  // one it follows.
  const first = { ...guild, base_version: '0', previous_application_id: refused!.application_id };
  const draft = (
    await write<GuildCertificationApplication>(applicant, 'PUT', 'hall/guild-certifications/draft', first)
  ).body;
  // The company name wasn't sent: it is taken over from the refused application.
  expect(draft).toMatchObject({ status: 'UNSUBMITTED', company_name: refused!.company_name });
  // A page that never got the answer saves again without the id.
  const again = await write<GuildCertificationApplication>(
    applicant,
    'PUT',
    'hall/guild-certifications/draft',
    first,
  );
  // The second save has a new request id and still the old base version, yet it lands in the same
  // draft.
  expect(again.body.application_id).toBe(draft.application_id);

  const company = {
    ...guild,
    ...{ company_name: '茶话声音工作室', license_asset_id, legal_representative_name: '临川' },
    legal_representative_id: '33020319900101271x',
  };
  const path = `hall/guild-certifications/${draft.application_id}/submit`;
  // The second save has moved the version on, so that of the first is stale and submitting with it
  // is a conflict.
  expect((await write(applicant, 'POST', path, { ...company, base_version: draft.version })).status).toBe(
    409,
  );
  const sent = { ...company, base_version: again.body.version };
  const { body } = await write<GuildCertificationApplication>(applicant, 'POST', path, sent);
  // Four characters stay at each end of the eighteen, and the final x comes back as a capital.
  expect(body).toMatchObject({ status: 'PENDING', legal_representative_id_masked: '3302**********271X' });
  // The last character is left out of the search, so the number would be found in either case.
  expect(readFileSync(`${service.dataDir}/state.jsonl`, 'utf8')).not.toContain('33020319900101271');

  // Submitting alone binds nothing; the group gets its guild only with the approval below.
  expect((await profile(TEA, applicant)).guild.bound).toBe(false);
  service.control.errands.act('guild', draft.application_id!, '通过');
  expect((await applicant.command('hallGroupMetadataUpdated')).payload.param).toMatchObject({
    changed_sections: ['guild'],
  });
  expect((await profile(TEA, applicant)).guild).toMatchObject({ bound: true, guild_name: '茶话社' });
  const guilds = (await applicant.ask<ItemList<HallGuild>>('GET', 'hall/guilds/mine')).body.items;
  expect(guilds).toMatchObject([{ status: 'ACTIVE', active_group_count: 1 }]);

  // Others see the logo of the guild, never the licence.
  const member = await service.login('糯米');
  const read = (asset: string) =>
    fetch(`${service.address}/api/v1/hall/groups/${TEA}/guild/assets/${asset}`, {
      headers: { token: member.token },
    });
  // Both files belong to the same guild, so the 404 is about the licence itself and not about the
  // member's access to the group.
  expect([(await read(logo_asset_id)).status, (await read(license_asset_id)).status]).toEqual([200, 404]);
  expect((await member.ask('GET', `hall/guild/assets/${license_asset_id}`)).status).toBe(404);
});

it('whoever owns no group hears of the review, too', async () => {
  const newcomer = await service.connect('半夏');
  const asset = async (purpose: string, file: string) =>
    (await upload(purpose, file, newcomer)).body.asset_id;
  const { body } = await write<GuildCertificationApplication>(newcomer, 'POST', 'hall/guild-certifications', {
    ...{ guild_name: '半夏社', platform_guild_id: 'bx_1', company_name: '半夏工作室' },
    logo_asset_id: await asset('logo', 'guild-yuejian.png'),
    license_asset_id: await asset('license', 'guild-license.jpg'),
    legal_representative_name: '半夏',
    legal_representative_id: '33020319900101271x',
  });
  // Refused this time: the message has to arrive for this outcome too, and without any group to
  // send it to.
  service.control.errands.act('guild', body.application_id!, '驳回');
  expect((await newcomer.command('hallGroupMetadataUpdated')).payload.param).toMatchObject({
    changed_sections: ['guild'],
  });
});

it('a room profile changes by version, and a new name of the group doesn’t count as a change', async () => {
  const path = `hall/groups/${EVENING}/profile`;
  // Read before the group is renamed. That the first change still succeeds with this version shows
  // that the new name didn't raise it.
  const { version } = await profile(EVENING, owner);
  await owner.ask('PUT', `groups/${EVENING}`, { name: '晚风电台' });
  const change = (changes: object, base_version = version, peer = owner) =>
    write<RoomProfile>(peer, 'PUT', path, { base_version, changes });
  // Sent with a valid version, so the refusal can only be about who asks.
  expect((await change({ room_type_code: 'male' }, version, me)).status).toBe(403);
  const { status, body } = await change({ platform_code: 'huisheng', platform_room_id: '' });
  expect([status, body.group_name, body.platform_room_id]).toEqual([200, '晚风电台', '']);
  // Falls back on the version from the start, which the change above has made stale.
  expect((await change({ room_type_code: 'male' })).status).toBe(409);
  // Uses the current version, so that the unknown platform is what is refused and not a conflict.
  expect((await change({ platform_code: 'none' }, body.version)).status).toBe(422);
});

it('a missing platform is asked for once, and offered once it is approved', async () => {
  const path = 'hall/guild/platform-applications';
  const wish = { platform_name: '云上', description: '' };
  const { application_id } = (await write<{ application_id: string }>(me, 'POST', path, wish)).body;
  // The same wish under a new request id, while the first is still waiting for its review.
  expect((await write(me, 'POST', path, wish)).status).toBe(409);
  service.control.errands.act('guild', application_id, '通过');
  const options = (await me.ask('GET', `hall/groups/${EVENING}/profile/options`)).body;
  // An approved platform is added at the end of the options.
  expect(options.platforms.at(-1).display_name).toBe('云上');
});
