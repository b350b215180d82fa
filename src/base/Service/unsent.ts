import { createContext, useContext, useEffect, useState } from 'react';
import { dialog } from '../Components/Look/dialog';
import { useBusy } from '../Utils/useBusy';
import { ZRApp } from './ZRApp';

/** One for each view that holds something unsent. */
const views = new Set<object>();

const holdPage = (event: BeforeUnloadEvent) => {
  // A page whose login was lost has to go, whatever was being written.
  if (ZRApp.shared.isLogined()) event.preventDefault();
};

/** Whether anybody has filled in something that hasn't been sent: whatever would take it away has to wait. */
export const hasUnsent = (): boolean => views.size > 0;

/** True in a view that has been left and only slides out: what it holds was sent or given up. */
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
    return () => {
      views.delete(view);
      if (!views.size) window.removeEventListener('beforeunload', holdPage);
    };
  }, [holds]);
}

/** Whether something differs from what it was when the view was opened. */
export function useChanged(content: unknown): boolean {
  const text = JSON.stringify(content);
  const [opened] = useState(text);
  return text !== opened;
}

export async function askToLeave(): Promise<boolean> {
  const givesUp = await dialog.confirm({
    title: '放弃已填写的内容？',
    okText: '放弃',
    cancelText: '继续编辑',
    danger: true,
  });
  // The button of the question still has the focus, which is to go back to where it was before the dialog.
  if (givesUp) (document.activeElement as HTMLElement | null)?.blur();
  return givesUp;
}

/** Shows something else in the place of a page, which takes its forms away: asks first when one would be lost. */
export function leavePage(go: () => void): void {
  if (hasUnsent()) void askToLeave().then((givesUp) => givesUp && go());
  else go();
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
    // After the answer the forms may have gone, and something else may stand in their place.
    if (!isChanged() || ((await askToLeave()) && isChanged())) close();
  };
}
