/*
 * Keeps one record per account of unread moment activity and recent interactions, and tells
 * listeners when it changes. Changes go through saveMomentsPreferences, which loads the current
 * record, merges the patch, writes the result and then tells the listeners; recordMomentsAction
 * turns an action from the service into such a patch. Loading checks and shortens what storage
 * holds. A record that storage refuses stays in the unstored map and is read from there until a
 * later save under its key succeeds.
 */
import { Listeners } from '../../im/Listeners';
import { countOf, listOf, parseJSON, recordOf, textOf } from '../Utils/jsonValues';
import { ZRApp } from './ZRApp';

/** What somebody else did on one of the user's moments. */
export interface MomentsNotification {
  id: string;
  action: MomentsInteraction;
  actorUID: string;
  actorName: string;
  momentNo: string;
  commentID: string;
  comment: string;
  /** Whom the comment answered. */
  replyName: string;
  /** In seconds. */
  actionAt: number;
  /** Beginning of the moment's text. */
  momentText: string;
  previewPath: string;
}

export type MomentsInteraction = 'like' | 'comment' | 'remind';

/** One account's notices about moments. */
export interface MomentsPreferences {
  notificationsEnabled: boolean;
  /** The list of interactions shows those of contacts only. */
  friendsInteractionsOnly: boolean;
  /**
   * Counts new entries, not renewed ones, and isn't bound to the list's length: it may pass 100
   * while the list stays at that.
   */
  unreadInteractions: number;
  hasUnreadFeed: boolean;
  latestPublisherUID: string;
  latestInteractorUID: string;
  /** Newest first. */
  notifications: MomentsNotification[];
}

export type MomentsActionDetails = Partial<Omit<MomentsNotification, 'id' | 'action' | 'actorUID'>>;

type Patch = Partial<MomentsPreferences>;
type Listener = (preferences: MomentsPreferences) => void;

const keptNotifications = 100;
const interactions: unknown[] = ['like', 'comment', 'remind'] satisfies MomentsInteraction[];

/** Records that the browser's storage refused, by their key. */
const unstored = new Map<string, MomentsPreferences>();
const listeners = new Listeners<[MomentsPreferences]>();

/**
 * A refused record comes first because storage may then hold an older one. It is cloned so that a
 * caller who alters the result doesn't alter the map's copy.
 */
export function loadMomentsPreferences(): MomentsPreferences {
  const key = storageKey();
  const kept = unstored.get(key);
  return kept ? structuredClone(kept) : readPreferences(readStored(key));
}

/** Changes these members, or those that the function makes from the current record, and tells every listener. */
export function saveMomentsPreferences(
  patch: Patch | ((current: MomentsPreferences) => Patch),
): MomentsPreferences {
  const current = loadMomentsPreferences();
  const changes = typeof patch === 'function' ? patch(current) : patch;
  const saved: MomentsPreferences = {
    ...current,
    ...changes,
    unreadInteractions: countOf(changes.unreadInteractions ?? current.unreadInteractions),
  };
  const key = storageKey();
  // The compact form is tried only after the full one fails. Either success drops the refused
  // copy, which would otherwise hide the stored record from later loads. The listeners and the
  // caller still get the full record.
  if (store(key, saved) || store(key, compact(saved))) unstored.delete(key);
  else unstored.set(key, structuredClone(saved));
  listeners.tell(saved);
  return structuredClone(saved);
}

/** Calls the listener after every change made in this page; returns the function that ends this. */
export function subscribeMomentsPreferences(listener: Listener): () => void {
  return listeners.add((saved) => listener(structuredClone(saved)));
}

/** What another window of this account has read is no news in this one either. */
export function followOtherWindows(): void {
  // The browser sends this event to the other documents of the origin, not to the one that wrote,
  // so a save made here isn't told twice. Each call adds a handler that stays, so one call per
  // page is enough.
  window.addEventListener('storage', ({ key }) => {
    if (key === storageKey()) listeners.tell(loadMomentsPreferences());
  });
}

/** Takes in what happened on the service. Actions that concern no notice change nothing. */
export function recordMomentsAction(
  action: string,
  actorUID: string,
  details: MomentsActionDetails = {},
): MomentsPreferences {
  const done = clip(action, 32);
  // The same limit as in readNotification, or a long UID would no longer equal the stored one in
  // the unlike case.
  const actor = clip(actorUID, 128);
  const given = readDetails(details);
  switch (done) {
    case 'publish':
      return saveMomentsPreferences({ hasUnreadFeed: true, latestPublisherUID: actor });
    case 'delete_comment':
      // Without an ID the comparison would match the comments stored with an empty one and remove
      // them all.
      if (!given.commentID) return loadMomentsPreferences();
      return withdraw((one) => one.action === 'comment' && one.commentID === given.commentID);
    case 'unlike':
      return withdraw(
        (one) => one.action === 'like' && one.actorUID === actor && one.momentNo === given.momentNo,
      );
    case 'like':
    case 'comment':
    case 'remind':
      return saveMomentsPreferences((current) => withInteraction(current, done, actor, given));
    default:
      return loadMomentsPreferences();
  }
}

export function markMomentsFeedRead(): MomentsPreferences {
  return saveMomentsPreferences({ hasUnreadFeed: false, latestPublisherUID: '' });
}

export function markMomentsInteractionsRead(): MomentsPreferences {
  return saveMomentsPreferences({ unreadInteractions: 0, latestInteractorUID: '' });
}

type Details = Required<MomentsActionDetails>;

