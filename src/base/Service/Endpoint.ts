// biome-ignore lint/suspicious/noExplicitAny: each id and category agrees on its own parameter and result
export type EndpointHandler = (param: any) => any;

export class Endpoint {
  constructor(
    readonly sid: string,
    readonly handler: EndpointHandler,
    /** Empty: only reachable by id. */
    readonly category = '',
    readonly sort = 0,
  ) {}
}

export interface EndpointOptions {
  category?: string;
  /** Ascending within the category; 0 when absent. */
  sort?: number;
}

/** The plug-in seam: handlers by id, and the handlers of a category in order. */
export class EndpointManager {
  static readonly shared = new EndpointManager();

  readonly endpointIDMap = new Map<string, Endpoint>();
  readonly endpointCategoryMap = new Map<string, Endpoint[]>();

  register(endpoint: Endpoint): void {
    this.endpointIDMap.set(endpoint.sid, endpoint);
    if (!endpoint.category) return;
    const others = (this.endpointCategoryMap.get(endpoint.category) ?? []).filter(
      (other) => other.sid !== endpoint.sid,
    );
    // In order once and for all: every row of a list asks for its category at each drawing.
    const inOrder = [...others, endpoint].sort((a, b) => a.sort - b.sort);
    this.endpointCategoryMap.set(endpoint.category, inOrder);
  }

  get(id: string): Endpoint | undefined {
    return this.endpointIDMap.get(id);
  }

  /** In ascending sort, equal sorts in the order of registration. */
  getWithCategory(category: string): Endpoint[] | undefined {
    return this.endpointCategoryMap.get(category);
  }

  // biome-ignore lint/suspicious/noExplicitAny: the result belongs to the id
  invoke<T = any>(id: string, param?: unknown): T | undefined {
    return this.endpointIDMap.get(id)?.handler(param);
  }

  /** The results of all handlers of the category, in order; a handler hides itself by an empty result. */
  // biome-ignore lint/suspicious/noExplicitAny: the results belong to the category
  invokes<T = any>(category: string, param?: unknown): T[] {
    const endpoints = this.getWithCategory(category) ?? [];
    return endpoints.map((endpoint) => endpoint.handler(param)).filter(Boolean);
  }

  setMethod(id: string, handler: EndpointHandler, options: EndpointOptions = {}): void {
    this.register(new Endpoint(id, handler, options.category, options.sort));
  }

  removeMethod(id: string): void {
    this.endpointIDMap.delete(id);
    for (const [category, endpoints] of this.endpointCategoryMap) {
      this.endpointCategoryMap.set(
        category,
        endpoints.filter((endpoint) => endpoint.sid !== id),
      );
    }
  }
}
