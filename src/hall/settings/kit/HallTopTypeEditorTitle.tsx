import { useLayoutEffect, useRef } from 'react';

/** The title of a dialog of the kit, which then goes by this text alone for screen readers. */
export function HallTopTypeEditorTitle({ children }: { children: string }) {
  const ref = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const dialog = ref.current?.closest('[role="dialog"]');
    dialog?.setAttribute('aria-label', children);
    dialog?.removeAttribute('aria-labelledby');
    dialog?.removeAttribute('aria-describedby');
  }, [children]);
  return (
    <span ref={ref} className="zr-hall-top-type-editor-title">
      {children}
    </span>
  );
}

/** What a number field gives, as a number; "" when it is none. */
export function toNumberOrEmpty(value: unknown): number | '' {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : '';
}
