/*
 * Shows a menu at the place of a pointer event and gives the focus back when it closes. The owner
 * receives the component through onContext after mounting and opens it with show; whether it is
 * open rests on pointer in the state alone. Choosing an entry, Tab and a dismissal by Layer all
 * close it through hide, which tells the owner by onHide.
 */
import { Component, createRef, type KeyboardEvent } from 'react';
import { Layer } from '../Layer/Layer';
import { moveInMenu } from './moveInMenu';
import { placeMenu } from './placeMenu';
import './contextMenus.css';

export interface ContextMenusData {
  /**
   * Also the React key of the entry, so titles within one menu must differ.
   */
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

  show(event: PointerPlace): void {
    // Keeps the browser's own context menu from opening as well.
    event.preventDefault();
    // A second show moves the open menu. The focus may be inside it by then, so the first opener
    // is kept.
    if (!this.isShow()) this.opener = document.activeElement;
    this.setState({ pointer: { x: event.clientX, y: event.clientY } });
  }

  hide(): void {
    if (!this.isShow()) return;
    // Asked before the state changes, because the focused entry disappears with the menu.
    const hadFocus = this.menu.current?.contains(document.activeElement);
    this.setState({ pointer: undefined });
    this.props.onHide?.();
    // If the focus was already elsewhere it stays there, so closing takes it from no other field.
    if (hadFocus && this.opener instanceof HTMLElement) this.opener.focus({ preventScroll: true });
  }

  isShow(): boolean {
    return !!this.state.pointer;
  }

  private readonly choose = (entry: ContextMenusData) => {
    // Closed first, so the focus is back at the opener when the action runs, and a dialog opened
    // by the action can take it from there.
    this.hide();
    entry.onClick?.();
  };

  private readonly pressed = (event: KeyboardEvent) => {
    // Tab and the keys that moveInMenu handles are stopped here; other keys go on to the browser
    // and the elements around.
    if (event.key === 'Tab') this.hide();
    else if (!moveInMenu(event.key, this.menu.current)) return;
    event.preventDefault();
    event.stopPropagation();
  };

  override render() {
    const { menus, className } = this.props;
    const { pointer } = this.state;
    if (!pointer) return null;
    return (
      <Layer
        layer={this.menu}
        place={(_, menu, view) => placeMenu(pointer, menu, view)}
        mask="zr-contextmenus-mask"
        role="menu"
        className={className ? `zr-contextmenus ${className}` : 'zr-contextmenus'}
        onDismiss={() => this.hide()}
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
      </Layer>
    );
  }
}
