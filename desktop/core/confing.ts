export const desktopConfig = {
  appId: 'com.corvale.macapp',
  name: 'Corvale',
  /** The folder of logins and caches. It keeps its name when the product gets another. */
  userDataDirectoryName: '苍屿',
  /** Base address of the update server. Set at start, from the file that the updater reads too. */
  updataUrl: '',
};

/** The address that `resources/app-update.yml` names; empty when it names none. */
export function updateServerOf(appUpdate: string): string {
  return /^url: *['"]?([^'"\s#]*)/m.exec(appUpdate)?.[1] ?? '';
}

/** Where the updater looks for releases and the packager expects them to be put. */
export const updateFeedOf = (server: string) => `${server.replace(/\/*$/, '/')}v1/common/pcupdater/`;
