import { toast } from '../base/Components/Look/toast';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel } from '../im/Channel';
import { ChannelTypeCustomerService } from '../im/wire';

/** Opens the chat with customer service; gives whether this installation has one. */
export function openCustomerServiceConversation(): boolean {
  const uid = ZRApp.config.customerServiceUID.trim();
  if (uid) ZRApp.endpoints.showConversation(new Channel(uid, ChannelTypeCustomerService));
  else toast.info('暂不支持');
  return !!uid;
}
