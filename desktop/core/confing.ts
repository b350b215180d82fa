import appUpdate from '../resources/app-update.yml?raw';

export const desktopConfig = {
  appId: 'com.corvale.macapp',
  name: 'Corvale',
  /** The folder of logins and caches. It keeps its name when the product gets another. */
  userDataDirectoryName: '苍屿',
  /** The update server's base address; empty when none is set. The updater reads the same file. */
  updataUrl: /^url: *['"]?([^'"\s#]*)/m.exec(appUpdate)?.[1] ?? '',
};
