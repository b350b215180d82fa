import { createContext } from 'react';

export type ViewportListener = (visible: boolean) => void;

const callbacks = new Map<Element, ViewportListener>();
let observer: IntersectionObserver | undefined;

/** Tells whether the element is in or near the visible area, from now until the returned function is called. */
export function observeMessageAppearanceViewport(element: Element, callback: ViewportListener): () => void {
  if (typeof IntersectionObserver === 'undefined') {
    callback(true);
    return () => {};
  }
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const entry of entries) callbacks.get(entry.target)?.(entry.isIntersecting);
    },
    // The second for lists, which cut off what lies outside them.
    { rootMargin: '160px 0px', scrollMargin: '160px 0px' },
  );
  callbacks.set(element, callback);
  observer.observe(element);
  return () => stop(element);
}

function stop(element: Element): void {
  callbacks.delete(element);
  observer?.unobserve(element);
  if (callbacks.size > 0) return;
  observer?.disconnect();
  observer = undefined;
}

/** How a message learns that. A long list tells its own, since an observer of each row would slow it down. */
export const ViewportWatch = createContext(observeMessageAppearanceViewport);
