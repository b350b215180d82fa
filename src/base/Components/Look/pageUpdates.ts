import { assetURL } from '../../Utils/assetURL';
import { toast } from './toast';

/** What the service gives out now: the build of this page or a newer one. Nothing if it doesn't answer. */
async function askForBuild(): Promise<'same' | 'newer' | undefined> {
  const script = document.querySelector('script[type="module"]')?.getAttribute('src');
  if (!script) return undefined;
  try {
    const page = await fetch(assetURL('./index.html'), { cache: 'no-store' });
    if (!page.ok) return undefined;
    return (await page.text()).includes(script) ? 'same' : 'newer';
  } catch {
    return undefined;
  }
}

/** A newer build has taken the place of this page's: what the page hasn't fetched yet is gone for good. */
export const isPageReplaced = async (): Promise<boolean> => (await askForBuild()) === 'newer';

/** Whatever needs a late script says in its own words that it failed, but not that trying again won't help. */
export function tellOfUpdates(): void {
  window.addEventListener('vite:preloadError', async () => {
    if (await isPageReplaced()) toast.warning('Corvale已更新，请刷新页面后继续使用', 6);
  });
}

/** The failures of each script, by the browser's words, which name it. */
const losses = new Map<string, Set<unknown>>();
/** Which doesn't, but asks again. */
const IN_WEBKIT = 'Importing a module script failed.';

/**
 * For whoever waited for a late script and didn't get it: `tell` says so, unless only a new page helps. Resolves with
 * whether it is so: Firefox never asks again for a script that it has lost.
 */
export async function tellOfLoss(
  failure: unknown,
  tell: () => void = () => toast.error('页面加载失败'),
): Promise<boolean> {
  const script = String(failure);
  // Several may have waited for the same one.
  const failures = (losses.get(script) ?? new Set()).add(failure);
  losses.set(script, failures);
  const needsNewPage = failures.size > 1 && !script.includes(IN_WEBKIT) && (await askForBuild()) === 'same';
  if (needsNewPage) toast.warning('页面加载失败，请刷新页面后继续使用', 6);
  else tell();
  return needsNewPage;
}
