import type { ReactElement, ReactNode } from 'react';
import { Listeners } from '../../im/Listeners';
import { EndpointCategory, EndpointID } from './Const';
import { EndpointManager } from './Endpoint';
import { poweredByShell } from './shellBridge';

/** Pages by path. The main page follows the pushed paths with `subscribe`. */
export class RouteManager {
  static readonly shared = new RouteManager();

  currentPath = '/';
  /** Takes each pushed view; set by the application object. */
  onView?: (view: ReactElement) => void;
  private readonly listeners = new Listeners<[path: string]>();

  private constructor() {
    if (typeof window === 'undefined') return;
    console.log('RouteManager init');
    window.addEventListener('popstate', () => this.restore());
    // The event also follows every ordinary load; only a page out of the browser's cache needs its view back.
    window.addEventListener('pageshow', (event) => event.persisted && this.restore());
  }

  // biome-ignore lint/suspicious/noExplicitAny: each route has its own parameter
  register(path: string, handler: (param?: any) => ReactElement | null | undefined): void {
    EndpointManager.shared.setMethod(EndpointID.routePrefix + path, handler, {
      category: EndpointCategory.routes,
    });
  }

  get(path: string, param?: unknown): ReactElement | undefined {
    return EndpointManager.shared.invoke(EndpointID.routePrefix + path, param) ?? undefined;
  }

  push(path: string, param?: unknown): void {
    this.show(path, param, true);
  }

  /** Called after each change of the current path to one that has a page; returns the way to stop. */
  subscribe(listener: (path: string) => void): () => void {
    return this.listeners.add(listener);
  }

  /** Shows what the address says, after the browser changed it by itself. */
  private restore(): void {
    const path = window.location.pathname;
    // The page's own file name has no route; it stands for the start page.
    this.show(EndpointManager.shared.get(EndpointID.routePrefix + path) ? path : '/', undefined, false);
  }

  private show(path: string, param: unknown, addHistory: boolean): void {
    this.currentPath = path;
    const view = this.get(path, param);
    if (!view) return;
    if (addHistory) addHistoryEntry(path);
    this.onView?.(view);
    this.listeners.tell(path);
  }
}

/** Keeps the query, which says whose login this window shows. */
function addHistoryEntry(path: string): void {
  // The desktop shell knows its page by the whole address, and a reload has to find the page's file there.
  if (poweredByShell()) return;
  window.history.pushState({}, 'title', path + window.location.search);
}

/** One of the main page's two view stacks. Calls before the main page is there do nothing. */
export class ContextRouteManager {
  setPush?: (view: ReactNode) => void;
  setReplaceToRoot?: (view: ReactNode) => void;
  setPop?: () => void;
  setPopToRoot?: () => void;

  push(view: ReactNode): void {
    this.setPush?.(view);
  }

  replaceToRoot(view: ReactNode): void {
    this.setReplaceToRoot?.(view);
  }

  pop(): void {
    this.setPop?.();
  }

  popToRoot(): void {
    this.setPopToRoot?.();
  }
}

export interface RouteContextOptions {
  /** Shown in the header while the page is on top. */
  title?: string;
  showFinishButton?: boolean;
  /** "完成" when absent. */
  finishButtonTitle?: string;
  /** It only helps: the page is finished in another way. */
  finishButtonSoft?: boolean;
  /** False keeps the page when the user goes back. */
  canPop?: () => boolean;
  /** `canPop` itself asks before something that was filled in is lost. */
  asksToLeave?: boolean;
  onFinish?: () => void;
  /** Gets the route page before the sub-page is drawn, to drive the finish button. */
  onFinishContext?: (context: RouteContext) => void;
}

/** How a sub-page sits in its route page. A plain record of the same fields does as well. */
export class RouteContextConfig implements RouteContextOptions {
  title?: string;
  showFinishButton?: boolean;
  finishButtonTitle?: string;
  finishButtonSoft?: boolean;
  canPop?: () => boolean;
  asksToLeave?: boolean;
  onFinish?: () => void;
  onFinishContext?: (context: RouteContext) => void;

  constructor(options: RouteContextOptions = {}) {
    Object.assign(this, options);
  }
}

/** What a route page offers to the sections and sub-pages that it shows. */
export interface RouteContext {
  push(view: ReactElement, config?: RouteContextOptions): void;
  pop(): void;
  popToRoot(): void;
  /** Spinner of the header's finish button. */
  loading(loading: boolean): void;
  disable(disable: boolean): void;
  /** What the page's owner has set: `UserInfoRouteData`, `ChannelSettingRouteData` and others. */
  routeData<T>(): T;
  setRouteData(data: unknown): void;
}
