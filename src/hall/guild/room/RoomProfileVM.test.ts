// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../../base/Components/Look/toast';
import { ZRApp } from '../../../base/Service/ZRApp';
import type { RoomProfile } from '../../core/records/guild';
import { invalidateHallRoomProfile, putHallRoomProfile } from '../../core/roomProfiles';
import { RoomProfileVM } from './RoomProfileVM';

const type = (code: string) => ({ code, display_name: code });
const profile = (version: string, changes: Partial<RoomProfile> = {}): RoomProfile => ({
  group_no: 'g',
  group_name: '晚风',
  platform: { code: 'xingyu', display_name: '星语' },
  platform_room_id: '880',
  room_type: type('song'),
  guild: { bound: false },
  permissions: { can_edit: true, can_bind_guild: false },
  version,
  ...changes,
});
const bound = { guild: { bound: true, guild_name: '苍屿', logo_asset_id: '' } };

/** Answers come when the test says so. */
function later<Answer>() {
  // Both queues outlive a test: clearAllMocks resets the counts of ask but leaves this list alone.
  // A request that a test leaves unanswered would get the next test's first answer.
  const waiting: { resolve: (answer: Answer) => void; reject: (error: Error) => void }[] = [];
  const ask = vi.fn(() => new Promise<Answer>((resolve, reject) => waiting.push({ resolve, reject })));
  const settle = async (act: (next: (typeof waiting)[0]) => void) => {
    // Requests are settled in the order they were made, so the code has to have asked before an
    // answer is given: with an empty list, shift returns undefined.
    act(waiting.shift()!);
    // One turn of the timers lets the promise callbacks behind the answer run before the test
    // looks at the view model.
    await new Promise((done) => setTimeout(done));
  };
  return {
    ask,
    answer: (answer: Answer) => settle(({ resolve }) => resolve(answer)),
    fail: () => settle(({ reject }) => reject(new Error('冲突'))),
  };
}

const reads = later<RoomProfile>();
const writes = later<RoomProfile>();
let vm: RoomProfileVM;
const open = (initial?: RoomProfile) => {
  vm = new RoomProfileVM('g', initial, undefined, {
    getRoomProfile: reads.ask,
    updateRoomProfile: writes.ask,
    getRoomProfileOptions: async () => ({ platforms: [], room_types: [] }),
  });
  vm.didMount();
};
const shown = () => [vm.profile?.version, vm.profile?.room_type?.code, vm.profile?.guild.bound];

beforeEach(() => {
  for (const kind of ['success', 'error', 'warning'] as const) vi.spyOn(toast, kind).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  // Unmounted before the copies are dropped: a mounted view model answers a dropped copy with
  // another read, which would stay in the queue for the next test.
  vm.didUnMount();
  invalidateHallRoomProfile();
  vi.clearAllMocks();
});

test('what is typed stays when another manager changes something else', async () => {
  open();
  await reads.answer(profile('1'));
  vm.focused = 'room';
  vm.type('room', '90');
  // The put reaches the mounted view model, which takes over version 2 but leaves the field with
  // the focus alone; the name hasn't got it and follows.
  putHallRoomProfile(profile('2', { room_type: type('male'), platform_room_id: '7', group_name: '新名' }));
  expect([vm.room, vm.name, ...shown()]).toEqual(['90', '新名', '2', 'male', false]);
});

test('a first answer that comes after an own write is dropped', async () => {
  open(profile('1'));
  const saved = vm.saveType('male');
  await writes.answer(profile('2', { room_type: type('male') }));
  await saved;
  // The read began at zero own writes and ends at one, so version 1 is dropped though it is the
  // last to arrive.
  await reads.answer(profile('1'));
  expect(shown()).toEqual(['2', 'male', false]);
});

test.each([
  ['older', '2', ['3', 'male', true]],
  ['newer', '4', ['4', 'female', true]],
])('a profile %s than the answer of a write that it came in', async (_, version, expected) => {
  open();
  await reads.answer(profile('1'));
  const saved = vm.saveType('male');
  putHallRoomProfile(profile(version, { room_type: type('female'), ...bound }));
  // During the write just the guild and the rights are taken over: version 1 and song stay, while
  // bound turns true.
  expect(shown()).toEqual(['1', 'song', true]);
  await writes.answer(profile('3', { room_type: type('male') }));
  await saved;
  // Version 2 loses to the answer's 3 and leaves it just its guild; version 4 wins and replaces
  // it, so female is shown.
  expect(shown()).toEqual(expected);
});

