import type { ChangeEvent, CompositionEvent, InputEvent, KeyboardEvent } from 'react';
import { isComposing } from './isComposing';

/** A number as it was typed: a Chinese keyboard may give other digits, and another point, which must not get lost. */
export const typedNumber = (text: string) => text.normalize('NFKC').replace('。', '.');

/** More digits don't fit into a number. */
const MOST_DIGITS = 15;

/**
 * What of a text stays in a field for a whole number: of "5名" the 5. A point stays, too, or "5.0" would become 50 on the
 * way; `wholeNumber` leaves out what follows it.
 */
function numberIn(text: string): string {
  const [whole = '', part] = typedNumber(text)
    .split('.')
    .map((digits) => digits.replace(/\D/g, '').slice(0, MOST_DIGITS));
  return part === undefined ? whole : `${whole || 0}.${part}`;
}

/** What stands in such a field; 0 when it is empty. */
export const wholeNumber = (text: string) => Math.trunc(Number(text));

/**
 * Makes a text field one for whole numbers, which keeps the digits of what is typed. A field of the type "number" is
 * empty to its page as long as anything else stands in it, and nobody sees that.
 */
export const wholeNumberField = (min: number, max: number, onType: (text: string) => void) => ({
  inputMode: 'numeric' as const,
  onChange: ({ nativeEvent }: ChangeEvent<HTMLInputElement>) => {
    // The kit's own event has a copy of the field, without its caret.
    const field = nativeEvent.target as HTMLInputElement;
    const digits = numberIn(field.value);
    if (digits !== field.value) {
      const caret = numberIn(field.value.slice(0, field.selectionStart ?? undefined)).length;
      field.value = digits;
      field.setSelectionRange(caret, caret);
    }
    onType(digits);
  },
  // What an input method is composing comes a second time when the field changes under it.
  onInputCapture: (event: InputEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) event.stopPropagation();
  },
  onCompositionEnd: ({ currentTarget }: CompositionEvent<HTMLInputElement>) => {
    currentTarget.dispatchEvent(new Event('input', { bubbles: true }));
  },
  onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
    const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!step || isComposing(event)) return;
    event.preventDefault();
    onType(String(Math.min(Math.max(wholeNumber(event.currentTarget.value) + step, min), max)));
  },
});
