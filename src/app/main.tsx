import '../base/Components/Look/tokens.css';
import '../base/Components/Look/page.css';
import '../base/Components/Look/States.css';
import './start.css';
import { LoginInfo } from '../base/Service/LoginInfo';

/** As `firstPaint.js` does when this file is what has not arrived. */
function showFailure(error: unknown): void {
  console.error('页面加载失败', error);
  const root = document.getElementById('root')!;
  const failed = document.querySelector<HTMLTemplateElement>('#start-failed')!;
  root.replaceChildren(failed.content.cloneNode(true));
  root.querySelector('button')!.addEventListener('click', () => window.location.reload());
}

// WebKit keeps the failure of a script that was asked for ahead, also for the next page, until it is fetched otherwise.
window.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLLinkElement && target.rel === 'modulepreload')
      fetch(target.href).catch(() => {});
  },
  true,
);

// Small on purpose: the stored login decides what is loaded, so it is read before anything else arrives.
const login = new LoginInfo();
login.load();
const application = () => (login.isLogined() ? import('./loggedIn') : import('./loggedOut'));
// One of its many files may get lost.
application()
  .catch(application)
  .then(({ start }) => start(), showFailure);
