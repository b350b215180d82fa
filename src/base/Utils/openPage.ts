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

/** Opens a file in the window that all files share. It is cut off from this one before it gets its address. */
export function openFilePage(address: string): void {
  const href = webAddress(address);
  if (!href) return;
  const files = window.open('', 'top');
  if (files) {
    files.opener = null;
    files.location.href = href;
  } else {
    // The desktop shell opens no windows, but hands addresses to the browser.
    openPage(href);
  }
}
