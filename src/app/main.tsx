import '../base/Components/Look/tokens.css';
import '../base/Components/Look/page.css';
import { LoginInfo } from '../base/Service/LoginInfo';

// Small on purpose: the stored login decides what is loaded, so it is read before anything else arrives.
const login = new LoginInfo();
login.load();
const { start } = await (login.isLogined() ? import('./loggedIn') : import('./loggedOut'));
start();
