/*
 * Fetches the text of the user's QR code on mount and draws it as SVG below the avatar and name.
 * Two strings decide what the code's area shows: the code once there is one, otherwise the error
 * with a retry, otherwise the loading state. Retrying runs the same loader as mounting does.
 */
import { QRCode } from 'antd';
import { useCallback, useEffect, useState } from 'react';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage } from '../../Utils/Failure';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Failed, Loading } from '../Look/States';
import { ZRViewQueueHeader } from '../ViewQueue/ZRViewQueueHeader';
import './qrCodeMy.css';

interface QRCodeMyProps {
  /**
   * Leaves out the header, and with it the button that pops the left route.
   */
  disableHeader?: boolean;
}

/** The page with the code that others scan to ask this user for friendship. */
export function QRCodeMy({ disableHeader = false }: QRCodeMyProps) {
  // Read at render without a subscription here: a changed name appears with the next render.
  const { uid, name } = ZRApp.loginInfo;
  const [code, setCode] = useState('');
  const [error, setError] = useState('');
  const load = useCallback(() => {
    // Emptying the error first brings the loading state back during a retry, since both strings
    // are then empty.
    setError('');
    ZRApp.dataSource.commonDataSource.qrcodeMy().then(
      ({ data }) => setCode(data),
      (failure) => setError(failureMessage(failure, '二维码加载失败，请重试')),
    );
  }, []);
  // `load` has no dependencies and keeps its identity, so the effect doesn't run again on later
  // renders.
  useEffect(load, [load]);

  return (
    <div className="zr-qrcodemy">
      {disableHeader ? null : <ZRViewQueueHeader title="我的二维码" onBack={() => ZRApp.routeLeft.pop()} />}
      <div className="zr-qrcodemy-body">
        <ZRAvatar className="zr-qrcodemy-avatar" channel={new Channel(uid, ChannelTypePerson)} />
        <h2 className="zr-qrcodemy-name" title={name}>
          {name}
        </h2>
        <div className={code ? 'zr-qrcodemy-code' : 'zr-qrcodemy-code is-empty'}>
          {code ? (
            <QRCode
              type="svg"
              aria-label="我的二维码"
              value={code}
              // As wide as the white ground, which narrows with the pane.
              style={{ width: '100%', height: '100%' }}
              bordered={false}
              color="#000"
              bgColor="#fff"
            />
          ) : null}
          {!code && error ? <Failed message={error} onRetry={load} /> : null}
          {!code && !error ? <Loading /> : null}
        </div>
        <p className="zr-qrcodemy-tip">扫一扫上面的二维码图案，加我{ZRApp.config.appName}</p>
      </div>
    </div>
  );
}
