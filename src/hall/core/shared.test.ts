// @vitest-environment happy-dom
import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import { Channel, ChannelInfo } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { HallApiError } from './api/HallApiError';
import { loadHallGroupMembers } from './groupMembers';
import {
  parseGroupNotice,
  refreshGroupChannelInfo,
  saveGroupNotice,
  validateGroupNotice,
} from './groupNotice';
import type { RoomProfile } from './records/guild';
import {
  invalidateHallRoomProfile,
  loadHallRoomProfile,
  peekHallRoomProfile,
  putHallRoomProfile,
  subscribeHallRoomProfile,
} from './roomProfiles';
import { isMemberFound } from './runtime/members';
import { emitHallGroupChange, subscribeHallGroupChanges } from './signals';
import { type IdempotentRequest, useIdempotentRequest } from './useIdempotentRequest';

// Time stands still in each test until it is moved on by hand. The global flag tells React that
// updates are wrapped in act.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

describe('room profiles', () => {
  const profile = (version: string) => ({ group_no: 'g', version }) as RoomProfile;
  const heard: unknown[] = [];
  // Counts the successful answers, so a version tells which read a profile came from.
  let versions: number;
  const getRoomProfile = vi.fn(async () => profile(String(++versions)));
  const load = (force = false) => loadHallRoomProfile('g', { getRoomProfile }, force);

  beforeEach(() => {
    // Empties what the previous test left, before the listener below is added, so that this isn't
    // heard as a change.
    invalidateHallRoomProfile();
    versions = 0;
    heard.length = 0;
    getRoomProfile.mockClear();
    const stop = subscribeHallRoomProfile((groupNo, told) => heard.push([groupNo, told?.version]));
    // Vitest runs a function returned from beforeEach as the cleanup after the test, which ends
    // the subscription.
    return stop;
  });

  it('are read once a minute, and once for all who ask together', async () => {
    // Even the forced read joins the one that is already under way.
    await Promise.all([load(), load(), load(true)]);
    // 59 seconds are still within the minute, and the 2 more below make 61, so the next load has
    // to ask again.
    vi.advanceTimersByTime(59_000);
    await load();
    expect(getRoomProfile).toHaveBeenCalledOnce();
    vi.advanceTimersByTime(2000);
    await load();
    expect(getRoomProfile).toHaveBeenCalledTimes(2);
  });
  it('that were put in are newer than an answer on its way', async () => {
    // Not awaited yet: the profile has to be put in while the answer is still on its way.
    const reading = load();
    putHallRoomProfile(profile('9'));
    // The one who asked still gets the answer to that request, but it neither replaces the stored
    // profile nor reaches the listeners.
    expect((await reading).version).toBe('1');
    expect(peekHallRoomProfile('g')?.version).toBe('9');
    expect(heard).toEqual([['g', '9']]);
  });
  it('that fail are asked for again, and nobody is told, or pages would load for ever', async () => {
    // Replaces a single call and so doesn't raise the counter, which is why the next answer is
    // version 1.
    getRoomProfile.mockRejectedValueOnce(new Error('?'));
    await expect(load()).rejects.toThrow();
    expect(heard).toEqual([]);
    expect((await load()).version).toBe('1');
    // Listeners hear of this too, with no profile, which is how they tell it from a new one.
    invalidateHallRoomProfile('g');
    expect(heard).toEqual([
      ['g', '1'],
      ['g', undefined],
    ]);
  });
});

describe('the notice of a group', () => {
  const channel = new Channel('g', ChannelTypeGroup);
  // Lets a case put any data into the channel info, also values of the wrong type.
  const info = (orgData: object) => Object.assign(new ChannelInfo(), { channel, orgData });

  // Values of the wrong type count as absent: 1 is not true, 1.5 is not a whole number of seconds,
  // and a number is no text.
  it.each([
    [
      { notice_updated_at: 0, notice_can_edit: 1 },
      { updatedAt: 0, canEdit: false },
    ],
    [
      { notice_updated_at: 1.5, notice: 5 },
      { updatedAt: 0, notice: '' },
    ],
    [
      { notice_updated_at: 1700000000, notice_can_edit: true },
      { updatedAt: 1700000000, canEdit: true },
    ],
  ])('%o reads as %o', (data, fields) => {
    expect(parseGroupNotice(info(data))).toMatchObject(fields);
  });
  it('has a length in characters, not in units of memory', () => {
    // Each of these takes two UTF-16 units, so the text has a length of 800 and still passes as
    // 400 characters.
    expect(validateGroupNotice('😀'.repeat(400))).toBeUndefined();
    expect(validateGroupNotice('字'.repeat(401))).toBe('群公告不能超过400个字符');
    expect(validateGroupNotice('  ')).toBe('群公告不能为空');
  });
  it('comes from the newest read only', async () => {
    // Keeps the resolvers, so that the test decides when each read is answered.
    const answers: ((answer: ChannelInfo) => void)[] = [];
    im.provider.channelInfoCallback = () => new Promise((resolve) => answers.push(resolve));
    const reads = [refreshGroupChannelInfo(channel), refreshGroupChannelInfo(channel)];
    // Both reads must have asked before either is answered, or there would be no second resolver
    // to call.
    await vi.waitFor(() => expect(answers).toHaveLength(2));
    // The older read is answered first and still yields nothing: what counts is that a newer one
    // has begun, not which answer arrives first.
    answers[0](info({ notice: '旧' }));
    answers[1](info({ notice: '新' }));
    const [older, newer] = await Promise.all(reads);
    expect(older).toBeUndefined();
    expect(newer?.orgData.notice).toBe('新');
  });
  it('is saved though it could not be read again', async () => {
    const updateField = vi.fn(async () => {});
    vi.spyOn(ZRApp.dataSource, 'channelDataSource', 'get').mockReturnValue({ updateField } as never);
    // Every read after saving fails, so the first save below shows that a written notice counts as
    // saved all the same.
    im.provider.channelInfoCallback = () => Promise.reject(new Error('?'));
    // By default the caller is still on the same group; the last case passes a function that says
    // otherwise.
    const save = (can: boolean, isCurrent = () => true) =>
      saveGroupNotice(channel, '新公告', { isCurrent, getCurrentInfo: () => info({ notice_can_edit: can }) });
    expect(await save(true)).toEqual({ stale: false, refreshFailed: true });
    await expect(save(false)).rejects.toThrow('当前账号无权编辑群公告');
    expect(await save(true, () => false)).toMatchObject({ stale: true });
    // One write for three saves: neither the one without permission nor the stale one got as far
    // as the service.
    expect(updateField).toHaveBeenCalledOnce();
  });
  it('can be saved again once the line has swallowed it', async () => {
    vi.useFakeTimers();
    // Neither resolves nor rejects, so only a time limit can end the save.
    const never = () => new Promise<never>(() => {});
    vi.spyOn(ZRApp.dataSource, 'channelDataSource', 'get').mockReturnValue({ updateField: never } as never);
    im.provider.channelInfoCallback = never;
    const getCurrentInfo = () => info({ notice_can_edit: true });
    // The catch is attached at once, because the rejection comes while the clock is moved on and
    // would otherwise count as unhandled. It also turns the error into a value to look at.
    const failure = saveGroupNotice(channel, '新公告', { isCurrent: () => true, getCurrentInfo }).catch(
      (error) => error,
    );
    // Within these 30 seconds the save must have given up; status 0 then stands for having no
    // answer.
    await vi.advanceTimersByTimeAsync(30_000);
    vi.useRealTimers();
    expect(await failure).toMatchObject({ status: 0 });
  });
});

