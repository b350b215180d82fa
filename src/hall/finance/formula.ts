/*
 * Reads arithmetic formulas over X, h and B into a tree and evaluates that tree with exact
 * fractions. The reader descends recursively with one shared cursor and carries the value of
 * constant parts along, so a division by a constant zero is found while reading. Its errors are
 * thrown inside and handed out as messages by the parse function. Evaluation happens later with
 * the actual values and yields undefined where no amount can be had.
 */
import {
  add,
  divide,
  type Fraction,
  fraction,
  fractionOf,
  hundredthsOf,
  multiply,
  negate,
  subtract,
} from './fractions';

export type FormulaVariable = 'X' | 'h' | 'B';
type Operator = '+' | '-' | '*' | '/';

export type Formula =
  | { kind: 'number'; value: Fraction }
  | { kind: 'variable'; name: FormulaVariable }
  | { kind: 'negated'; of: Formula }
  | { kind: 'operation'; operator: Operator; left: Formula; right: Formula };

const NOT_AN_EXPRESSION = '公式必须是完整的四则表达式，例如 X*8 或 B/2';
const MAX_LENGTH = 128;
/**
 * Brackets and leading signs both use up a level, which bounds the recursion of the reader.
 */
const MAX_DEPTH = 24;
/**
 * Applies to numerator and denominator separately, in lowest terms.
 */
const MAX_BITS = 256;
/** 9999999999999999.99 yuan. */
export const MAX_AMOUNT_HUNDREDTHS = 999_999_999_999_999_999n;

/**
 * Sets a refused formula apart from an unexpected failure, which must not turn into a message for
 * the user.
 */
class FormulaError extends Error {}

/** What has been read, and its value where no variable takes part in it. */
interface Read {
  formula: Formula;
  constant?: Fraction;
}

const operations: Record<Operator, (a: Fraction, b: Fraction) => Fraction> = {
  '+': add,
  '-': subtract,
  '*': multiply,
  '/': divide,
};

/**
 * The sign is dropped first, or the minus in the binary text would count as a bit.
 */
const bitsOf = (value: bigint) => (value < 0n ? -value : value).toString(2).length;
const isPrecise = ({ n, d }: Fraction) => Math.max(bitsOf(n), bitsOf(d)) <= MAX_BITS;

class Reader {
  private at = 0;

  constructor(
    private readonly text: string,
    /** Only the amount of a main item that is a constant has to stay within bounds. */
    private readonly bounded: boolean,
  ) {}

  whole(): Read {
    const result = this.expression(1);
    this.skipBlanks();
    // Text left over means the formula didn't end where the grammar did, as in 2X or X).
    if (this.at < this.text.length) throw new FormulaError(NOT_AN_EXPRESSION);
    return result;
  }

  private expression(level: number): Read {
    // Sums are chains of products, so * and / bind tighter: X+h*2 is read as X+(h*2).
    return this.chain('+-', () => this.chain('*/', () => this.factor(level)));
  }

  private chain(operators: string, operand: () => Read): Read {
    let left = operand();
    // Folding into `left` makes operators of one rank group from the left: X-1-1 is (X-1)-1, so 12
    // gives 10.
    for (;;) {
      this.skipBlanks();
      const operator = this.text[this.at] as Operator | undefined;
      if (!operator || !operators.includes(operator)) return left;
      this.at++;
      // The right operand is read before the two are combined, so a fault inside it is reported
      // ahead of a zero divisor.
      left = this.combine(operator, left, operand());
    }
  }

  private combine(operator: Operator, left: Read, right: Read): Read {
    // Catches 0 as well as 2-2, but not h-h: a part with a variable has no constant, even if it
    // always comes to zero.
    if (operator === '/' && right.constant?.n === 0n)
      throw new FormulaError('公式不能以恒等于 0 的常量表达式为除数');
    const formula: Formula = { kind: 'operation', operator, left: left.formula, right: right.formula };
    if (!left.constant || !right.constant) return { formula };
    const constant = operations[operator](left.constant, right.constant);
    if (this.bounded && !isPrecise(constant))
      throw new FormulaError('主项纯常量公式超出计算精度限制，请简化公式');
    return { formula, constant };
  }

