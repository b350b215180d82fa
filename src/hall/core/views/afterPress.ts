let isPressed = false;
let waiting: (() => void)[] = [];

function release(): void {
  isPressed = false;
  const runs = waiting;
  waiting = [];
  // Behind the click that this press ends with.
  setTimeout(() => {
    for (const run of runs) run();
  });
}

window.addEventListener(
  'pointerdown',
  () => {
    isPressed = true;
  },
  true,
);
window.addEventListener('pointerup', release, true);
window.addEventListener('pointercancel', release, true);

/**
 * For what appears or shrinks when a field is left: whatever the pointer is about to press must not move away under
 * it, or the press is lost.
 */
export function afterPress(run: () => void): void {
  if (isPressed) waiting.push(run);
  else run();
}
