import { desktopConfig, updateFeedOf } from './core/confing.ts';

/** What the packager is told. Paths are those of this folder. */
export function installerConfig(updateServer: string, version: string, day = new Date()) {
  const today = day.toISOString().slice(0, 10).replaceAll('-', '');
  return {
    appId: desktopConfig.appId,
    productName: desktopConfig.name,
    // Page and program are one release; the program's own file names none. The packager names the folder of
    // downloaded updates after `name`: "@parvexweb-updater".
    extraMetadata: { name: '@parvexweb', version },
    directories: { output: 'dist/installers' },
    files: ['package.json', 'resources/**', 'dist/shell/**', 'dist/build/**'],
    icon: 'resources/icon.png',
    npmRebuild: false,
    // Nobody makes the installed program run code that isn't its own.
    electronFuses: {
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
      onlyLoadAppFromAsar: true,
      // Apple's processors start nothing unsigned, and setting the fuses breaks the runtime's own signature.
      resetAdHocDarwinSignature: true,
    },
    // With a server, the release descriptions that installed programs look for are written beside the installers.
    publish: updateServer ? { provider: 'generic', url: updateFeedOf(updateServer) } : null,
    win: { target: 'nsis' },
    nsis: {
      oneClick: false,
      allowToChangeInstallationDirectory: true,
      artifactName: `\${productName}-Setup-\${version}-${today}.\${ext}`,
    },
    mac: {
      // Updates come as the archive, people download the disk image.
      target: ['dmg', 'zip'].map((target) => ({ target, arch: 'universal' })),
      category: 'public.app-category.social-networking',
      entitlements: 'resources/mac/entitlements.mac.plist',
      entitlementsInherit: 'resources/mac/entitlements.mac.plist',
      extendInfo: {
        NSCameraUsageDescription: '视频通话需要使用摄像头',
        NSMicrophoneUsageDescription: '语音消息和通话需要使用麦克风',
      },
    },
    // The name by which the download page offers it.
    dmg: { artifactName: `CangyuIM.\${ext}` },
    linux: { target: 'AppImage', category: 'Network' },
  };
}
