import type { MomentPrivacyType } from '../../src/cymoments/model/privacy.ts';
import { perStore } from '../store/perStore.ts';

export interface Moment {
  no: string;
  uid: string;
  /** In milliseconds. */
  at: number;
  text: string;
  images: string[];
  video: string;
  cover: string;
  privacy: MomentPrivacyType;
  /** Whom it is for, or kept from. */
  range: string[];
  reminded: string[];
  address: string;
  longitude: string;
  latitude: string;
}

export interface Like {
  no: string;
  uid: string;
  at: number;
}

export interface Comment {
  id: string;
  no: string;
  uid: string;
  at: number;
  content: string;
  /** Uid of whom it answers; "" for none. */
  answers: string;
}

type Index<Row> = Map<string, Map<string, Row>>;

function follow<Row extends { no: string }>(index: Index<Row>) {
  return (next: Row | undefined, before: Row | undefined, key: string) => {
    const { no } = (next ?? before) as Row;
    const rows = index.get(no) ?? new Map<string, Row>();
    if (next) rows.set(key, next);
    else rows.delete(key);
    index.set(no, rows);
  };
}

export const momentRows = perStore((store) => {
  const likesOf: Index<Like> = new Map();
  const commentsOf: Index<Comment> = new Map();
  return {
    moments: store.table<Moment>('moments'),
    likes: store.table<Like>('momentLikes', follow(likesOf)),
    comments: store.table<Comment>('momentComments', follow(commentsOf)),
    /** Who has uploaded a file, by its path: nobody publishes those of others. */
    media: store.table<{ uid: string }>('momentMedia'),
    /** The picture above somebody's moments, by uid. */
    covers: store.table<{ path: string }>('momentCovers'),
    /** The oldest first. */
    likesOf: (no: string): Like[] => [...(likesOf.get(no)?.values() ?? [])],
    commentsOf: (no: string): Comment[] => [...(commentsOf.get(no)?.values() ?? [])],
  };
});
