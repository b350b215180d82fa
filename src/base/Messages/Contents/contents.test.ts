/*
 * Checks the chat's contents against the real `im` client: payloads are decoded, looked at and
 * encoded again, singly and inside a bundle of forwarded messages. Contents are registered once
 * for the whole run, and the user's id is set before each test. Most cases compare complete
 * payloads, so a field that gets lost or added on the way fails them.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  Channel,
  ChannelInfo,
  im,
  Message,
  type MessageContent,
  MessageText,
  UnknownContent,
} from '../../../im';
import { MessageContentTypeConst as Type, unsupportMessageTypes } from '../../Service/Const';
import { TypingContent } from '../../Service/TypingContent';
import { Card } from './Card';
import { HistorySplitContent } from './HistorySplitContent';
import { ImageContent } from './ImageContent';
import { LottieSticker } from './LottieSticker';
import { MergeforwardContent } from './MergeforwardContent';
import { registerContents } from './registerContents';
import type { ScreenshotContent } from './ScreenshotContent';
import { TimeContent } from './TimeContent';
import { VoiceContent } from './VoiceContent';

// Vitest lifts this above the imports, so the contents load with this small `ZRApp` in place. Its
// predictable text lets the card test tell the fallback picture from a given one.
vi.mock('../../Service/ZRApp', () => ({
  ZRApp: { shared: { avatarUser: (uid: string) => `avatar of ${uid}` } },
}));

// Registration changes the shared client, so once is enough. Without it the payloads below would
// not be decoded into their own classes.
beforeAll(() => registerContents());
beforeEach(() => {
  // The screenshot test relies on this id to get the wording for the reader's own screenshot.
  im.config.uid = 'me';
});

/**
 * Complete payloads, with every field that the content sends. They are used both alone and inside
 * a bundle, so a new field in a content's encoding has to be added here too.
 */
const voice = { type: 4, url: 'chat/v.amr', timeTrad: 4.2, waveform: 'AQI=' };
const video = { type: 5, url: 'chat/v.mp4', cover: 'c.png', size: 9, width: 3, height: 4, second: 7 };
const place = { type: 6, lng: 113.2, lat: 23.1, title: '广场', address: '路 1 号', img: 'map.png' };
const invitation = {
  type: 16,
  code: 'c',
  inviter: 'u1',
  inviter_name: '张三',
  org_id: 'o',
  org_name: '公会',
};
const sticker = { type: 12, url: 's.json', category: 'cat', placeholder: 'p', format: 'lottie' };

describe('contents', () => {
  it.each([
    ['image', { type: 2, width: 10, height: 20, url: 'chat/a.png' }, '[图片]'],
    ['gif', { type: 3, width: 10, height: 20, url: 'chat/a.gif', other: 'kept' }, '[动图]'],
    ['voice', voice, '[语音]'],
    ['small video', video, '[小视频]'],
    ['location', place, '[位置]'],
    ['card', { type: 7, name: '张三', uid: 'u1', vercode: 'v', avatar: 'http://a' }, '[名片]'],
    ['sticker', sticker, '[贴图]'],
    ['hidden text', { type: 1, content: '秘密', flame: 1 }, '[此消息为阅后即焚消息，请在手机端查看]'],
    ['invitation', invitation, '[邀请加入组织]'],
    ['screenshot', { type: 20, from_uid: 'u9', from_name: '李四' }, '李四在聊天中截屏了'],
  ])('%s goes out as it came', (_name, payload, digest) => {
    const content = im.decodeContent(payload);
    // An unknown content could hand the raw payload back and pass the comparison below, so it is
    // ruled out first.
    expect(content).not.toBeInstanceOf(UnknownContent);
    expect(content.contentType).toBe(payload.type);
    expect(content.conversationDigest).toBe(digest);
    // `toEqual` compares the whole object. For the gif this includes `other`, a field that must
    // come back although it is not one of the usual ones.
    expect(im.encodeContent(content)).toEqual(payload);
  });

  it.each([
    [2, { width: 0, height: 0, url: '' }],
    [4, { url: '', timeTrad: 0, waveform: '' }],
    [5, { url: '', cover: '', size: 0, width: 0, height: 0, second: 0 }],
    [7, { name: '', uid: '', vercode: '', avatar: '' }],
    [11, { channel_type: 0, users: [], msgs: [] }],
    [12, { url: '', category: '', placeholder: '', format: '' }],
  ])('type %i takes defaults for what is missing or of another kind', (type, values) => {
    // First the fields are absent altogether, then each one is present with a useless value. Both
    // must give the same defaults.
    expect(im.encodeContent(im.decodeContent({ type }))).toEqual({ type, ...values });
    // An object whose `toString` is null can't be made a text: `String(value)` throws a TypeError.
    // A decoder that converts without looking at the kind first therefore fails here instead of
    // yielding '[object Object]'.
    const broken = Object.fromEntries(Object.keys(values).map((key) => [key, { toString: null }]));
    expect(im.encodeContent(im.decodeContent({ type, ...broken }))).toEqual({ type, ...values });
  });

  it('gives rows that never travel a type and no digest', () => {
    const rows: MessageContent[] = [
      new HistorySplitContent(),
      new TypingContent('u1', '张三'),
      new TimeContent(5),
    ];
    expect(rows.map((row) => row.contentType)).toEqual([-3, -2, -1]);
    // Joining gives '' only if all three digests are empty.
    expect(rows.map((row) => row.conversationDigest).join('')).toBe('');
    expect(im.getMessageContent(Type.historySplit)).toBeInstanceOf(HistorySplitContent);
    // While this list is empty, the loop at the end of `registerContents` registers nothing. A
    // type added to the list has to be reflected here.
    expect(unsupportMessageTypes).toEqual([]);
  });

  it('keeps the address of an image that is still known by its preview only out of `url`', () => {
    // The second argument is the preview. It is not an address that others could load, so it must
    // not turn up in what is sent.
    const image = new ImageContent(new Blob(), 'data:image/png;base64,', 3, 4);
    image.remoteUrl = 'chat/up.png';
    // `url` stays empty after the upload, while the encoding takes the address from `remoteUrl`. A
    // view that prefers `url` thus goes on showing the preview.
    expect(image.url).toBe('');
    expect(im.encodeContent(image)).toEqual({ type: 2, width: 3, height: 4, url: 'chat/up.png' });
  });

  it('sends a recording without a waveform', () => {
    const recording = new VoiceContent(new Blob(), 3);
    recording.remoteUrl = 'chat/up.amr';
    expect(recording.extension).toBe('.amr');
    expect(im.encodeContent(recording)).toEqual({ type: 4, url: 'chat/up.amr', timeTrad: 3, waveform: '' });
  });

  it("shows a card's person when it came without a picture", () => {
    const card = new Card();
    card.uid = 'u1';
    expect(card.avatar).toBe('avatar of u1');
    card.avatar = 'http://picture';
    expect(card.avatar).toBe('http://picture');
  });

  it('sends an emoji sticker on as a plain one', () => {
    // Only the type differs from `sticker`. The result is compared with `sticker` itself, so the
    // type has to come out as 12.
    const content = im.decodeContent({ ...sticker, type: Type.lottieEmojiSticker });
    expect(content).toBeInstanceOf(LottieSticker);
    expect(im.encodeContent(content)).toEqual(sticker);
  });

  it('names who took a screenshot as the reader knows them', () => {
    // Decodes anew on each call, so every tip is worked out from what the client knows at that
    // moment.
    const tip = (uid: string) =>
      (im.decodeContent({ type: 20, from_uid: uid, from_name: '旧名' }) as ScreenshotContent).tip;
    const info = new ChannelInfo();
    info.channel = new Channel('known', 1);
    info.title = '昵称';
    im.channelManager.setChannleInfoForCache(info);
    // The three ids take three paths: the reader, a person with cached info, and one without, for
    // whom the name in the payload has to do.
    expect([tip('me'), tip('known'), tip('stranger')]).toEqual([
      '你在聊天中截屏了',
      '昵称在聊天中截屏了',
      '旧名在聊天中截屏了',
    ]);
    // Changed on the object that was already handed to the cache. The next tip must pick it up,
    // and the display name goes before the title.
    info.orgData.displayName = '备注';
    expect(tip('known')).toBe('备注在聊天中截屏了');
  });
});