it('a change of a group reaches whoever listened when it was told', () => {
  const heard: string[] = [];
  const last = () => heard.push('last');
  // The first listener takes out the second during the first round. The second still hears that
  // round, because the listeners are copied before they are called, but not the next.
  const stops = [subscribeHallGroupChanges(() => stops[1]()), subscribeHallGroupChanges(last)];
  // The listeners are a set, so adding the same function again doesn't make it hear twice.
  subscribeHallGroupChanges(last);
  emitHallGroupChange('g', []);
  emitHallGroupChange('g', []);
  expect(heard).toEqual(['last']);
});

/**
 * Set anew at every render, so it has to be read again after each act; a copy kept from before
 * would show old state.
 */
let request: IdempotentRequest;
function Screen() {
  request = useIdempotentRequest();
  return null;
}

describe('a write that must happen once', () => {
  const ids: string[] = [];
  // Without a status the write succeeds. With one it throws after its id has been noted, so failed
  // attempts count in ids as well.
  const execute = (key: string, status?: number, code = 'X') =>
    act(() =>
      request.execute(key, async (id) => {
        ids.push(id);
        if (status !== undefined) throw new HallApiError(status, code, '不行');
        return 'done';
      }),
    );
  beforeEach(() => {
    ids.length = 0;
    act(() => createRoot(document.createElement('div')).render(createElement(Screen)));
  });

  // After these the write may or may not have happened, so only a repetition of it is let through.
  it.each([
    [500, 'X'],
    [0, 'X'],
    [429, 'X'],
    [409, 'HALL_IDEMPOTENCY_CONFLICT'],
  ])('is locked after %i %s until the same one has succeeded', async (status, code) => {
    await execute('a', status, code);
    expect(request.locked).toBe(true);
    // Clearing the error doesn't lift the lock, and the message stays as well.
    act(() => request.resetError());
    expect(request.error).toContain('尚未确认');
    // Another key is turned away before its write runs, which is why only two ids are noted in the
    // end.
    await execute('b');
    expect(request.error).toBe('上次请求结果尚未确认，请先原样重试');
    expect(await execute('a')).toBe('done');
    expect(ids).toHaveLength(2);
    // The repetition carries the id of the first attempt, so both count as one write.
    expect(ids[0]).toBe(ids[1]);
    expect(request).toMatchObject({ locked: false, error: '', busy: false });
  });
  it('starts anew after a refusal', async () => {
    // A 422 is a definite refusal: nothing is in doubt, so the lock stays off and the same key
    // gets a new id next time.
    await execute('a', 422);
    expect(request).toMatchObject({ locked: false, error: '不行' });
    await execute('a');
    expect(ids[0]).not.toBe(ids[1]);
  });
  it('ignores a second press', async () => {
    // Both calls are made from the same render, so the second has to be stopped without waiting
    // for the busy state to be shown.
    await act(() =>
      Promise.all([
        request.execute('a', async (id) => ids.push(id)),
        request.execute('a', async (id) => ids.push(id)),
      ]),
    );
    expect(ids).toHaveLength(1);
  });
});

it('pickers call people as their hall does, and find them by their own name, too', async () => {
  // The remark becomes the shown name, and the person's own name is kept beside it for searching.
  const subscribers = async () => [{ uid: 'u1', name: '小满', remark: '夜班3号', avatar: '', role: 0 }];
  // Replaces the getter of the whole data source; afterEach puts the real one back.
  vi.spyOn(ZRApp, 'dataSource', 'get').mockReturnValue({ channelDataSource: { subscribers } } as never);
  const [member] = await loadHallGroupMembers('g');
  expect(member.name).toBe('夜班3号');
  expect(['夜班', '小满', 'u1', '白榆'].map((wanted) => isMemberFound(member, wanted))).toEqual([
    true,
    true,
    true,
    false,
  ]);
});
