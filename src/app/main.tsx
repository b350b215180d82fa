import '../base/Components/Look/tokens.css';
import '../base/Components/Look/page.css';
import '../base/Components/Look/States.css';
import './start.css';
import { LoginInfo } from '../base/Service/LoginInfo';

/** In plain elements, since the views are what has not arrived. */
function showFailure(error: unknown): void {
  console.error('页面加载失败', error);
  const root = document.getElementById('root')!;
  root.innerHTML = `
    <div class="zr-start zr-state is-failed" role="alert">
      <svg class="zr-state-alert" viewBox="0 0 24 24" aria-hidden="true">
        <path d="M12 20a8 8 0 1 0 0-16 8 8 0 0 0 0 16ZM12 8v4.8M12 15.9h.01" />
      </svg>
      <p class="zr-state-message">页面加载失败，请检查网络后重试</p>
      <button type="button" class="zr-start-retry">重试</button>
    </div>`;
  root.querySelector('button')!.addEventListener('click', () => window.location.reload());
}

// Small on purpose: the stored login decides what is loaded, so it is read before anything else arrives.
const login = new LoginInfo();
login.load();
const application = login.isLogined() ? import('./loggedIn') : import('./loggedOut');
application.then(({ start }) => start(), showFailure);
