/** What page and service say to each other about moments. */

export interface MomentWire {
  moment_no: string;
  /** Uid of the author. */
  publisher: string;
  publisher_name: string;
  privacy_type: string;
  /** Only the author gets these. */
  privacy_uids: string[];
  remind_uids: string[];
  text: string;
  imgs: string[];
  video_path: string;
  video_cover_path: string;
  /** In ISO form, with its offset. */
  created_at: string;
  address: string;
  longitude: string;
  latitude: string;
  likes: MomentLikeWire[];
  comments: MomentCommentWire[];
}

export interface MomentLikeWire {
  uid: string;
  name: string;
}

export interface MomentCommentWire {
  sid: string;
  uid: string;
  name: string;
  content: string;
  /** Whom it answers; empty for an ordinary comment. */
  reply_uid: string;
  reply_name: string;
  comment_at: string;
}

/** What a new moment is sent as, member for member in this order. */
export interface MomentPublishBody {
  video_path: string;
  video_cover_path: string;
  text: string;
  imgs: string[];
  privacy_type: string;
  privacy_uids: string[];
  address: string;
  longitude: string;
  latitude: string;
  remind_uids: string[];
}

export interface MomentCommentBody {
  content: string;
  reply_comment_id: string;
  reply_uid: string;
  reply_name: string;
}

export const MOMENT_COMMAND = 'momentMsg';

export type MomentAction =
  | 'publish'
  | 'remind'
  | 'like'
  | 'unlike'
  | 'comment'
  | 'delete_comment'
  /** The moment itself is gone. */
  | 'delete';

/** Parameters of the command that tells others what somebody has done. */
export interface MomentCommand {
  action: MomentAction;
  uid: string;
  name: string;
  moment_no: string;
  comment_id: string;
  comment: string;
  reply_name: string;
  /** Seconds. */
  action_at: number;
  content: { moment_content: string; imgs: string[]; video_conver_path: string };
}

declare module '../../im/wire' {
  interface Commands {
    [MOMENT_COMMAND]: MomentCommand;
  }
}
