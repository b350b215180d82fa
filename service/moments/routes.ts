/*
 * Answers the requests about moments, their likes and comments, and the cover picture above them.
 * Requests about a single moment first pass `seen`, which refuses with 404 whatever the person may
 * not see, and only then look at who owns what. Changes are written to the tables first and told
 * to others through `tellOfMoment` afterwards, which drops the actor and whoever can't see the
 * moment. What goes back to a reader is built anew for that reader by `momentView`, since names
 * and the privacy lists depend on who asks.
 */
import { listOf } from '../../src/base/Utils/jsonValues.ts';
import { isPrivacyType } from '../../src/cymoments/model/privacy.ts';
import {
  buildMomentCommentBody,
  buildMomentPublishBody,
  MomentsValidationError,
} from '../../src/cymoments/model/publishRules.ts';
import type { MomentCommentBody, MomentPublishBody, MomentWire } from '../../src/cymoments/model/wire.ts';
import { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { sendFile } from '../http/routes/files.ts';
import type { Routes } from '../http/server.ts';
import { DAY_MS, Tries } from '../http/Tries.ts';
import type { Service } from '../Service.ts';
import { tellOfMoment } from './news.ts';
import { type Moment, momentRows } from './rows.ts';
import { audienceOfMoment, maySee } from './visibility.ts';

type WithNo = { Params: { no: string } };
type WithComment = { Params: { no: string; id: string } };

/** As many as a user card can show pictures of. */
const LATEST = 20;
/** Of one person in a day. Friends look through all of them. */
const MOST_MOMENTS = 100;
const MOST_COMMENTS = 1_000;

export const momentRoutes: Routes = (api, service) => {
  const { store, clock, files } = service;
  const { moments, likes, comments, media, covers, commentsOf, likesOf } = momentRows(store);
  // Both counters are made once, when the routes are set up, and shared by all requests; inside a
  // handler they would start afresh each time.
  const published = new Tries(clock, MOST_MOMENTS, DAY_MS);
  const commented = new Tries(clock, MOST_COMMENTS, DAY_MS);

  /** One that isn't there and one that isn't for this person are the same to them. */
  const seen = (uid: string, no: string): Moment => {
    const moment = moments.get(no);
    if (!moment || !maySee(store, uid, moment)) throw new Refusal('动态不存在或已不可见', 404);
    return moment;
  };
  // An empty author means moments of everybody whom the viewer may read. The spread makes a new
  // array, so sorting by newest first leaves the table's own order alone.
  const listed = (viewer: string, author: string) =>
    [...moments.values()]
      .filter((moment) => (!author || moment.uid === author) && maySee(store, viewer, moment))
      .sort((a, b) => b.at - a.at);

  api.get('/moments', async ({ uid, query }) => {
    const fields = new Fields(query);
    // Out of range values are pulled in rather than refused: a size of 0 becomes 1 and 500 becomes
    // 100, and an index below 1 gives the first page. Index 3 with size 20 starts at (3 - 1) * 20
    // = 40 and returns entries 40 to 59, or an empty list if there are fewer.
    const size = Math.min(Math.max(1, fields.int('page_size', 20)), 100);
    const start = (Math.max(1, fields.int('page_index', 1)) - 1) * size;
    const found = listed(uid, fields.text('uid', ''));
    return found.slice(start, start + size).map((moment) => momentView(service, uid, moment));
  });

  api.get('/moment/attachment', async ({ uid, query }) =>
    listed(uid, new Fields(query).text('uid'))
      .slice(0, LATEST)
      .map((moment) => momentView(service, uid, moment)),
  );

  api.get<WithNo>('/moments/:no', async ({ uid, params }) => momentView(service, uid, seen(uid, params.no)));

  api.post('/moments', async ({ uid, body }) => {
    const fields = new Fields<MomentPublishBody>(body);
    const list = (name: 'imgs' | 'privacy_uids' | 'remind_uids') => listOf(fields.any(name)) as string[];
    const checked = byTheRules(() =>
      buildMomentPublishBody({
        text: fields.text('text', '', 65_536),
        imagePaths: list('imgs'),
        videoPath: fields.text('video_path', ''),
        videoCoverPath: fields.text('video_cover_path', ''),
        privacyType: fields.text('privacy_type', 'public'),
        privacyUIDs: list('privacy_uids'),
        remindUIDs: list('remind_uids'),
        address: fields.text('address', ''),
        longitude: fields.text('longitude', ''),
        latitude: fields.text('latitude', ''),
      }),
    );
    const { imgs, video_path, video_cover_path, privacy_type } = checked;
    // Each path must have a record from an upload by this same person. A path without a record
    // fails as well, as undefined is not their uid. Empty paths are skipped, because a moment
    // needs neither film nor cover.
    for (const path of [...imgs, video_path, video_cover_path]) {
      if (path && media.get(path)?.uid !== uid) throw new Refusal('媒体路径无效，请重新选择文件并上传');
    }
    // Counted only after the checks, so that a refused publication doesn't use up one of the
    // day's.
    published.count(uid);
    const no = `m_${store.next()}`;
    // A privacy type that isn't known is stored as `private`, so that a doubtful value never
    // widens the circle of readers.
    const moment = moments.put(no, {
      no,
      uid,
      at: clock.now(),
      text: checked.text,
      images: imgs,
      video: video_path,
      cover: video_cover_path,
      privacy: isPrivacyType(privacy_type) ? privacy_type : 'private',
      range: checked.privacy_uids,
      reminded: checked.remind_uids,
      address: checked.address,
      longitude: checked.longitude,
      latitude: checked.latitude,
    });
    // Someone who is reminded and belongs to the audience gets both commands, `remind` last. Being
    // reminded doesn't open a moment: those who may not see it are left out there, too.
    tellOfMoment(service, 'publish', uid, moment, audienceOfMoment(store, moment));
    tellOfMoment(service, 'remind', uid, moment, moment.reminded);
    return { moment_no: no };
  });

  api.delete<WithNo>('/moments/:no', async ({ uid, params: { no } }) => {
    const moment = seen(uid, no);
    if (moment.uid !== uid) throw new Refusal('只能删除自己的动态', 403);
    for (const like of likesOf(no)) likes.delete(`${no}|${like.uid}`);
    for (const { id } of commentsOf(no)) comments.delete(id);
    moments.delete(no);
    // Only what the news would show is emptied. The author, the privacy type and its range stay,
    // since `tellOfMoment` still decides by them who may hear of the removal.
    const nothing = { ...moment, text: '', images: [], cover: '' };
    tellOfMoment(service, 'delete', uid, nothing, audienceOfMoment(store, moment));
    return {};
  });

  api.put<WithNo>('/moments/:no/like', async ({ uid, params: { no } }) => {
    const moment = seen(uid, no);
    // The key joins moment and person, such as "m_7|u_1", so there is at most one like for each
    // pair. A repeated request succeeds without a new time or a second notice.
    if (likes.get(`${no}|${uid}`)) return {};
    likes.put(`${no}|${uid}`, { no, uid, at: clock.now() });
    tellOfMoment(service, 'like', uid, moment, [moment.uid]);
    return {};
  });

  api.put<WithNo>('/moments/:no/unlike', async ({ uid, params: { no } }) => {
    const moment = seen(uid, no);
    if (!likes.get(`${no}|${uid}`)) return {};
    likes.delete(`${no}|${uid}`);
    tellOfMoment(service, 'unlike', uid, moment, [moment.uid]);
    return {};
  });

  api.post<WithNo>('/moments/:no/comments', async ({ uid, params: { no }, body }) => {
    const moment = seen(uid, no);
    const fields = new Fields<MomentCommentBody>(body);
    const { content } = byTheRules(() => buildMomentCommentBody({ content: fields.text('content', '') }));
    commented.count(uid);
    // Whom it answers is whoever wrote that comment, whatever the request says.
    const answered = comments.get(fields.text('reply_comment_id', ''));
    const id = `c_${store.next()}`;
    // A comment id that is unknown or belongs to another moment counts as no answer at all: the
    // comment is stored as a plain one instead of being refused.
    const answers = answered?.no === no ? answered.uid : '';
    const comment = comments.put(id, { id, no, uid, at: clock.now(), content, answers });
    tellOfMoment(service, 'comment', uid, moment, [moment.uid, answers], comment);
    return { id };
  });

  api.delete<WithComment>('/moments/:no/comments/:id', async ({ uid, params: { no, id } }) => {
    const moment = seen(uid, no);
    const comment = comments.get(id);
    // The comment must belong to the moment in the address, as `seen` has checked only that one.
    // Otherwise a comment under a hidden moment could be reached by way of a visible one.
    if (comment?.no !== no) throw new Refusal('评论不存在', 404);
    if (comment.uid !== uid) throw new Refusal('只能删除自己的评论', 403);
    comments.delete(id);
    // The row is gone from the table, but `comment` still holds it, so the news can name its id
    // and text.
    tellOfMoment(service, 'delete_comment', uid, moment, [moment.uid, comment.answers], comment);
    return {};
  });

  // Drawn as a picture, whose request carries no token.
  type OfUser = { Querystring: { uid?: string; filename?: string } };
  api.get<OfUser>('/moment/cover', { config: { open: true } }, (request, reply) => {
    const cover = covers.get(new Fields(request.query).text('uid'));
    if (!cover) throw new Refusal('还没有封面', 404);
    // The same address gives the next picture, too.
    return sendFile(request, reply, cover.path, files.folder, false);
  });
};

/** The same rules as in the page, whose refusals are told as they stand there. */
function byTheRules<Result>(build: () => Result): Result {
  try {
    return build();
  } catch (error) {
    // Other errors pass through unchanged: only a broken rule is the sender's doing and becomes a
    // 400, with the code by which the page can tell the rules apart.
    if (!(error instanceof MomentsValidationError)) throw error;
    throw new Refusal(error.message, 400, { code: error.code });
  }
}

/**
 * A name is the viewer's own remark for that person, else the name of the account, else empty. A
 * comment that answers nobody has an empty uid, for which no relation is looked up, and so gets an
 * empty `reply_name`.
 */
function momentView({ store }: Service, viewer: string, moment: Moment): MomentWire {
  const { no, uid, text, images, video, cover, privacy, range, reminded, at } = moment;
  const { address, longitude, latitude } = moment;
  const { likesOf, commentsOf } = momentRows(store);
  const isOwn = viewer === uid;
  // As the reader calls them.
  const nameOf = (other: string) =>
    (other && store.relation(viewer, other)?.remark) || store.users.get(other)?.name || '';
  return {
    moment_no: no,
    publisher: uid,
    publisher_name: nameOf(uid),
    privacy_type: privacy,
    privacy_uids: isOwn ? range : [],
    remind_uids: isOwn ? reminded : [],
    text,
    imgs: images,
    video_path: video,
    video_cover_path: cover,
    created_at: new Date(at).toISOString(),
    address,
    longitude,
    latitude,
    likes: likesOf(no).map((like) => ({ uid: like.uid, name: nameOf(like.uid) })),
    comments: commentsOf(no).map((comment) => ({
      sid: comment.id,
      uid: comment.uid,
      name: nameOf(comment.uid),
      content: comment.content,
      reply_uid: comment.answers,
      reply_name: nameOf(comment.answers),
      comment_at: new Date(comment.at).toISOString(),
    })),
  };
}
