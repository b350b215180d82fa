/*
 * Finds the visible button for a guide step and keeps its callout's layout current. Mutations,
 * size changes, scrolling and window resizes all lead to `later`, which gathers them into one
 * measurement per frame. A measurement looks the button up anew, so a replaced button is followed,
 * and changes the state only when the button or the layout differs.
 */
import { useEffect, useState } from 'react';
import { GUIDE_ACTION_ATTRIBUTE, GUIDE_GROUP_ATTRIBUTE } from '../../../base/Messages/styleNames';
import { type GuideLayout, type GuideStep, guideLayout } from './guideLayout';

export interface GuidePlace {
  anchor: HTMLElement;
  layout: GuideLayout;
}

/** The button that a step is about, and where its callout stands. Follows the page as it changes. */
export function useAnchor(groupNo: string, step: GuideStep | undefined): GuidePlace | undefined {
  const [place, setPlace] = useState<GuidePlace>();
  useEffect(() => {
    if (!step) {
      setPlace(undefined);
      return;
    }
    let frame = 0;
    let observed: HTMLElement | undefined;
    // Wrapped in a function because `later` is declared further down and can't be read yet.
    const sizes = new ResizeObserver(() => later());
    const measure = () => {
      frame = 0;
      const anchor = findAnchor(groupNo, step.action);
      // Observing an element makes the observer report once at the start, so doing it at each
      // measurement would ask for another one every frame.
      if (anchor !== observed) {
        sizes.disconnect();
        // The parent is watched as well, since its size can move the button without resizing it.
        for (const element of [anchor, anchor?.parentElement]) if (element) sizes.observe(element);
        observed = anchor;
      }
      const room = { width: window.innerWidth, height: window.innerHeight };
      const layout = anchor && guideLayout(anchor.getBoundingClientRect(), step.designCenterX, room);
      // Returning the same object spares a render. The dialog lies in the observed body, so a new
      // object each time could keep measuring and rendering in turn.
      setPlace((now) => {
        if (!anchor || !layout) return undefined;
        const same = now?.anchor === anchor && JSON.stringify(now.layout) === JSON.stringify(layout);
        return same ? now : { anchor, layout };
      });
    };
    const later = () => {
      frame ||= requestAnimationFrame(measure);
    };
    const changes = new MutationObserver(later);
    changes.observe(document.body, {
      childList: true,
      subtree: true,
      attributes: true,
      attributeFilter: ['style', 'class', 'hidden', GUIDE_ACTION_ATTRIBUTE, GUIDE_GROUP_ATTRIBUTE],
    });
    window.addEventListener('resize', later);
    // Scroll events of inner elements don't bubble; capturing is what lets the window hear them.
    window.addEventListener('scroll', later, true);
    measure();
    return () => {
      cancelAnimationFrame(frame);
      changes.disconnect();
      sizes.disconnect();
      window.removeEventListener('resize', later);
      window.removeEventListener('scroll', later, true);
    };
  }, [groupNo, step]);
  return place;
}

function findAnchor(groupNo: string, action: string): HTMLElement | undefined {
  const marked = document.querySelectorAll<HTMLElement>(`[${GUIDE_ACTION_ATTRIBUTE}="${action}"]`);
  return [...marked].find((element) => {
    const owner = element.closest(`[${GUIDE_GROUP_ATTRIBUTE}]`);
    // A button outside any marked group is accepted for every group.
    if (owner && owner.getAttribute(GUIDE_GROUP_ATTRIBUTE) !== groupNo) return false;
    const { display, visibility } = getComputedStyle(element);
    const { width, height } = element.getBoundingClientRect();
    // The size test also rules out a button inside a hidden parent, whose own display may still
    // look normal.
    return display !== 'none' && visibility !== 'hidden' && width > 0 && height > 0;
  });
}
