import type { AriaRole, CSSProperties, ReactNode, RefObject } from 'react';
import { Layer } from '../../../base/Components/Layer/Layer';
import { type MenuPlacementOptions, placeMenu } from './menuPlacement';

export interface HallPortalMenuProps extends Partial<MenuPlacementOptions> {
  anchorRef: RefObject<HTMLElement | null>;
  /** Receives the menu's element. */
  menuRef?: RefObject<HTMLDivElement | null>;
  children: ReactNode;
  className?: string;
  role?: AriaRole;
  ariaLabel?: string;
  /** Keeps the Tab key inside. */
  holdTab?: boolean;
}

const LEAST_FITTED = 100;
const MOST_FITTED = 320;
const AVAILABLE = 'calc(100vw - 16px)';

/** A menu in a layer over the page, which no scrolling list cuts off. It goes wherever its anchor goes. */
export function HallPortalMenu(props: HallPortalMenuProps) {
  const { anchorRef, menuRef, children, className, role, ariaLabel, holdTab } = props;
  const { width, fitContent = false } = props;
  const fitted: CSSProperties = {
    width: 'max-content',
    minWidth: `min(${width ?? LEAST_FITTED}px, ${AVAILABLE})`,
    maxWidth: `min(${Math.max(width ?? 0, MOST_FITTED)}px, ${AVAILABLE})`,
  };
  return (
    <Layer
      anchor={anchorRef}
      layer={menuRef}
      place={(anchor, menu, view) => placeMenu(anchor, menu, view, props)}
      followsAnchor
      focus="none"
      role={role}
      label={ariaLabel}
      holdTab={holdTab}
      className={className}
      style={fitContent ? fitted : { width }}
    >
      {children}
    </Layer>
  );
}
