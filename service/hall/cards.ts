/*
 * Keeps the cards that put a member at the top of a lineup: handing them out, listing, removing
 * and playing them. A card copies the name and look of its type when it is given, while weight,
 * limits and whether it may be used are read from the type as it is now. `giveCard` writes the row
 * for both managers' grants and newcomers' gifts. `playCard` changes the lineup first and marks
 * the card as used after that.
 */
import { parseHundredths } from '../../src/base/Utils/hundredths.ts';
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type { HallTopCard, HallTopCardGrant } from '../../src/hall/core/records/runtime.ts';
import { HALL_TOP_CARD_TYPES } from '../../src/hall/core/runtime/topCards.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import type { Member } from '../store/records.ts';
import type { Store } from '../store/Store.ts';
import { denied, invalid, missing } from './access.ts';
import { Lineup } from './lineup.ts';
import { nameIn, nextRound, placesOf, roundAt, roundTimes } from './lookups.ts';
import { DAY, iso } from './rounds.ts';
import { type Card, hallRows, type TopType } from './rows.ts';
import { hallOf, topTypesOf } from './settings.ts';
import { tell, tellRuntime } from './signals.ts';

/**
 * Shown for cards without an end, whose stored `expires_at` is 0.
 */
const NEVER = '9999-12-31T00:00:00.000Z';
const MOST_GRANTED = 100;

/**
 * Gives undefined once the type has been deleted; the cards of that type remain.
 */
const typeOf = (store: Store, { group_no, top_type_id }: Card) =>
  topTypesOf(store, group_no).find(({ type_id }) => type_id === top_type_id);

/** Which animation and colour a type stands for; types of a hall's own are known by their name. */
function kindOf({ kind, name }: TopType): string {
  // Drops spaces and one ending, then looks for the label: `甲 置顶卡` becomes `甲` and is compared as
  // `甲置顶`. A `kind` that is set goes before the name, and without a match the result is empty.
  const plain = name.replace(/\s/g, '').replace(/(置顶卡|置顶|卡)$/, '');
  return kind || (HALL_TOP_CARD_TYPES.find(({ label }) => label === `${plain}置顶`)?.type ?? '');
}

/**
 * An empty string means that the card can be played. A used card stays `card_used` even after its
 * date, and a card is expired from the very millisecond of `expires_at`.
 */
function unavailable(store: Store, card: Card, now: number): string {
  if (card.status === 'used') return 'card_used';
  if (card.expires_at && card.expires_at <= now) return 'card_expired';
  const type = typeOf(store, card);
  if (!type) return 'top_card_type_deleted';
  return type.enabled ? '' : 'top_card_type_disabled';
}

function cardView(store: Store, card: Card, now: number): HallTopCard {
  const { card_id, version, owner_uid, top_type_id, top_type_name, appearance, status, expires_at } = card;
  // Expiry is worked out at each reading and not stored, so a row can say `available` while the
  // view says `expired`.
  const unavailable_reason = unavailable(store, card, now);
  return {
    card_id,
    version,
    owner_uid,
    display_name: nameIn(store, card.group_no, owner_uid),
    top_type_id,
    top_type_name,
    appearance,
    status: unavailable_reason === 'card_expired' ? 'expired' : status,
    usable: !unavailable_reason,
    unavailable_reason,
    expires_at: expires_at ? iso(expires_at) : NEVER,
  };
}

/** Used and expired cards stay in the list. */
export function cardPage({ store, clock }: Service, groupNo: string, query: Fields, owner?: string) {
  const all = hallRows(store)
    .by.cards.of(groupNo)
    .filter((card) => !owner || card.owner_uid === owner);
  // Anything below 1 becomes 1, and anything above 100 becomes 100.
  const limit = Math.min(Math.max(1, query.int('limit', 100)), 100);
  const cursor = query.text('cursor', '');
  // The cursor is the last card of the page before. With five cards and a limit of 2, pages start
  // at 0, 2 and 4, and the last has an empty cursor. A cursor whose card is gone is not found, and
  // -1 + 1 starts the list again from the top.
  const start = cursor ? all.findIndex(({ card_id }) => card_id === cursor) + 1 : 0;
  const items = all.slice(start, start + limit);
  const has_more = start + limit < all.length;
  return {
    items: items.map((card) => cardView(store, card, clock.now())),
    next_cursor: has_more ? items.at(-1)!.card_id : '',
    has_more,
  };
}

export function giveCard(
  { store, clock }: Service,
  owner_uid: string,
  type: TopType,
  expires_at: number,
): void {
  // A fresh number is both the version and part of the id, so cards given in one go still differ.
  const version = String(store.next());
  const { group_no, type_id, name, appearance } = type;
  const card = { card_id: `card_${version}`, group_no, version, owner_uid, expires_at, at: clock.now() };
  // Copied, so that renaming or deleting the type leaves the card readable.
  const named = { top_type_id: type_id, top_type_name: name, appearance };
  hallRows(store).cards.put(card.card_id, { ...card, ...named, status: 'available', used_at: 0 });
}

/**
 * Everything is checked before the first card is written, so a refused request grants none.
 */
