export interface PlannedFeature {
  /** Menu id. */
  id: string;
  routePath: string;
  title: string;
  /** Place among the menus. */
  sort: number;
}

/** Features that the sidebar announces before they are built. None at present. */
export const PLANNED_FEATURES: PlannedFeature[] = [];
