/** What decides whether an element may move: the page, the viewport, and the wish for less motion. */
export class Stage {
  private readonly motion = matchMedia('(prefers-reduced-motion: reduce)');
  private readonly observer: IntersectionObserver;

  constructor(
    element: Element,
    private readonly onChange: () => void,
    /** Holds until the browser first reports. */
    public inView = false,
  ) {
    this.observer = new IntersectionObserver((entries) => {
      this.inView = entries.at(-1)?.isIntersecting ?? this.inView;
      onChange();
    });
    this.observer.observe(element);
    document.addEventListener('visibilitychange', onChange);
    this.motion.addEventListener('change', onChange);
  }

  get isPageShown(): boolean {
    return !document.hidden;
  }

  get wantsLessMotion(): boolean {
    return this.motion.matches;
  }

  get isOpen(): boolean {
    return this.inView && this.isPageShown && !this.wantsLessMotion;
  }

  leave(): void {
    this.observer.disconnect();
    document.removeEventListener('visibilitychange', this.onChange);
    this.motion.removeEventListener('change', this.onChange);
  }
}
