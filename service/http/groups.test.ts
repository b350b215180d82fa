/*
 * Plays the life of a group through its owner, a manager, a plain member and an outsider:
 * inviting, approving, removing, blocking, handing over and disbanding. Setup makes a new service
 * and a new group for each case, and the helpers work on that group's number, so they are of use
 * only after it. Cases change something over HTTP and then check the status, the member list and
 * what reached the other people's connections. The variables stand for people, not roles: after a
 * transfer `owner` is a plain member.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { SeedName } from '../seed/people.ts';
import { uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let owner: Peer;
let manager: Peer;
let member: Peer;
let outsider: Peer;
let no: string;
beforeEach(async () => {
  service = await startTestService();
  owner = await service.connect('知夏');
  manager = await service.connect('顾北');
  member = await service.connect('南栖');
  outsider = await service.connect('阿鹿');
  // Has a blank, the maker and the manager twice on purpose; the first case checks that three
  // people come out of it.
  const members = [manager.uid, '', owner.uid, manager.uid, member.uid];
  no = (await owner.ask('POST', 'group/create', { members })).body.group_no;
  await owner.ask('POST', `groups/${no}/managers`, [manager.uid]);
});
afterEach(() => service.stop());

/**
 * Gives only the status. Where the body matters, cases call the peer directly and write out the
 * whole path.
 */
const ask = async (peer: Peer, method: string, path: string, body?: unknown) =>
  (await peer.ask(method, `groups/${no}${path}`, body)).status;
const letIn = () => ask(owner, 'POST', '/members', { members: [outsider.uid] });
/**
 * Joins name and role into one text, such as 知夏1 for the owner, 顾北2 for a manager and 南栖0 for a
 * member. Comparing whole lists therefore checks the order too.
 */
const names = async () =>
  (await owner.ask('GET', `groups/${no}/members?limit=100`)).body.map(
    ({ name, role }: { name: SeedName; role: number }) => `${name}${role}`,
  );
const page = async (peer: Peer) =>
  (await peer.ask('POST', 'message/channel/sync', { channel_id: no, channel_type: 2, limit: 100 })).body
    .messages;
/**
 * Compares the group as well as the type, so that a notice from another group can't be taken for
 * the one awaited.
 */
const notice = (type: number) => (message: { channel_id: string; payload: { type: number } }) =>
  message.channel_id === no && message.payload.type === type;

it('a new group has its maker as owner, everybody once, and a first line that all get', async () => {
  expect(await names()).toEqual(['知夏1', '顾北2', '南栖0']);
  const line = await member.message(notice(1002));
  // The places for the names are still open in the text; whoever shows the line has to fill them
  // in.
  expect(line.payload).toMatchObject({ content: '{0} 邀请 {1}、{2} 加入了群聊' });
  // The maker alone doesn't make a group.
  expect((await owner.ask('POST', 'group/create', { members: [owner.uid] })).status).toBe(400);
});

it('managers are asked a hundred times a day by one member, and bring in whom they like', async () => {
  // With this setting a plain member's invitation becomes a request to the managers, while a
  // manager's takes effect at once.
  await ask(owner, 'PUT', '/setting', { invite: 1 });
  const members = [outsider.uid];
  const asked = await Promise.all(
    Array.from({ length: 101 }, () => ask(member, 'POST', '/members', { members })),
  );
  expect(asked.filter((status) => status !== 200)).toEqual([400]);
  // One round more than a member may ask in a day, and all succeed. The removal in each round
  // makes the next one bring in somebody who isn't there.
  for (let count = 0; count < 101; count += 1) {
    expect(await ask(manager, 'POST', '/members', { members })).toBe(200);
    await ask(manager, 'DELETE', '/members', { members });
  }
});