export function grantCards(service: Service, groupNo: string, fields: Fields<HallTopCardGrant>): void {
  const { store, clock } = service;
  const owner = fields.text('owner_uid');
  if (!store.isMember(groupNo, owner)) throw invalid('该成员已不在群聊中');
  const type = topTypesOf(store, groupNo).find(({ type_id }) => type_id === fields.any('top_type_id'));
  if (!type) throw missing('置顶卡类型不存在');
  if (!type.enabled) throw invalid('该类型的置顶卡已停用');
  const count = fields.int('count', 1);
  if (count < 1 || count > MOST_GRANTED) throw invalid(`每次可发放 1 到 ${MOST_GRANTED} 张`);
  const permanent = fields.any('permanent') === true;
  const expires = permanent ? 0 : fields.time('expires_at');
  // Written as a negation so that a time which is not a number is refused too, along with the
  // present moment.
  if (!permanent && !(expires > clock.now())) throw invalid('有效期已过，请选择以后的日期');
  // Each card is a row of its own; the group is told once, after the last.
  for (let number = 0; number < count; number += 1) giveCard(service, owner, type, expires);
  tell(service, groupNo, 'hallTopCardUpdated');
}

export function removeCards(service: Service, groupNo: string, id?: string, version?: unknown): void {
  const { cards, by } = hallRows(service.store);
  const all = by.cards.of(groupNo);
  // Without an id all cards of the group go, used ones too, and no version is asked for. With an
  // id the card must exist in this group and have the version that the caller saw.
  const chosen = id === undefined ? all : all.filter(({ card_id }) => card_id === id);
  if (id !== undefined) {
    if (!chosen.length) throw missing('置顶卡不存在');
    expectVersion(chosen[0]!, version, HallErrorCode.runtimeConflict);
  }
  for (const { card_id } of chosen) cards.delete(card_id);
  tell(service, groupNo, 'hallTopCardUpdated');
}

/** The card goes into the next round whose sign-up is open. */
export function playCard(service: Service, groupNo: string, uid: string, id: string, version: unknown): Card {
  const { store, clock } = service;
  const now = clock.now();
  const { cards } = hallRows(store);
  const card = cards.get(id);
  if (card?.group_no !== groupNo) throw missing('置顶卡不存在');
  if (card.owner_uid !== uid) throw denied('只能使用自己的置顶卡');
  expectVersion(card, version, HallErrorCode.runtimeConflict);
  const reason = unavailable(store, card, now);
  if (reason) {
    const facts = { code: HallErrorCode.runtimeConflict, details: { reason } };
    throw new Refusal('这张置顶卡当前不可使用', 409, facts);
  }
  // The coming round is tried first, so it gets the card when both accept sign-ups. `open` belongs
  // to the window and `close` does not.
  const round = [nextRound(store, groupNo, now), roundAt(store, groupNo, now)].find((one) => {
    if (!one) return false;
    const { open, close } = roundTimes(store, one);
    return open <= now && now < close;
  });
  if (!round) throw invalid('当前没有正在报名的麦序，请在开放排麦后使用');
  const type = typeOf(store, card)!;
  const played = placesOf(store, round.cycle_id).filter(({ card_id }) => card_id);
  if (played.some((place) => place.uid === uid)) throw invalid('你已在本轮使用过置顶卡');
  // Looks up the type of each card already played. One whose row has been removed still counts
  // towards the total, but no longer towards its type.
  const same = played.filter(({ card_id }) => cards.get(card_id)?.top_type_id === type.type_id);
  // Two limits hold together: with a total of 3 and an `amount` of 1, a second card of the same
  // type is refused while other types still have room.
  if (played.length >= hallOf(store, groupNo).top_card.total_limit || same.length >= type.amount) {
    throw invalid('本轮可生效的置顶卡已满');
  }
  const kind = kindOf(type);
  const lineup = new Lineup(service, uid, groupNo, round);
  // Must come before the card is marked as used: if the lineup throws, the card stays `available`.
  // The type's weight is passed on in hundredths, so `2.50` counts as 250, and as 0 if it cannot
  // be read.
  lineup.playCard({ card_id: id, kind, weight: parseHundredths(type.weight) ?? 0 });
  const used = cards.patch(id, { status: 'used', used_at: now, version: String(store.next()) });
  const { effect_skin_id, effect_skin_release_version } = type;
  const payload = {
    top_card_type: kind,
    card: { card_id: id, status: 'used', used_at: iso(now) },
    effect_skin_id,
    effect_skin_release_version,
  };
  tellRuntime(service, groupNo, { event_type: 'hall.top-card.used', payload });
  return used;
}

/** Whoever comes into a hall for the first time gets a card, once. */
export function enterHall(service: Service, groupNo: string, uid: string, before?: Member): void {
  const { store, clock } = service;
  const { visitors } = hallRows(store);
  const key = `${groupNo}|${uid}`;
  // The visitor's row is what makes this happen once; leaving the group and joining again does not
  // bring a second card.
  if (visitors.get(key)) return;
  // With `before`, the entry is dated back to that membership, whose `created_at` is in seconds
  // while the clock counts milliseconds.
  const entered_at = before ? before.created_at * 1_000 : clock.now();
  // Written before the gift is decided. Whoever first comes while the hall or the gift is switched
  // off is recorded as well, and gets no card on a later visit.
  visitors.put(key, { group_no: groupNo, uid, entered_at, tasks_version: '1' });
  const { mode, top_card } = hallOf(store, groupNo);
  if (before || !mode.enabled || !top_card.grant_enabled) return;
  // The first enabled type that counts as `newcomer` is taken; without one, nothing is given.
  const type = topTypesOf(store, groupNo).find((one) => one.enabled && kindOf(one) === 'newcomer');
  if (type) giveCard(service, uid, type, clock.now() + type.valid_days * DAY);
}
