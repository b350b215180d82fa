import type { ReactNode } from 'react';
import { EndpointCategory, EndpointID } from './Const';
import { EndpointManager } from './Endpoint';

/** An entry of the sidebar. */
export class Menus {
  /** A count shown on the entry when above 0. */
  badge?: number;
  /** Its page takes the whole width: it stands on the right stack, and the left pane folds away. */
  isWide = false;

  constructor(
    readonly id: string,
    /** The route whose page the left pane shows for this entry. */
    readonly routePath: string,
    readonly title: string,
    readonly icon: ReactNode,
    readonly selectedIcon: ReactNode,
    /** Run when the user selects the entry. */
    readonly onPress?: () => void,
  ) {}
}

export class MenusManager {
  static readonly shared = new MenusManager();

  /** Redraws the sidebar; set while it is mounted. */
  setRefresh?: () => void;

  /** The handler builds the entry anew for each listing, so that its badge is current. */
  register(id: string, handler: () => Menus | null | undefined, sort?: number): void {
    EndpointManager.shared.setMethod(EndpointID.menusPrefix + id, handler, {
      category: EndpointCategory.menus,
      sort,
    });
  }

  menusList(): Menus[] {
    return EndpointManager.shared.invokes<Menus>(EndpointCategory.menus, {});
  }

  refresh(): void {
    this.setRefresh?.();
  }
}
