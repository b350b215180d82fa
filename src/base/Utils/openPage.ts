/** The address when it is one of the web, resolved against the page; else nothing. */
export function webAddress(address: string): string | undefined {
  try {
    const { protocol, href } = new URL(address, document.baseURI);
    return protocol === 'http:' || protocol === 'https:' ? href : undefined;
  } catch {
    return undefined;
  }
}

/** Opens an address that came from outside in a new window, which gets no hold on this one. */
export function openPage(address: string): void {
  const href = webAddress(address);
  if (href) window.open(href, '_blank', 'noopener');
}

/**
 * Opens a file of the service, whose addresses begin with `own`, in the window that all files share. A shared
 * window keeps its hold on this one, so whatever else a sender has named opens as a page from outside.
 */
export function openFilePage(address: string, own: string): void {
  const base = webAddress(own);
  if (base && webAddress(address)?.startsWith(base)) window.open(address, 'top');
  else openPage(address);
}