/** Doing the same to a moment again renews its entry instead of adding one. */
function withInteraction(
  current: MomentsPreferences,
  action: MomentsInteraction,
  actorUID: string,
  given: Details,
): Patch {
  // An existing entry supplies what the new details leave empty, and others leaves it out, so the
  // renewed one moves to the front without a duplicate.
  const id = entryID(action, actorUID, given);
  const known = current.notifications.find((one) => one.id === id);
  const others = current.notifications.filter((one) => one.id !== id);
  const entry: MomentsNotification = {
    id,
    action,
    actorUID,
    actorName: given.actorName || known?.actorName || '',
    momentNo: given.momentNo || known?.momentNo || '',
    commentID: given.commentID || known?.commentID || '',
    comment: given.comment || known?.comment || '',
    replyName: given.replyName || known?.replyName || '',
    actionAt: given.actionAt || known?.actionAt || Math.floor(Date.now() / 1000),
    momentText: given.momentText || known?.momentText || '',
    previewPath: given.previewPath || known?.previewPath || '',
  };
  // With 100 entries and 3 unread, a new like gives 4 unread and drops the oldest entry. A renewed
  // one leaves the numbers at 100 and 3, even if it had been read before.
  return {
    unreadInteractions: current.unreadInteractions + (known ? 0 : 1),
    latestInteractorUID: actorUID || current.latestInteractorUID,
    notifications: [entry, ...others].slice(0, keptNotifications),
    // Being reminded of a moment also means that there is one to see.
    ...(action === 'remind' && { hasUnreadFeed: true, latestPublisherUID: actorUID }),
  };
}

/**
 * A like by u1 on moment 42 gives 'like:42:u1'; comment c9 there gives 'comment:42:c9', so several
 * comments by one person stay apart. Moment, comment and actor have at most 128 characters each,
 * so the result stays below 320 and isn't cut here or on reading.
 */
function entryID(action: MomentsInteraction, actorUID: string, given: Details): string {
  const moment = given.momentNo || 'unknown';
  const who = (action === 'comment' && given.commentID) || actorUID || given.actionAt || 'unknown';
  return clip(`${action}:${moment}:${who}`, 320);
}

/**
 * Entries bear no read mark, so the unread count falls by the number removed and stops at zero: 1
 * unread and 2 removed gives 0. It saves and tells the listeners even if nothing matched.
 */
function withdraw(gone: (notification: MomentsNotification) => boolean): MomentsPreferences {
  return saveMomentsPreferences((current) => {
    const notifications = current.notifications.filter((one) => !gone(one));
    const removed = current.notifications.length - notifications.length;
    return { notifications, unreadInteractions: Math.max(0, current.unreadInteractions - removed) };
  });
}

function storageKey(): string {
  return `cymoments:${ZRApp.loginInfo.activeUID || 'anonymous'}:preferences`;
}

const readStored = (key: string) => parseJSON(ZRApp.loginInfo.getStorageItem(key));

/**
 * Setting an item throws when the quota is used up; false makes saveMomentsPreferences try the
 * smaller form, then memory.
 */
function store(key: string, preferences: MomentsPreferences): boolean {
  try {
    ZRApp.loginInfo.setStorageItem(key, JSON.stringify(preferences));
    return true;
  } catch {
    return false;
  }
}

/** A smaller form for a storage that is nearly full. */
function compact(preferences: MomentsPreferences): MomentsPreferences {
  const notifications = preferences.notifications.slice(0, 20).map((one) => ({
    ...one,
    comment: clip(one.comment, 100),
    replyName: clip(one.replyName, 40),
    momentText: clip(one.momentText, 80),
  }));
  return { ...preferences, notifications };
}

function readPreferences(value: unknown): MomentsPreferences {
  const stored = recordOf(value);
  return {
    notificationsEnabled: stored.notificationsEnabled !== false,
    friendsInteractionsOnly: stored.friendsInteractionsOnly === true,
    unreadInteractions: countOf(stored.unreadInteractions),
    hasUnreadFeed: stored.hasUnreadFeed === true,
    latestPublisherUID: clip(stored.latestPublisherUID, 128),
    latestInteractorUID: clip(stored.latestInteractorUID, 128),
    notifications: listOf(stored.notifications).flatMap(readNotification).slice(0, keptNotifications),
  };
}

/**
 * Returns a list so that flatMap drops an entry without an ID or with an unknown action and keeps
 * the others.
 */
function readNotification(value: unknown): MomentsNotification[] {
  const stored = recordOf(value);
  const id = clip(stored.id, 320);
  if (!id || !interactions.includes(stored.action)) return [];
  const action = stored.action as MomentsInteraction;
  return [{ id, action, actorUID: clip(stored.actorUID, 128), ...readDetails(stored) }];
}

function readDetails(value: Record<string, unknown>): Details {
  return {
    actorName: clip(value.actorName, 100),
    momentNo: clip(value.momentNo, 128),
    commentID: clip(value.commentID, 128),
    comment: clip(value.comment, 200),
    replyName: clip(value.replyName, 100),
    actionAt: countOf(value.actionAt),
    momentText: clip(value.momentText, 240),
    previewPath: clip(value.previewPath, 2048),
  };
}

/** The text's first characters, none of them cut in half. */
function clip(value: unknown, limit: number): string {
  // Spreading splits by code point, so an emoji's two code units stay together: 'ab😀c' cut to 3
  // gives 'ab😀', where a slice of the string itself would keep half of it.
  return [...textOf(value).trim()].slice(0, limit).join('');
}
