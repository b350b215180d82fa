/*
 * Turns calls about moments into requests and their loosely shaped replies into checked values.
 * Arguments are trimmed, encoded or built into bodies inside the wrapper that also awaits the
 * client, so a refusal on the page and a failure of the network reach the caller alike, as a
 * rejection. Replies are then normalised, and one that lacks what the caller needs, such as an id
 * or an upload address, becomes an error too. The instance keeps no state besides its client; the
 * address helpers at the end work without a request.
 */
import { ZRApp } from '../../base/Service/ZRApp';
import { flagOf, recordOf } from '../../base/Utils/jsonValues';
import {
  buildMomentCommentBody,
  buildMomentPublishBody,
  type MomentCommentInput,
  type MomentPublishInput,
} from '../model/publishRules';
import {
  listIn,
  type MomentRecord,
  normalizeMoment,
  normalizeMomentList,
  textValue,
  unwrap,
} from '../model/records';
import type { Timeline } from '../model/timeline';
import { MomentsApiError, toMomentsApiError } from './MomentsApiError';

export interface MomentsQuery {
  pageIndex: number;
  /** Of one person only. */
  uid?: string;
}

/**
 * Sent with the request and also compared with what came back, so both uses must stay the same
 * number.
 */
export const PAGE_SIZE = 20;

/**
 * Just the four verbs used here, so that a test can hand in a small fake.
 */
type Client = Pick<typeof ZRApp.apiClient, 'get' | 'post' | 'put' | 'delete'>;

/** The one door to the service for everything about moments. All requests reject with a `MomentsApiError`. */
export class MomentsRepository {
  constructor(private readonly client: Client = ZRApp.apiClient) {}

  list({ pageIndex, uid }: MomentsQuery): Promise<Timeline> {
    // An empty uid is turned into undefined, the same as asking without one.
    const param = { page_index: pageIndex, page_size: PAGE_SIZE, uid: uid || undefined };
    return told(async () => {
      const reply = await this.client.get('moments', { param });
      // Also those that can't be shown count: more may follow them.
      const { length } = listIn(recordOf(reply).data) ?? listIn(reply) ?? [];
      // A page of 20 entries of which 3 can be shown still gives true. A last page of exactly 20
      // does so as well, and the page after it ends the list.
      return { items: normalizeMomentList(reply), pageIndex, hasMore: length >= PAGE_SIZE };
    });
  }

  /** Somebody's latest moments, for the pictures on their card. */
  attachment(uid: string): Promise<MomentRecord[]> {
    return told(async () =>
      normalizeMomentList(await this.client.get('moment/attachment', { param: { uid } })),
    );
  }

  detail(momentNo: string): Promise<MomentRecord> {
    return told(async () => {
      const moment = normalizeMoment(await this.client.get(pathOf(momentNo)));
      // Compared with the trimmed number because the address was built from the trimmed one too: "
      // a/b " asks for, and accepts, "a/b".
      if (moment.momentNo === momentNo.trim()) return moment;
      throw new MomentsApiError('朋友圈详情响应编号与请求不一致', 'MOMENTS_INVALID_RESPONSE');
    });
  }

  publish(input: MomentPublishInput): Promise<unknown> {
    // The body is built inside the wrapper, so a broken rule rejects and nothing is posted. The
    // rejection keeps the rule's code but not its field.
    return told(() => this.client.post('moments', buildMomentPublishBody(input)));
  }

  deleteMoment(momentNo: string): Promise<unknown> {
    return told(() => this.client.delete(pathOf(momentNo)));
  }

  like(momentNo: string): Promise<unknown> {
    return told(() => this.client.put(`${pathOf(momentNo)}/like`));
  }

  unlike(momentNo: string): Promise<unknown> {
    return told(() => this.client.put(`${pathOf(momentNo)}/unlike`));
  }

