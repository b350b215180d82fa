/*
 * Gives a manager an address with a random code, and lets whoever brings that code read one
 * invitation and decide on it. Codes live in a map in memory, so they end with the process.
 * Reading and deciding both go through askedFor, which checks ticket, manager and invitation anew.
 * A decision uses up the ticket, closes the invitation, adds the people if it was a yes, and ends
 * the reminders.
 */
import { randomBytes } from 'node:crypto';
import { addMembers } from '../../im/groups.ts';
import { groupKey } from '../../store/channels.ts';
import type { Invitation } from '../../store/records.ts';
import { managedGroup, refuseStrangers } from '../access.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';

const VALID_MS = 10 * 60_000;

interface Ticket {
  invitation: string;
  /** The manager who asked for the page and decides there. */
  uid: string;
  /**
   * In milliseconds of the service's clock, ten minutes after the ticket was made.
   */
  expires: number;
}

/**
 * Lets a manager decide who joins, on a small page of its own. No login reaches that page, so its address is a
 * secret which is good for one decision.
 */
export const groupApprovals: Routes = (api, service) => {
  const { store, events, clock } = service;
  const open = { config: { open: true } };
  const tickets = new Map<string, Ticket>();

  type WithNo = { Params: { no: string } };
  api.get<WithNo>('/groups/:no/member/h5confirm', async ({ uid, params, query, protocol, host }) => {
    managedGroup(store, uid, params.no);
    const invitation = store.invitations.get(new Fields(query).text('invite_no', ''));
    // The rights were checked for the group in the path, so an invitation to another group must
    // not pass with them.
    if (invitation?.group_no !== params.no) throw new Refusal('邀请不存在');
    const now = clock.now();
    // Old tickets are swept out only when a new one is made, which is why askedFor looks at the
    // time itself.
    for (const [code, { expires }] of tickets) if (expires < now) tickets.delete(code);
    const code = randomBytes(16).toString('hex');
    tickets.set(code, { invitation: invitation.no, uid, expires: now + VALID_MS });
    return { url: `${protocol}://${host}/api/web/join_group.html?code=${code}` };
  });

  function askedFor(code: string): { ticket: Ticket; invitation: Invitation } {
    const ticket = tickets.get(code);
    if (!ticket || ticket.expires < clock.now()) throw new Refusal('页面已失效，请在聊天中重新打开');
    const invitation = store.invitations.get(ticket.invitation)!;
    // Asked again for the manager who fetched the page, as they may have lost that role since.
    managedGroup(store, ticket.uid, invitation.group_no);
    // Several managers can hold tickets for one invitation; the first decision closes it for the
    // others too.
    if (invitation.state !== 'open') {
      throw new Refusal(invitation.state === 'passed' ? '这个邀请已经通过' : '这个邀请已被拒绝');
    }
    return { ticket, invitation };
  }

  const nameOf = (uid: string) => store.users.get(uid)?.name ?? '';

  api.get('/group/approval', open, async ({ query }) => {
    const { by, uids, group_no } = askedFor(new Fields(query).text('code', '')).invitation;
    return { group: store.groups.get(group_no)!.name, by: nameOf(by), names: uids.map(nameOf) };
  });

  api.post('/group/approval', open, async ({ body }) => {
    const fields = new Fields(body);
    const code = fields.text('code', '');
    const passed = fields.flag('agree') === 1;
    const { no, group_no, by, uids, message_id } = askedFor(code).invitation;
    // Comes before anything is changed, so that a refusal leaves both ticket and invitation
    // usable. Turning people down needs no such check.
    if (passed) refuseStrangers(store, by, uids);
    tickets.delete(code);
    // No await lies between the check in askedFor and this change, so of two decisions sent at
    // once the second finds the invitation closed.
    store.invitations.patch(no, { state: passed ? 'passed' : 'refused' });
    if (passed) addMembers(service, group_no, by, uids);
    settle(group_no, message_id);
    return {};
  });

  /** No manager needs to be reminded of it any more. */
  function settle(groupNo: string, messageID: string): void {
    // Found by the invitation's message, whoever they belong to, so that the others' reminders end
    // along with those of the manager who decided.
    const open = [...store.reminders.values()].filter((one) => one.message_id === messageID && !one.done);
    for (const { id } of open) store.reminders.patch(String(id), { done: 1, version: store.next() });
    const uids = open.map(({ uid }) => uid);
    if (uids.length) events.command({ uids }, { channel: groupKey(groupNo), cmd: 'syncReminders' });
  }
};
