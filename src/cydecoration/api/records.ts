import type { DecorationRenderer } from '../release/types';

/**
 * What page and service say to each other about decorations. Times are ISO texts, prices coins with two
 * decimals. Versions and cursors are decimal counters: digits as text, which may grow beyond exact numbers.
 */

/** In the order of the shop. */
export const DECORATION_CATEGORIES = [
  'normal_queue',
  'task_queue',
  'away_report',
  'return_reminder',
  'chat_bubble',
  'chat_background',
  'replace_effect',
] as const;
export type DecorationCategory = (typeof DECORATION_CATEGORIES)[number];
/** What is seen over a whole hall for a moment. */
export type HallEffectCategory = Exclude<DecorationCategory, 'chat_bubble' | 'chat_background'>;

export type DecorationOperation = 'redeem' | 'claim' | 'renew';

/** One way to get an item. */
export interface DecorationSku {
  sku_id: string;
  kind: 'permanent' | 'duration';
  duration_days: number;
  price_cv: string;
  enabled: boolean;
  sort_order: number;
}

/** The account's right to an item. */
export interface DecorationEntitlement {
  entitlement_id: string;
  category: DecorationCategory;
  state: 'active' | 'expired' | 'revoked';
  /** Null for good. */
  expires_at: string | null;
}

export interface DecorationItem {
  item_id: string;
  name: string;
  description: string;
  category: DecorationCategory;
  renderer: DecorationRenderer;
  /** "disabled" ones fall back to the plain look, "offline" ones are no longer sold. */
  status: string;
  current_release_id?: string;
  can_purchase: boolean;
  /** Where it is there, nothing else is offered. */
  allowed_actions?: (DecorationOperation | 'equip' | 'unequip')[];
  skus: DecorationSku[];
  entitlement?: DecorationEntitlement;
}

export interface DecorationCapabilities {
  categories: { category: DecorationCategory; can_purchase: boolean }[];
}

export interface DecorationCatalogPage {
  items: DecorationItem[];
  next_cursor?: string;
}

export interface DecorationInventoryPage {
  items: {
    item: Omit<DecorationItem, 'skus' | 'entitlement'>;
    skus: DecorationSku[];
    entitlement: DecorationEntitlement;
  }[];
  next_cursor?: string;
}

export interface DecorationQuoteRequest {
  item_id: string;
  sku_id: string;
  operation: DecorationOperation;
}

export interface DecorationQuote extends DecorationQuoteRequest {
  price_cv: string;
  quote_token: string;
}

export interface RedemptionPayload extends DecorationQuoteRequest {
  request_id: string;
  quote_token: string;
}

export interface DecorationRedemption {
  /** "succeeded" and "declined" are final, everything else is no outcome yet. */
  status: string;
  reason_code?: string;
  entitlement?: Pick<DecorationEntitlement, 'entitlement_id' | 'category' | 'expires_at'>;
}

/** What is worn in one category. */
export interface DecorationEquippedEntry {
  category: DecorationCategory;
  version: string;
  entitlement_id: string | null;
  item?: {
    item_id: string;
    current_release_id: string;
    appearance_version: string;
    release_version: string;
    manifest_hash: string;
    release_status: string;
  };
  expires_at?: string | null;
  /** Only in the reply to a change. */
  cache_valid_until?: string;
}

export interface DecorationEquippedState {
  state_version: string;
  server_time: string;
  cache_valid_until: string;
  items: DecorationEquippedEntry[];
}

export interface EquipRequest {
  request_id: string;
  expected_version: string;
  /** Null takes the decoration off. */
  entitlement_id: string | null;
}

/** Names what somebody wears in public. */
export interface DecorationAppearanceRef {
  renderer: DecorationRenderer;
  item_id: string;
  release_id: string;
  appearance_version: string;
  release_version: string;
  manifest_hash: string;
}

export interface ResolveRequest {
  context: {
    kind: 'messages';
    channel_id: string;
    channel_type: number;
    device_uuid: string;
    messages: { message_id: string; message_seq: number }[];
  };
  categories: ['chat_bubble'];
}

export interface MessageAppearanceResolution {
  message_id: string;
  category: string;
  /** Of "unavailable" ones nothing is said but that. */
  state: 'available' | 'none' | 'unavailable';
  appearance: DecorationAppearanceRef | null;
  owner_uid?: string;
  equipped_version?: string;
}

export interface ResolveReply {
  server_time: string;
  cache_valid_until: string;
  items: MessageAppearanceResolution[];
}

/** Any item says that the appearance of somebody has changed. */
export interface DecorationRevisionPage {
  next_cursor: string;
  items: unknown[];
  has_more: boolean;
}

declare module '../../im/wire' {
  interface Commands {
    decorationStateChanged: undefined;
  }
}
