import type { Channel } from '../../im/Channel';
import { subscribeAccountBackground } from './DecorationAppearance';
import { ZRApp } from './ZRApp';

export type ChatBgMode = 'system_default' | 'follow_account' | 'custom';

/** The user's choice for one chat, as this device keeps it. */
export interface ChatBgRecord {
  version: 2;
  mode: ChatBgMode;
  /** Only of a custom picture. */
  url?: string;
}

/** A picture that the service offers. Both are paths or addresses. */
export interface ChatBgPreset {
  url: string;
  /** A small form of it. */
  cover?: string;
}

/** Without a channel, all chats that follow the account may look different. */
export type ChatBgListener = (channel?: Channel, url?: string) => void;

const systemDefault: ChatBgRecord = { version: 2, mode: 'system_default' };
const drawable = /^(https?:|blob:|data:image\/)/i;

const subscribers = new Set<ChatBgListener>();
let stopAccountBackground: (() => void) | undefined;
/** The background that the account wears, and whose it is. */
let accountURL = '';
let accountUID: string | undefined;
/** Chats that the migration couldn't mark: they must not suddenly follow the account. */
const unmarked = new Set<string>();

/** Reads a stored choice; one that can't be used shows no background. */
export function parseChatBgRecord(text: string): ChatBgRecord {
  let record: ChatBgRecord;
  try {
    record = JSON.parse(text);
  } catch {
    // The bare address of a picture, as it was once stored.
    record = { version: 2, mode: 'custom', url: text };
  }
  return isUsable(record) ? record : systemDefault;
}

function isUsable(record: ChatBgRecord | null): boolean {
  if (record?.version !== 2) return false;
  if (record.mode === 'custom') return typeof record.url === 'string' && drawable.test(record.url);
  return record.mode === 'system_default' || record.mode === 'follow_account';
}

/** "custom", or what stands instead of a picture of the user's own. */
export function getChatBgMode(channel: Channel): ChatBgMode {
  return read(channel)?.mode ?? 'follow_account';
}

/** Address of the picture behind the chat's messages; "" for none. */
export function getChatBg(channel: Channel): string {
  checkAccount();
  const record = read(channel);
  if (!record || record.mode === 'follow_account') return accountURL;
  return record.url ?? '';
}

/** Throws when the browser refuses to store it; then nothing has changed. */
export function setChatBg(channel: Channel, url: string): void {
  write(channel, url ? { version: 2, mode: 'custom', url } : systemDefault);
  announce(channel, url);
}

export function setChatBgMode(channel: Channel, mode: Exclude<ChatBgMode, 'custom'>): void {
  write(channel, { version: 2, mode });
  announce(channel, getChatBg(channel));
}

export function subscribeChatBg(subscriber: ChatBgListener): () => void {
  subscribers.add(subscriber);
  stopAccountBackground ??= subscribeAccountBackground((appearance) => {
    checkAccount();
    accountURL = appearance?.url ?? '';
    announce();
  });
  return () => {
    subscribers.delete(subscriber);
    if (subscribers.size > 0) return;
    stopAccountBackground?.();
    stopAccountBackground = undefined;
  };
}

/**
 * Backgrounds came to accounts that already had conversations. Those stay as plain as they were; only later
 * ones follow the account. Runs once for each account.
 */
export function migrateExistingChatBackgrounds(channels: Channel[]): void {
  if (channels.length === 0) return;
  const flag = `chatbg:migrated:v2:${ZRApp.loginInfo.uid}`;
  try {
    if (ZRApp.loginInfo.getStorageItem(flag) === '1') return;
    for (const channel of channels) migrate(channel);
    ZRApp.loginInfo.setStorageItem(flag, '1');
  } catch {
    // Without the flag it runs again after the next load.
  }
}

function migrate(channel: Channel): void {
  const record = read(channel);
  if (record && record.mode !== 'custom') return;
  try {
    write(channel, record ?? systemDefault);
  } catch {
    if (!record) unmarked.add(storageKey(channel));
  }
}

/** A conversation that has just come into being follows the account. */
export function ensureNewChatBackground(channel: Channel): void {
  if (read(channel)) return;
  try {
    write(channel, { version: 2, mode: 'follow_account' });
  } catch {
    // A chat without a choice follows the account anyway.
  }
}

export async function fetchChatBgList(): Promise<ChatBgPreset[]> {
  const list = await ZRApp.apiClient.get<ChatBgPreset[] | undefined>('common/chatbg');
  return Array.isArray(list) ? list.filter((preset) => preset?.url) : [];
}

function storageKey({ channelType, channelID }: Channel): string {
  return `chatbg:${ZRApp.loginInfo.uid}:${channelType}:${channelID}`;
}

/** Nothing when the user never chose. */
function read(channel: Channel): ChatBgRecord | undefined {
  const key = storageKey(channel);
  if (unmarked.has(key)) return systemDefault;
  try {
    const text = ZRApp.loginInfo.getStorageItem(key);
    return text ? parseChatBgRecord(text) : undefined;
  } catch {
    return systemDefault;
  }
}

function write(channel: Channel, record: ChatBgRecord): void {
  const key = storageKey(channel);
  ZRApp.loginInfo.setStorageItem(key, JSON.stringify(record));
  unmarked.delete(key);
}

function announce(channel?: Channel, url?: string): void {
  for (const subscriber of [...subscribers]) subscriber(channel, url);
}

/** Another account must not see the background of the one before it. */
function checkAccount(): void {
  const { uid } = ZRApp.loginInfo;
  if (uid === accountUID) return;
  const isOther = accountUID !== undefined;
  accountUID = uid;
  accountURL = '';
  if (isOther) announce();
}
