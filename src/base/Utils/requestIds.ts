const COUNTER_LIMIT = 2 ** 24;

/** Makes ids for attempts of a write, counted apart from those of others. */
export function requestIds(prefix: string): () => string {
  let counter = 0;
  return () => {
    counter = (counter + 1) % COUNTER_LIMIT;
    const time = Date.now().toString(36);
    const random = Math.random().toString(36).slice(2, 12).padEnd(10, '0');
    return `${prefix}-${time}-${counter.toString(36).padStart(5, '0')}-${random}`;
  };
}
