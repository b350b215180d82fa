import { useEffect } from 'react';

/**
 * Stands in the left pane for a page of the whole width, and opens that on the right stack. The main page keeps
 * everything that was ever on the left, so the page itself must not be there.
 */
export function RouteAnchor({ open }: { open: () => void }) {
  useEffect(() => open(), [open]);
  return <span hidden />;
}
