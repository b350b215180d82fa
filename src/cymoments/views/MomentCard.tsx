/*
 * Draws one moment with its text, media, actions and comments, and holds the comment being
 * written. Likes and comments are drawn from the moment prop; useMomentActions does the work
 * behind the buttons and is given onChanged and onDeleted, so a change shows once the parent
 * passes a new record. The draft is local: it goes down to the composer, comes back changed
 * through write, and leaves through send, which clears it only if it hasn't been changed since.
 */
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { useUnsent } from '../../base/Service/unsent';
import { ZRApp } from '../../base/Service/ZRApp';
import { everyMinute } from '../../base/Utils/everyMinute';
import { useRedraw } from '../../base/Utils/useRedraw';
import { MOMENT_PRIVACY_LABELS } from '../model/privacy';
import type { MomentRecord } from '../model/records';
import { formatMomentTimeOrRaw } from '../model/times';
import { type CommentDraft, MomentComposer } from './MomentComposer';
import { MomentInteractions } from './MomentInteractions';
import { MomentMediaGrid } from './MomentMediaGrid';
import { PersonButton } from './PersonButton';
import { type MomentChanges, useMomentActions } from './useMomentActions';
import './momentCard.css';

export interface MomentCardProps extends MomentChanges {
  moment: MomentRecord;
  /** Just opened from a notice. */
  focused?: boolean;
  /** The detail tells likes and comments at length. */
  variant?: 'feed' | 'detail';
}

interface Writing {
  draft: CommentDraft;
  /** The box is open. What is in it outlives its closing. */
  writes: boolean;
}

const nothingWritten: Writing = { draft: { text: '' }, writes: false };

/**
 * Because of memo, a parent's redraw gets through only with changed props. A moment must therefore
 * be replaced by another record; one changed in place would not show.
 */
export const MomentCard = memo(function MomentCard(props: MomentCardProps) {
  const { moment, focused = false, variant = 'feed', onChanged, onDeleted } = props;
  const { publisher, publisherName, text, address, createdAt, privacyType } = moment;
  // The like and comment buttons are only aria-disabled while busy and can still be clicked, so
  // toggleLike has to turn down a second call by itself.
  const { busy, toggleLike, comment, deleteComment, deleteMoment } = useMomentActions(moment, {
    onChanged,
    onDeleted,
  });
  const [{ draft, writes }, setWriting] = useState<Writing>(nothingWritten);
  /** On its way to the service. */
  const [sent, setSent] = useState<CommentDraft>();
  // Compared by identity: while draft A is on its way it isn't unsent, but one more letter makes a
  // draft B, which is.
  useUnsent(draft.text.trim() !== '' && draft !== sent);
  const { activeUID } = ZRApp.loginInfo;
  // Without the check for a signed-in uid, an empty one would match a moment whose publisher is
  // missing.
  const isOwn = !!activeUID && publisher === activeUID;
  const isLiked = !!activeUID && moment.likes.some(({ uid }) => uid === activeUID);
  const commentButton = useRef<HTMLButtonElement>(null);
  const wrote = useRef(false);
  // The focus falls to body when the focused field is removed. wrote tells that the box was open
  // before, so the first drawing takes no focus, and a focus elsewhere is left alone.
  useLayoutEffect(() => {
    // The box has gone, and the focus with it.
    if (wrote.current && document.activeElement === document.body) commentButton.current?.focus();
    wrote.current = writes;
  }, [writes]);
  const write = (changed: CommentDraft) => setWriting({ draft: changed, writes: true });
  const send = async () => {
    // draft is the record of this drawing and stays the same through the await, which lets arrived
    // tell whether the box still holds what was sent.
    setSent(draft);
    // What was written meanwhile stays.
    const arrived = () => setWriting((current) => (current.draft === draft ? nothingWritten : current));
    await comment(draft.text.trim(), draft.answers, arrived);
    // A refused draft is still in the box, and counts as unsent again from here.
    setSent(undefined);
  };
  return (
    <article className={focused ? 'zr-moment is-focused' : 'zr-moment'} data-moment={moment.momentNo}>
      <PersonButton uid={publisher} name={publisherName || '用户'} avatarSize={44} />
      <div className="zr-moment-body">
        <header className="zr-moment-header">
          <PersonButton uid={publisher} name={publisherName || publisher} />
          {isOwn && <IconButton small icon="trash" label="删除动态" disabled={busy} onClick={deleteMoment} />}
        </header>
        {text && <p className="zr-moment-text">{text}</p>}
        <MomentMediaGrid moment={moment} alt={`${publisherName || '好友'}发布的图片`} />
        {address && (
          <p className="zr-moment-place">
            <Icon name="place" size={14} />
            {address}
          </p>
        )}
        <footer className="zr-moment-footer">
          <Age createdAt={createdAt} />
          {isOwn && <span className="zr-moment-privacy">{MOMENT_PRIVACY_LABELS[privacyType]}</span>}
          <button
            type="button"
            className={isLiked ? 'zr-moment-action is-liked' : 'zr-moment-action'}
            title={isLiked ? '取消赞' : '赞'}
            aria-pressed={isLiked}
            // Unlike a disabled one it keeps the focus.
            aria-disabled={busy}
            onClick={toggleLike}
          >
            <Icon name="like" size={16} selected={isLiked} />
            {isLiked ? '取消' : '赞'}
          </button>
          <button
            ref={commentButton}
            type="button"
            className="zr-moment-action"
            title="评论"
            aria-disabled={busy}
            onClick={() => !busy && setWriting({ draft: { text: draft.text }, writes: !writes })}
          >
            <Icon name="comment" size={16} />
            评论
          </button>
        </footer>
        <MomentInteractions
          moment={moment}
          variant={variant}
          busy={busy}
          onAnswer={(answers) => write({ text: draft.text, answers })}
          onDelete={deleteComment}
        />
        {writes && <MomentComposer draft={draft} busy={busy} onChange={write} onSend={send} />}
      </div>
    </article>
  );
});

/**
 * Apart from the card, so that the regular redraw is for this text alone. A time that can't be
 * read is shown as it came.
 */
function Age({ createdAt }: { createdAt: string }) {
  useRedraw(everyMinute);
  // The list around it reads out what changes.
  return <span aria-live="off">{formatMomentTimeOrRaw(createdAt)}</span>;
}
