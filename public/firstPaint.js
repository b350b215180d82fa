// Loaded in the head, before everything else.

// Gives the body, as soon as it exists, the theme that the app applies a moment later, so that a dark page never
// flashes white.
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

// Without the first script nobody would say that the page isn't coming, and without the first styles it would stand
// there bare.
{
  const styles = new Set();
  let pause = 1000;

  const showFailure = () => {
    const root = document.getElementById('root');
    if (!root.querySelector('.zr-start:not(.is-failed)')) return;
    root.replaceChildren(document.getElementById('start-failed').content.cloneNode(true));
    root.querySelector('button').addEventListener('click', () => location.reload());
  };

  const fetchAgain = (link) => {
    const next = link.cloneNode();
    styles.add(next);
    setTimeout(() => link.replaceWith(next), pause);
    pause = Math.min(2 * pause, 15_000);
  };

  // Those of later views are their own affair.
  document.addEventListener('readystatechange', () => {
    if (document.readyState !== 'interactive') return;
    for (const link of document.querySelectorAll('link[rel="stylesheet"]')) styles.add(link);
  });

  // Such errors don't rise from their element, so they are caught on the way down.
  addEventListener(
    'error',
    ({ target }) => {
      const isReading = document.readyState === 'loading';
      if (target.rel === 'stylesheet' && (isReading || styles.has(target))) fetchAgain(target);
      if (target.type !== 'module') return;
      if (isReading) document.addEventListener('DOMContentLoaded', showFailure);
      else showFailure();
    },
    true,
  );
}
