/** Whether the element lies wholly outside what the scrolling and clipping boxes around it let through. */
export function isScrolledAway(element: Element): boolean {
  const { top, right, bottom, left } = element.getBoundingClientRect();
  // Begins without bounds, and each clipping box can only narrow it; with no such box around it,
  // nothing counts as scrolled away.
  const seen = { top: -Infinity, right: Infinity, bottom: Infinity, left: -Infinity };
  for (let box = element.parentElement; box; box = box === document.body ? null : box.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(box);
    if (overflowX === 'visible' && overflowY === 'visible') continue;
    const edges = box.getBoundingClientRect();
    // Each axis is narrowed by itself, as a box may clip only one of them.
    if (overflowY !== 'visible') {
      seen.top = Math.max(seen.top, edges.top);
      seen.bottom = Math.min(seen.bottom, edges.bottom);
    }
    if (overflowX !== 'visible') {
      seen.left = Math.max(seen.left, edges.left);
      seen.right = Math.min(seen.right, edges.right);
    }
  }
  // Touching edges count as outside: a bottom of 100 under a box that starts at 100 shows nothing.
  return bottom <= seen.top || top >= seen.bottom || right <= seen.left || left >= seen.right;
}
