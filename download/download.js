/**
 * Fits the static download page to its visitor: points the installer links at the configured host,
 * marks the card for the detected system and fills in file sizes. The links are rewritten first,
 * because `platformMeta` copies their addresses once and the size requests use them too. Without
 * settings the links stay on the page's own host.
 */
const { downloadHost = '', officialWebHost = '' } = window.downloadSettings ?? {};

// The page names the installers under its own host, so that its links work without this script too.
for (const link of document.querySelectorAll('a[href^="/downloads/"]')) {
  // The host loses its trailing slashes because the path brings its own. `getAttribute` gives that
  // path as written, where `link.href` would already include a host.
  link.href = downloadHost.replace(/\/+$/, '') + link.getAttribute('href');
}
document.getElementById('official-host').textContent = officialWebHost || location.host || '本站';

/**
 * Throws when the page has no such link, so Windows, macOS and Android each need one for the
 * script to get further.
 */
const installer = (key) => document.querySelector(`[data-download][data-target="${key}"]`).href;

const platformMeta = {
  windows: { label: 'Windows', action: '下载 Windows 版', href: installer('windows') },
  macos: { label: 'macOS', action: '下载 macOS 版', href: installer('macos') },
  android: { label: 'Android', action: '下载 Android 版', href: installer('android') },
  ios: { label: 'iPhone / iPad', action: '使用Corvale网页版', href: '/' },
};

function detectPlatform() {
  const { userAgentData, platform, userAgent, maxTouchPoints } = navigator;
  const device = `${userAgentData?.platform || platform || ''} ${userAgent}`.toLowerCase();
  // An iPad presents itself as a Mac, but no Mac has a touch screen.
  if (/iphone|ipad|ipod/.test(device) || (device.includes('mac') && maxTouchPoints > 1)) return 'ios';
  if (device.includes('android')) return 'android';
  if (device.includes('mac')) return 'macos';
  // Whatever matched nothing above, desktop Linux included, is offered the Windows version.
  return 'windows';
}

function markRecommended(key) {
  document.querySelector(`[data-platform-card="${key}"]`)?.classList.add('is-recommended');
  const button = document.getElementById('recommended-download');
  const line = document.getElementById('system-recommendation');
  const platform = platformMeta[key];
  if (!platform || !button || !line) return;
  button.href = platform.href;
  button.dataset.target = key;
  button.querySelector('span').textContent = platform.action;
  line.textContent = `已识别为 ${platform.label} 设备，为你推荐对应版本`;
}

/** "86.4 MB"; nothing for what is no size. */
function formatFileSize(bytes) {
  if (!Number.isFinite(bytes) || bytes <= 0) return '';
  const megabytes = bytes / 1024 / 1024;
  // 1536 bytes give "2 KB", rounded up. From one megabyte on there is one decimal below 100 and
  // none above: 90596966 bytes give "86.4 MB", 157286400 give "150 MB".
  return megabytes < 1 ? `${Math.ceil(bytes / 1024)} KB` : `${megabytes.toFixed(megabytes < 100 ? 1 : 0)} MB`;
}

function hydrateFileSizes() {
  if (!('fetch' in window)) return;
  for (const link of document.querySelectorAll('[data-download]')) {
    const slot = link.closest('[data-platform-card]')?.querySelector('[data-file-size]');
    if (!slot) continue;
    fetch(link.href, { method: 'HEAD', cache: 'no-store' })
      .then((reply) => {
        // A missing header becomes `Number(null)`, which is 0, so the text is empty and the slot
        // stays as it was.
        const size = reply.ok ? formatFileSize(Number(reply.headers.get('content-length'))) : '';
        if (size) slot.textContent = size;
      })
      // Without an answer the slot keeps the kind of file.
      .catch(() => {});
  }
}

markRecommended(detectPlatform());
hydrateFileSizes();
