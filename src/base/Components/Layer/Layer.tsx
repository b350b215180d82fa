import { type HTMLAttributes, type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { isComposing } from '../../Utils/isComposing';
import { keepFocus } from '../../Utils/keepFocus';
import { Guard } from '../Look/Guard';
import type { Box, Placing, Size } from './beside';
import { focusable, holdTab } from './holdTab';
import { isScrolledAway } from './isScrolledAway';
import './layer.css';

/** Everything else goes to the element as it is. */
interface LayerProps extends HTMLAttributes<HTMLDivElement> {
  /** What it belongs to: presses there don't close it, and the focus goes back there. */
  anchor?: RefObject<HTMLElement | null>;
  /** `beside({ side: 'bottom' })`, or a rule of its own. */
  place: Placing;
  /** A press outside or Escape. */
  onDismiss?: () => void;
  /** Which element gets the focus when the layer opens: the layer itself, its first control, or none. */
  focus?: 'layer' | 'first' | 'none';
  /** Keeps the Tab key inside. */
  holdTab?: boolean;
  /** Class of a clear sheet below the layer: the press that closes it does nothing else. */
  mask?: string;
  /** Keeps what is costly to draw anew; the class that is given hides it. */
  closed?: boolean;
  /** Unseen while the anchor is scrolled out of sight. */
  followsAnchor?: boolean;
  /** Gets the element while it is there. */
  layer?: RefObject<HTMLDivElement | null>;
  label?: string;
}

/** Open layers, the top one last: Escape closes that one. */
const open: object[] = [];

/** Dialogs over the page. */
const MODAL = '.ant-modal-root, [aria-modal="true"]';

const nowhere: Box = { top: 0, right: 0, bottom: 0, left: 0 };

/** A popover, menu or list over the page, placed against its anchor for as long as it is there. */
export function Layer(props: LayerProps) {
  const {
    anchor,
    place,
    onDismiss,
    focus = 'layer',
    holdTab: holdsTab,
    mask,
    closed = false,
    followsAnchor,
    layer,
    label,
    className = '',
    onKeyDown,
    children,
    ...attributes
  } = props;
  const own = useRef<HTMLDivElement>(null);
  const element = layer ?? own;
  const pressedInside = useRef(false);
  const now = { place, onDismiss, mask, closed, followsAnchor };
  const latest = useRef(now);
  latest.current = now;

  const put = useCallback(() => {
    const { place, followsAnchor, closed } = latest.current;
    const layer = element.current;
    if (!layer || closed) return;
    const at = anchor?.current;
    const isHidden = anchor && (!at || (followsAnchor && isScrolledAway(at)));
    layer.style.visibility = isHidden ? 'hidden' : '';
    if (isHidden) return;
    const size = { width: layer.offsetWidth, height: layer.offsetHeight };
    const found = place(at?.getBoundingClientRect() ?? nowhere, size, view());
    const { side, transformOrigin = '', ...pixels } = { top: undefined, bottom: undefined, ...found };
    for (const [name, value] of Object.entries(pixels)) {
      layer.style[name as keyof typeof pixels] = value === undefined ? 'auto' : `${value}px`;
    }
    layer.style.transformOrigin = transformOrigin;
    if (side) layer.dataset.placement = side;
  }, [element, anchor]);

  // At each drawing, since the content decides the size.
  useLayoutEffect(put);
  useLayoutEffect(() => {
    if (closed) return;
    // Whatever opened later lies higher, so it only takes the order of the dialog that it belongs to.
    const dialog = anchor?.current?.closest('[aria-modal="true"]')?.parentElement;
    element.current!.style.zIndex = dialog ? getComputedStyle(dialog).zIndex : '';
    const observer = new ResizeObserver(put);
    for (const one of [element.current, anchor?.current]) if (one) observer.observe(one);
    window.addEventListener('resize', put);
    // Scrolling is told to nobody above the element that scrolls.
    window.addEventListener('scroll', put, true);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', put);
      window.removeEventListener('scroll', put, true);
    };
  }, [put, element, anchor, closed]);

  useEffect(() => {
    if (closed) return;
    const layer = element.current!;
    const at = anchor?.current;
    const focused = document.activeElement;
    const opener = focused !== document.body || !at ? focused : (focusable(at)[0] ?? at);
    if (focus !== 'none')
      ((focus === 'first' && focusable(layer)[0]) || layer).focus({ preventScroll: true });
    open.push(layer);

    /** Dialogs over the layer belong to what is done in it, unlike one that it stands on itself. */
    const isInDialogAbove = (target: Element) => {
      const dialog = target.closest(MODAL);
      return !!dialog && !dialog.contains(at ?? opener);
    };
    const pressed = ({ target }: MouseEvent) => {
      const inside = pressedInside.current;
      pressedInside.current = false;
      const { onDismiss, mask: hasMask } = latest.current;
      if (inside || hasMask || at?.contains(target as Node)) return;
      if (!isInDialogAbove(target as Element)) onDismiss?.();
    };
    const typed = (event: globalThis.KeyboardEvent) => {
      const { onDismiss } = latest.current;
      const target = event.target as Element;
      if (event.key !== 'Escape' || isComposing(event) || !onDismiss || open.at(-1) !== layer) return;
      // A list that a field in the layer has opened comes first.
      if (isInDialogAbove(target) || (layer.contains(target) && target.matches('[aria-expanded="true"]')))
        return;
      // Whatever stands beneath would close, too.
      event.stopPropagation();
      event.preventDefault();
      onDismiss();
    };
    document.addEventListener('mousedown', pressed);
    window.addEventListener('keydown', typed, true);
    return () => {
      open.splice(open.indexOf(layer), 1);
      document.removeEventListener('mousedown', pressed);
      window.removeEventListener('keydown', typed, true);
      // Only when the layer took the focus with it; a press elsewhere has given it to something else.
      const focused = document.activeElement;
      if (focused === document.body || layer.contains(focused))
        (opener as HTMLElement).focus?.({ preventScroll: true });
    };
  }, [element, anchor, focus, closed]);

  return createPortal(
    // In React's tree this lies inside what opened it, which must not get these clicks.
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: holds events back, offers none
    <div onClick={(event) => event.stopPropagation()} onContextMenu={(event) => event.stopPropagation()}>
      {mask && !closed && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same from the keyboard
        <div
          className={mask}
          onMouseDown={(event) => {
            keepFocus(event);
            // At once, so that a right click opens the menu of what lies beneath.
            onDismiss?.();
          }}
          onClick={onDismiss}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: its role comes with the properties */}
      <div
        tabIndex={-1}
        aria-label={label}
        {...attributes}
        ref={element}
        className={`zr-layer ${className}`}
        onMouseDownCapture={() => {
          // Also hears presses in what the content shows elsewhere in the document.
          pressedInside.current = true;
        }}
        onKeyDown={(event) => {
          if (!element.current?.contains(event.target as Element)) return;
          onKeyDown?.(event);
          if (holdsTab) holdTab(event, element.current);
        }}
      >
        <Guard>{children}</Guard>
      </div>
    </div>,
    document.body,
  );
}

function view(): Size {
  const { clientWidth, clientHeight } = document.documentElement;
  return {
    width: Math.min(window.innerWidth, clientWidth || window.innerWidth),
    height: Math.min(window.innerHeight, clientHeight || window.innerHeight),
  };
}
