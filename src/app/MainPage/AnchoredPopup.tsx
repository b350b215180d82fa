import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { Guard } from '../../base/Components/Look/Guard';
import { focusable, holdTab } from '../holdTab';
import './anchoredPopup.css';

interface AnchoredPopupProps {
  /** The button that it belongs to: it stands to its right, both bottoms in line. */
  anchor: RefObject<HTMLElement | null>;
  role: 'dialog' | 'menu';
  label: string;
  className: string;
  /** A click outside or Escape. */
  onDismiss: () => void;
  /** Keeps the Tab key inside. */
  holdFocus: boolean;
  onKeyDown?: (event: KeyboardEvent<HTMLDivElement>) => void;
  children: ReactNode;
}

const GAP = 12;
const MARGIN = 8;

export function AnchoredPopup(props: AnchoredPopupProps) {
  const { anchor, role, label, className, holdFocus, children } = props;
  const popup = useRef<HTMLDivElement>(null);
  const clickedInside = useRef(false);
  const onDismiss = useRef(props.onDismiss);
  onDismiss.current = props.onDismiss;

  useLayoutEffect(() => {
    const place = () => {
      const button = anchor.current?.getBoundingClientRect();
      const element = popup.current;
      if (!button || !element) return;
      const lowest = window.innerHeight - element.offsetHeight - MARGIN;
      const rightmost = window.innerWidth - element.offsetWidth - MARGIN;
      element.style.top = `${Math.max(MARGIN, Math.min(button.bottom - element.offsetHeight, lowest))}px`;
      element.style.left = `${Math.max(MARGIN, Math.min(button.right + GAP, rightmost))}px`;
    };
    place();
    // The content loads, the sidebar changes its width, the window its size.
    const observer = new ResizeObserver(place);
    observer.observe(popup.current!);
    if (anchor.current) observer.observe(anchor.current);
    window.addEventListener('resize', place);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', place);
    };
  }, [anchor]);

  useEffect(() => {
    const button = anchor.current;
    const first = role === 'menu' ? focusable(popup.current!)[0] : popup.current;
    first?.focus({ preventScroll: true });

    const pressed = (event: MouseEvent) => {
      const inside = clickedInside.current;
      clickedInside.current = false;
      const target = event.target as Element;
      // The button toggles by itself, and dialogs over the popup belong to what is done in it.
      if (!inside && !button?.contains(target) && !target.closest('.ant-modal-root')) onDismiss.current();
    };
    // A click on plain text leaves the focus nowhere.
    const escaped = (event: globalThis.KeyboardEvent) => {
      if (event.key === 'Escape' && document.activeElement === document.body) onDismiss.current();
    };
    document.addEventListener('mousedown', pressed);
    document.addEventListener('keydown', escaped);
    return () => {
      document.removeEventListener('mousedown', pressed);
      document.removeEventListener('keydown', escaped);
      // Only when the popup took the focus with it; a click elsewhere has given it to something else.
      if (document.activeElement === document.body) button?.focus({ preventScroll: true });
    };
  }, [anchor, role]);

  const keyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // Dialogs that the content opens have keys of their own.
    if (!popup.current?.contains(event.target as Element)) return;
    props.onKeyDown?.(event);
    if (event.key === 'Escape') {
      event.stopPropagation();
      props.onDismiss();
    } else if (holdFocus) {
      holdTab(event, popup.current);
    }
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: its role comes with the properties
    <div
      ref={popup}
      role={role}
      aria-label={label}
      tabIndex={-1}
      className={`zr-anchored-popup ${className}`}
      onMouseDownCapture={() => {
        // Also hears clicks in what the content shows elsewhere in the document.
        clickedInside.current = true;
      }}
      onKeyDown={keyDown}
    >
      <Guard>{children}</Guard>
    </div>,
    document.body,
  );
}
