import { Component, createRef, type ReactNode, type TransitionEvent } from 'react';
import { Listeners } from '../../../im/Listeners';
import { Leaving } from '../../Service/unsent';
import { Guard } from '../Look/Guard';
import './viewQueue.css';
import {
  countViews,
  endSlide,
  popLayer,
  pushLayer,
  replaceLayers,
  type ViewLayer,
  ViewQueueStatus,
} from './viewStack';

interface ZRViewQueueProps {
  /** The base, under everything that is pushed. */
  children?: ReactNode;
  /** Gets the stack's handle once it stands. */
  onContext?: (queue: ZRViewQueue) => void;
  /** The top view is being stored: whoever goes on loses nothing. */
  isStored?: boolean;
}

export type RouteListener = () => void;

const SLIDE_MS = { [ViewQueueStatus.Push]: 250, [ViewQueueStatus.Pop]: 500 };
const SLIDE_CLASS = {
  [ViewQueueStatus.Normal]: '',
  [ViewQueueStatus.Push]: ' zr-viewqueue-view-in',
  [ViewQueueStatus.Pop]: ' zr-viewqueue-view-out',
};

/** A stack of views over a base. Pushed views are drawn once and update themselves. */
export class ZRViewQueue extends Component<ZRViewQueueProps> {
  private layers: ViewLayer[] = [];
  private readonly listeners = new Listeners<[]>();
  private frame = createRef<HTMLDivElement>();
  private slideTimers = new Map<number, number>();
  private mounted = false;

  override componentDidMount() {
    this.mounted = true;
    this.props.onContext?.(this);
  }

  override componentWillUnmount() {
    this.mounted = false;
    for (const timer of this.slideTimers.values()) window.clearTimeout(timer);
    this.slideTimers.clear();
  }

  push(view: ReactNode): void {
    const opener = document.activeElement;
    const hadFocus = this.frame.current?.contains(opener);
    this.change(pushLayer(this.layers, view, opener), () => {
      // What had the focus lies under the view now.
      const top = this.frame.current?.lastElementChild as HTMLElement | null;
      if (hadFocus && !top?.contains(document.activeElement)) top?.focus({ preventScroll: true });
    });
  }

  /** Whether a view was taken off: not when none is there or the top one is already leaving. */
  pop(): boolean {
    const layers = popLayer(this.layers);
    if (layers === this.layers) return false;
    const { opener } = layers.at(-1)!;
    const focused = document.activeElement;
    // What had it may have been disabled since it was pressed.
    const hadFocus = focused === document.body || this.frame.current?.lastElementChild?.contains(focused);
    this.change(layers, () => {
      if (hadFocus && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    });
    return true;
  }

  popToRoot(): void {
    this.change([]);
  }

  replaceToRoot(view: ReactNode): void {
    this.change(replaceLayers(this.layers, view, document.activeElement));
  }

  viewCount(): number {
    return countViews(this.layers);
  }

  addRouteListener(listener: RouteListener): void {
    this.listeners.add(listener);
  }

  removeRouteListener(listener: RouteListener): void {
    this.listeners.remove(listener);
  }

  private change(layers: ViewLayer[], drawn?: () => void): void {
    if (!this.mounted) return;
    this.layers = layers;
    this.forceUpdate(() => {
      drawn?.();
      const top = layers.at(-1);
      if (top && top.status !== ViewQueueStatus.Normal) this.endSlideLater(top.id, SLIDE_MS[top.status]);
      this.listeners.tell();
    });
  }

  /** A hidden page and a browser without animations report no end of the slide. */
  private endSlideLater(id: number, duration: number): void {
    window.clearTimeout(this.slideTimers.get(id));
    this.slideTimers.set(
      id,
      window.setTimeout(() => this.endSlide(id), duration + 150),
    );
  }

  private endSlide(id: number): void {
    window.clearTimeout(this.slideTimers.get(id));
    this.slideTimers.delete(id);
    const layers = endSlide(this.layers, id);
    if (layers === this.layers) return;
    const left = layers.length < this.layers.length;
    this.layers = layers;
    this.forceUpdate(() => {
      if (left) this.listeners.tell();
    });
  }

  override render() {
    const covered = this.viewCount() > 0;
    const top = this.layers.findLast((layer) => layer.status !== ViewQueueStatus.Pop);
    return (
      <div className="zr-viewqueue" ref={this.frame}>
        <div className="zr-viewqueue-base" inert={covered}>
          {this.props.children}
        </div>
        {this.layers.map((layer) => (
          <div
            key={layer.id}
            className={`zr-viewqueue-view${SLIDE_CLASS[layer.status]}`}
            tabIndex={-1}
            inert={layer !== top}
            onTransitionEnd={(event: TransitionEvent) => {
              // Views inside have transitions of their own.
              if (event.target === event.currentTarget) this.endSlide(layer.id);
            }}
          >
            <Leaving value={layer.status === ViewQueueStatus.Pop || (!!this.props.isStored && layer === top)}>
              <Guard>{layer.view}</Guard>
            </Leaving>
          </div>
        ))}
      </div>
    );
  }
}
