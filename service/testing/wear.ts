/*
 * Puts on or takes off a decoration through the same requests a client would send, with `ask`
 * deciding who sends them. A given item is first quoted and redeemed, and the entitlement from
 * that is what gets equipped; without an item it stays null, which empties the category.
 */
import type { DecorationEquippedEntry, DecorationQuote } from '../../src/cydecoration/api/records.ts';

type Ask = (method: string, path: string, body?: unknown) => Promise<unknown>;

/** Somebody buys an item for thirty days and puts it on, or takes off what they wear. */
export async function wear(ask: Ask, item?: string, category = 'chat_bubble'): Promise<void> {
  let entitlement_id: string | null = null;
  if (item) {
    const asked = { item_id: item, sku_id: `${item}-30`, operation: 'redeem' };
    const quote = await ask('POST', 'decorations/quotes', asked);
    // The quote goes back as it came, without its price.
    const { price_cv: _, ...payload } = quote as DecorationQuote;
    const request = { request_id: `buy-${item}`, ...payload };
    const bought = await ask('POST', 'decorations/redemptions', request);
    entitlement_id = (bought as { entitlement: { entitlement_id: string } }).entitlement.entitlement_id;
  }
  const worn = await ask('GET', 'decorations/me/equipped');
  const { items } = worn as { items: DecorationEquippedEntry[] };
  const { version } = items.find((entry) => entry.category === category)!;
  // The version has to come from the read just before, as the write names the one it expects to
  // replace.
  await ask('PUT', `decorations/me/equipped/${category}`, {
    request_id: `wear-${item ?? 'nothing'}-${version}`,
    expected_version: version,
    entitlement_id,
  });
}
