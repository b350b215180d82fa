/*
 * Asks a shell for an update and offers it in a notice without a time limit. On darwin the update
 * is installed before the notice, so the button only relaunches; elsewhere the button installs
 * first and then relaunches.
 */
import { Button, notification, Space } from 'antd';
import { Icon } from '../base/Components/Look/Icon';
import { logFailure } from '../base/Utils/Failure';
import type { OtherShell, UpdateManifest } from './otherShell';

export async function offerUpdate(shell: OtherShell): Promise<void> {
  try {
    shell.onUpdateStatus((status) => console.log('更新状态', status));
    const { shouldUpdate, manifest } = await shell.checkUpdate();
    // An update without a manifest counts as none, since the notice takes its version and text
    // from there.
    if (!shouldUpdate || !manifest) return;
    const installed = (await shell.platform()) === 'darwin';
    if (installed) await shell.installUpdate();
    // This returns at once, so the `catch` below doesn't cover the button's work; the button has
    // one of its own.
    showNotice(manifest, async () => {
      if (!installed) await shell.installUpdate();
      await shell.relaunch();
    });
  } catch (failure) {
    logFailure('更新失败', failure);
  }
}

function showNotice(manifest: UpdateManifest, update: () => Promise<void>): void {
  // With one key for all notices, a second offer replaces the first instead of standing beside it.
  const key = 'shell-update';
  const close = () => notification.destroy(key);
  notification.info({
    key,
    duration: 0,
    icon: <Icon name="info" size={24} />,
    title: `有新版本 ${manifest.version}`,
    description: manifest.body,
    actions: (
      <Space>
        <Button size="small" onClick={close}>
          下次
        </Button>
        <Button
          size="small"
          type="primary"
          onClick={() => update().catch((failure) => logFailure('更新失败', failure))}
        >
          更新
        </Button>
      </Space>
    ),
  });
}
