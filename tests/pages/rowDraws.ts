import type { Page } from '@playwright/test';

/** The parts of the view library's tree that tell what was drawn; the same names since its version 16. */
interface Fiber {
  tag: number;
  flags: number;
  stateNode: unknown;
  child: Fiber | null;
  sibling: Fiber | null;
  alternate: Fiber | null;
}

/** Notes from now on which rows of the conversation list are drawn. Call it before the page loads. */
export async function watchRowDraws(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const HOST = 5;
    const WORKED = 1;
    const drawn: Element[] = [];
    const rowOf = (fiber: Fiber | null) => {
      const element = fiber?.tag === HOST ? (fiber.stateNode as Element) : undefined;
      return element?.classList.contains('zr-conversationlist-item') ? element : undefined;
    };
    const visit = (fiber: Fiber, row: Element | undefined) => {
      const inside = row ?? rowOf(fiber) ?? rowOf(fiber.child);
      if (inside && fiber.tag !== HOST && fiber.flags & WORKED) drawn.push(inside);
      // The same child as before: nothing below was touched.
      if (fiber.alternate && fiber.alternate.child === fiber.child) return;
      for (let child = fiber.child; child; child = child.sibling) visit(child, inside);
    };
    Object.assign(window, {
      drawn,
      __REACT_DEVTOOLS_GLOBAL_HOOK__: {
        supportsFiber: true,
        inject: () => 1,
        onCommitFiberUnmount: () => {},
        onCommitFiberRoot: (_: number, root: { current: Fiber }) => visit(root.current, undefined),
      },
    });
  });
}

/** Names of the rows that were drawn since the last call, each once. */
export function drawnRows(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const rows = (window as unknown as { drawn: Element[] }).drawn.splice(0);
    const names = rows.map((row) => row.querySelector('.zr-conversationlist-title')?.textContent ?? '');
    return [...new Set(names)].sort();
  });
}