describe('a bundle of forwarded messages', () => {
  it('carries every value of its messages', () => {
    // Besides ordinary contents there is a sticker of type 13, which must stay 13 here, and type
    // 777, which has no content of its own and must still keep its data.
    const payloads = [place, invitation, video, { ...sticker, type: 13 }, { type: 777, data: 1 }];
    const sent = payloads.map((payload, i) => {
      const message = new Message();
      message.messageID = `${i}`;
      message.fromUID = 'u1';
      message.timestamp = 100 + i;
      message.content = im.decodeContent(payload);
      return message;
    });
    // Written here and not decoded, so its payload has to be made from the content. It has no
    // sender or time, which come out as '' and 0.
    const own = new Message();
    own.content = new MessageText('刚发的');
    // This is 2^53 + 1, which a JavaScript number can't hold: it would become 9007199254740992.
    // The id therefore has to stay a text all the way.
    own.messageID = '9007199254740993';
    const picture = new Message();
    const image = new ImageContent(new Blob(), 'data:,', 1, 2);
    // The record of a sent message may hold the payload from before its upload.
    image.contentObj = { type: 2, url: '' };
    // The final address is only here, while `contentObj` still has an empty one. The bundle must
    // take the address from here.
    image.remoteUrl = 'chat/up.png';
    picture.content = image;

    const users = [{ uid: 'u1', name: '张三' }];
    const payload = im.encodeContent(new MergeforwardContent(2, users, [...sent, own, picture]));
    // The detour over JSON text leaves only what survives sending, so no live object can slip
    // through to the comparisons.
    const bundle = im.decodeContent(JSON.parse(JSON.stringify(payload))) as MergeforwardContent;

    expect(bundle.channelType).toBe(2);
    expect(bundle.users).toEqual(users);
    expect(bundle.messages.map((message) => message.content.contentObj)).toEqual([
      ...payloads,
      { type: 1, content: '刚发的' },
      { type: 2, width: 1, height: 2, url: 'chat/up.png' },
    ]);
    // Index 5 is `own`, after the five decoded payloads.
    expect(bundle.messages[5]).toMatchObject({ messageID: '9007199254740993', fromUID: '', timestamp: 0 });
    // A bundle that was received can be sent on without a change.
    expect(im.encodeContent(bundle)).toEqual(payload);
  });

  it('reads records of other clients', () => {
    const bundle = im.decodeContent({
      type: 11,
      users: 'none',
      msgs: [{ message_id: 123, payload: { type: 2, url: 'a' } }, { message_id: '5' }, null],
    }) as MergeforwardContent;
    expect(bundle.users).toEqual([]);
    // A numeric id becomes a text, and a record that is null still gives a message, with an empty
    // id. Nothing is dropped, so positions stay the same.
    expect(bundle.messages.map((message) => message.messageID)).toEqual(['123', '5', '']);
    expect(bundle.messages[0].content).toBeInstanceOf(ImageContent);
    // This record has an id but no payload.
    expect(bundle.messages[1].content).toBeInstanceOf(UnknownContent);
  });
});
