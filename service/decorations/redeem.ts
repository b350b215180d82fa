import { parseMoneyHundredths } from '../../src/base/Utils/money.ts';
import type {
  DecorationItem,
  DecorationOperation,
  DecorationRedemption,
  DecorationSku,
  RedemptionPayload,
} from '../../src/cydecoration/api/records.ts';
import { decorationOperationFor, isDecorationSkuRedeemable } from '../../src/cydecoration/api/terms.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Service } from '../Service.ts';
import { addToLedger, walletRows } from '../wallet/rows.ts';
import { decorationShop } from './catalog.ts';
import { quotesOf } from './quotes.ts';
import { announceAppearance, decorationRows, rightView } from './rows.ts';

const DAY = 86_400_000;

/** An item as this account sees it. */
export function itemFor({ store, clock }: Service, uid: string, id: string): DecorationItem {
  const item = decorationShop().items.get(id);
  if (!item) throw new Refusal('商品不存在', 404);
  const right = decorationRows(store).rightTo(uid, id);
  return { ...item, entitlement: right && rightView(right, clock.now()) };
}

/** The terms that a request names, if the account may have the item on them now. */
export function termsOf(
  item: DecorationItem,
  skuID: string,
  operation: DecorationOperation,
): DecorationSku | undefined {
  const sku = item.skus.find(({ sku_id }) => sku_id === skuID);
  const isOpen = sku && item.can_purchase && isDecorationSkuRedeemable(item, sku);
  return isOpen && decorationOperationFor(item, sku) === operation ? sku : undefined;
}

/**
 * Takes the coins and gives the right, both or neither. The outcome stands for good, so that whoever never heard
 * of it can ask at any time, and never pays again.
 */
export function redeem(
  service: Service,
  uid: string,
  fields: Fields<RedemptionPayload>,
): DecorationRedemption {
  const { store, clock, events } = service;
  const { redemptions, rights, rightTo, worn } = decorationRows(store);
  const key = `${uid}|${fields.text('request_id', undefined, 128)}`;
  const known = redemptions.get(key);
  if (known) return known;

  const refuse = (reason: string, msg: string): never => {
    throw new Refusal(msg, 409, { code: `DECORATION_QUOTE_${reason}` });
  };
  const quotes = quotesOf(store);
  const token = fields.text('quote_token');
  const quote = quotes.get(token);
  const asked = ['item_id', 'sku_id', 'operation'] as const;
  if (!quote || quote.uid !== uid || asked.some((name) => quote[name] !== fields.text(name))) {
    return refuse('INVALID', '报价无效，请重新获取');
  }
  if (quote.until <= clock.now()) return refuse('EXPIRED', '报价已过期，请重新获取');
  const item = itemFor(service, uid, quote.item_id);
  const sku = termsOf(item, quote.sku_id, quote.operation);
  if (!sku || sku.price_cv !== quote.price_cv) return refuse('STALE', '商品已变化，请重新获取报价');

  const price = parseMoneyHundredths(sku.price_cv)!;
  if (walletRows(store).balanceOf(uid) < price) {
    return redemptions.put(key, { status: 'declined', reason_code: 'INSUFFICIENT_BALANCE' });
  }
  quotes.use(token);
  if (price > 0) addToLedger(service, { uid, type: 'consume', amount: -price });
  // A right that is renewed stays the same one, or what is worn by it would come off.
  const held = rightTo(uid, item.item_id);
  const from = Math.max(clock.now(), held?.ends_at ?? 0);
  const ends_at = sku.kind === 'permanent' ? null : from + sku.duration_days * DAY;
  const id = held?.id ?? `D${store.next()}`;
  const right = rights.put(id, { id, uid, item: item.item_id, ends_at });
  // One that had ended is seen again.
  if (worn.get(`${uid}|${item.category}`)?.right === id) announceAppearance(service, item.category);
  events.command({ uids: [uid] }, { cmd: 'decorationStateChanged' });
  const { entitlement_id, category, expires_at } = rightView(right, clock.now());
  const entitlement = { entitlement_id, category, expires_at };
  return redemptions.put(key, { status: 'succeeded', entitlement });
}
