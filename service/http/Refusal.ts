/** What errors carry beside their text, for pages that tell refusals apart. */
export interface RefusalFacts {
  code?: string;
  details?: Record<string, unknown>;
}

/** A request that can't be granted, with the reason as the user reads it. */
export class Refusal extends Error {
  constructor(
    readonly msg: string,
    readonly status = 400,
    readonly facts: RefusalFacts = {},
  ) {
    super(msg);
  }
}
