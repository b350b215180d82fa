import type { Channel } from '../../../im/Channel';
import type { ChannelQrcodeResp } from '../../Service/DataSource/DataSource';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage } from '../../Utils/Failure';

/** Asks for a group's code anew each time the card is opened. */
export class ChannelQRCodeVM extends ProviderListener {
  qrcodeResp?: ChannelQrcodeResp;
  loading = false;
  error = '';
  private disposed = false;
  /** Number of the newest request; answers of older ones are ignored. */
  private requestGeneration = 0;

  constructor(readonly channel: Channel) {
    super();
  }

  override didMount(): void {
    this.disposed = false;
    this.requestQRCode();
  }

  override didUnMount(): void {
    this.disposed = true;
    this.requestGeneration += 1;
    this.loading = false;
  }

  readonly requestQRCode = async (): Promise<void> => {
    if (this.disposed || this.loading) return;
    this.requestGeneration += 1;
    const generation = this.requestGeneration;
    this.loading = true;
    this.error = '';
    this.qrcodeResp = undefined;
    this.notifyListener();
    let reply: ChannelQrcodeResp | undefined;
    let error = '';
    try {
      reply = await ZRApp.dataSource.channelDataSource.qrcode(this.channel);
      if (typeof reply?.qrcode !== 'string' || !reply.qrcode.trim())
        throw new Error('二维码响应无效，请重试');
    } catch (failure) {
      reply = undefined;
      error = failureMessage(failure, '二维码加载失败，请重试');
    }
    if (generation !== this.requestGeneration) return;
    this.loading = false;
    this.qrcodeResp = reply;
    this.error = error;
    this.notifyListener();
  };
}
