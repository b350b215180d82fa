import { IMClient } from './IMClient';

export * from './api';
export * from './Channel';
export * from './Conversation';
export { CMDContent } from './contents/CMDContent';
export { MessageText } from './contents/MessageText';
export { SignalMessageContent } from './contents/SignalMessageContent';
export { SystemContent } from './contents/SystemContent';
export { UnknownContent } from './contents/UnknownContent';
export { IMClient } from './IMClient';
export * from './Message';
export * from './MessageContent';
export * from './wire';

/** The one connection client of the page. */
export const im = new IMClient();
