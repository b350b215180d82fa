let count = 0;

const gives = (attribute: string) => (text: HTMLElement | null) => {
  if (!text) return;
  text.id ||= `zr-dialog-text-${++count}`;
  text.closest('[role="dialog"]')?.setAttribute(attribute, text.id);
};

/** As the `ref` of a text in a dialog: screen readers then read it out when the dialog opens. */
export const describesDialog = gives('aria-describedby');

/** The same for a text that names its dialog. */
export const namesDialog = gives('aria-labelledby');
