/*
 * Plays friend requests, friendships and profiles through three connected people, checking both
 * the HTTP replies and the commands pushed to the others. The usual path is that a search or a
 * profile yields a vercode, an application spends it, the person asked hears of a token, and that
 * token accepts. Each case starts a service of its own, so blacklists, group settings and a clock
 * that was moved don't reach the next one.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let owner: Peer;
let asker: Peer;
let asked: Peer;
beforeEach(async () => {
  service = await startTestService();
  owner = await service.connect('白榆');
  asker = await service.connect('半夏');
  asked = await service.connect('陆沉');
});
afterEach(() => service.stop());

/**
 * Gives the whole reply and checks nothing, so that cases can look at refusals as well.
 */
const ask = (peer: Peer, to: Peer, vercode: string, remark = '你好') =>
  peer.ask('POST', 'friend/apply', { to_uid: to.uid, remark, vercode });
/**
 * Always searches as the asker. The keyword goes into the query as it is, so anything that has a
 * meaning in a URL would have to be encoded first.
 */
const find = async (keyword: string) => (await asker.ask('GET', `user/search?keyword=${keyword}`)).body;
/** As the one who was asked hears of it; its token accepts it. */
const request = async () => (await asked.command('friendRequest')).payload.param as { token: string };
const requests = async () => (await asked.ask('GET', 'friend/apply?page_index=1&page_size=999')).body;
/**
 * The query is appended to the path as it stands and has to bring its own question mark.
 */
const profile = async (viewer: Peer, of: Peer, query = '') =>
  (await viewer.ask('GET', `users/${of.uid}${query}`)).body;

it('who is found by number can be asked, and only the one who was asked can accept', async () => {
  // These are the first ten of the eleven digits searched for next: a part of a number finds
  // nobody.
  expect(await find('1380000001')).toEqual({ exist: 0 });
  const found = await find('13800000012');
  expect(found).toMatchObject({ exist: 1, data: { uid: asked.uid, name: '陆沉' } });
  // Both searches must agree in everything, the vercode included, so searching again gives no
  // different code.
  expect(await find(found.data.short_no)).toEqual(found);

  expect((await ask(asker, asked, found.data.vercode, ' 我是半夏 ')).status).toBe(200);
  const heard = await request();
  expect(heard).toMatchObject({ apply_uid: asker.uid, apply_name: '半夏', remark: ' 我是半夏 ' });
  expect((await asked.ask('GET', 'user/reddot/friendApply')).body.count).toBe(1);
  const { token } = heard;
  expect(await requests()).toEqual([
    { to_uid: asker.uid, to_name: '半夏', remark: ' 我是半夏 ', status: 0, token },
  ]);

  // Knowing the token isn't enough: neither the one who sent the request nor a third person can
  // accept with it.
  for (const other of [asker, owner]) {
    expect((await other.ask('POST', 'friend/sure', { token })).status).toBe(400);
  }
  // Accepting again is answered like the first time, so a client may repeat the call when it
  // missed the reply.
  for (const _again of [1, 2]) {
    expect((await asked.ask('POST', 'friend/sure', { token })).status).toBe(200);
  }
  for (const peer of [asker, asked]) {
    const accepted = (await peer.command('friendAccept')).payload.param;
    // Both get the same record: to_uid is the one who asked and from_uid the one who accepted,
    // whoever is reading it.
    expect(accepted).toEqual({ to_uid: asker.uid, from_uid: asked.uid });
  }
  expect((await asker.send(asked.uid, 1, '你好')).reason).toBe(1);
  expect((await asked.send(asker.uid, 1, '你好')).reason).toBe(1);
  expect((await requests())[0].status).toBe(1);
});

it('a friendship ends for both, and a remark stays as it was typed', async () => {
  await ask(asker, asked, (await find('13800000012')).data.vercode);
  const { token } = await request();
  await asked.ask('POST', 'friend/sure', { token });
  // Sent while they are friends; the id is kept for the edit at the end, when they no longer are.
  const { message_id } = await asker.send(asked.uid, 1, '你好');
  await asker.ask('PUT', 'friend/remark', { uid: asked.uid, remark: ' 陆  沉 ' });
  expect(await profile(asker, asked)).toMatchObject({ remark: ' 陆  沉 ', follow: 1 });
  await asker.ask('DELETE', `friends/${asked.uid}`);
  await asked.command('friendDeleted');
  // This token was accepted before. If it still worked, either side could bring back a friendship
  // that the other has ended.
  expect((await asked.ask('POST', 'friend/sure', { token })).body.msg).toBe('好友申请已失效');
  expect((await profile(asked, asker)).follow).toBe(0);
  // Their chat stays, and from there one can ask again.
  expect((await profile(asked, asker)).vercode).not.toBe('');
  expect((await profile(asked, owner)).vercode).toBe('');
  await asker.ask('POST', `user/blacklist/${asked.uid}`);
  // Being on the asker's blacklist takes away the code that the same profile gave a moment ago.
  expect((await profile(asked, asker)).vercode).toBe('');
  await asker.ask('DELETE', `user/blacklist/${asked.uid}`);
  // Taking somebody off the blacklist doesn't make them a friend again.
  expect((await asked.send(asker.uid, 1, '在吗')).reason).not.toBe(1);
  const chat = { channel_id: asked.uid, channel_type: 1 };
  const edit = { ...chat, message_id, content_edit: { type: 1, content: '在吗' } };
  // The message is the asker's own and was sent in time, but changing it is refused once the
  // friendship is over.
  expect((await asker.ask('POST', 'message/edit', edit)).status).toBe(400);
});

