import { Channel } from '../../im/Channel';
import { Icon } from '../Components/Look/Icon';
import { ZRApp } from '../Service/ZRApp';

/** Ways to start a new chat. */
export function registerChatMenus(): void {
  ZRApp.shared.chatMenusRegister('chatmenus.startchat', () => ({
    title: '发起群聊',
    icon: <Icon name="contacts" />,
    // No channel yet: the picker makes a group of the people chosen.
    onClick: () => ZRApp.endpoints.organizationalLayer(new Channel('', 0)),
  }));
}
