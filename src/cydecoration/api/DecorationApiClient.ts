/*
 * Turns each question about decorations into one REST request and hands the reply on as it came.
 * Quotes, redemptions and what is worn go through `answered` with its 15 seconds; the other
 * requests have no limit of their own here, though some take a signal from the caller. Only the
 * batch of messages is checked before it is sent. The page shares one instance, made when it is
 * first asked for.
 */
import type { APIClient } from '../../base/Service/APIClient';
import type { MessageAppearanceProof } from '../../base/Service/DecorationAppearance';
import { ZRApp } from '../../base/Service/ZRApp';
import { withinTime } from '../../im/withinTime';
import type { DecorationRelease } from '../release/types';
import type {
  DecorationCapabilities,
  DecorationCatalogPage,
  DecorationCategory,
  DecorationEquippedEntry,
  DecorationEquippedState,
  DecorationInventoryPage,
  DecorationItem,
  DecorationQuote,
  DecorationQuoteRequest,
  DecorationRedemption,
  DecorationRevisionPage,
  EquipRequest,
  RedemptionPayload,
  ResolveReply,
  ResolveRequest,
} from './records';

/**
 * Callers have to split longer lists themselves: 50 proofs go through, 51 are rejected and nothing
 * is sent.
 */
export const MOST_RESOLVED = 50;
export const MOST_REVISIONS = 100;

export interface DecorationQuery {
  category: DecorationCategory;
  keyword?: string;
  cursor?: string;
  limit: number;
}

/**
 * Keeps an ID within one part of the path: 'a/b' becomes 'a%2Fb' instead of adding a level.
 */
const segment = encodeURIComponent;

const PATIENCE_MS = 15_000;
/** For what closes the shop until it is answered: a line may swallow an answer without a word. */
const answered = <Reply>(request: Promise<Reply>) => withinTime(request, PATIENCE_MS, new Error('No answer'));

/** The requests about decorations. They reject as the REST client does. */
export class DecorationApiClient {
  /**
   * The default is read when an instance is made. Any object with these three methods will do in
   * its place.
   */
  constructor(private readonly client: Pick<APIClient, 'get' | 'post' | 'put'> = ZRApp.apiClient) {}

  /** Whose bubbles these messages wear. They belong to one chat, as seen from one device. */
  async resolveAppearances(
    proofs: readonly MessageAppearanceProof[],
    signal: AbortSignal,
  ): Promise<ResolveReply> {
    const [first] = proofs;
    // `every` is true for an empty list, so the missing `first` has to be tested separately below.
    const isBatch = proofs.every(
      ({ channelID, channelType, deviceUUID }) =>
        channelID === first?.channelID &&
        channelType === first.channelType &&
        deviceUUID === first.deviceUUID,
    );
    if (!first || !isBatch || proofs.length > MOST_RESOLVED) {
      throw new Error('invalid message appearance batch');
    }
    // The chat and device are named once, from the first proof, which is why a mixed batch can't
    // be sent: its other messages would be looked for in the wrong chat.
    const request: ResolveRequest = {
      context: {
        kind: 'messages',
        channel_id: first.channelID,
        channel_type: first.channelType,
        device_uuid: first.deviceUUID,
        messages: proofs.map(({ messageID, messageSeq }) => ({
          message_id: messageID,
          message_seq: messageSeq,
        })),
      },
      categories: ['chat_bubble'],
    };
    return this.client.post('decorations/appearances/resolve', request, { signal });
  }

  getRevisions(after: string, signal: AbortSignal): Promise<DecorationRevisionPage> {
    // `after` is the cursor of the last page read. It stays text, since the counter may outgrow
    // exact numbers.
    return this.client.get('decorations/revisions', { param: { after, limit: MOST_REVISIONS }, signal });
  }

  getCapabilities(): Promise<DecorationCapabilities> {
    return this.client.get('decorations/capabilities');
  }

  listCatalog(query: DecorationQuery): Promise<DecorationCatalogPage> {
    return this.client.get('decorations/catalog', { param: { ...query } });
  }

  getItem(itemID: string): Promise<DecorationItem> {
    return this.client.get(`decorations/items/${segment(itemID)}`);
  }

  getRelease(releaseID: string, signal?: AbortSignal): Promise<DecorationRelease> {
    return this.client.get(`decorations/releases/${segment(releaseID)}`, { signal });
  }

  /**
   * No signal goes along, so running out of time ends the waiting but not the request.
   */
  createQuote(request: DecorationQuoteRequest): Promise<DecorationQuote> {
    return answered(this.client.post('decorations/quotes', request));
  }

  /** The same `request_id` again gives the first outcome. */
  redeem(payload: RedemptionPayload): Promise<DecorationRedemption> {
    return answered(this.client.post('decorations/redemptions', payload));
  }

  /**
   * Takes the `request_id` that was sent with `redeem`, so an outcome can be looked up even if
   * that reply never came.
   */
  getRedemptionByRequestID(requestID: string): Promise<DecorationRedemption> {
    return answered(this.client.get(`decorations/redemptions/by-request-id/${segment(requestID)}`));
  }

  getInventory(query: DecorationQuery & { state: 'active' | 'invalid' }): Promise<DecorationInventoryPage> {
    return this.client.get('decorations/me/inventory', { param: { ...query } });
  }

  getEquipped(signal?: AbortSignal): Promise<DecorationEquippedState> {
    return answered(this.client.get('decorations/me/equipped', { signal }));
  }

  /** Fails with 409 when somebody else has changed what is worn there. */
  setEquipped(category: DecorationCategory, request: EquipRequest): Promise<DecorationEquippedEntry> {
    return answered(this.client.put(`decorations/me/equipped/${segment(category)}`, request));
  }
}

let shared: DecorationApiClient | undefined;

/** The one of the page. */
export function sharedDecorationApiClient(): DecorationApiClient {
  // Waiting for the first call means `ZRApp.apiClient` isn't touched while modules are still
  // loading.
  shared ??= new DecorationApiClient();
  return shared;
}
