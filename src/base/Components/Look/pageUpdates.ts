import { assetURL } from '../../Utils/assetURL';
import { toast } from './toast';

/** What the service gives out now: the build of this page or a newer one. Nothing if it doesn't answer. */
type Build = 'same' | 'newer' | undefined;

let asking: Promise<Build> | undefined;

/** Whoever asks about the same loss gets the same answer. */
export function askForBuild(): Promise<Build> {
  asking ??= ask().finally(() => {
    asking = undefined;
  });
  return asking;
}

async function ask(): Promise<Build> {
  const script = document.querySelector('script[type="module"]')?.getAttribute('src');
  if (!script) return undefined;
  try {
    // Somebody waits to hear why nothing opens.
    const signal = AbortSignal.timeout(10_000);
    const page = await fetch(assetURL('./index.html'), { cache: 'no-store', signal });
    if (!page.ok) return undefined;
    return (await page.text()).includes(script) ? 'same' : 'newer';
  } catch {
    return undefined;
  }
}

/**
 * A newer build has taken the place of this page's: what the page hasn't fetched yet is gone for good. Whatever needs
 * a late script says in its own words that it failed, but not that trying again won't help.
 */
export function tellOfUpdates(): void {
  window.addEventListener('vite:preloadError', async () => {
    if ((await askForBuild()) === 'newer') toast.warning('Corvale已更新，请刷新页面后继续使用', 6);
  });
}
