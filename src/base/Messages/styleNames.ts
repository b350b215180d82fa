/**
 * Names by which features find parts of the chat screens: they look up elements by id, measure them, hang
 * their own state classes on them and style by these classes. A changed value breaks them silently, so the
 * chat's views take every such name from here.
 */

/** Element ids. */
export const ElementID = {
  /** The scrolling list of messages. */
  messages: 'viewport',
  /** The scrolling list of conversations. */
  conversationList: 'zr-conversationlist',
} as const;

/**
 * The element id of a row of the message list; the date row above a message shares its number. Prefixed, since the
 * number is the sender's choice and could be the id of something else.
 */
export function rowElementID(clientMsgNo: string, isDateRow: boolean): string {
  return isDateRow ? `time-${clientMsgNo}` : `message-${clientMsgNo}`;
}

/** The open conversation. */
export const ConversationClass = {
  root: 'zr-conversation',
  dragOver: 'zr-conversation-dragover',
  hasReply: 'zr-conversation-hasreply',
  content: 'zr-conversation-content',
  messages: 'zr-conversation-messages',
  rows: 'zr-conversation-rows',
  topView: 'zr-conversation-topview',
  multiplePanel: 'zr-conversation-multiplepanel',
  multiplePanelShow: 'zr-conversation-multiplepanel-show',
  footer: 'zr-conversation-footer',
  floatingLayers: 'zr-conversation-floating-layers',
} as const;

/** A row of the message list. */
export const RowClass = {
  item: 'zr-message-item',
  last: 'zr-message-item-last',
  reminder: 'zr-message-item-reminder',
} as const;

/** The round buttons over the message list, and what clears the reminders. */
export const PositionViewClass = {
  root: 'zr-conversationpositionview',
  mentionRow: 'zr-conversationpositionview-mention-row',
  count: 'zr-conversation-unread-count',
  clearMentions: 'zr-mention-reminder-clear',
  clearConfirm: 'zr-mention-reminder-confirm',
} as const;
/** Number of buttons that show, on the root of the position view. */
export const VISIBLE_ACTIONS_ATTRIBUTE = 'data-visible-actions';

/** Lines between messages; other features draw their own events with the same line. */
export const NoticeClass = {
  line: 'zr-message-system',
  approve: 'zr-message-approve',
  text: 'zr-message-text',
  timeBox: 'zr-message-time-box',
  time: 'zr-message-time',
  splitBox: 'zr-message-split-box',
  splitLine1: 'zr-message-split-line1',
  splitContent: 'zr-message-split-content',
  splitLine2: 'zr-message-split-line2',
} as const;

/** A row of the conversation list. */
export const ConversationListClass = {
  item: 'zr-conversationlist-item',
  top: 'zr-conversationlist-item-top',
  content: 'zr-conversationlist-item-content',
  selected: 'zr-conversationlist-item-selected',
  metadata: 'zr-conversationlist-item-metadata',
  reminder: 'zr-reminder',
  typing: 'zr-typing',
} as const;

/** The page around the open conversation. */
export const ChatPageClass = {
  root: 'zr-chat-content-right',
  chat: 'zr-chat-content-chat',
  conversation: 'zr-chat-conversation',
  settingsOpen: 'zr-chat-channelsetting-open',
  headerItemUnavailable: 'zr-chat-conversation-header-right-item-unavailable',
} as const;
/** On the page's root: the group number. */
export const GUIDE_GROUP_ATTRIBUTE = 'data-hall-guide-group';
/** On a hall button of the header: its action. */
export const GUIDE_ACTION_ATTRIBUTE = 'data-hall-guide-action';
