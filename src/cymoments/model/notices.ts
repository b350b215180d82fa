/*
 * Words the notices about moments, once for a line that follows a name shown elsewhere and once
 * for a desktop line that contains the name. Both take the wording of comments from the same
 * helper.
 */
import type { MomentsNotification } from '../../base/Service/MomentsPreferences';

type Said = Pick<MomentsNotification, 'action' | 'comment' | 'replyName'>;

/** What somebody did, after their name. */
export function noticeText({ action, comment, replyName }: Said): string {
  if (action === 'like') return '赞了你的动态';
  if (action === 'remind') return '提醒你查看这条动态';
  // Any other action is worded as a comment.
  return momentNoticeSummary(comment, replyName);
}

export function momentNoticeSummary(comment: string, replyName: string): string {
  // Without a text the reply name is dropped as well.
  if (!comment) return '评论了你的动态';
  return replyName ? `回复了${replyName}：${comment}` : comment;
}

/** The line of a desktop notice. */
export function desktopNoticeText(action: string, name: string, comment: string, replyName: string): string {
  const who = name || '好友';
  switch (action) {
    case 'publish':
      return `${who}发布了新动态`;
    case 'remind':
      return `${who}提醒你查看一条动态`;
    case 'like':
      return `${who}赞了你的动态`;
    case 'comment':
      // With name A, reply name B and comment 好 this reads "A：回复了B：好".
      return `${who}：${momentNoticeSummary(comment, replyName)}`;
    default:
      return '朋友圈有新互动';
  }
}
