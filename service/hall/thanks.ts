/*
 * Lets those who run a hall hand out thanks cards, which the members they are for then send into
 * the chat themselves. `createThanks` stores one pending card for each chosen member, `thanksView`
 * shows members their own, and `activateThanks` marks a card as used and posts it. A card lasts an
 * hour and is never marked as expired: readers compare its time instead.
 */
import {
  type HallThanksFields,
  type HallThanksRequest,
  validateHallThanksFields,
} from '../../src/hall/lineup/rules/thanks.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { denied, invalid, missing } from './access.ts';
import { nameIn, roundAt } from './lookups.ts';
import { HOUR, iso } from './rounds.ts';
import { hallRows, type Thanks } from './rows.ts';
import { hallOf } from './settings.ts';
import { sendHallMessage } from './signals.ts';
import { permissionsIn } from './views.ts';

const EFFECT_MS = 10_000;
const MOST_TARGETS = 500;

function runsHall({ store, clock }: Service, uid: string, groupNo: string): boolean {
  // With lineup mode off nobody runs the hall, whatever their role. Otherwise it takes a role in
  // the group or being a host of the present round.
  if (!hallOf(store, groupNo).mode.enabled) return false;
  const hosts = roundAt(store, groupNo, clock.now())?.occurrence.host_uids ?? [];
  return permissionsIn(store, uid, groupNo, hosts).can_manage_queue;
}

/**
 * Leaves out who made the card, so neither the member's list nor the chat payload tells. The name
 * is looked up at each call rather than kept with the card.
 */
function view(store: Store, { by: _by, created_at, expires_at, ...thanks }: Thanks) {
  const target_name = nameIn(store, thanks.group_no, thanks.target_uid);
  return { ...thanks, target_name, created_at: iso(created_at), expires_at: iso(expires_at) };
}

/** Everybody gets the cards that they may send. */
export function thanksView(service: Service, uid: string, groupNo: string) {
  const { store, clock } = service;
  const now = clock.now();
  const { enabled } = hallOf(store, groupNo).mode;
  const mine = [...hallRows(store).thanks.values()].filter(
    (one) => enabled && one.group_no === groupNo && one.target_uid === uid && one.status === 'pending',
  );
  return {
    system_uid: SYSTEM_UID,
    server_time: iso(now),
    can_configure: runsHall(service, uid, groupNo),
    pending: mine.filter(({ expires_at }) => expires_at > now).map((one) => view(store, one)),
  };
}

/** One card waits for each member: a newer one takes its place. */
export function createThanks(
  service: Service,
  uid: string,
  groupNo: string,
  fields: Fields<HallThanksRequest>,
) {
  const { store, clock } = service;
  if (!runsHall(service, uid, groupNo)) throw denied('只有主持人和管理人员可以发起感谢');
  const targets = fields.texts('target_uids');
  // All targets and texts are checked before the first card is stored, so one bad target means no
  // cards for anybody.
  if (!targets.length || targets.length > MOST_TARGETS) throw invalid('请选择要感谢的成员');
  if (targets.some((target) => !store.isMember(groupNo, target))) {
    throw invalid('所选成员已不在群聊中');
  }
  const text = (name: keyof HallThanksFields) => fields.text(name, '');
  const card = {
    title: text('title').trim(),
    today_waves: text('today_waves'),
    week_waves: text('week_waves'),
    remarks: text('remarks'),
  };
  const reason = validateHallThanksFields(card);
  if (reason) throw invalid(reason);
  const { thanks } = hallRows(store);
  const created_at = clock.now();
  for (const target_uid of targets) {
    // Expired cards are still pending in the store, so they are found and replaced here too. A
    // member named twice ends up with the later card only.
    const before = [...thanks.values()].find(
      (one) => one.group_no === groupNo && one.target_uid === target_uid && one.status === 'pending',
    );
    if (before) thanks.delete(before.id);
    const id = `thanks_${store.next()}`;
    const times = { created_at, expires_at: created_at + HOUR };
    thanks.put(id, { id, group_no: groupNo, by: uid, target_uid, ...card, ...times, status: 'pending' });
  }
  return {};
}

export function activateThanks(service: Service, uid: string, groupNo: string, id: string) {
  const { store, clock } = service;
  const { thanks } = hallRows(store);
  const card = thanks.get(id);
  const now = clock.now();
  if (card?.group_no !== groupNo) throw missing('感谢不存在');
  if (card.target_uid !== uid) throw denied('这张感谢不是给你的');
  // A card is gone at the very moment it expires, matching `expires_at > now` in `thanksView`.
  if (card.status !== 'pending' || card.expires_at <= now) throw new Refusal('感谢已发出或已过期', 409);
  // Marked before the message goes out, so a second request for the same card is refused.
  thanks.patch(id, { status: 'activated' });
  // `card` may still say pending or not, but its status isn't sent. The id goes out as
  // `thanks_id`.
  const { id: thanks_id, created_at: _created, status: _status, ...shown } = view(store, card);
  sendHallMessage(
    service,
    groupNo,
    {
      event_type: 'hall.thanks.sent',
      aggregate_type: 'thanks',
      aggregate_id: thanks_id,
      summary: `${shown.target_name}发出了感谢`,
      payload: {
        schema_version: 1,
        thanks_id,
        ...shown,
        occurred_at: iso(now),
        play_until: iso(now + EFFECT_MS),
      },
    },
    { by: uid },
  );
  return {};
}
