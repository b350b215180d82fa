import { requestIds } from '../../base/Utils/requestIds';

/** Names one attempt at buying coins, however often it is sent. */
export const createWalletRequestId = requestIds('web-wallet');
