import type { ComponentType } from 'react';
import { Endpoint, EndpointManager } from './Endpoint';
import type { RouteContext } from './Route';

/** One row of a settings-like screen: a view and the properties that it is drawn with. */
// biome-ignore lint/suspicious/noExplicitAny: rows of all kinds stand in one list
export class Row<Properties extends object = any> {
  cell: ComponentType<Properties>;
  properties: Properties;
  sort: number;

  constructor(options: { cell: ComponentType<Properties>; properties?: Properties; sort?: number }) {
    this.cell = options.cell;
    this.properties = options.properties ?? ({} as Properties);
    this.sort = options.sort || 0;
  }
}

export class Section {
  /** The id that the section was registered under; set by the registry. */
  id = '';
  title?: string;
  subtitle?: string;
  rows?: Row[];

  constructor(options: { title?: string; subtitle?: string; rows?: Row[] } = {}) {
    this.title = options.title;
    this.subtitle = options.subtitle;
    this.rows = options.rows;
  }

  sortRows(): Row[] | undefined {
    return this.rows?.sort((a, b) => a.sort - b.sort);
  }
}

/** Builds a section, or nothing to leave it out. */
export type SectionBuilder = (context: RouteContext) => Section | null | undefined;
/** Changes a built section; returning nothing drops it. */
export type SectionDecorator = (context: RouteContext, section: Section) => Section | null | undefined;

interface DecoratorEntry {
  id: string;
  sort: number;
  decorator: SectionDecorator;
}

export class SectionManager {
  readonly decoratorMap = new Map<string, DecoratorEntry[]>();

  register(category: string, id: string, handler: SectionBuilder, sort?: number): void {
    const build = (context: RouteContext) => this.build(id, handler, context);
    EndpointManager.shared.register(new Endpoint(sectionID(id), build, category, sort));
  }

  registerDecorator(sectionId: string, id: string, decorator: SectionDecorator, sort = 0): void {
    const others = (this.decoratorMap.get(sectionId) ?? []).filter((entry) => entry.id !== id);
    this.decoratorMap.set(
      sectionId,
      [...others, { id, sort, decorator }].sort((a, b) => a.sort - b.sort),
    );
  }

  /** All sections of a category, in order. They share the context, through which decorators may gather them. */
  sections(category: string, context: RouteContext): Section[] {
    return EndpointManager.shared.invokes<Section>(category, context);
  }

  section(id: string, context: RouteContext): Section | undefined {
    return EndpointManager.shared.invoke<Section>(sectionID(id), context);
  }

  private build(id: string, handler: SectionBuilder, context: RouteContext): Section | undefined {
    let section = handler(context);
    for (const { decorator } of this.decoratorMap.get(id) ?? []) {
      if (!section) break;
      section = decorator(context, section);
    }
    if (!section) return undefined;
    section.id = id;
    return section;
  }
}

function sectionID(id: string): string {
  return `section-${id}`;
}
