/*
 * Shows the login code as a picture, the avatar of whoever has scanned it, and a cover while a
 * code loads or after automatic refreshing has stopped. All of it is read from the view model at
 * each render; the pane keeps no state of its own. A click on the refresh cover hands control back
 * to that view model, which starts the login again.
 */
import { QRCode } from 'antd';
import { Icon } from '../base/Components/Look/Icon';
import { Loading } from '../base/Components/Look/States';
import { ZRApp } from '../base/Service/ZRApp';
import type { LoginVM } from './LoginVM';

export function QRPane({ vm }: { vm: LoginVM }) {
  // Has to name the same two conditions as the covers below, or a cover would lie over a code that
  // isn't styled for it. Both can hold at once.
  const isCovered = vm.qrcodeLoading || !vm.autoRefresh;
  return (
    <section className="zr-login-pane" aria-label="扫码登录">
      <h2 className="zr-login-heading">扫码登录</h2>
      <div className={isCovered ? 'zr-login-qr is-covered' : 'zr-login-qr'}>
        {vm.qrcode ? (
          <QRCode
            type="svg"
            aria-label="登录二维码"
            value={vm.qrcode}
            // Read off a screen, so larger squares help more than spare ones.
            errorLevel="L"
            size={172}
            bordered={false}
            color="#000"
            bgColor="#fff"
          />
        ) : (
          <span role="img" aria-label="二维码加载中" />
        )}
        {vm.showAvatar() && <img src={ZRApp.shared.avatarUser(vm.uid!)} alt="扫码用户头像" />}
        {vm.qrcodeLoading && (
          <div className="zr-login-qr-cover">
            <Loading />
          </div>
        )}
        {!vm.autoRefresh && (
          <button type="button" className="zr-login-qr-cover" onClick={() => vm.reStartAdvance()}>
            <Icon name="refresh" size={24} />
            <strong>{vm.qrcodeError ? '扫码登录暂不可用' : '二维码已失效'}</strong>
            <span>点击刷新</span>
          </button>
        )}
      </div>
      {vm.qrcodeError && (
        <p className="zr-login-error" role="alert">
          {vm.qrcodeError}
        </p>
      )}
      <p className="zr-login-scan">
        可用
        <Icon name="phoneapp" size={22} />
        扫码
      </p>
    </section>
  );
}
