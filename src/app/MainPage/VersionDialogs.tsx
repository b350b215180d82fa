/*
 * Draws two dialogs about a new version, both with the facts in vm.lastVersionInfo: one tells
 * browser users how to refresh, the other accompanies the desktop shell's download and offers to
 * install it. MainVM holds which dialog is open and how far the download is. The dialogs only read
 * this state and call back to close or install.
 */
import { Button, Modal, Progress } from 'antd';
import { ZRApp } from '../../base/Service/ZRApp';
import type { MainVM, VersionInfo } from './MainVM';

/**
 * Each text is also its React key below, so no two may be equal.
 */
const tips = [
  '1. Windows系统中的某些浏览器: Ctrl + F5刷新。如Chrome谷 歌、Opera欧鹏、FireFox火狐浏览器等。',
  '2. MacOS系统的Safari浏览器: Command + Option + R刷新。',
  '3. MacOS系统中的某些浏览器: Command + Shift + R刷新。如Chrome谷歌、Opera欧鹏、 FireFox火狐浏览器等 。',
  '4. 打开浏览器的“设置”，进入“清理浏览数据”，只勾选缓存的图片和文件，点击“清理”，然后刷新页面。',
  '5.若上述方法都不行，请直接清理浏览器的数据或缓存。',
];

/**
 * Sets the running version from the config beside the one on offer. The pre element keeps the line
 * breaks of the release notes.
 */
function VersionLines({ version }: { version: VersionInfo }) {
  return (
    <ul>
      <li>
        当前版本: {ZRApp.config.appVersion} {'\u00a0\u00a0'}目标版本: {version.appVersion}
      </li>
      <li>更新内容：</li>
      <li>
        <pre>{version.updateDesc}</pre>
      </li>
    </ul>
  );
}

/** How to get the new version in a browser. */
export function VersionCheckView({ version }: { version: VersionInfo }) {
  return (
    <div className="zr-version">
      <VersionLines version={version} />
      <h3>更新方法：</h3>
      <ul>
        {tips.map((tip) => (
          <li key={tip}>{tip}</li>
        ))}
      </ul>
    </div>
  );
}

interface VersionDialogsProps {
  vm: MainVM;
  /** One of them is, and the script may have to come first. */
  open: boolean;
  onClose: () => void;
}

export function VersionDialogs({ vm }: VersionDialogsProps) {
  // Undefined until a version has been reported; the dialogs then have no version lines.
  const version = vm.lastVersionInfo;
  // Neither Escape nor a click on the mask closes the second dialog. Its buttons appear once
  // vm.showAppUpdateOperation is true, and closing it only hides it: the shell's events go on
  // changing the progress in vm.
  return (
    <>
      <Modal
        title="检测到新版本信息"
        open={vm.showNewVersion}
        footer={null}
        onCancel={() => {
          // Closes this dialog alone, whereas vm.closeVersions closes both.
          vm.showNewVersion = false;
        }}
      >
        {version ? <VersionCheckView version={version} /> : null}
      </Modal>
      <Modal
        title="检测更新"
        open={vm.showAppVersion}
        centered
        keyboard={false}
        mask={{ closable: false }}
        onCancel={() => vm.closeAppVersion()}
        footer={
          // Has its room from the start, so that nothing moves when the download is over.
          <div className="zr-version-actions">
            {vm.showAppUpdateOperation && (
              <>
                <Button onClick={() => vm.closeAppVersion()}>取消</Button>
                <Button type="primary" onClick={() => vm.installUpdate()}>
                  更新
                </Button>
              </>
            )}
          </div>
        }
      >
        <div className="zr-version is-update">
          {version ? <VersionLines version={version} /> : null}
          {vm.showAppUpdate ? (
            <Progress percent={vm.appUpdateProgress} status="normal" strokeColor="var(--zr-color-theme)" />
          ) : null}
        </div>
      </Modal>
    </>
  );
}
