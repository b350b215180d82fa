/*
 * Draws the messages inside a forwarded bundle as a plain timeline, with title and dates on top.
 * The list asks the client for senders it doesn't know yet and decides where an avatar is due.
 * Each row then draws an image as a picture and leaves everything else to `bundledText`.
 */
import { useEffect } from 'react';
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import type { Message } from '../../im/Message';
import { ChannelTypePerson } from '../../im/wire';
import { ZRAvatar } from '../Components/Avatar/ZRAvatar';
import { Empty } from '../Components/Look/States';
import { ZRViewQueueHeader } from '../Components/ViewQueue/ZRViewQueueHeader';
import { ZRApp } from '../Service/ZRApp';
import { getTimeStringAutoShort2 } from '../Utils/timeText';
import { ImageContent } from './Contents/ImageContent';
import type { MergeforwardContent } from './Contents/MergeforwardContent';
import { boxSize } from './mediaSize';
import { bundleDates, bundledText, bundleTitle, senderTitle } from './mergeforwardTexts';
import { Picture } from './Picture';
import './mergeforwardMessageList.css';

/** Every message of a bundle. */
export function MergeforwardMessageList({
  mergeforwardContent,
}: {
  mergeforwardContent: MergeforwardContent;
}) {
  // May be empty, in which case the list shows a notice in place of rows.
  const { messages } = mergeforwardContent;

  useEffect(() => {
    // The set makes one lookup per sender: messages from u1, u2, u1 ask about two people.
    for (const uid of new Set(messages.map((message) => message.fromUID))) {
      const person = new Channel(uid, ChannelTypePerson);
      // A record without a sender decodes to an empty id, for which there is nobody to ask. People
      // already known aren't requested again.
      if (uid && !im.channelManager.getChannelInfo(person)) im.channelManager.needChannelInfo(person);
    }
  }, [messages]);

  // A row gets an avatar when its sender differs from that of the row before: u1, u1, u2 gives
  // avatars at 0 and 2. The first row compares with undefined and so has one too, even if its
  // sender is empty.
  return (
    <div className="zr-mergeforwardmessagelist">
      <div className="zr-mergeforwardmessagelist-header">
        <ZRViewQueueHeader hideBack title={bundleTitle(mergeforwardContent)} />
      </div>
      <div className="zr-mergeforwardmessagelist-content">
        {messages.length === 0 && <Empty text="没有聊天记录" />}
        <div className="zr-mergeforwardmessagelist-content-timeline">{bundleDates(messages)}</div>
        <div className="zr-mergeforwardmessagelist-content-msgs">
          {messages.map((message, index) => (
            <Row
              // biome-ignore lint/suspicious/noArrayIndexKey: a bundle never changes, and its ids may repeat
              key={index}
              message={message}
              showAvatar={messages[index - 1]?.fromUID !== message.fromUID}
            />
          ))}
        </div>
      </div>
    </div>
  );
}

/**
 * The avatar's box is drawn even when it is empty, so the texts of one sender's messages stay in
 * the same column.
 */
function Row({ message, showAvatar }: { message: Message; showAvatar: boolean }) {
  const name = 'zr-mergeforwardmessagelist-content-msg';
  // `timestamp` is in seconds and is multiplied by 1000 for the time text, which works in
  // milliseconds: 100 becomes 100000.
  const { fromUID, timestamp, content } = message;
  return (
    <div className={name}>
      <div className={`${name}-avatar`}>
        {showAvatar && <ZRAvatar channel={new Channel(fromUID, ChannelTypePerson)} />}
      </div>
      <div className={`${name}-info`}>
        <div className={`${name}-info-first`}>
          <span className={`${name}-info-first-name`}>{senderTitle(fromUID)}</span>
          <span className={`${name}-info-first-time`}>{getTimeStringAutoShort2(timestamp * 1000, true)}</span>
        </div>
        <div className={`${name}-info-second`}>
          <div className={`${name}-info-second-msgcontent`}>
            {content instanceof ImageContent ? <BundledPicture content={content} /> : bundledText(message)}
          </div>
        </div>
      </div>
    </div>
  );
}

/**
 * The width and height come from the payload and may be 0; `boxSize` turns them into the size that
 * is drawn.
 */
function BundledPicture({ content }: { content: ImageContent }) {
  const { url, imgData = '', width, height } = content;
  // An image without an address falls back to its preview, and to an empty source if it has none
  // either. Only the address goes through the data source; the preview is used as it is.
  const src = url ? ZRApp.dataSource.commonDataSource.getImageURL(url) : imgData;
  return <Picture src={src} size={boxSize(width, height, 250)} alt="图片" />;
}
