import type { ReactNode } from 'react';

/** What the layer is doing: lying still, sliding in, sliding out. */
export enum ViewQueueStatus {
  Normal = 0,
  Push = 1,
  Pop = 2,
}

export interface ViewLayer {
  readonly id: number;
  readonly view: ReactNode;
  readonly status: ViewQueueStatus;
  /** What had the focus before the layer was laid over it. */
  readonly opener?: Element | null;
}

let lastID = 0;

export function pushLayer(layers: ViewLayer[], view: ReactNode, opener: Element | null): ViewLayer[] {
  lastID += 1;
  return [...layers, { id: lastID, view, status: ViewQueueStatus.Push, opener }];
}

/** The top layer starts to slide out. While it does, another pop changes nothing: the same list comes back. */
export function popLayer(layers: ViewLayer[]): ViewLayer[] {
  const top = layers.at(-1);
  if (!top || top.status === ViewQueueStatus.Pop) return layers;
  return [...layers.slice(0, -1), { ...top, status: ViewQueueStatus.Pop }];
}

/** The layer's slide is over: it leaves, or lies still from now on. */
export function endSlide(layers: ViewLayer[], id: number): ViewLayer[] {
  const layer = layers.find((one) => one.id === id);
  if (!layer || layer.status === ViewQueueStatus.Normal) return layers;
  if (layer.status === ViewQueueStatus.Pop) return layers.filter((one) => one !== layer);
  return layers.map((one) => (one === layer ? { ...one, status: ViewQueueStatus.Normal } : one));
}

/**
 * The view becomes the only one. It takes over the lowest layer, so that a view of the same kind and key
 * (the chat that is already open) stays as it is instead of starting afresh.
 */
export function replaceLayers(layers: ViewLayer[], view: ReactNode, opener: Element | null): ViewLayer[] {
  const root = layers[0];
  if (root && root.status !== ViewQueueStatus.Pop) {
    return [{ id: root.id, view, status: ViewQueueStatus.Normal, opener }];
  }
  lastID += 1;
  return [{ id: lastID, view, status: ViewQueueStatus.Normal, opener }];
}

/** Views that are there to stay; those sliding out no longer count. */
export function countViews(layers: ViewLayer[]): number {
  return layers.filter((layer) => layer.status !== ViewQueueStatus.Pop).length;
}
