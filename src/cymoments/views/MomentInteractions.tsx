/*
 * Draws the likes and comments under a moment, in a short form for the feed and a long one with
 * avatars and times for the detail view. It holds no state: answering and deleting go up through
 * the callbacks, and the new content comes back down in the moment. The variant picks between
 * names run together and one button per person, and between the two comment components, which
 * share their props so that they can be swapped.
 */
import type { ReactNode } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { ZRApp } from '../../base/Service/ZRApp';
import type { MomentComment, MomentLike, MomentRecord } from '../model/records';
import { formatMomentFullTime } from '../model/times';
import { PersonButton } from './PersonButton';
import './momentInteractions.css';

interface MomentInteractionsProps {
  moment: MomentRecord;
  variant: 'feed' | 'detail';
  busy: boolean;
  onAnswer: (comment: MomentComment) => void;
  onDelete: (id: string) => void;
}

/**
 * Comments go through here too, as they carry the same two fields. An empty name counts as
 * missing, so the uid takes its place.
 */
const nameOf = ({ name, uid }: MomentLike) => name || uid;

/** Who likes a moment, and what was said about it. */
export function MomentInteractions({ moment, variant, busy, onAnswer, onDelete }: MomentInteractionsProps) {
  const { likes, comments } = moment;
  // Returns nothing at all, so that a moment without any response doesn't get an empty box.
  if (!likes.length && !comments.length) return null;
  const { activeUID } = ZRApp.loginInfo;
  const isLong = variant === 'detail';
  // Offered only on the account's own comments. The first test keeps an empty activeUID from
  // matching a comment whose uid is empty as well. While busy the button stays in place but can't
  // start a second deletion.
  const deletion = ({ id, uid }: MomentComment) =>
    activeUID && uid === activeUID ? (
      <button type="button" className="zr-moment-comment-delete" disabled={busy} onClick={() => onDelete(id)}>
        删除
      </button>
    ) : null;
  return (
    <div className={`zr-moment-interactions is-${variant}`}>
      {likes.length > 0 && (
        <div className="zr-moment-likes">
          <Icon name="like" size={16} selected={!isLong} />
          {isLong ? (
            <span className="zr-moment-likers">
              {likes.map((like) => (
                <PersonButton key={like.uid} uid={like.uid} name={nameOf(like)} avatarSize={32} />
              ))}
            </span>
          ) : (
            <span>{likesText(likes.map(nameOf))}</span>
          )}
        </div>
      )}
      {comments.length > 0 && (
        <div className="zr-moment-talk">
          {isLong && <Icon name="comment" size={16} />}
          <ul className="zr-moment-comments">
            {comments.map((comment) => {
              // Both are defined outside of this component. One made here in the loop would be a
              // new type at each drawing, and React would build every comment anew.
              const View = isLong ? LongComment : ShortComment;
              return (
                <View
                  key={comment.id}
                  comment={comment}
                  deletion={deletion(comment)}
                  onAnswer={() => onAnswer(comment)}
                />
              );
            })}
          </ul>
        </div>
      )}
    </div>
  );
}

/**
 * Names at most four but counts everybody, the named ones included: six likers give "A、B、C、D
 * 等6人赞了", two give "A、B 等2人赞了", one just "A 赞了". The caller draws this only when there is at least
 * one like, so the empty list needs no case.
 */
function likesText(names: string[]): string {
  if (names.length === 1) return `${names[0]} 赞了`;
  return `${names.slice(0, 4).join('、')} 等${names.length}人赞了`;
}

interface CommentProps {
  comment: MomentComment;
  deletion: ReactNode;
  onAnswer: () => void;
}

/** Whom the comment answers. */
function Answered({ comment: { replyUID, replyName } }: { comment: MomentComment }) {
  // A comment on the moment itself has no replyUID and gets no prefix. Otherwise the name is
  // shown, or the uid when the name is empty.
  if (!replyUID) return null;
  return (
    <>
      回复 <b>{replyName || replyUID}</b>
    </>
  );
}

/**
 * The whole line is one button that answers the comment, and reads "A：text", or "A 回复 B：text" for
 * a reply. The delete button stands beside it, since a button can't hold another.
 */
function ShortComment({ comment, deletion, onAnswer }: CommentProps) {
  return (
    <li className="zr-moment-comment">
      <button type="button" className="zr-moment-comment-text" onClick={onAnswer}>
        <b>{nameOf(comment)}</b>
        {comment.replyUID && ' '}
        <Answered comment={comment} />：{comment.content}
      </button>
      {deletion}
    </li>
  );
}

/**
 * Here the author has a line of their own, so the colon is needed only after the name of the one
 * being answered. Just the content is the button for answering; avatar and name are buttons for
 * the person.
 */
function LongComment({ comment, deletion, onAnswer }: CommentProps) {
  const { uid, replyUID, content, createdAt } = comment;
  const name = nameOf(comment);
  return (
    <li className="zr-moment-comment">
      <PersonButton uid={uid} name={name} avatarSize={32} />
      <span className="zr-moment-comment-body">
        <span className="zr-moment-comment-line">
          <PersonButton uid={uid} name={name} />
          <time>{formatMomentFullTime(createdAt)}</time>
        </span>
        <span className="zr-moment-comment-line">
          <button type="button" className="zr-moment-comment-text" onClick={onAnswer}>
            <Answered comment={comment} />
            {replyUID && '：'}
            {content}
          </button>
          {deletion}
        </span>
      </span>
    </li>
  );
}
