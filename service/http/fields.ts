import { plainLine } from '../../src/base/Utils/plainLine.ts';
import { Refusal } from './Refusal.ts';

/** Years that dates are written with in four digits, and so are those of the periods around a time. */
const FIRST = Date.parse('0002-01-01');
const LAST = Date.parse('9999-01-01');

const bad = () => new Refusal('请求参数不正确');

interface Anything {
  [name: string]: Anything;
}

type NameIn<Sent> = keyof Sent & string;

/**
 * Reads what a client sent, whatever it is: a query, a form or the fields of a JSON body. `Sent` is what the page
 * says that it sends: it gives the names, and nothing that is read is taken to be of its types.
 */
export class Fields<out Sent extends object = Anything> {
  private readonly values: Record<string, unknown>;

  constructor(source: unknown) {
    this.values = typeof source === 'object' && source !== null ? (source as Record<string, unknown>) : {};
  }

  has(name: NameIn<Sent>): boolean {
    return this.values[name] !== undefined && this.values[name] !== null;
  }

  /** Without a fallback the field must be there and not empty. */
  text(name: NameIn<Sent>, fallback?: string, longest = 10_000): string {
    const value = this.values[name] ?? fallback;
    if (typeof value !== 'string' || value.length > longest || (!value && fallback === undefined))
      throw bad();
    return value;
  }

  /** What others read in the middle of their own texts; "" when there is nothing to be seen in it. */
  name(name: NameIn<Sent>, longest?: number): string {
    const plain = plainLine(this.text(name, '', longest)).trim();
    return /[^\s\p{Cf}]/u.test(plain) ? plain : '';
  }

  /** The same for a text that keeps its lines. */
  lines(name: NameIn<Sent>, fallback?: string): string {
    const lines = this.text(name, fallback).replaceAll('\t', ' ').split(/\r?\n/);
    return lines.map(plainLine).join('\n');
  }

  /** A whole number; a query carries it as digits. */
  int(name: NameIn<Sent>, fallback?: number): number {
    const given = this.values[name] ?? fallback;
    const value = typeof given === 'string' && /^-?\d{1,16}$/.test(given) ? Number(given) : given;
    if (value === '' && fallback !== undefined) return fallback;
    if (!Number.isSafeInteger(value)) throw bad();
    return value as number;
  }

  /** Milliseconds of a time; NaN when it's none that a calendar can hold. */
  time(name: NameIn<Sent>): number {
    const at = Date.parse(this.text(name));
    return at >= FIRST && at < LAST ? at : Number.NaN;
  }

  flag(name: NameIn<Sent>): 0 | 1 {
    const value = this.int(name);
    if (value !== 0 && value !== 1) throw bad();
    return value;
  }

  /** A list of texts without blanks and repeats. */
  texts(name: NameIn<Sent>): string[] {
    return texts(this.values[name]);
  }

  /** A record in a field of its own. */
  inner<Name extends NameIn<Sent>>(name: Name): Fields<Sent[Name] & object> {
    return new Fields(this.values[name]);
  }

  any(name: NameIn<Sent>): unknown {
    return this.values[name];
  }
}

export function texts(value: unknown): string[] {
  if (!Array.isArray(value) || value.some((item) => typeof item !== 'string')) throw bad();
  return [...new Set((value as string[]).map((item) => item.trim()).filter(Boolean))];
}

export function list<Item extends object = Anything>(value: unknown): Fields<Item>[] {
  if (!Array.isArray(value)) throw bad();
  return value.map((item) => new Fields(item));
}
