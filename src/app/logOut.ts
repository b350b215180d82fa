import { dialog } from '../base/Components/Look/dialog';
import { ZRApp } from '../base/Service/ZRApp';

/** Asks first when something would be lost: the same that holds the page when somebody closes it. */
export async function logOut(): Promise<void> {
  const isHeld = !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const question = {
    title: '退出登录？',
    content: '还有内容没有发送或保存，退出后将会丢失。',
    okText: '退出登录',
    danger: true,
  };
  if (!isHeld || (await dialog.confirm(question))) ZRApp.shared.logout();
}
