/*
 * Draws a text message: head, the quoted message if it is a reply, then the text with the tail at
 * its end. The text arrives already split into parts, and drawPart turns each into a mention, an
 * emoji picture, a link or plain lines. A part that cannot be drawn as its kind falls back to its
 * bare text, so no words are lost. The side, send or recv, only picks class names.
 */
import { Fragment, type ReactNode } from 'react';
import { Channel } from '../../../im/Channel';
import type { Reply } from '../../../im/MessageContent';
import { ChannelTypePerson } from '../../../im/wire';
import { ZRAvatar } from '../../Components/Avatar/ZRAvatar';
import type { ConversationContext } from '../../Service/ConversationContext';
import { type Part, PartType } from '../../Service/MessageParts';
import { ZRApp } from '../../Service/ZRApp';
import { assetURL } from '../../Utils/assetURL';
import { linkAddress } from '../linkAddress';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { MessageHead } from '../MessageHead';
import { MessageTail } from '../MessageTail';
import { pressable } from '../pressable';
import './textCell.css';

export class TextCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    const { reply } = message.content;
    const side = message.send ? 'send' : 'recv';
    return (
      <MessageBase message={message} context={context}>
        <MessageHead message={message} />
        {reply && <Quote reply={reply} side={side} context={context} />}
        <p className="zr-message-text-content">
          {message.parts.map((part, index) => drawPart(part, index, side, context))}
          <MessageTail message={message} />
        </p>
      </MessageBase>
    );
  }
}

interface QuoteProps {
  reply: Reply;
  side: string;
  context: ConversationContext;
}

/**
 * With a sequence number above 0 the quote can be pressed to go to the message. Otherwise locate
 * is undefined, and spreading that adds no props, so the quote stays plain.
 */
function Quote({ reply, side, context }: QuoteProps) {
  // The quote of a forwarded text has lost its place: the message is in another chat.
  const locate = reply.messageSeq > 0 ? pressable(() => context.locateMessage(reply.messageSeq)) : undefined;
  return (
    <div className={`zr-message-text-reply zr-message-text-reply-${side}`} {...locate}>
      <div className="zr-message-text-reply-author">
        <span className="zr-message-text-reply-authoravatar">
          <ZRAvatar channel={new Channel(reply.fromUID, ChannelTypePerson)} />
        </span>
        <span className="zr-message-text-reply-authorname">{reply.fromName}</span>
      </div>
      <div className="zr-message-text-reply-content">{reply.content?.conversationDigest}</div>
    </div>
  );
}

function drawPart(part: Part, index: number, side: string, context: ConversationContext): ReactNode {
  const { type, text, data } = part;
  switch (type) {
    case PartType.mention: {
      // A mention without a uid keeps its looks but cannot be pressed, as spreading undefined or
      // an empty string adds no props.
      const uid = data?.uid;
      return (
        <span
          key={index}
          className={`zr-message-text-richmention zr-message-text-${side}`}
          {...(uid && pressable(() => context.showUser(uid)))}
        >
          {text}
        </span>
      );
    }
    case PartType.emoji: {
      const image = ZRApp.emojiService.getImage(text);
      // No picture is known for this emoji, so its text is shown. A bare string needs no key in a
      // React list.
      if (!image) return text;
      return <img key={index} className="zr-message-text-richemoji" src={assetURL(image)} alt={text} />;
    }
    case PartType.link: {
      // The href is what linkAddress returns, not the raw text; when it returns nothing, the part
      // stays plain text.
      const address = linkAddress(text);
      if (!address) return text;
      return (
        <a
          key={index}
          className="zr-message-text-link"
          href={address}
          target="_blank"
          rel="noopener noreferrer"
        >
          {text}
        </a>
      );
    }
    default:
      return drawLines(text, index);
  }
}

/**
 * Bounds the elements made for one text part, since each line drawn on its own costs a span and
 * mostly a br.
 */
const MOST_LINES = 1000;

function drawLines(text: string, key: number): ReactNode {
  // The limit lets split stop early and still tells a full count from too many: 1000 lines give
  // 1000 pieces and are drawn one by one, while 5000 lines give 1001 pieces and go into the single
  // span below, which takes the uncut text.
  const lines = text.split('\n', MOST_LINES + 1);
  // Most texts are one line: one element does for both. It breaks the lines of an endless text, too.
  if (lines.length === 1 || lines.length > MOST_LINES) {
    return (
      <span key={key} className="zr-message-text-commontext zr-message-text-richtext">
        {text}
      </span>
    );
  }
  // A br goes before each row but the first, so an empty line in the middle shows as two breaks in
  // a row.
  return (
    <span key={key} className="zr-message-text-commontext">
      {lines.map((line, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have nothing else to tell them apart
        <Fragment key={row}>
          {row > 0 && <br />}
          <span className="zr-message-text-richtext">{line}</span>
        </Fragment>
      ))}
    </span>
  );
}
