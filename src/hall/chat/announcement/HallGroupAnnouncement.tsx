/*
 * Draws a group's notice as a one-line strip above the chat and, once that is pressed, as a dialog
 * that switches between reading and writing. One `useGroupNotice` call in the outermost component
 * holds the state; it is spread whole into the dialog's body and on into the editor and the
 * refresh button, so they share one draft, one busy flag and one warning. Closing the dialog and
 * giving up an edit both pass through `useLeave` along with `isChanged`, since either would drop
 * the draft.
 */
import { Button, Modal } from 'antd';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { useLeave } from '../../../base/Service/unsent';
import { formatBeijingDateTime } from '../../../base/Utils/beijingTime';
import { hallAvatarUrl } from '../../core/runtime/members';
import { HallTextArea } from '../../core/views/HallTextFields';
import { useGroupNotice } from './useGroupNotice';
import './groupAnnouncement.css';

export interface HallGroupAnnouncementProps {
  /**
   * Read at the first mount only: the hook keeps the channel it made then, so showing another
   * group takes a fresh mount, for instance through `key`.
   */
  groupNo: string;
  announcementIcon: ReactNode;
  chevronIcon: ReactNode;
}

/**
 * Taken from the hook itself, so a field added there reaches the components below without a second
 * list. The field `notice` inside it is the parsed record, not this whole state.
 */
type Notice = ReturnType<typeof useGroupNotice>;

/** The group's notice above its chat; pressed, it opens in full. */
export function HallGroupAnnouncement({
  groupNo,
  announcementIcon,
  chevronIcon,
}: HallGroupAnnouncementProps) {
  const state = useGroupNotice(groupNo);
  // Handed to the dialog's body after the spread of `state`, where it replaces the hook's own
  // `close`. With the order turned round, the close button would skip `useLeave`.
  const close = useLeave(state.isChanged, state.close);
  // The strip has one line, so each run of blanks and line breaks becomes one space: "a\n\n b" is
  // shown as "a b". The dialog gets the text with its breaks.
  const text = state.notice.notice.trim().replace(/\s+/g, ' ');
  // A notice of nothing but blanks counts as none. Then there is no dialog either, and a strip is
  // drawn only if a warning has to be shown with its refresh button.
  if (!text) {
    return state.warning ? (
      <div className="zr-hall-announcement">
        {announcementIcon}
        <span>{state.warning}</span>
        <RefreshButton {...state} />
      </div>
    ) : null;
  }
  return (
    <>
      <button type="button" className="zr-hall-announcement" aria-label="查看群公告" onClick={state.open}>
        {announcementIcon}
        <span>{text}</span>
        {chevronIcon}
      </button>
      <Modal
        open={state.isOpen}
        className="zr-hall-announcement-dialog"
        width={433}
        centered
        closable={false}
        footer={null}
        title="群公告详情"
        onCancel={close}
      >
        <Details {...state} close={close} />
      </Modal>
    </>
  );
}

function Details(state: Notice) {
  const { title, notice, draft, busy, error, warning, close, edit } = state;
  // `updatedAt` counts seconds while `Date` wants milliseconds, hence the factor of 1000 below;
  // zero or less shows no time.
  const { editorUID, editorName, updatedAt, canEdit } = notice;
  // Held here because it must outlive the editor: the button is gone while the editor stands, and
  // the editor needs it again on its way out.
  const editButton = useRef<HTMLButtonElement>(null);
  return (
    <>
      <IconButton
        icon="close"
        iconSize={18}
        className="zr-hall-announcement-close"
        label="关闭群公告"
        onClick={close}
      />
      <h3>{title ? `“${title}”的群公告` : '群公告'}</h3>
      {(editorUID || updatedAt > 0) && (
        <p className="zr-hall-announcement-author">
          {editorUID && <ZRAvatar src={hallAvatarUrl(editorUID)} />}
          {editorUID && editorName && <span>{editorName}</span>}
          {updatedAt > 0 && (
            <time>{formatBeijingDateTime(new Date(updatedAt * 1000)).replaceAll('/', '.')}</time>
          )}
        </p>
      )}
      {draft === undefined ? (
        <>
          <div className="zr-hall-announcement-text">{notice.notice}</div>
          {canEdit && (
            <Button ref={editButton} size="small" disabled={busy || warning !== ''} onClick={edit}>
              编辑群公告
            </Button>
          )}
        </>
      ) : (
        <Editor {...state} text={draft} editButton={editButton} />
      )}
      {error && (
        <p className="zr-hall-announcement-error" role="alert">
          {error}
        </p>
      )}
      {warning && (
        <p className="zr-hall-announcement-warning" role="status">
          {warning}
          <RefreshButton {...state} />
        </p>
      )}
      <footer>—— 仅群主/管理员可编辑 ——</footer>
    </>
  );
}

interface EditorProps extends Notice {
  /**
   * The draft once more, but already known to be a string, where `draft` may still be undefined.
   */
  text: string;
  editButton: RefObject<HTMLButtonElement | null>;
}

function Editor({ text, notice, isChanged, busy, warning, write, save, editButton, ...rest }: EditorProps) {
  // The hook's own function stays in `rest`, so that inside the editor this name means the guarded
  // one alone.
  const stopEditing = useLeave(isChanged, rest.stopEditing);
  // A warning locks the field too, as the stored notice may then differ from the one shown. Losing
  // the right to edit locks it without dropping the draft, and cancelling stays possible.
  const disabled = busy || warning !== '' || !notice.canEdit;
  const area = useRef<HTMLTextAreaElement>(null);
  // It takes the place of the button that opened it, and the other way round: the keyboard goes along.
  useEffect(() => {
    const field = area.current;
    field?.focus();
    // Puts the caret behind the last character, at 4 for "八点开麦", so that typing continues the
    // text.
    field?.setSelectionRange(field.value.length, field.value.length);
    return () => {
      // Read during the cleanup and not before: by then React has put the button back and filled
      // the ref. It is null if the account may no longer edit; `contains(null)` is false, and the
      // focus stays where it is.
      const { current } = editButton;
      // Whoever has gone on to another button while it was saved stays there.
      if (document.activeElement?.contains(current)) current?.focus();
    };
  }, [editButton]);
  // The count spreads the text into code points: "好😀" counts as 2, though its `length` is 3.
  // `onCommit` is left empty, so only the button saves.
  return (
    <>
      <HallTextArea
        inputRef={area}
        className="zr-hall-announcement-area"
        aria-label="群公告内容"
        rows={7}
        value={text}
        disabled={disabled}
        onChange={write}
        onCommit={() => {}}
        onReset={stopEditing}
      />
      <div className="zr-hall-announcement-count">{[...text].length}/400</div>
      {!notice.canEdit && (
        <p className="zr-hall-announcement-error" role="alert">
          当前账号无权编辑群公告
        </p>
      )}
      <div className="zr-hall-announcement-buttons">
        <Button onClick={stopEditing}>取消</Button>
        <Button type="primary" disabled={disabled} onClick={save}>
          {busy ? '处理中…' : '保存'}
        </Button>
      </div>
    </>
  );
}

/**
 * Disabled while busy because the hook drops a call that comes during another.
 */
function RefreshButton({ busy, refresh }: Notice) {
  return (
    <Button size="small" type="link" disabled={busy} onClick={refresh}>
      刷新群公告
    </Button>
  );
}