it('a code is good for its owner only, from its group only while that allows friends', async () => {
  const group = 'g_700501';
  // Naming the group in the query ties the code to it, which is why the group's setting can switch
  // it off below.
  const code = (await profile(asker, asked, `?group_no=${group}`)).vercode;
  const other = (await find('13800000008')).data.vercode;
  // Nothing at all, a made-up code, one that belongs to another person and the right one with a
  // character too many are all refused.
  for (const wrong of ['', 'x', other, `${code}x`]) expect((await ask(asker, asked, wrong)).status).toBe(400);
  await owner.ask('PUT', `groups/${group}/setting`, { forbidden_add_friend: 1 });
  expect((await ask(asker, asked, code)).status).toBe(400);
  await owner.ask('PUT', `groups/${group}/setting`, { forbidden_add_friend: 0 });
  await asked.ask('POST', `user/blacklist/${asker.uid}`);
  expect((await profile(asked, asker)).status).toBe(2);
  expect((await ask(asker, asked, code)).status).toBe(400);
  await asked.ask('DELETE', `user/blacklist/${asker.uid}`);
  // The same code was refused twice above, for the group's setting and for the blacklist. It works
  // now because both are looked at when it is used, not when it is given out.
  expect((await ask(asker, asked, code)).status).toBe(200);
  // Six refused attempts came before the one that went through, and none of them left a request
  // behind.
  expect(await requests()).toHaveLength(1);
  // Deleting a request that is gone already counts as done.
  for (const _again of [1, 2]) {
    expect((await asked.ask('DELETE', `friend/apply/${asker.uid}`)).status).toBe(200);
  }
  expect(await requests()).toEqual([]);
});

it('one person sends a hundred requests a day, and refused ones don’t count', async () => {
  const { vercode } = (await find('13800000012')).data;
  await ask(asker, asked, 'wrong');
  // All 101 are sent at once and exactly one is refused, so the count has to hold for calls that
  // overlap. If the wrong code above had counted, two would be refused.
  const replies = await Promise.all(Array.from({ length: 101 }, () => ask(asker, asked, vercode)));
  const refused = replies.filter(({ status }) => status !== 200);
  expect(refused.map(({ body }) => body.msg)).toEqual(['今天发送的好友申请过多，请明天再试']);
  // One day in milliseconds. Only the service's clock moves, so the test needn't wait.
  service.control.advanceClock(86_400_000);
  expect((await ask(asker, asked, vercode)).status).toBe(200);
});

it('a visitor is known to, and asked without a code by, the one who serves them', async () => {
  const visitor = 'v_3021';
  const servant = await service.login('知夏');
  await owner.send(visitor, 3, '你好');
  const request = { to_uid: visitor, remark: '', vercode: '' };
  // Both send the same request with an empty code, so the different replies come from who is
  // asking. Having written to the visitor doesn't give the owner the phone number.
  for (const [peer, phone, status] of [
    [servant, '13900003021', 200],
    [owner, undefined, 400],
  ] as const) {
    expect((await peer.ask('GET', `users/${visitor}`)).body.extra.phone).toBe(phone);
    expect((await peer.ask('POST', 'friend/apply', request)).status).toBe(status);
  }
});

it('people change their own picture, name and sex, and those who know them hear of it', async () => {
  const png = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  );
  // The asker is the one who uploads in every call; `of` only says whose picture is named in the
  // path. The file claims to be a PNG whatever its bytes are, so the text below can only be
  // refused for its content.
  const upload = (of: Peer, bytes: BlobPart) => {
    const form = new FormData();
    form.append('file', new File([bytes], 'profilePicture.png', { type: 'image/png' }));
    return asker.ask('POST', `users/${of.uid}/avatar`, form);
  };
  expect((await upload(asked, png)).status).toBe(400);
  expect((await upload(asker, 'not a picture')).status).toBe(400);
  expect((await upload(asker, png)).status).toBe(200);
  expect((await owner.command('userAvatarUpdate')).payload.param).toEqual({ uid: asker.uid });
  // Fetched without a login, and the bytes must come back exactly as they were sent.
  const shown = await fetch(`${service.address}/api/v1/users/${asker.uid}/avatar`);
  expect(Buffer.from(await shown.arrayBuffer()).equals(png)).toBe(true);

  // Blanks, a zero-width space, and a direction mark with a line break: none of them leaves
  // anything to be seen.
  for (const name of ['  ', '\u200b', '\u202e\n']) {
    expect((await asker.ask('PUT', 'user/current', { name })).status).toBe(400);
  }
  // It would turn the sentences in which others read the name.
  await asker.ask('PUT', 'user/current', { name: '\u202e半夏\ud800夏\u0000' });
  await asker.ask('PUT', 'user/current', { sex: '1' });
  // The direction mark, the half of a surrogate pair and the null character are gone from the name
  // while the visible characters stay, and the sex sent as text is read back as a number.
  expect(await profile(owner, asker)).toMatchObject({ name: '半夏夏', sex: 1 });
  expect((await owner.command('channelUpdate')).payload.param).toEqual({
    channel_id: asker.uid,
    channel_type: 1,
  });
});
