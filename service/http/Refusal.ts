/** A request that can't be granted, with the reason as the user reads it. */
export class Refusal extends Error {
  constructor(
    readonly msg: string,
    readonly status = 400,
  ) {
    super(msg);
  }
}
