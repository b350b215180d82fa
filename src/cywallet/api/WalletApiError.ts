import { responseOf } from '../../base/Utils/Failure';
import { isRecord, recordOf } from '../../base/Utils/jsonValues';

const messages: Record<number, string> = {
  401: '登录已失效，请重新登录',
  403: '当前账号无权访问钱包',
  404: '充值订单不存在或已失效',
  409: '订单状态已变化，请刷新后重试',
  429: '操作过于频繁，请稍后重试',
  503: '支付通道暂未开放，请稍后再试',
};

const closedCodes = ['WALLET_RECHARGE_DISABLED', 'WALLET_CHANNEL_NOT_CONFIGURED'];

/** Every failure of the wallet. Its message can be shown as it is. */
export class WalletApiError extends Error {
  override readonly name = 'WalletApiError';

  constructor(
    /** 0 when no reply came, or none was asked for. */
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details?: Record<string, unknown>,
    readonly originalError?: unknown,
  ) {
    super(message);
  }

  /** Nobody can pay this way at present. */
  get channelUnavailable(): boolean {
    return this.status === 503 || closedCodes.includes(this.code);
  }

  /** The service has judged the request and did nothing, so there is no outcome to wait for. */
  get isRefusal(): boolean {
    return [400, 403, 404, 422].includes(this.status) || closedCodes.includes(this.code);
  }

  static from(caught: unknown): WalletApiError {
    if (caught instanceof WalletApiError) return caught;
    const rejection = recordOf(caught);
    const response = responseOf(caught);
    const body = recordOf(response.data);
    const status = [body.status, response.status, rejection.status].find(Number.isFinite) as
      | number
      | undefined;
    const code = typeof body.code === 'string' ? body.code : 'WALLET_REQUEST_FAILED';
    const own = typeof rejection.msg === 'string' && rejection.msg !== '未知错误' ? rejection.msg : '';
    const message =
      typeof body.msg === 'string' ? body.msg : own || (messages[status ?? 0] ?? '钱包请求失败，请稍后重试');
    return new WalletApiError(
      status ?? 0,
      code,
      message,
      isRecord(body.details) ? body.details : undefined,
      caught,
    );
  }
}
