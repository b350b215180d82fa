import { createContext, useContext, useEffect, useState } from 'react';
import type { Channel } from '../../im/Channel';
import { dialog } from '../Components/Look/dialog';
import { useBusy } from '../Utils/useBusy';
import { ZRApp } from './ZRApp';

/** One for each view that holds something unsent. */
const views = new Set<object>();

const holdPage = (event: BeforeUnloadEvent) => {
  // A page whose login was lost has to go, whatever was being written.
  if (ZRApp.shared.isLogined()) event.preventDefault();
};

/** What had the focus before the last press, which took it along. Nothing when a key was pressed since. */
let focusedBefore: Element | null = null;
const notePress = () => {
  focusedBefore = document.activeElement;
};
const noteKey = () => {
  focusedBefore = null;
};

/** Whether anybody has filled in something that hasn't been sent: whatever would take it away has to wait. */
export const hasUnsent = (): boolean => views.size > 0;

/** True in a view that is being stored, or has been left and only slides out: nobody has to give up what it holds. */
export const Leaving = createContext(false);

/** The view holds what somebody has filled in. While it does, the browser asks before the page is left. */
export function useUnsent(isChanged: boolean): void {
  const isLeaving = useContext(Leaving);
  const holds = isChanged && !isLeaving;
  useEffect(() => {
    if (!holds) return;
    const view = {};
    views.add(view);
    window.addEventListener('beforeunload', holdPage);
    window.addEventListener('pointerdown', notePress, true);
    window.addEventListener('keydown', noteKey, true);
    return () => {
      views.delete(view);
      if (views.size) return;
      window.removeEventListener('beforeunload', holdPage);
      window.removeEventListener('pointerdown', notePress, true);
      window.removeEventListener('keydown', noteKey, true);
      focusedBefore = null;
    };
  }, [holds]);
}

/** Whether something differs from what it was when the view was opened. */
export function useChanged(content: unknown): boolean {
  const text = JSON.stringify(content);
  const [opened] = useState(text);
  return text !== opened;
}

let isAsking = false;

export async function askToLeave(): Promise<boolean> {
  // The desktop's menu reaches the page also while the question stands.
  if (isAsking) return false;
  isAsking = true;
  const givesUp = await dialog.confirm({
    stayAt: focusedBefore,
    title: '放弃已填写的内容？',
    okText: '放弃',
    cancelText: '继续编辑',
    danger: true,
  });
  isAsking = false;
  // The button of the question still has the focus, which is to go back to where it was before the dialog.
  if (givesUp) (document.activeElement as HTMLElement | null)?.blur();
  return givesUp;
}

let isAgreed = false;

/** What somebody has agreed to may lead past others who would ask. */
function goAgreed(go: () => void): void {
  isAgreed = true;
  try {
    go();
  } finally {
    isAgreed = false;
  }
}

/** Shows something else in the place of a page, which takes its forms away: asks first when one would be lost. */
export function leavePage(go: () => void): void {
  if (isAgreed || !hasUnsent()) go();
  else void askToLeave().then((givesUp) => givesUp && goAgreed(go));
}

/** The same on the way to a chat. The one that is open stays as it is, with all that is written beside it. */
export function leaveForChat(channel: Channel, go: () => void): void {
  if (channel.isEqual(ZRApp.shared.openChannel)) go();
  else leavePage(go);
}

/**
 * For dialogs in which somebody fills in what will be sent: the way to leave them, which asks first when something
 * would be lost. Whatever closes the dialog unsent goes through it; after sending, `close` itself does.
 */
export function useLeave(isChanged: boolean, close: () => void): () => void {
  const [, run] = useBusy();
  useUnsent(isChanged);
  const answered = (givesUp: boolean) => {
    if (givesUp) close();
  };
  return () => (isChanged ? void run(askToLeave, answered, () => {}) : close());
}

/**
 * The same for what shows forms that call `useUnsent` themselves. Called as it opens: the result closes it, and asks
 * first when one of those forms would be lost.
 */
export function leaving(): (close: () => void) => Promise<void> {
  const others = new Set(views);
  const isChanged = () => [...views].some((view) => !others.has(view));
  return async (close) => {
    if (isAgreed || !isChanged()) close();
    // After the answer the forms may have gone, and something else may stand in their place.
    else if ((await askToLeave()) && isChanged()) goAgreed(close);
  };
}