it('where invitations are checked, only managers hear of one, and one of them decides once', async () => {
  await ask(owner, 'PUT', '/setting', { invite: 1 });
  // Both drop the chat from their lists first, so that its return can show who was told of the
  // request.
  for (const peer of [member, manager]) await peer.ask('DELETE', `conversations/${no}/2`);
  expect(await ask(member, 'POST', '/members', { members: [outsider.uid] })).toBe(200);
  const request = await manager.message(notice(1009));
  const { invite_no } = request.payload as unknown as { invite_no: string };
  expect((await page(manager)).at(-1)).toMatchObject({ is_deleted: 0, payload: { invite_no } });
  // The member's page has an entry for the request too, but marked as deleted and with no content,
  // so that nothing can be read from it.
  expect((await page(member)).at(-1)).toMatchObject({ is_deleted: 1, payload: { type: 1009 } });
  expect((await page(member)).at(-1).payload.content).toBeUndefined();
  expect(member.messages.some(notice(1009))).toBe(false);
  const listed = async (peer: Peer) => {
    const { conversations } = (await peer.ask('POST', 'conversation/sync', {})).body;
    return conversations.some((one: { channel_id: string }) => one.channel_id === no);
  };
  // The chat comes back for the manager only: a request that the member may not see mustn't raise
  // the chat in the member's list.
  for (const peer of [member, manager]) expect(await listed(peer)).toBe(peer === manager);
  const reminders = async () => (await manager.ask('POST', 'message/reminder/sync', { version: 0 })).body;
  expect(await reminders()).toMatchObject([{ channel_id: no, reminder_type: 2, text: '[进群申请]' }]);

  const confirm = `/member/h5confirm?invite_no=${invite_no}`;
  // Even the one who invited can't get the link with which the request is decided.
  expect(await ask(member, 'GET', confirm)).toBe(400);
  const { url } = (await manager.ask('GET', `groups/${no}${confirm}`)).body;
  expect((await fetch(url)).status).toBe(200);
  // The page has no login.
  const approval = async (method: string, query: string, body?: object) => {
    const response = await fetch(`${service.address}/api/v1/group/approval${query}`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { status: response.status, body: await response.json() };
  };
  // The code from the link is all that the calls below show of themselves, which is why a guessed
  // one must fail.
  const code = new URL(url).searchParams.get('code');
  expect((await approval('GET', `?code=${code}`)).body).toMatchObject({ by: '南栖', names: ['阿鹿'] });
  expect((await approval('POST', '', { code: 'guess', agree: 1 })).status).toBe(400);
  expect((await approval('POST', '', { code, agree: 1 })).status).toBe(200);
  // The first decision uses up the code, so a second click can't decide again.
  expect((await approval('POST', '', { code, agree: 1 })).status).toBe(400);
  expect(await names()).toContain('阿鹿0');
  await outsider.message(notice(1002));
  // The reminder goes away with the decision, without the manager clearing it.
  expect(await reminders()).toEqual([]);
});

it('nobody is brought in by a stranger, or by somebody on their blacklist', async () => {
  // Tries both ways in, adding to this group and making a new one. The outsider alone could be
  // brought in, as letIn does, so a refusal comes from the person beside them and stops the whole
  // call.
  const bring = async (peer: Peer, uid: string) => [
    await ask(peer, 'POST', '/members', { members: [uid, outsider.uid] }),
    (await peer.ask('POST', 'group/create', { members: [uid, outsider.uid] })).status,
  ];
  expect(await bring(owner, uidOf('半夏'))).toEqual([400, 400]);
  const friend = await service.login('小满');
  await friend.ask('POST', `user/blacklist/${owner.uid}`);
  expect(await bring(owner, friend.uid)).toEqual([400, 400]);
  expect(await names()).not.toContain('小满0');
  // Where managers must agree, it is the one who invites that counts.
  await ask(owner, 'PUT', '/setting', { invite: 1 });
  // The friend still has the owner on the blacklist, and that doesn't hinder a member's request.
  expect((await bring(member, friend.uid))[0]).toBe(200);
  const { invite_no } = (await manager.message(notice(1009))).payload;
  // Blocked after the request was made and before it is decided: the approval has to look again,
  // or the friend would land in the group against their will.
  await friend.ask('POST', `user/blacklist/${member.uid}`);
  const { url } = (await manager.ask('GET', `groups/${no}/member/h5confirm?invite_no=${invite_no}`)).body;
  const body = JSON.stringify({ code: new URL(url).searchParams.get('code'), agree: 1 });
  const headers = { 'content-type': 'application/json' };
  const reply = await fetch(`${service.address}/api/v1/group/approval`, { method: 'POST', headers, body });
  expect(reply.status).toBe(400);
  expect(await names()).not.toContain('小满0');
});

it('members are removed by those above them, and read that they were', async () => {
  await letIn();
  const remove = (peer: Peer, ...uids: string[]) => ask(peer, 'DELETE', '/members', { members: uids });
  expect(await remove(member, outsider.uid)).toBe(400);
  expect(await remove(manager, owner.uid)).toBe(400);
  // The outsider could be removed alone, but one uid out of the manager's reach refuses the whole
  // call.
  expect(await remove(manager, outsider.uid, manager.uid)).toBe(400);
  await ask(owner, 'POST', '/managers', [member.uid]);
  expect(await remove(manager, member.uid)).toBe(400);
  // Makes the member a plain one again, so that the list at the end can be the same as at the
  // start.
  await ask(owner, 'DELETE', '/managers', [member.uid]);
  expect(await remove(manager, outsider.uid)).toBe(200);
  // The one removed still gets the line about it, though no longer in the group.
  await outsider.message(notice(1003));
  expect(await names()).toEqual(['知夏1', '顾北2', '南栖0']);
  expect((await outsider.send(no, 2, '?')).reason).toBe(3);
  const chat = { channel_id: no, channel_type: 2, unread: 0 };
  expect((await outsider.ask('PUT', 'coversation/clearUnread', chat)).status).toBe(200);
  // Somebody who was removed can still tidy up: clearing the unread count and deleting the chat
  // don't need membership.
  expect((await outsider.ask('DELETE', `conversations/${no}/2`)).status).toBe(200);
});

it('with closed history somebody who comes back sees only what follows', async () => {
  await letIn();
  await ask(outsider, 'POST', '/exit');
  // Closed while the outsider is away, so one line is written before the return and one after it.
  await ask(owner, 'PUT', '/setting', { allow_view_history_msg: 0 });
  await owner.send(no, 2, '以前');
  await ask(member, 'POST', '/members', { members: [outsider.uid] });
  await owner.send(no, 2, '以后');
  // The list must have exactly these two entries. It starts with the line about the return, so
  // what was said during the first stay is hidden as well.
  expect((await page(outsider)).map(({ payload }: { payload: object }) => payload)).toMatchObject([
    { type: 1002 },
    { content: '以后' },
  ]);
});

it('name, notice and picture are the managers’ to change, and all hear of it', async () => {
  expect(await ask(member, 'PUT', '', { name: '我的群' })).toBe(400);
  // Blanks are no name, and 21 characters are too many for one, as 401 are for a notice.
  for (const fields of [{ name: '  ' }, { name: '名'.repeat(21) }, { notice: '告'.repeat(401) }])
    expect(await ask(manager, 'PUT', '', fields)).toBe(400);
  expect(await ask(manager, 'PUT', '', { name: '夜{0}航' })).toBe(200);
  await member.command('channelUpdate');
  const line = await member.message(notice(1005));
  // The new name looks like a place to be filled in. It has to arrive among the values as it was
  // typed and not be replaced by another one.
  expect(line.payload).toMatchObject({ extra: [{ name: '顾北' }, { name: '夜{0}航' }] });
  const form = new FormData();
  form.append('file', new File(['GIF89a'], 'a.png'));
  expect(await ask(member, 'POST', '/avatar', form)).toBe(400);
  // The expiry is a text with month and day, made for showing and not for reckoning.
  expect((await owner.ask('GET', `groups/${no}/qrcode`)).body).toMatchObject({
    qrcode: expect.stringContaining(no),
    expire: expect.stringMatching(/^\d+月\d+日$/),
  });
  expect(await ask(member, 'PUT', `/members/${owner.uid}`, { remark: '老板' })).toBe(400);
  // It would turn what stands behind it in the chat list.
  expect(await ask(member, 'PUT', `/members/${member.uid}`, { remark: '小\u202e南' })).toBe(200);
  const members = (await owner.ask('GET', `groups/${no}/members`)).body;
  expect(members).toContainEqual(expect.objectContaining({ uid: member.uid, remark: '小南' }));
  await owner.ask('PUT', `groups/${no}/setting`, { save: 1 });
  expect(
    (await owner.ask('GET', 'group/my?limit=100')).body.map((one: { name: string }) => one.name),
  ).toContain('夜{0}航');
});

it('who is on the blacklist neither reads nor writes, until managers allow it', async () => {
  await letIn();
  const list = (peer: Peer, what: string, uid: string) =>
    ask(peer, 'POST', `/blacklist/${what}`, { uids: [uid] });
  expect(await list(member, 'add', outsider.uid)).toBe(400);
  // Managers can't be put on the list, not even by the owner.
  expect(await list(owner, 'add', manager.uid)).toBe(400);
  const mention = { type: 1, content: '@所有人', mention: { all: 1 } };
  await owner.send(no, 2, mention);
  expect(await list(manager, 'add', outsider.uid)).toBe(200);
  expect((await outsider.send(no, 2, '?')).reason).toBe(4);
  // What they can't read doesn't stay unread either.
  expect((await outsider.command('unreadClear')).payload.param).toMatchObject({ channel_id: no, unread: 0 });
  await owner.send(no, 2, mention);
  // One mention of everybody came before the blocking and one after it. The empty list shows that
  // the first reminder was taken back and the second never reached the outsider.
  expect((await outsider.ask('POST', 'message/reminder/sync', { version: 0 })).body).toEqual([]);
  expect(await ask(outsider, 'GET', '/membersync?version=0')).toBe(400);
  expect(await list(manager, 'remove', outsider.uid)).toBe(200);
  expect((await outsider.send(no, 2, '!')).reason).toBe(1);
  // Nor is leaving a way around it.
  await list(manager, 'add', outsider.uid);
  await ask(outsider, 'POST', '/exit');
  for (const [peer, status] of [
    [member, 400],
    [manager, 200],
  ] as const) {
    // Having left while blocked, the outsider can't be brought back by a plain member. A manager
    // can do it, and that lifts the block too, as the message below goes through.
    expect(await ask(peer, 'POST', '/members', { members: [outsider.uid] })).toBe(status);
  }
  expect((await outsider.send(no, 2, '!')).reason).toBe(1);
});

it('a group always has an owner, until that one disbands it', async () => {
  await letIn();
  expect(await ask(manager, 'POST', `/transfer/${manager.uid}`)).toBe(400);
  // This person isn't in the group, and only a member can take it over.
  expect(await ask(owner, 'POST', `/transfer/${uidOf('小满')}`)).toBe(400);
  expect(await ask(owner, 'POST', `/transfer/${member.uid}`)).toBe(200);
  await owner.message(notice(1008));
  // The former owner becomes a plain member, and the new one moves to the front of the list.
  expect(await names()).toEqual(['南栖1', '顾北2', '知夏0', '阿鹿0']);
  expect(await ask(member, 'POST', '/exit')).toBe(200);
  expect((await member.command('conversationDeleted')).payload.param).toMatchObject({ channel_id: no });
  // When the owner leaves, the manager takes over, ahead of the plain members.
  expect(await names()).toEqual(['顾北1', '知夏0', '阿鹿0']);
  // Whoever made the group has no say in this any longer; it takes the present owner.
  expect(await ask(owner, 'DELETE', '/disband')).toBe(400);
  expect(await ask(manager, 'DELETE', '/disband')).toBe(200);
  // Disbanding takes the chat away from the others as well, not just from the one who did it.
  expect((await owner.command('conversationDeleted')).payload.param).toMatchObject({ channel_id: no });
  expect((await manager.send(no, 2, '?')).reason).toBe(3);
});
