import type { MomentPrivacyType } from '../../src/cymoments/model/privacy.ts';
import { Groups } from '../hall/rows.ts';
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

const momentNo = ({ no }: { no: string }) => no;

export const momentRows = perStore((store) => {
  const likes = new Groups<Like>();
  const comments = new Groups<Comment>();
  return {
    moments: store.table<Moment>('moments'),
    likes: store.table<Like>('momentLikes', likes.watch(momentNo)),
    comments: store.table<Comment>('momentComments', comments.watch(momentNo)),
    /** Who has uploaded a file, by its path: nobody publishes those of others. */
    media: store.table<{ uid: string }>('momentMedia'),
    /** The picture above somebody's moments, by uid. */
    covers: store.table<{ path: string }>('momentCovers'),
    /** The oldest first. */
    likesOf: (no: string) => likes.of(no),
    commentsOf: (no: string) => comments.of(no),
  };
});
