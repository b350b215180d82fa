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
      {message.send && (
        <span className="messageStatus" style={statusStyle}>
          {'  '}
          {statusIcon(message)}
        </span>
      )}
    </span>
  );
}

function statusIcon({ status, readedCount }: MessageWrap) {
  if (status === MessageStatus.Fail) return null;
  if (status === MessageStatus.Wait) return pending;
  return readedCount >= 1 ? read : succeeded;
}
