import { runInNewContext } from 'node:vm';

/** The service's address in the page's settings file; empty when none is set. */
export function serviceOf(settingsFile: string): string {
  const window: { corvaleSettings?: { serviceURL?: string } } = {};
  runInNewContext(settingsFile, { window });
  return window.corvaleSettings?.serviceURL ?? '';
}

/** Why an installed program can't use this address; nothing when it can. */
export function serviceProblem(serviceURL: string): string | undefined {
  if (!serviceURL) return 'An installed program needs the address of its service.';
  if (!serviceURL.startsWith('https://'))
    return 'Over anything but https, logins could be read on their way.';
  if (!serviceURL.endsWith('/'))
    return 'The address must end in "/": the names of requests are put behind it.';
  return undefined;
}

/**
 * What the installed page may load and run. The service may name other hosts for its connection and its files, so all
 * secure ones are open besides its own address.
 */
export function contentPolicy(serviceURL: string): string {
  const { origin, host, protocol } = URL.canParse(serviceURL) ? new URL(serviceURL) : { origin: '' };
  const socket = origin && `${protocol === 'https:' ? 'wss' : 'ws'}://${host}`;
  const rules = {
    'default-src': "'self'",
    // The animations' runtime makes functions of texts, besides WebAssembly.
    'script-src': "'self' 'unsafe-eval'",
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self' https: http: data: blob:",
    'media-src': `'self' https: data: blob: ${origin}`,
    'connect-src': `'self' https: wss: data: blob: ${origin} ${socket}`,
    'frame-src': `https: ${origin}`,
    'worker-src': "'self' blob:",
    'font-src': "'self' data:",
    'object-src': "'none'",
    'base-uri': "'self'",
    'form-action': "'none'",
  };
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.trim()}`)
    .join('; ');
}
