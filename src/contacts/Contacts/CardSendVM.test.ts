// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../base/Components/Look/toast';
import type { Card } from '../../base/Messages/Contents/Card';
import type { ConversationContext } from '../../base/Service/ConversationContext';
import { type CommonDataSourceAPI, Contacts } from '../../base/Service/DataSource/DataSource';
import { ZRApp } from '../../base/Service/ZRApp';
import { Message } from '../../im/Message';
import { CardSendVM } from './CardSendVM';

/**
 * A complete friend whose name is the uid; `fields` come last, so a test can take the name away or
 * change the status.
 */
const contact = (uid: string, fields: Partial<Contacts> = {}) =>
  Object.assign(new Contacts(), { uid, name: uid, follow: 1, vercode: `v-${uid}`, ...fields });
const contactsSync = vi.fn<CommonDataSourceAPI['contactsSync']>();
const startSending = vi.fn<ConversationContext['startSending']>();
const resendMessage = vi.fn<ConversationContext['resendMessage']>();
/** A message with this end. */
const ending = (acknowledged: Promise<void>) => Object.assign(new Message(), { acknowledged });
const success = vi.spyOn(toast, 'success').mockImplementation(() => {});
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
let vm: CardSendVM;

beforeEach(async () => {
  vi.clearAllMocks();
  // Three sorts of people: a plain friend, one without a name, and one whose status keeps them out
  // of the choice, so that only `a` and `b` are offered.
  contactsSync.mockResolvedValue([contact('a'), contact('b', { name: '' }), contact('c', { status: 2 })]);
  ZRApp.dataSource.commonDataSource = { contactsSync } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  vm = new CardSendVM({ startSending, resendMessage } as Partial<ConversationContext> as ConversationContext);
  vm.open();
  // `open` starts the loading but isn't awaited, so each test waits here for a list to choose
  // from.
  await vi.waitFor(() => expect(vm.reading.loading).toBe(false));
});

test('a friend without any name goes out under the uid; the dialog closes with the acknowledgement', async () => {
  let acknowledge = () => {};
  // Stays unsettled until `acknowledge` is called, which holds the card on its way while the test
  // looks at the dialog.
  startSending.mockReturnValue(ending(new Promise((resolve) => (acknowledge = resolve))));
  expect(vm.contacts.map(({ uid }) => uid)).toEqual(['a', 'b']);
  vm.select('b');
  const sent = vm.send();
  // Neither a second sending nor closing may have any effect while the card is on its way: one
  // call and a visible dialog are expected below.
  vm.send();
  vm.close();
  const [[card]] = startSending.mock.calls as unknown as [[Card]];
  expect([card.uid, card.name, card.vercode]).toEqual(['b', 'b', 'v-b']);
  expect([startSending.mock.calls.length, vm.visible, success.mock.calls.length]).toEqual([1, true, 0]);
  acknowledge();
  await sent;
  expect([vm.visible, success.mock.calls]).toEqual([false, [['名片已发送']]]);
});

test('a refused card keeps the dialog and the choice, and is the same message when it is sent again', async () => {
  // Accepted by `startSending` but refused afterwards: the failure arrives through `acknowledged`,
  // and its `msg` is what the user gets to read.
  const refused = ending(Promise.reject({ msg: '对方已将你拉黑' }));
  startSending.mockReturnValue(refused);
  // Gives back the very same message with a new, good end, as a repeated sending would.
  resendMessage.mockImplementation(async (message) =>
    Object.assign(message, { acknowledged: Promise.resolve() }),
  );
  vm.select('a');
  await vm.send();
  expect([vm.visible, vm.sending, vm.selected?.uid]).toEqual([true, false, 'a']);
  expect(error).toHaveBeenCalledExactlyOnceWith('对方已将你拉黑');
  expect(success).not.toHaveBeenCalled();
  // The choice hasn't changed, so this must resend the refused message; `startSending` stays at
  // one call, and the chat doesn't get a second card.
  await vm.send();
  expect(resendMessage).toHaveBeenCalledExactlyOnceWith(refused);
  expect([startSending.mock.calls.length, vm.visible]).toEqual([1, false]);
});

test('without a connection the dialog lets go, and the card waits in the chat', () => {
  // Set before sending, so that the time limit runs on the fake clock.
  vi.useFakeTimers();
  startSending.mockReturnValue(ending(new Promise(() => {})));
  vm.select('a');
  vm.send();
  // The acknowledgement never comes, so time alone closes the dialog. Nothing is awaited before
  // the check: it has to happen in the timer itself.
  vi.advanceTimersByTime(5000);
  expect([vm.visible, vm.sending]).toEqual([false, false]);
  vi.useRealTimers();
});

test('a failed sync offers nobody until it is repeated', async () => {
  // Fails once only; the next call gets the list from the setup again.
  contactsSync.mockRejectedValueOnce({ msg: '未知错误' });
  vm.open();
  await vi.waitFor(() => expect(vm.reading.error).toBe('联系人加载失败'));
  // The setup had already loaded two people, so this also proves that an earlier list isn't
  // offered after a failure.
  expect(vm.contacts).toEqual([]);
  await vm.load();
  expect([vm.reading.error, vm.contacts.length]).toEqual(['', 2]);
});
