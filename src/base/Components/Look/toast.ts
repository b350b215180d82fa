import './toast.css';
import { ConfigProvider, message } from 'antd';
import { createElement } from 'react';
import { Icon, type IconName } from './Icon';
import { KitProvider } from './KitProvider';

type State = 'success' | 'error' | 'info' | 'warning';

const icons: Record<State, IconName> = { success: 'check', error: 'alert', info: 'info', warning: 'alert' };

// Toasts are raised outside of any view, so the kit draws them in a root of its own.
ConfigProvider.config({ holderRender: (children) => createElement(KitProvider, null, children) });
/** How far from the top of the window toasts begin, where something there must stay readable. */
export function placeToasts(top?: number): void {
  // More would hide what they are about.
  message.config({ maxCount: 3, top });
}
placeToasts();

const timers = new Map<string, ReturnType<typeof setTimeout>>();

function show(type: State, text: string, seconds = 3): void {
  // The same text again renews its toast instead of stacking a copy.
  const key = `${type}:${text}`;
  clearTimeout(timers.get(key));
  const end = () => {
    timers.delete(key);
    message.destroy(key);
  };
  timers.set(key, setTimeout(end, seconds * 1000));
  message.open({
    key,
    content: text,
    // The kit would go on counting from the first time.
    duration: 0,
    icon: createElement(Icon, { name: icons[type], size: 18 }),
    className: `zr-toast is-${type}`,
  });
}

/** Short notices at the top centre of the page. Callable from anywhere, services included. */
export const toast = {
  success: (text: string, seconds?: number) => show('success', text, seconds),
  error: (text: string, seconds?: number) => show('error', text, seconds),
  info: (text: string, seconds?: number) => show('info', text, seconds),
  warning: (text: string, seconds?: number) => show('warning', text, seconds),
};
