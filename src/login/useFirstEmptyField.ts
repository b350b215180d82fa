import { type RefObject, useEffect, useRef } from 'react';

/** Puts the cursor into the first empty field of a form that has just appeared. */
export function useFirstEmptyField(): RefObject<HTMLFormElement | null> {
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const fields = form.current?.querySelectorAll<HTMLInputElement>('.zr-login-field > input') ?? [];
    [...fields].find((field) => !field.value)?.focus();
  }, []);
  return form;
}
