import { SendRefused } from './Message';
import { ChannelTypeGroup, Reason } from './wire';

const texts: Record<number, string> = {
  [Reason.subscriberNotExist]: '您已被踢出群聊。',
  [Reason.inBlacklist]: '你已被禁言或全员禁言',
  [Reason.notAllowSend]: '你已被禁言或全员禁言',
  [Reason.channelNotExist]: '会话不存在',
  [Reason.payloadError]: '消息过长或格式有误',
  [Reason.systemError]: '系统错误',
};

/** Between two, nobody can be silenced. */
const NO_FRIENDS = '你们还不是好友，或一方已将另一方加入黑名单';

/** Why a chat of this type doesn't take a message; nothing for reasons of which the user need not know more. */
export function refusalText(reasonCode: number, channelType: number): string | undefined {
  const isSilenced = reasonCode === Reason.inBlacklist || reasonCode === Reason.notAllowSend;
  return isSilenced && channelType !== ChannelTypeGroup ? NO_FRIENDS : texts[reasonCode];
}

/** Without a reason for the user, whoever sent it says what has failed: that may come minutes later. */
export function sendRefused(reasonCode: number, channelType: number): SendRefused {
  return new SendRefused(reasonCode, refusalText(reasonCode, channelType) ?? '');
}
