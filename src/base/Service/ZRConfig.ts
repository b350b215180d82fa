/*
 * Gives the app's name, colours, page sizes and special user ids, takes customer service and
 * policy values from the page settings, and passes reads and writes of the theme mode to the theme
 * module without keeping a copy.
 */
import { getThemeMode, setThemeMode, ThemeMode } from '../Components/Look/themeMode';
import { pageSettings } from '../Utils/pageSettings';

export { ThemeMode };

export class ZRConfig {
  appName = 'Corvale';
  appVersion = '0.0.0';
  themeColor = '#8B5CF6';
  secondColor = '#6366F1';
  /** Of paged lists. */
  pageSize = 15;
  /** Messages a page in a conversation. */
  pageSizeOfMessage = 30;
  fileHelperUID = 'fileHelper';
  systemUID = 'u_10000';
  customerServiceUID = pageSettings.customerServiceUID;
  userAgreementURL = pageSettings.userAgreementURL;
  privacyPolicyURL = pageSettings.privacyPolicyURL;

  get themeMode(): ThemeMode {
    return getThemeMode();
  }
  set themeMode(mode: ThemeMode) {
    setThemeMode(mode);
  }
}
