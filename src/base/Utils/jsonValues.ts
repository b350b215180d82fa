// What another program sent may hold anything. Each of these reads one value of it by one rule, and gives the
// rule's own "nothing" for whatever doesn't fit, so that no view ever draws an object or sizes a box with a text.

export type JSONRecord = Record<string, unknown>;

/** Of a text that may hold anything, such as one that an older version stored: nothing for what isn't JSON. */
export function parseJSON(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}

/** Texts only, without the spaces around them. */
export function onlyText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

/** Texts as they are, and numbers as texts. */
export function textOf(value: unknown): string {
  return typeof value === 'string' || Number.isFinite(value) ? String(value) : '';
}

/** The same for contents of messages, where 0 stands for nothing. */
export function payloadText(value: unknown): string {
  return value === 0 ? '' : textOf(value);
}

/** Numbers, and texts that read as one. */
export function numberOrNone(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return Number.isFinite(number) ? (number as number) : undefined;
}

/** The same, or 0. */
export function numberOf(value: unknown): number {
  return numberOrNone(value) ?? 0;
}

/** How many: whole and not below 0. */
export function countOf(value: unknown): number {
  return Math.max(Math.floor(numberOf(value)), 0);
}

/** Services say yes in several ways. */
export function flagOf(value: unknown): boolean {
  return value === true || value === 1 || value === '1' || value === 'true';
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function isRecord(value: unknown): value is JSONRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function recordOf(value: unknown): JSONRecord {
  return isRecord(value) ? value : {};
}

/** The records of a list, without what else is in it. */
export function recordsOf(value: unknown): JSONRecord[] {
  return listOf(value).filter(isRecord);
}

/** The same text for the same content: a service may order the members of its records as it likes. */
export const contentText = (value: unknown): string | undefined =>
  JSON.stringify(value, (_name, inner) =>
    isRecord(inner)
      ? Object.fromEntries(
          Object.keys(inner)
            .toSorted()
            .map((key) => [key, inner[key]]),
        )
      : inner,
  );
