import { SendRefused } from './Message';
import { Reason } from './wire';

const texts: Record<number, string> = {
  [Reason.subscriberNotExist]: '您已被踢出群聊。',
  [Reason.inBlacklist]: '你已被禁言或全员禁言',
  [Reason.notAllowSend]: '你已被禁言或全员禁言',
  [Reason.channelNotExist]: '会话不存在',
  [Reason.payloadError]: '消息过长或格式有误',
  [Reason.systemError]: '系统错误',
};

export function sendRefused(reasonCode: number): SendRefused {
  return new SendRefused(reasonCode, texts[reasonCode] ?? '发送失败，请重试');
}
