/*
 * Gives text fields one rule for storing: leaving commits, Escape resets. `useCommitOnBlur` makes
 * the focus, blur and key handlers, and the two components spread them over a native input or
 * textarea. Enter and Escape do their work first and then blur the field, so a shared flag tells
 * the blur handler that all is settled.
 */
import { type ComponentProps, type FocusEvent, type KeyboardEvent, type RefObject, useRef } from 'react';
import { isComposing } from '../../../base/Utils/isComposing';

type Field = HTMLInputElement | HTMLTextAreaElement;

/**
 * Handlers of a field that is stored when it is left. Enter leaves it, too, unless it has several lines; Escape
 * leaves it without storing anything.
 */
export function useCommitOnBlur(onCommit: (text: string) => void, onReset: () => void, multiline = false) {
  // True only between a deciding key and the blur it causes. A ref, because the blur comes before
  // any new render.
  const done = useRef(false);
  return {
    onFocus: () => {
      done.current = false;
    },
    onBlur: (event: FocusEvent<Field>) => {
      if (!done.current) onCommit(event.currentTarget.value);
      done.current = false;
    },
    onKeyDown: (event: KeyboardEvent<Field>) => {
      const commits = event.key === 'Enter' && !multiline;
      // Enter or Escape during composition belongs to the input method. Enter in a field of
      // several lines also passes, and starts a new line.
      if (isComposing(event) || !(commits || event.key === 'Escape')) return;
      event.preventDefault();
      // A dialog or panel around the field would take the key as its own.
      event.stopPropagation();
      // Must be set before `blur()`, which calls `onBlur` at once: otherwise Enter would commit
      // twice, and Escape would commit the text it has just dropped.
      done.current = true;
      if (commits) onCommit(event.currentTarget.value);
      else onReset();
      event.currentTarget.blur();
    },
  };
}

interface TextFieldProps<Element> {
  inputRef?: RefObject<Element | null>;
  value: string;
  onChange: (text: string) => void;
  onCommit: (text: string) => void;
  onReset: () => void;
  onFocus?: (event: FocusEvent<Element>) => void;
}

/**
 * Props the fields handle themselves, taken out of the native ones so that no caller can pass an
 * `onBlur` or `onKeyDown` that the handlers would silently replace.
 */
type Own = keyof TextFieldProps<Field> | 'onBlur' | 'onKeyDown' | 'ref';
export type HallTextInputProps = TextFieldProps<HTMLInputElement> & Omit<ComponentProps<'input'>, Own>;
export type HallTextAreaProps = TextFieldProps<HTMLTextAreaElement> & Omit<ComponentProps<'textarea'>, Own>;

export function HallTextInput(props: HallTextInputProps) {
  const { inputRef, onChange, onCommit, onReset, onFocus, ...rest } = props;
  const handlers = useCommitOnBlur(onCommit, onReset);
  return (
    <input
      type="text"
      {...rest}
      {...handlers}
      ref={inputRef}
      onChange={(event) => onChange(event.target.value)}
      onFocus={(event) => {
        // This `onFocus` replaces the one spread from `handlers`, so it has to call that one
        // itself.
        handlers.onFocus();
        onFocus?.(event);
      }}
    />
  );
}

export function HallTextArea(props: HallTextAreaProps) {
  const { inputRef, onChange, onCommit, onReset, onFocus, ...rest } = props;
  const handlers = useCommitOnBlur(onCommit, onReset, true);
  return (
    <textarea
      {...rest}
      {...handlers}
      ref={inputRef}
      onChange={(event) => onChange(event.target.value)}
      onFocus={(event) => {
        // As in the input, the flag is cleared before the caller's own handler runs.
        handlers.onFocus();
        onFocus?.(event);
      }}
    />
  );
}
