import { assetURL } from '../../Utils/assetURL';
import { toast } from './toast';

/** A newer build has taken the place of this page's: what the page hasn't fetched yet is gone for good. */
export async function isPageReplaced(): Promise<boolean> {
  const script = document.querySelector('script[type="module"]')?.getAttribute('src');
  if (!script) return false;
  try {
    const page = await fetch(assetURL('./index.html'), { cache: 'no-store' });
    return page.ok && !(await page.text()).includes(script);
  } catch {
    return false;
  }
}

/** Whatever needs a late script says in its own words that it failed, but not that trying again won't help. */
export function tellOfUpdates(): void {
  window.addEventListener('vite:preloadError', async () => {
    if (await isPageReplaced()) toast.warning('Corvale已更新，请刷新页面后继续使用', 6);
  });
}
