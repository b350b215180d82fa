import { im } from '../../../im';
import { SystemContent } from '../../../im/contents/SystemContent';
import { UnknownContent } from '../../../im/contents/UnknownContent';
import type { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { listOf } from '../../Utils/jsonValues';
import { plainLine } from '../../Utils/plainLine';

/** A person or group as the search names them, with marks around what was found. */
export interface ChannelHit {
  channel_id: string;
  channel_type: number;
  /** How the user calls them. */
  channel_name: string;
  channel_remark?: string;
}

export interface MessageHit {
  message_idstr: string;
  message_seq: number;
  from_uid: string;
  /** Seconds. */
  timestamp: number;
  channel: ChannelHit;
  // biome-ignore lint/suspicious/noExplicitAny: payload keys differ by type
  payload?: Record<string, any>;
  /** The decoded payload; absent when this build doesn't know its type. */
  content?: MessageContent;
}

export interface FavoriteHit {
  unique_key?: string;
  no?: string;
  kind?: string;
  author_name?: string;
  payload?: Record<string, unknown>;
}

export interface SearchResult {
  friends: ChannelHit[];
  groups: ChannelHit[];
  messages: MessageHit[];
  favorites: FavoriteHit[];
  /** More favourites match than are shown. */
  favorites_has_more: boolean;
}

export type SearchHitType = 'contacts' | 'group' | 'message' | 'file' | 'favorite' | 'favorite-more';

/** What the panel's host gets: the record that was chosen, which depends on its type. */
// biome-ignore lint/suspicious/noExplicitAny: hosts read the fields that they know of each type
export type SearchHit = Record<string, any>;

export type ChooseHit = (item: SearchHit, type: SearchHitType) => void;

/** Makes the records of a reply what the views read. */
export function readReply(reply: Partial<SearchResult> | undefined): SearchResult {
  return {
    friends: (listOf(reply?.friends) as ChannelHit[]).map(withRemark),
    groups: (listOf(reply?.groups) as ChannelHit[]).map(withRemark),
    messages: (listOf(reply?.messages) as MessageHit[]).map((message) => ({
      ...message,
      channel: withRemark(message.channel),
      payload: withPlainName(message.payload),
      content: message.payload && contentOf(message.payload),
    })),
    favorites: [],
    favorites_has_more: false,
  };
}

function withRemark(channel: ChannelHit): ChannelHit {
  return { ...channel, channel_name: channel.channel_remark || channel.channel_name };
}

/** The file is opened from here, too. */
function withPlainName(payload: MessageHit['payload']): MessageHit['payload'] {
  if (payload?.type !== MessageContentTypeConst.file || typeof payload.name !== 'string') return payload;
  return { ...payload, name: plainLine(payload.name) };
}

function contentOf(payload: object): MessageContent | undefined {
  const content = im.decodeContent(payload);
  if (content instanceof SystemContent) content.displayText = '[系统消息]';
  return content instanceof UnknownContent ? undefined : content;
}

/** The line that stands for a message, with its marks. */
export function messageDigest({ content, payload }: MessageHit): string {
  // A file is found by its name, which its own digest doesn't tell.
  if (payload?.type === MessageContentTypeConst.file && payload.name) return `[${payload.name}]`;
  return content?.conversationDigest || '[未知消息]';
}

export function favoriteSearchTitle({ payload = {} }: FavoriteHit): string {
  const texts = [payload.title, payload.name, payload.file_name, payload.content, payload.url];
  const title = texts.find((text) => typeof text === 'string' && text.trim());
  return typeof title === 'string' ? title.trim() : '收藏内容';
}

const kinds: Record<string, string> = {
  image: '图片',
  video: '视频',
  file: '文件',
  link: '链接',
  voice: '语音',
  history: '聊天记录',
  other: '其他',
};

export function favoriteSource({ kind = '', author_name }: FavoriteHit): string {
  return [kinds[kind] ?? '文本', author_name].filter(Boolean).join(' · ');
}
