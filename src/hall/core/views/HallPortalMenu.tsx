import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { isClippedAway, type MenuPlacement, type MenuPlacementOptions, placeMenu } from './menuPlacement';

export interface HallPortalMenuProps extends Partial<MenuPlacementOptions> {
  anchorRef: RefObject<HTMLElement | null>;
  /** Receives the menu's element. */
  menuRef?: RefObject<HTMLDivElement | null>;
  children: ReactNode;
  className?: string;
  role?: string;
  ariaLabel?: string;
  zIndex?: number;
}

const LEAST_FITTED = 100;
const MOST_FITTED = 320;

/** A menu in a layer over the page, which no scrolling list cuts off. It goes wherever its anchor goes. */
export function HallPortalMenu(props: HallPortalMenuProps) {
  const { anchorRef, menuRef, children, className, role, ariaLabel, zIndex = 900 } = props;
  const { align = 'start', preferredPlacement = 'bottom', gap = 6, crossOffset = 0 } = props;
  const { width, widthOffset = 0, matchAnchorWidth = false, fitContent = false } = props;
  const ownRef = useRef<HTMLDivElement>(null);
  const elementRef = menuRef ?? ownRef;
  const [place, setPlace] = useState<MenuPlacement>();

  useLayoutEffect(() => {
    const anchor = anchorRef.current;
    const menu = elementRef.current;
    const measure = () => {
      const shown = anchor?.isConnected && menu && !isClippedAway(anchor);
      const next = shown
        ? placeMenu(
            anchor.getBoundingClientRect(),
            { width: menu.offsetWidth, height: menu.offsetHeight },
            viewportSize(),
            {
              align,
              preferredPlacement,
              gap,
              crossOffset,
              width,
              widthOffset,
              matchAnchorWidth,
              fitContent,
            },
          )
        : undefined;
      setPlace((held) => (JSON.stringify(held) === JSON.stringify(next) ? held : next));
    };
    measure();
    window.addEventListener('resize', measure);
    window.addEventListener('scroll', measure, true);
    const observer = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(measure);
    for (const element of [anchor, menu]) if (element) observer?.observe(element);
    return () => {
      window.removeEventListener('resize', measure);
      window.removeEventListener('scroll', measure, true);
      observer?.disconnect();
    };
  }, [
    anchorRef,
    elementRef,
    align,
    preferredPlacement,
    gap,
    crossOffset,
    width,
    widthOffset,
    matchAnchorWidth,
    fitContent,
  ]);

  const available = 'calc(100vw - 16px)';
  const fitted: CSSProperties = {
    width: 'max-content',
    minWidth: `min(${width ?? LEAST_FITTED}px, ${available})`,
    maxWidth: `min(${Math.max(width ?? 0, MOST_FITTED)}px, ${available})`,
  };
  return createPortal(
    <div
      ref={elementRef}
      className={className}
      {...{ role, 'aria-label': ariaLabel }}
      data-placement={place?.placement ?? preferredPlacement}
      style={{
        position: 'fixed',
        top: place?.top ?? 0,
        left: place?.left ?? 0,
        zIndex,
        visibility: place ? undefined : 'hidden',
        ...(fitContent ? fitted : { width: place?.width ?? width }),
      }}
    >
      {children}
    </div>,
    document.body,
  );
}

/** Without the scroll bars, where there are any. */
function viewportSize() {
  const { clientWidth, clientHeight } = document.documentElement;
  return {
    width: Math.min(window.innerWidth, clientWidth || window.innerWidth),
    height: Math.min(window.innerHeight, clientHeight || window.innerHeight),
  };
}
