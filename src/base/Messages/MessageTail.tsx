/*
 * Draws the meta span of a message: an edited mark when the remote extra asks for one, the clock
 * time, and a status icon if the message is a sent one. statusOf turns status and read count into
 * an icon with a label, and drawStatus puts both into a span that screen readers take as one
 * image.
 */
import type { CSSProperties } from 'react';
import { MessageStatus } from '../../im/Message';
import { Icon } from '../Components/Look/Icon';
import type { MessageWrap } from '../Service/Model';
import { clockText } from './clockTexts';

interface MessageTailProps {
  message: MessageWrap;
  timeStyle?: CSSProperties;
  statusStyle?: CSSProperties;
}

const pending = <Icon name="clock" size={14} className="icon-message-pending" />;
const read = <Icon name="checks" size={14} className="icon-message-read" />;
const succeeded = <Icon name="check" size={14} className="icon-message-succeeded" />;

/** Time and status at the end of a message's last line. */
export function MessageTail({ message, timeStyle, statusStyle }: MessageTailProps) {
  return (
    <span className="messageMeta">
      {message.remoteExtra.isEdit && <span className="messageTime">已编辑</span>}
      <span className="messageTime" style={timeStyle}>
        {` ${clockText(message.timestamp)}`}
      </span>
      {message.send && drawStatus(message, statusStyle)}
    </span>
  );
}

function drawStatus(message: MessageWrap, style?: CSSProperties) {
  const [icon, label] = statusOf(message);
  return (
    <span className="messageStatus" style={style} role="img" aria-label={label}>
      {'  '}
      {icon}
    </span>
  );
}

function statusOf({ status, readedCount }: MessageWrap) {
  // A failed message yields no icon, so its span holds only the spaces and the label.
  if (status === MessageStatus.Fail) return [null, '发送失败'] as const;
  if (status === MessageStatus.Wait) return [pending, '发送中'] as const;
  // Reached only after Fail and Wait are ruled out, so a waiting message with a read count still
  // shows the clock.
  return readedCount >= 1 ? ([read, '已读'] as const) : ([succeeded, '已发送'] as const);
}
