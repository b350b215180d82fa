/*
 * Holds a group's code and the state of the request for it. Mounting starts the request and
 * unmounting drops it; a retry runs the same method.
 */
import type { Channel } from '../../../im/Channel';
import type { ChannelQrcodeResp } from '../../Service/DataSource/DataSource';
import { LatestRead } from '../../Service/LatestRead';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';

/** Asks for a group's code anew each time the card is opened. */
export class ChannelQRCodeVM extends ProviderListener {
  qrcodeResp?: ChannelQrcodeResp;
  readonly reading = new LatestRead(() => this.notifyListener());

  constructor(readonly channel: Channel) {
    super();
  }

  override didMount(): void {
    this.requestQRCode();
  }

  override didUnMount(): void {
    this.reading.drop();
  }

  /**
   * A field with an arrow function keeps `this` when the view passes it on as `onRetry`.
   */
  readonly requestQRCode = async (): Promise<void> => {
    if (this.reading.loading) return;
    // The old code goes first, so it can't be shown or forwarded while a new one is loading.
    this.qrcodeResp = undefined;
    const ask = async () => {
      const reply = await ZRApp.dataSource.channelDataSource.qrcode(this.channel);
      // A missing code or one of blanks becomes a failure with a retry instead of an empty
      // drawing.
      if (typeof reply?.qrcode === 'string' && reply.qrcode.trim()) return reply;
      throw new Error('二维码响应无效，请重试');
    };
    const take = (reply: ChannelQrcodeResp) => {
      this.qrcodeResp = reply;
    };
    await this.reading.run(ask, take, '二维码加载失败，请重试');
  };
}