  private factor(level: number): Read {
    if (level > MAX_DEPTH) throw new FormulaError(NOT_AN_EXPRESSION);
    this.skipBlanks();
    const first = this.text[this.at] ?? '';
    if (first === '+' || first === '-') {
      this.at++;
      // A sign applies to the next factor only, so -X*2 is (-X)*2. It may also follow an operator,
      // as in X*-2.
      const { formula, constant } = this.factor(level + 1);
      if (first === '+') return { formula, constant };
      return { formula: { kind: 'negated', of: formula }, constant: constant && negate(constant) };
    }
    if (first === '(') {
      this.at++;
      const inner = this.expression(level + 1);
      this.skipBlanks();
      if (this.text[this.at] !== ')') throw new FormulaError(NOT_AN_EXPRESSION);
      this.at++;
      // Brackets leave no node of their own; the shape of the tree already holds the grouping.
      return inner;
    }
    if (first === 'X' || first === 'h' || first === 'B') {
      this.at++;
      return { formula: { kind: 'variable', name: first } };
    }
    return this.number();
  }

  private number(): Read {
    // The pattern also matches an empty run, so there is always a result. The next check then
    // refuses that run, along with 1., .5 and 1.2.3.
    const [run] = /^[\d.]*/.exec(this.text.slice(this.at))!;
    if (!/^\d+(\.\d+)?$/.test(run)) throw new FormulaError(NOT_AN_EXPRESSION);
    const [whole, decimals = ''] = run.split('.');
    if (whole.length + decimals.length > 36 || decimals.length > 12)
      throw new FormulaError('公式中的数字最多 36 位，且小数最多 12 位');
    this.at += run.length;
    const value = fractionOf(run);
    return { formula: { kind: 'number', value }, constant: value };
  }

  private skipBlanks(): void {
    // Spaces only: a tab stops the reader and makes the formula invalid.
    while (this.text[this.at] === ' ') this.at++;
  }
}

/**
 * Reads a formula such as "X*8" once: the first fault met on the way is reported, else there is a tree to calculate
 * with. The amount of a main item must not be negative or beyond the largest amount, where that shows in the text.
 */
export function parseFormula(text: string, mainItem: boolean): { error: string } | { formula: Formula } {
  if (text.length < 1 || text.length > MAX_LENGTH) return { error: '公式长度必须为 1 到 128 个字符' };
  // Without a variable each part has a constant, so the final amount is known here and can be
  // checked.
  const bounded = mainItem && !/[XhB]/.test(text);
  try {
    const { formula, constant } = new Reader(text, bounded).whole();
    if (bounded && constant) {
      // Tests the exact value before rounding, so even -0.001 is refused.
      if (constant.n < 0n) return { error: '主项纯常量公式的最终金额不能为负数' };
      if (hundredthsOf(constant) > MAX_AMOUNT_HUNDREDTHS)
        return { error: '主项纯常量公式的最终金额不能超过 9999999999999999.99 元' };
    }
    return { formula };
  } catch (error) {
    if (error instanceof FormulaError) return { error: error.message };
    throw error;
  }
}

export function validateFormula(text: string, mainItem: boolean): string {
  const result = parseFormula(text, mainItem);
  return 'error' in result ? result.error : '';
}

/**
 * Nothing when a divisor turns out to be 0, when a variable has no value, or when numbers outgrow what constants may
 * be: a few add-ons that multiply each other's amounts would never be done.
 */
export function evaluateFormula(
  formula: Formula,
  values: Partial<Record<FormulaVariable, Fraction>>,
): Fraction | undefined {
  switch (formula.kind) {
    case 'number':
      return formula.value;
    case 'variable':
      return values[formula.name];
    case 'negated': {
      const value = evaluateFormula(formula.of, values);
      return value && fraction(-value.n, value.d);
    }
    case 'operation': {
      // A fraction of zero is still an object and passes the test below; undefined alone stands
      // for a missing value and spreads upwards.
      const left = evaluateFormula(formula.left, values);
      const right = evaluateFormula(formula.right, values);
      if (!left || !right || (formula.operator === '/' && right.n === 0n)) return undefined;
      const result = operations[formula.operator](left, right);
      // Checked at each operation, so an oversized intermediate result ends the calculation before
      // it is used again.
      return isPrecise(result) ? result : undefined;
    }
  }
}
