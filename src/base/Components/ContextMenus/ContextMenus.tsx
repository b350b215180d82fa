import { Component, createRef, type KeyboardEvent, type MouseEvent } from 'react';
import { createPortal } from 'react-dom';
import { keepFocus } from '../../Utils/keepFocus';
import { moveInMenu } from './moveInMenu';
import { type MenuPlace, placeMenu } from './placeMenu';
import './contextMenus.css';

export interface ContextMenusData {
  title: string;
  onClick?: () => void;
  /** Destroys something. Such entries stand last. */
  danger?: boolean;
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
  /** The menu has closed. What was chosen in it runs afterwards. */
  onHide?: () => void;
}

interface ContextMenusState {
  /** Where it was opened; absent while it is closed. */
  pointer?: { x: number; y: number };
  /** Known once the menu is laid out, before it is seen. */
  place?: MenuPlace;
}

/** A menu at the pointer. */
export class ContextMenus
  extends Component<ContextMenusProps, ContextMenusState>
  implements ContextMenusContext
{
  override state: ContextMenusState = {};
  private menu = createRef<HTMLDivElement>();
  private opener: Element | null = null;

  override componentDidMount() {
    this.props.onContext?.(this);
  }

  override componentDidUpdate(_: ContextMenusProps, previous: ContextMenusState) {
    const { pointer, place } = this.state;
    const menu = this.menu.current;
    if (!pointer || !menu) return;
    // Measured at each drawing: owners often choose the entries in the step in which they open the menu.
    const size = { width: menu.offsetWidth, height: menu.offsetHeight };
    const wanted = placeMenu(pointer, size, { width: window.innerWidth, height: window.innerHeight });
    if (wanted.left !== place?.left || wanted.top !== place.top) this.setState({ place: wanted });
    else if (!previous.place) menu.focus({ preventScroll: true });
  }

  show(event: PointerPlace): void {
    event.preventDefault();
    if (!this.isShow()) this.opener = document.activeElement;
    this.setState({ pointer: { x: event.clientX, y: event.clientY } });
  }

  hide(): void {
    if (!this.isShow()) return;
    const hadFocus = this.menu.current?.contains(document.activeElement);
    this.setState({ pointer: undefined, place: undefined });
    this.props.onHide?.();
    if (hadFocus && this.opener instanceof HTMLElement) this.opener.focus({ preventScroll: true });
  }

  isShow(): boolean {
    return !!this.state.pointer;
  }

  private readonly leave = (event: MouseEvent) => {
    keepFocus(event);
    this.hide();
  };

  private readonly choose = (entry: ContextMenusData) => {
    this.hide();
    entry.onClick?.();
  };

  private readonly pressed = (event: KeyboardEvent) => {
    if (event.key === 'Escape' || event.key === 'Tab') this.hide();
    else if (!moveInMenu(event.key, this.menu.current)) return;
    event.preventDefault();
    event.stopPropagation();
  };

  override render() {
    const { menus, className } = this.props;
    const { pointer, place } = this.state;
    if (!pointer) return null;
    return createPortal(
      // In React's tree this lies inside the row that it belongs to, which must not get these clicks.
      // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: holds events back, offers none
      <div
        onClick={(event) => event.stopPropagation()}
        onContextMenu={(event) => {
          event.stopPropagation();
          event.preventDefault();
        }}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same from the keyboard */}
        <div className="zr-contextmenus-mask" onMouseDown={this.leave} onClick={() => this.hide()} />
        <div
          ref={this.menu}
          role="menu"
          tabIndex={-1}
          className={`zr-contextmenus${place ? ' zr-contextmenus-open' : ''}${className ? ` ${className}` : ''}`}
          style={place && { left: place.left, top: place.top, transformOrigin: place.origin }}
          onKeyDown={this.pressed}
        >
          {menus.map((entry) => (
            <button
              key={entry.title}
              type="button"
              role="menuitem"
              tabIndex={-1}
              className={entry.danger ? 'zr-contextmenus-item is-danger' : 'zr-contextmenus-item'}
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
