import type { ChangeEvent, CompositionEvent, InputEvent, KeyboardEvent } from 'react';
import { isComposing } from './isComposing';

/** A number as it was typed: a Chinese keyboard may give other digits, and another point, which must not get lost. */
export const typedNumber = (text: string) => text.normalize('NFKC').replace('。', '.');

/** The whole number in a text: "5名", "５.0" and "第 5" are 5. */
const digitsIn = (text: string) => typedNumber(text).split('.')[0]!.replace(/\D/g, '');

/**
 * Makes a text field one for whole numbers, which keeps the digits of what is typed. A field of the type "number" is
 * empty to its page as long as anything else stands in it, and nobody sees that.
 */
export const wholeNumberField = (min: number, max: number, onType: (digits: string) => void) => ({
  inputMode: 'numeric' as const,
  // More digits don't fit into a number.
  maxLength: 15,
  onChange: ({ nativeEvent }: ChangeEvent<HTMLInputElement>) => {
    // The kit's own event has a copy of the field, without its caret.
    const field = nativeEvent.target as HTMLInputElement;
    const digits = digitsIn(field.value);
    if (digits !== field.value) {
      const caret = digitsIn(field.value.slice(0, field.selectionStart ?? undefined)).length;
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
    onType(String(Math.min(Math.max(Number(event.currentTarget.value) + step, min), max)));
  },
});
