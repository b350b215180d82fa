// Loaded in the head: gives the body, as soon as it exists, the theme that the app applies a moment later, so
// that a dark page never flashes white.
{
  let mode;
  try {
    mode = localStorage.getItem('zr-web-appearance-mode');
  } catch {
    // The browser keeps nothing for this page.
  }
  const system = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
  if ((mode === 'dark' || mode === 'light' ? mode : system) === 'dark') {
    new MutationObserver((_, observer) => {
      if (!document.body) return;
      observer.disconnect();
      document.body.setAttribute('theme-mode', 'dark');
    }).observe(document.documentElement, { childList: true });
  }
}
