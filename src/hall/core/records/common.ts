/** Digits of any length. Never a number, which would lose the last digits; compare with `compareHallVersions`. */
export type Version = string;
/** An ISO instant with its zone. */
export type Instant = string;
/** An exact decimal number as text, such as "12.50". */
export type DecimalText = string;

/** What every JSON write carries, besides the versions that it is based on. */
export interface HallWrite {
  schema_version: number;
  request_id: string;
}

/** A write that is based on what the user saw. */
export interface HallBased {
  base_version: Version;
}

export interface HallUpdate<Changes> extends HallBased {
  changes: Changes;
}

/** One entry of a list has a version of its own beside that of its section. */
export interface HallItemBased extends HallBased {
  item_version: Version;
}

/** The codes that clients act on. */
export const HallErrorCode = {
  permissionDenied: 'HALL_PERMISSION_DENIED',
  notMember: 'HALL_NOT_MEMBER',
  groupNotFound: 'GROUP_NOT_FOUND',
  resourceNotFound: 'HALL_RESOURCE_NOT_FOUND',
  validationFailed: 'HALL_VALIDATION_FAILED',
  rateLimited: 'HALL_RATE_LIMITED',
  requestFailed: 'HALL_REQUEST_FAILED',
  settingsConflict: 'HALL_SETTINGS_VERSION_CONFLICT',
  runtimeConflict: 'HALL_RUNTIME_VERSION_CONFLICT',
  awayConflict: 'HALL_AWAY_STATE_CONFLICT',
  statisticTypeConflict: 'HALL_REPORT_STATISTIC_TYPE_VERSION_CONFLICT',
  /** The outcome of the request under this id isn't known yet. */
  idempotencyConflict: 'HALL_IDEMPOTENCY_CONFLICT',
  reportSnapshotStale: 'HALL_FINANCE_REPORT_SNAPSHOT_STALE',
  ruleSourceConflict: 'HALL_BENEFIT_RULE_SOURCE_VERSION_CONFLICT',
  ruleSourceUnavailable: 'HALL_BENEFIT_RULE_SOURCE_UNAVAILABLE',
  ruleTargetConflict: 'HALL_BENEFIT_RULE_TARGET_VERSION_CONFLICT',
} as const;

export interface ItemList<Item> {
  items: Item[];
}

/** An empty or missing `next_cursor` ends the list. */
export interface CursorPage<Item> extends ItemList<Item> {
  next_cursor?: string;
  has_more?: boolean;
}

export interface Pagination {
  page: number;
  limit: number;
  total: number;
}

export interface NamedMember {
  uid: string;
  display_name: string;
}
