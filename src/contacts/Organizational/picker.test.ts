// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { IndexTableItem } from '../../base/Components/IndexTable/itemIndex';
import { toast } from '../../base/Components/Look/toast';
import { type ChannelDataSourceAPI, Contacts } from '../../base/Service/DataSource/DataSource';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import { Channel, ChannelInfo, Subscriber } from '../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { MemberPickerVM, OrganizationalGroupNewAction } from './MemberPickerVM';
import { listed, toggled } from './pickerRules';

/**
 * The name serves as the id too, so an expected string of names also tells which ids came back.
 */
const person = (name: string) => new IndexTableItem(name, name, '');
const names = (items: IndexTableItem[]) => items.map(({ name }) => name).join(' ');

// The sample mixes a name without a letter, a Latin name and one in traditional characters.
test('people stand under the letter that their names start with, in the order of their sound', () => {
  const all = ['周牧', '张三', 'Zoe', '白榆', '🌙', '龍井', '阿鹿', '临川'].map(person);
  const groups = (search: string) =>
    listed(all, search).map(({ initial, people }) => `${initial}: ${names(people)}`);
  // The emoji has no letter and goes under #, ahead of A. Within a letter the whole reading
  // counts: LIN stands before LONG, and ZHANG before ZHOU before ZOE.
  expect(groups('')).toEqual(['#: 🌙', 'A: 阿鹿', 'B: 白榆', 'L: 临川 龍井', 'Z: 张三 周牧 Zoe']);
  // The search ignores case, so ZO finds Zoe.
  expect(groups('ZO')).toEqual(['Z: Zoe']);
});

const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(person);
// Each row gives the choice before, the people on the screen, the one pressed and the expected
// choice. In the first, d and b are chosen and a is pressed: a and b come first in screen order, c
// was never ticked, and d follows because it isn't shown.
test.each([
  ['ticked: in the order of the screen, before those out of sight', [d, b], [a, b, c], a, 'a b d'],
  ['ticked from an empty choice', [], [a, b], b, 'b'],
  ['unticked', [d, b], [a, b, c], b, 'd'],
  ['removed while out of sight', [d, b], [a, b, c], d, 'b'],
])('%s', (_name, chosen, shown, pressed, expected) => {
  expect(names(toggled(chosen, shown, pressed))).toBe(expected);
});

const source = {
  subscribers: vi.fn<ChannelDataSourceAPI['subscribers']>(),
  createChannel: vi.fn<ChannelDataSourceAPI['createChannel']>(),
  addSubscribers: vi.fn<ChannelDataSourceAPI['addSubscribers']>(),
};
const group = new Channel('g1', ChannelTypeGroup);
/**
 * Only the uid is filled in, as membersOf() reads nothing else of a subscriber.
 */
const member = (uid: string) => Object.assign(new Subscriber(), { uid });

beforeEach(() => {
  vi.restoreAllMocks();
  ZRApp.dataSource.channelDataSource = source as Partial<ChannelDataSourceAPI> as ChannelDataSourceAPI;
  // Only follow and membership decide who is offered: "gone" is left out for its follow of 0,
  // while c stays in despite its different status. As the list isn't empty, loadCandidates()
  // doesn't call contactsSync().
  ZRApp.dataSource.contactsList = ['a', 'b', 'c', 'gone'].map((uid) =>
    Object.assign(new Contacts(), {
      uid,
      name: uid,
      follow: uid === 'gone' ? 0 : 1,
      status: uid === 'c' ? 2 : 1,
    }),
  );
});

/**
 * open() doesn't hand back the promise of its load, so the end can only be seen from
 * reading.loading.
 */
async function opened(channel: Channel): Promise<MemberPickerVM> {
  const vm = new MemberPickerVM(channel, OrganizationalGroupNewAction.AddMember);
  vm.open();
  await vi.waitFor(() => expect(vm.reading.loading).toBe(false));
  return vm;
}
const offered = (vm: MemberPickerVM) => names(vm.groups.flatMap(({ people }) => people));

test('friends are offered who are not in the chat yet', async () => {
  const info = Object.assign(new ChannelInfo(), { channel: group, orgData: { group_type: 1 } });
  const sync = vi.spyOn(im.channelManager, 'syncSubscribes').mockResolvedValue();
  vi.spyOn(im.channelManager, 'getSubscribes').mockReturnValue([member('a')]);
  source.subscribers.mockResolvedValue([member('b')]);
  // A channel without an id has no members, so all three friends are offered. In a chat with one
  // person, that person counts as the member, which removes b.
  expect(offered(await opened(new Channel('', 0)))).toBe('a b c');
  expect(offered(await opened(new Channel('b', ChannelTypePerson)))).toBe('a c');
  // No info is cached for the group yet, so its members come from syncSubscribes() and
  // getSubscribes(), which name a.
  expect(offered(await opened(group))).toBe('b c');
  // With this info cached the same group is read through source.subscribers, which names b
  // instead. The info stays in the shared cache, and the next test relies on it for its own loads.
  im.channelManager.setChannleInfoForCache(info);
  expect(offered(await opened(group))).toBe('a c');
  expect(sync).toHaveBeenCalledOnce();
  expect(source.subscribers).toHaveBeenCalledExactlyOnceWith(group, { page: 1, limit: 5000 });
});

test('a failed load can be repeated; one request runs at a time, and its failure keeps the choice', async () => {
  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  source.subscribers.mockRejectedValueOnce({ msg: '网络异常' });
  const vm = await opened(group);
  // Two things forbid confirming here: the error, and a choice that is still empty.
  expect([vm.reading.error, vm.canConfirm]).toEqual(['网络异常', false]);
  source.subscribers.mockResolvedValue([]);
  await vm.loadCandidates();
  vm.toggle(vm.groups[0].people[0]);

  // An empty message makes failureMessage() fall back to the text for adding members.
  source.addSubscribers.mockRejectedValueOnce({ msg: '' });
  // confirm() sets submitting before it first waits, so the second confirm() and the close() right
  // after it both return without doing anything.
  const first = vm.confirm();
  vm.confirm();
  vm.close();
  expect(vm.isOpen).toBe(true);
  await first;
  expect(source.addSubscribers).toHaveBeenCalledExactlyOnceWith(group, ['a']);
  expect(error).toHaveBeenCalledExactlyOnceWith('添加成员失败，请重试');

  // The clock is replaced before confirm() so that the timer behind heardSoon() is a fake one. The
  // request never settles, yet confirm() must end within the 20 seconds.
  vi.useFakeTimers();
  source.addSubscribers.mockReturnValueOnce(new Promise(() => {}));
  const unheard = vm.confirm();
  await vi.advanceTimersByTimeAsync(20_000);
  await unheard;
  vi.useRealTimers();
  expect(vm.submitting).toBe(false);
  // The choice has outlived both failures, so confirming again needs no new tick. Success then
  // closes the picker and empties the choice.
  source.addSubscribers.mockResolvedValue({});
  await vm.confirm();
  expect([vm.isOpen, vm.chosen]).toEqual([false, []]);
});
