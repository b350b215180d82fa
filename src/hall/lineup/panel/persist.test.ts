/*
 * Runs persist against a real test service, with twelve people signing up for ten places at the
 * same moment. The owner first sets the size, turns the mode on and adds an hour with a host from
 * outside the twelve. Each person then reads the round before anybody presses, so that all start
 * from the same version of the queue. The outcomes and the number of requests show how the race
 * ended.
 */
import { expect, it } from 'vitest';
import { people } from '../../../../service/seed/people';
import { Peer } from '../../../../service/testing/Peer';
import { startTestService, type TestService } from '../../../../service/testing/startTestService';
import { HallApiError } from '../../core/api/HallApiError';
import type { HallCycleRuntimeContext, HallQueueCycle } from '../../core/records/runtime';
import type { HallGroupSettings } from '../../core/records/settings';
import { isCycleFull } from '../rules/places';
import { persist } from './persist';

/** A group with all the sample people in it. */
const hall = 'hall/groups/g_700501';

/** Somebody else has to host, or one of the twelve couldn't sign up. */
async function newcomer({ address, codeOf }: TestService, friend: Peer): Promise<string> {
  const number = { zone: '0086', phone: '13911112222' };
  const guest = new Peer(address, '', '');
  // Registering needs the code sent to the phone, which codeOf reads from the service; until then
  // the guest has neither uid nor token.
  await guest.ask('POST', 'user/sms/registercode', number);
  const device = { device_id: 'd', device_name: 'd', device_model: 'd' };
  const form = { ...number, code: codeOf(number.phone), password: 'long-enough-1', flag: 1, device };
  const { uid, token } = (await guest.ask('POST', 'user/register', { ...form, name: '', invite_code: '' }))
    .body;
  // The search result carries the vercode that the friend request has to present. The request is
  // then accepted with the token from the newcomer's own list.
  const { data } = (await friend.ask('GET', `user/search?keyword=${number.phone}`)).body;
  await friend.ask('POST', 'friend/apply', { to_uid: uid, remark: '', vercode: data.vercode });
  const peer = new Peer(address, uid, token);
  const [asked] = (await peer.ask('GET', 'friend/apply?page_index=1&page_size=9')).body;
  await peer.ask('POST', 'friend/sure', { token: asked.token });
  return uid;
}

it('when twelve people press at once for ten places, ten are in and two hear that it is full', async () => {
  const service = await startTestService({ startAt: Date.parse('2026-11-02T20:05:00+08:00') });
  // Makes each request id unique and also counts the writes.
  let writes = 0;
  const write = async (peer: Peer, method: string, path: string, body: object) => {
    const sent = { schema_version: 1, request_id: `r${++writes}`, ...body };
    const reply = await peer.ask(method, `${hall}/${path}`, sent);
    if (reply.status !== 200) throw new HallApiError(reply.status, reply.body.code, reply.body.msg);
    return reply.body;
  };
  const peers = await Promise.all(people.map(({ name }) => service.login(name)));
  const owner = peers.find(({ uid }) => uid === 'u_1008')!;
  const host = await newcomer(service, owner);
  await owner.ask('POST', 'groups/g_700501/members', { members: [host] });
  const { queue, queue_mode } = (await owner.ask<HallGroupSettings>('GET', `${hall}/settings`)).body;
  const changes = { repair_queue: { queue_size: 10 } };
  await write(owner, 'PUT', 'settings/queue', { base_version: queue.version, changes });
  await write(owner, 'PUT', 'mode', { base_version: queue_mode.version, changes: { enabled: true } });
  // Minutes of the day: 1260 / 60 = 21:00 to 1320 / 60 = 22:00. The service starts at 20:05,
  // before that hour.
  const hours = { start_minute: 1260, end_minute: 1320 };
  await write(owner, 'POST', 'gears', { ...hours, host_uids: [host], fixed_member_uids: [] });

  const press = async (peer: Peer) => {
    let round: HallQueueCycle;
    const readAnew = async () => {
      const { body } = await peer.ask<HallCycleRuntimeContext>('GET', `${hall}/runtime-context`);
      round = body.booking_binding!.cycle!;
      return true;
    };
    // Read before the function is handed out, so everyone's round is from before the first press.
    await readAnew();
    return () =>
      persist(
        {
          refusal: () => (isCycleFull(round) ? '本轮麦序已满' : ''),
          send: () =>
            write(peer, 'POST', `queue-cycles/${round.cycle_id}/memberships`, {
              expected_version: round.queue_version,
            }),
        },
        readAnew,
      );
  };
  const ready = await Promise.all(peers.map(press));
  // Leaves the writes of the setup out of the count. Ten presses get in at once although others
  // change the queue meanwhile; two meet a 409, read anew, find the round full and send nothing
  // more. That makes 12.
  const before = writes;
  const outcomes = await Promise.all(ready.map((go) => go()));
  const refusals = outcomes.flatMap(({ refusal }) => refusal ?? []);
  expect(refusals).toEqual(['本轮麦序已满', '本轮麦序已满']);
  // Whoever was quick is in by that press, on a slow line, too.
  expect(writes - before).toBe(12);
  await service.stop();
});
