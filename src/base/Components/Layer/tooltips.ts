import { beside } from './beside';
import { isVisible } from './isVisible';
import './arrow.css';
import './tooltips.css';

const DELAY_MS = 400;
/** The pointer often rests on what is being written. */
const IN_FIELDS_MS = 3000;
const place = beside({ side: 'top', align: 'center', gap: 8 });
const FIELD = 'input, textarea, [contenteditable]';

/**
 * One tooltip for the whole page, so that none costs anything before it is seen: it shows the `title` of whatever
 * the pointer rests on or the keyboard has reached, in place of the browser's own.
 */
export function followTitles(): void {
  const tip = document.createElement('div');
  tip.className = 'zr-tooltip zr-layer-arrow';
  tip.role = 'tooltip';
  tip.popover = 'manual';

  let owner: Element | undefined;
  let text = '';
  /** What says the text to assistive technology while the title is away. */
  let spoken: string | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const hide = () => {
    clearTimeout(timer);
    if (tip.isConnected) tip.remove();
  };
  const show = () => {
    if (!owner?.isConnected || !text || isAllThere(owner, text)) return hide();
    tip.textContent = text;
    if (!tip.isConnected) {
      document.body.append(tip);
      tip.showPopover();
    }
    const anchor = owner.getBoundingClientRect();
    const view = { width: innerWidth, height: innerHeight };
    const { left, top, side } = place(anchor, { width: tip.offsetWidth, height: tip.offsetHeight }, view);
    tip.style.translate = `${left}px ${top}px`;
    tip.style.setProperty('--zr-layer-arrow', `${(anchor.left + anchor.right) / 2 - left}px`);
    tip.dataset.placement = side;
    if (owner.matches(FIELD)) timer = setTimeout(hide, IN_FIELDS_MS);
  };

  /** An empty title keeps the browser from showing that of an element further out. */
  const take = () => {
    text = owner!.getAttribute('title') ?? '';
    if (!text) return;
    owner!.setAttribute('title', '');
    const name = owner!.getAttribute('aria-label') ?? owner!.textContent?.trim();
    spoken = name ? 'aria-description' : 'aria-label';
    if (name === text) spoken = undefined;
    else owner!.setAttribute(spoken, text);
  };
  const giveBack = () => {
    if (spoken) owner!.removeAttribute(spoken);
    spoken = undefined;
    if (text) owner!.setAttribute('title', text);
  };
  // The view may give its element another title meanwhile, or none: a countdown does so each second.
  const changes = new MutationObserver(() => {
    text = '';
    giveBack();
    take();
    changes.takeRecords();
    if (tip.isConnected) show();
  });

  const goTo = (next: Element | null) => {
    if (next === (owner ?? null)) return;
    hide();
    changes.disconnect();
    if (owner) giveBack();
    owner = next ?? undefined;
    if (!owner) return;
    take();
    changes.observe(owner, { attributeFilter: ['title'] });
    timer = setTimeout(show, DELAY_MS);
  };
  const titled = (target: EventTarget | null) => (target as Element).closest('[title]:not(iframe)');

  const listen = (type: string, listener: (event: Event) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: true });
  listen('pointerover', (event) => {
    const { pointerType, buttons, target } = event as PointerEvent;
    if (pointerType !== 'touch') goTo(titled(target));
    // Whoever selects or moves something looks at that.
    if (buttons) hide();
  });
  listen('pointerout', (event) => {
    if (!(event as PointerEvent).relatedTarget) goTo(null);
  });
  listen('focusin', ({ target }) => {
    if ((target as Element).matches(`:focus-visible:not(${FIELD})`)) goTo(titled(target));
  });
  listen('focusout', ({ target }) => {
    if (owner?.contains(target as Node) && !owner.matches(':hover')) goTo(null);
  });
  for (const type of ['pointerdown', 'keydown', 'scroll', 'resize', 'blur']) listen(type, hide);
}

/** Whether the element itself shows that text, whole. */
function isAllThere(element: Element, text: string): boolean {
  if (!element.textContent?.includes(text.trim())) return false;
  return [element, ...element.querySelectorAll('*')].every((part) => {
    const { scrollWidth, clientWidth, scrollHeight, clientHeight } = part;
    const isCut = clientWidth > 0 && (scrollWidth > clientWidth || scrollHeight > clientHeight + 2);
    return !isCut && isVisible(part, { opacityProperty: true });
  });
}
