import { ChannelField } from '../../base/Service/DataSource/DataSource';
import { installGroupChannelInfoProviderFence } from '../../base/Service/GroupChannelInfo';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import type { Channel, ChannelInfo } from '../../im/Channel';
import { answeredInTime } from './answeredInTime';
import { HallApiError } from './api/HallApiError';

export interface GroupNotice {
  notice: string;
  editorUID: string;
  editorName: string;
  /** Seconds since 1970, 0 when unknown. */
  updatedAt: number;
  canEdit: boolean;
}

const LONGEST_NOTICE = 400;
let reads = 0;
/** The number of the latest read of each account and group. */
const latestReads = new Map<string, number>();
/** Where a notice got no answer and couldn't be looked for either. */
const unheard = new Set<string>();

const keyOf = (uid: string, channel: Channel) => `${uid}:${channel.getChannelKey()}`;

export function parseGroupNotice(info: ChannelInfo | undefined): GroupNotice {
  const data: Record<string, unknown> = info?.orgData ?? {};
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  const seconds = data.notice_updated_at;
  const valid =
    Number.isSafeInteger(seconds) &&
    (seconds as number) > 0 &&
    !Number.isNaN(new Date((seconds as number) * 1000).getTime());
  return {
    notice: text(data.notice),
    editorUID: text(data.notice_editor_uid),
    editorName: text(data.notice_editor_name),
    updatedAt: valid ? (seconds as number) : 0,
    canEdit: data.notice_can_edit === true,
  };
}

/** Why this can't be the notice, or nothing. */
export function validateGroupNotice(text: string): string | undefined {
  if (!text.trim()) return '群公告不能为空';
  if ([...text].length > LONGEST_NOTICE) return `群公告不能超过${LONGEST_NOTICE}个字符`;
}

/** Reads the group's record again. Gives nothing once the answer no longer matters: a newer read is on its way,
 * the account has changed, or `isCurrent` says so. */
export async function refreshGroupChannelInfo(
  channel: Channel,
  isCurrent: () => boolean = () => true,
): Promise<ChannelInfo | undefined> {
  const { uid } = ZRApp.loginInfo;
  const key = keyOf(uid, channel);
  reads += 1;
  const read = reads;
  latestReads.set(key, read);
  const counts = () => isCurrent() && ZRApp.loginInfo.uid === uid && latestReads.get(key) === read;
  try {
    if (!counts()) return undefined;
    installGroupChannelInfoProviderFence();
    const hook = im.provider.channelInfoCallback;
    if (!hook) throw new Error('群资料服务尚未就绪');
    const info = await answeredInTime(hook(channel));
    if (!counts()) return undefined;
    if (!info?.channel.isEqual(channel)) throw new Error('群资料响应与当前群聊不一致');
    im.channelManager.setChannleInfoForCache(info);
    im.channelManager.notifyListeners(info);
    return info;
  } catch (failure) {
    if (counts()) throw failure;
    return undefined;
  } finally {
    if (latestReads.get(key) === read) latestReads.delete(key);
  }
}

export interface SavedNotice {
  info?: ChannelInfo;
  /** Nobody waits for the outcome any more: show nothing. */
  stale: boolean;
  /** Saved, but the screen may show the old text: no second save before a read has succeeded. */
  refreshFailed: boolean;
}

export async function saveGroupNotice(
  channel: Channel,
  text: string,
  options: { isCurrent: () => boolean; getCurrentInfo?: () => ChannelInfo | undefined },
): Promise<SavedNotice> {
  const { uid } = ZRApp.loginInfo;
  const counts = () => options.isCurrent() && ZRApp.loginInfo.uid === uid;
  const stale = { stale: true, refreshFailed: false };
  if (!counts()) return stale;
  const refusal = validateGroupNotice(text);
  if (refusal) throw new Error(refusal);
  const current = options.getCurrentInfo?.() ?? im.channelManager.getChannelInfo(channel);
  if (!parseGroupNotice(current).canEdit) throw new Error('当前账号无权编辑群公告');
  // Saved again, a notice that was stored would be announced to the whole group a second time.
  const key = keyOf(uid, channel);
  if (unheard.has(key)) {
    const info = await refreshGroupChannelInfo(channel, counts);
    unheard.delete(key);
    if (!info) return stale;
    if (parseGroupNotice(info).notice === text) return { info, stale: false, refreshFailed: false };
  }
  try {
    await answeredInTime(ZRApp.dataSource.channelDataSource.updateField(channel, ChannelField.notice, text));
  } catch (failure) {
    // It may be stored all the same.
    if (!HallApiError.from(failure).isOutcomeOpen) throw failure;
    const info = await refreshGroupChannelInfo(channel, counts).catch(() => undefined);
    if (!info) unheard.add(key);
    if (parseGroupNotice(info).notice !== text) throw failure;
    return { info, stale: false, refreshFailed: false };
  }
  if (!counts()) return stale;
  try {
    const info = await refreshGroupChannelInfo(channel, counts);
    return info ? { info, stale: false, refreshFailed: false } : stale;
  } catch {
    return { stale: !counts(), refreshFailed: counts() };
  }
}
