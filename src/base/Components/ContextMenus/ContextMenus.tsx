import { Component, createRef, type KeyboardEvent } from 'react';
import { createPortal } from 'react-dom';
import { type MenuPlace, placeMenu } from './placeMenu';
import './contextMenus.css';

export interface ContextMenusData {
  title: string;
  onClick?: () => void;
}

/** What owners keep of a menu, to open and close it. */
export interface ContextMenusContext {
  show(event: PointerPlace): void;
  hide(): void;
  isShow(): boolean;
}

/** A pointer event, of the browser or of React. */
export interface PointerPlace {
  clientX: number;
  clientY: number;
  preventDefault(): void;
}

interface ContextMenusProps {
  menus: ContextMenusData[];
  className?: string;
  onContext?: (context: ContextMenusContext) => void;
}

interface ContextMenusState {
  place?: MenuPlace;
}

/** A menu at the pointer. */
export class ContextMenus
  extends Component<ContextMenusProps, ContextMenusState>
  implements ContextMenusContext
{
  override state: ContextMenusState = {};
  private menu = createRef<HTMLDivElement>();
  private pointer?: { x: number; y: number };
  private opener: Element | null = null;

  override componentDidMount() {
    this.props.onContext?.(this);
  }

  override componentDidUpdate(_: ContextMenusProps, previous: ContextMenusState) {
    if (!this.pointer) return;
    // Owners often choose the entries in the same step in which they open the menu.
    const place = this.measure();
    if (place && (place.left !== this.state.place?.left || place.top !== this.state.place?.top)) {
      this.setState({ place });
    }
    if (!previous.place) this.menu.current?.focus({ preventScroll: true });
  }

  show(event: PointerPlace): void {
    event.preventDefault();
    if (!this.menu.current) return;
    if (!this.pointer) this.opener = document.activeElement;
    this.pointer = { x: event.clientX, y: event.clientY };
    this.setState({ place: this.measure() });
  }

  hide(): void {
    if (!this.pointer) return;
    this.pointer = undefined;
    const hadFocus = this.menu.current?.contains(document.activeElement);
    this.setState({ place: undefined });
    if (hadFocus && this.opener instanceof HTMLElement) this.opener.focus({ preventScroll: true });
  }

  isShow(): boolean {
    return !!this.pointer;
  }

  private measure(): MenuPlace | undefined {
    const { menu, pointer } = { menu: this.menu.current, pointer: this.pointer };
    if (!menu || !pointer) return undefined;
    return placeMenu(
      pointer,
      { width: menu.offsetWidth, height: menu.offsetHeight },
      { width: window.innerWidth, height: window.innerHeight },
    );
  }

  private readonly choose = (entry: ContextMenusData) => {
    this.hide();
    entry.onClick?.();
  };

  private readonly pressed = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === 'Escape' || event.key === 'Tab') {
      this.hide();
    } else if (step) {
      const entries = [...(this.menu.current?.querySelectorAll('button') ?? [])];
      const at = entries.indexOf(document.activeElement as HTMLButtonElement);
      const next = at < 0 && step < 0 ? entries.length - 1 : (at + step + entries.length) % entries.length;
      entries[next]?.focus();
    } else {
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  };

  override render() {
    const { menus, className } = this.props;
    const { place } = this.state;
    return createPortal(
      // In React's tree this lies inside the row that it belongs to, which must not get these clicks.
      // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: holds events back, offers none
      <div
        className="zr-contextmenus-host"
        onClick={(event) => event.stopPropagation()}
        onContextMenu={(event) => {
          event.stopPropagation();
          event.preventDefault();
        }}
      >
        {place ? (
          // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same from the keyboard
          <div className="zr-contextmenus-mask" onMouseDown={() => this.hide()} onClick={() => this.hide()} />
        ) : null}
        <div
          ref={this.menu}
          role="menu"
          tabIndex={-1}
          aria-hidden={!place}
          className={`zr-contextmenus${place ? ' zr-contextmenus-open' : ''}${className ? ` ${className}` : ''}`}
          style={place ? { left: place.left, top: place.top, transformOrigin: place.origin } : undefined}
          onKeyDown={this.pressed}
        >
          {menus.map((entry) => (
            <button
              key={entry.title}
              type="button"
              role="menuitem"
              tabIndex={-1}
              className="zr-contextmenus-item"
              onClick={() => this.choose(entry)}
            >
              {entry.title}
            </button>
          ))}
        </div>
      </div>,
      document.body,
    );
  }
}
