import { Component, type ReactNode, type RefObject } from 'react';

interface SteadyFocusProps {
  /** The element that scrolls. */
  scroller: RefObject<HTMLElement | null>;
  children: ReactNode;
}

interface Held {
  element: Element;
  top: number;
}

/** Keeps what one writes in at its place on screen when a new drawing puts something above it. */
export class SteadyFocus extends Component<SteadyFocusProps> {
  override getSnapshotBeforeUpdate(): Held | null {
    const element = document.activeElement;
    if (!element || !this.props.scroller.current?.contains(element)) return null;
    return { element, top: element.getBoundingClientRect().top };
  }

  override componentDidUpdate(_props: SteadyFocusProps, _state: unknown, held: Held | null) {
    const { current } = this.props.scroller;
    if (held?.element.isConnected && current) {
      current.scrollTop += held.element.getBoundingClientRect().top - held.top;
    }
  }

  override render() {
    return this.props.children;
  }
}
