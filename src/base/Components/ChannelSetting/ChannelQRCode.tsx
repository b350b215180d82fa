/*
 * Draws a group's card with its QR code and offers to forward the code or save it as a PNG.
 * `ChannelQRCodeVM` fetches the code, and its state decides whether loading, a failure or the code
 * is shown. Both actions go through `withImage`, which finds the drawn canvas in the page and
 * hands on a picture made from it, so neither works before the code is drawn.
 */
import { Button, QRCode } from 'antd';
import { useRef } from 'react';
import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { ImageContent } from '../../Messages/Contents/ImageContent';
import { Provider } from '../../Service/Provider';
import { sendToChats } from '../../Service/sendToChats';
import { tellNotSent } from '../../Service/tellNotSent';
import { ZRApp } from '../../Service/ZRApp';
import { saveFile } from '../../Utils/saveFile';
import { canvasToPNG } from '../Avatar/canvasToPNG';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Failed, Loading } from '../Look/States';
import { toast } from '../Look/toast';
import { ChannelQRCodeVM } from './ChannelQRCodeVM';
import { qrcodeImage } from './qrcodeImage';
import './channelQRCode.css';

const SIZE = 250;

/** A group's card with the code that others join by. */
export function ChannelQRCode({ channel }: { channel: Channel }) {
  // The canvas belongs to the `QRCode` component, so the box around it is held and searched. The
  // first canvas in the box is taken; another one before it would be forwarded instead.
  const frame = useRef<HTMLDivElement>(null);
  // May be missing: the heading then stays empty and no mask covers the code.
  const info = im.channelManager.getChannelInfo(channel);
  const needsInvitation = info?.orgData.invite === 1;
  // An empty title falls back on the id too: `g1` without a title gives `群二维码-g1.png`.
  const name = `群二维码-${info?.title || channel.channelID}.png`;

  /** Runs the action with the code as a picture of its own. */
  const withImage = (use: (image: HTMLCanvasElement) => unknown) => {
    // The buttons appear together with the code, but its canvas may not be there yet.
    const code = frame.current?.querySelector('canvas');
    if (code) use(qrcodeImage(code));
    else toast.error('二维码尚未生成，请稍后再试');
  };
  // The picture is made before the selection opens, so it no longer depends on the card while the
  // user chooses chats. Without a base context nothing opens.
  const forward = () =>
    withImage((image) =>
      ZRApp.shared.baseContext?.showConversationSelect((channels) => {
        // An empty choice sends nothing. The call isn't awaited, as `forwardImage` reports its own
        // failures.
        if (channels.length) forwardImage(image, name, channels);
      }, '转发群二维码'),
    );
  // Saving needs no file object: the picture goes to `saveFile` as a data address under the same
  // name that forwarding uses.
  const save = () => withImage((image) => saveFile(image.toDataURL('image/png'), name));

  return (
    <Provider
      create={() => new ChannelQRCodeVM(channel)}
      render={({ qrcodeResp, reading: { loading, error }, requestQRCode }) => (
        <div className="zr-channelqrcode">
          <div className="zr-channelqrcode-card">
            <div className="zr-channelqrcode-group">
              <ZRAvatar channel={channel} className="zr-channelqrcode-avatar" />
              <h3 className="zr-channelqrcode-name">{info?.title}</h3>
            </div>
            <div className="zr-channelqrcode-box" ref={frame}>
              {loading && <Loading />}
              {error && <Failed message={error} onRetry={requestQRCode} />}
              {qrcodeResp && (
                <QRCode
                  type="canvas"
                  aria-label="群二维码"
                  value={qrcodeResp.qrcode}
                  size={SIZE}
                  bordered={false}
                  color="#000"
                  bgColor="#fff"
                />
              )}
              {qrcodeResp && needsInvitation && (
                <div className="zr-channelqrcode-mask">
                  <strong>该群已开启进群验证</strong>
                  <span>只可通过邀请进群</span>
                </div>
              )}
            </div>
            {qrcodeResp && (
              <p className="zr-channelqrcode-expire">
                {`该二维码7天内(${qrcodeResp.expire})前有效，重新进入将更新`}
              </p>
            )}
          </div>
          {qrcodeResp && (
            <div className="zr-channelqrcode-actions">
              <Button onClick={forward}>转发</Button>
              <Button type="primary" onClick={save}>
                保存图片
              </Button>
            </div>
          )}
        </div>
      )}
    />
  );
}

async function forwardImage(image: HTMLCanvasElement, name: string, channels: Channel[]): Promise<void> {
  // Making the file and sending it share one `try`, so a canvas that gives no PNG is reported in
  // the same way as a failed sending. Success is told only after `sendToChats` has resolved.
  try {
    const file = await canvasToPNG(image, name);
    const preview = image.toDataURL('image/png');
    await sendToChats(() => [new ImageContent(file, preview, image.width, image.width)], channels);
    toast.success('已转发群二维码');
  } catch (failure) {
    tellNotSent(failure, '转发失败，请重试');
  }
}
