export type SearchHitType = 'contacts' | 'group' | 'message' | 'file' | 'favorite' | 'favorite-more';

// biome-ignore lint/suspicious/noExplicitAny: each kind of hit has its own record, as the service sent it
export type SearchHit = Record<string, any>;