test.each([
  ['was refused', 'order', false, 'error'],
  ['only lost its answer', 'male', true, 'success'],
] as const)('a write that %s shows what is stored now', async (_, stored, isSaved, told) => {
  open();
  await reads.answer(profile('1'));
  const saved = vm.saveType('male');
  await writes.fail();
  // After the failure the profile is read once more, and its room type is compared with the wanted
  // male: order counts as refused, male as saved.
  await reads.answer(profile('5', { room_type: type(stored) }));
  expect([await saved, ...shown()]).toEqual([isSaved, '5', stored, false]);
  expect(toast[told]).toHaveBeenCalledOnce();
});

test('what was typed last is saved, too, when the page is left during a write', async () => {
  open();
  await reads.answer(profile('1'));
  void vm.saveType('male');
  void vm.saveRoom('90');
  vm.didUnMount();
  await writes.answer(profile('2', { room_type: type('male') }));
  // The room number is sent with version 2 although the page was gone when that answer came: put
  // keeps the answer before it looks at gone.
  expect(writes.ask).toHaveBeenLastCalledWith('g', { platform_room_id: '90' }, '2');
  await writes.answer(profile('3'));
});

test('what is changed during a write is saved after it, on top of what that has stored', async () => {
  open();
  await reads.answer(profile('1'));
  void vm.saveType('male');
  vm.type('room', '90');
  const saved = vm.saveRoom('90');
  await writes.answer(profile('2', { room_type: type('male') }));
  // The answer to the first write still carries 880, but the field waits to be saved and keeps 90.
  expect([vm.room, ...shown()]).toEqual(['90', '2', 'male', false]);
  expect(writes.ask).toHaveBeenLastCalledWith('g', { platform_room_id: '90' }, '2');
  await writes.answer(profile('3', { room_type: type('male'), platform_room_id: '90' }));
  await saved;
  expect([vm.room, ...shown()]).toEqual(['90', '3', 'male', false]);
});

test('a write that the line has swallowed doesn’t hold up the next one', async () => {
  vi.useFakeTimers();
  open(profile('1'));
  void vm.saveType('male');
  void vm.saveRoom('90');
  // By now answeredInTime has given up on the first write, which then reads the stored profile to
  // learn whether it was done after all.
  await vi.advanceTimersByTimeAsync(15_000);
  // The first look at the opening, then the one at what has been stored.
  for (let looks = 0; looks < 2; looks += 1) void reads.answer(profile('1'));
  await vi.advanceTimersByTimeAsync(0);
  expect(writes.ask).toHaveBeenCalledTimes(2);
  // The first one comes after all, too late to count.
  for (const version of ['2', '3']) void writes.answer(profile(version, { platform_room_id: '90' }));
  await vi.advanceTimersByTimeAsync(0);
  expect([vm.room, ...shown()]).toEqual(['90', '3', 'song', false]);
});

test('a dropped copy is read again, and a profile that can’t be read isn’t asked for without end', async () => {
  open();
  await reads.answer(profile('1'));
  invalidateHallRoomProfile('g');
  expect(reads.ask).toHaveBeenCalledTimes(2);
  await reads.fail();
  expect(reads.ask).toHaveBeenCalledTimes(2);
});

test('a refused name says why', async () => {
  open();
  await reads.answer(profile('1'));
  const updateField = () => Promise.reject({ status: 400, msg: '群名称含有违禁词' });
  vi.spyOn(ZRApp.dataSource, 'channelDataSource', 'get').mockReturnValue({ updateField } as never);
  const saved = vm.saveName('不好的名字');
  // updateField rejects at once, and the read that follows has to be in the queue before it can be
  // answered.
  await new Promise((done) => setTimeout(done));
  await reads.answer(profile('1'));
  await saved;
  expect([vm.name, vi.mocked(toast.error).mock.lastCall]).toEqual(['晚风', ['群名称含有违禁词']]);
});

test('names and numbers that can’t be saved go back without a request', async () => {
  open();
  await reads.answer(profile('1', { platform: null, platform_room_id: undefined }));
  await vm.saveRoom('');
  vm.type('name', '  ');
  vm.type('room', '12');
  await vm.saveName('  ');
  // Without a platform a room number can't be saved, so 12 is taken back after a warning, as the
  // blank name is.
  await vm.saveRoom('12');
  expect([vm.name, vm.room]).toEqual(['晚风', '']);
  expect(vi.mocked(toast.warning).mock.calls.flat()).toEqual(['厅名称不能为空', '请先选择平台']);
});
