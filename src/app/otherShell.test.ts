// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { checkOtherShell } from './otherShell';
// Else the first test waits for it, which a busy machine takes long to read.
import './otherShellUpdate';

// The test pushes `notice` itself just before it clicks, so the recorded order shows whether the
// install ran before the offer, as on darwin, or only after the click, as on win32.
test.each([
  ['darwin', ['install', 'notice', 'relaunch']],
  ['win32', ['notice', 'install', 'relaunch']],
])('on %s an update is offered after or before it is installed', async (platform, expected) => {
  const steps: string[] = [];
  const shell = {
    platform: async () => platform,
    onUpdateStatus: () => {},
    // The version is the platform's name, so each case waits for its own notice and not for one
    // left by the case before.
    checkUpdate: async () => ({
      shouldUpdate: true,
      manifest: { version: platform, date: '', body: '更快' },
    }),
    installUpdate: async () => void steps.push('install'),
    relaunch: async () => void steps.push('relaunch'),
  };
  await checkOtherShell(shell);
  const button = await vi.waitFor(() => {
    expect(document.body.textContent).toContain(`有新版本 ${platform}`);
    // antd puts a space between the two Chinese characters of a button, which is removed before
    // comparing.
    return [...document.querySelectorAll('button')].findLast(
      (one) => one.textContent?.replace(' ', '') === '更新',
    )!;
  });
  steps.push('notice');
  button.click();
  await vi.waitFor(() => expect(steps).toEqual(expected));
});
