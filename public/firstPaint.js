// Runs before the first paint: gives the page the theme that the app applies a moment later, so that a dark
// page never flashes white.
{
  const mode = localStorage.getItem('zr-web-appearance-mode');
  const system = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
  if ((mode === 'dark' || mode === 'light' ? mode : system) === 'dark') {
    document.body.setAttribute('theme-mode', 'dark');
  }
}