  /** Resolves with the comment's id. */
  createComment(momentNo: string, input: MomentCommentInput): Promise<string> {
    return told(async () => {
      const path = `${pathOf(momentNo)}/comments`;
      // The id may come bare or inside "data", as a number or a text; 7 becomes "7".
      const id = textOfReply(await this.client.post(path, buildMomentCommentBody(input)), 'id');
      if (id) return id;
      throw new MomentsApiError('评论响应缺少评论ID', 'MOMENTS_INVALID_RESPONSE');
    });
  }

  deleteComment(momentNo: string, commentID: string): Promise<unknown> {
    // Both parts are checked before the request, so a blank comment id can't shorten the address
    // to that of all comments.
    return told(() => this.client.delete(`${pathOf(momentNo)}/comments/${segment(commentID, '评论ID')}`));
  }

  /**
   * Held as arrow functions, this and the two setters below keep their `this` when handed around
   * on their own.
   */
  getSetting = (uid: string) =>
    told(async () => {
      const reply = recordOf(unwrap(await this.client.get(`moment/setting/${segment(uid, '用户ID')}`)));
      return { hideMy: flagOf(reply.is_hide_my), hideHis: flagOf(reply.is_hide_his) };
    });
  /**
   * The choice travels as the last part of the address: 1 to hide, 0 to show.
   */
  setHideMy = (uid: string, hide: boolean) =>
    told(() => this.client.put(`moment/setting/hidemy/${segment(uid, '用户ID')}/${Number(hide)}`));
  setHideHis = (uid: string, hide: boolean) =>
    told(() => this.client.put(`moment/setting/hidehis/${segment(uid, '用户ID')}/${Number(hide)}`));

  /** Where the next file goes. `path` is how the page would name a moment's file; covers have none. */
  getUploadURL(type: 'moment' | 'momentcover', path?: string, signal?: AbortSignal): Promise<string> {
    // This only asks for the address; sending the file there is up to the caller.
    return told(async () => {
      const url = textOfReply(await this.client.get('file/upload', { param: { type, path }, signal }), 'url');
      if (url) return url;
      throw new MomentsApiError('服务端未返回朋友圈上传地址', 'MOMENTS_INVALID_UPLOAD_URL');
    });
  }
}

/**
 * Created when the module loads, so the app's client is read at that moment.
 */
export const sharedMomentsRepository = new MomentsRepository();

/** Address of the picture above somebody's moments. */
export function momentsCoverURL(uid: string): string {
  // An empty uid comes back as the empty string, without an address being built.
  return uid && `${ZRApp.apiClient.config.apiURL}moment/cover?uid=${encodeURIComponent(uid)}`;
}

/** Address of a picture or film, which the service names by its path. */
export function momentMediaURL(path: string): string {
  // Full addresses, local blobs and data pass unchanged, as does an empty path; a path like
  // "file/preview/moment/a.jpg" is resolved by the data source.
  if (!path || /^(https?:|blob:|data:|\/\/)/i.test(path)) return path;
  return ZRApp.dataSource.commonDataSource.getFileURL(path);
}

/** A text of the reply, or of the record in it. */
export function textOfReply(reply: unknown, name: string): string {
  // Once "data" is there, it alone is searched: { data: {}, id: 7 } gives no id, while { id: 7 }
  // does.
  const whole = recordOf(reply);
  return textValue(recordOf(whole.data ?? whole)[name]);
}

async function told<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    // The await matters: a promise returned bare would reject past the catch and reach the caller
    // unconverted.
    return await work();
  } catch (failure) {
    throw toMomentsApiError(failure);
  }
}

/**
 * Makes one part of an address. Encoding keeps a slash in the value from splitting it: "a/b"
 * becomes "a%2Fb". Blank values throw, with the label naming them in the message.
 */
function segment(value: string, label: string): string {
  const text = value.trim();
  if (text) return encodeURIComponent(text);
  throw new MomentsApiError(`${label}不能为空`, 'MOMENTS_ARGUMENT_REQUIRED');
}

const pathOf = (momentNo: string) => `moments/${segment(momentNo, '朋友圈编号')}`;
