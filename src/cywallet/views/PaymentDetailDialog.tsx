/*
 * Lays out one recharge order as a receipt: the coins bought, the price, the discount and the sum
 * paid. The amounts come from the order passed in and are only formatted here. It holds no state,
 * and its button ends in the same onClose as the dialog's own cancel.
 */
import { Button } from 'antd';
import { displayAmount } from '../../base/Utils/money';
import { rechargeOrderDiscount } from '../model/order';
import type { RechargeOrder } from '../model/records';
import { CoinIcon } from './CoinIcon';
import { WalletDialog } from './WalletDialog';

interface PaymentDetailProps {
  open: boolean;
  order: RechargeOrder;
  onClose: () => void;
}

export function PaymentDetailDialog({ open, order, onClose }: PaymentDetailProps) {
  const price = `¥${displayAmount(order.price_amount)}`;
  // Derived from price and payment: 6 and 5.4 give 0.60 before formatting.
  const discount = `¥${displayAmount(rechargeOrderDiscount(order))}`;
  return (
    <WalletDialog open={open} title="支付明细" onClose={onClose}>
      <p className="zr-wallet-row">
        <strong>
          <CoinIcon />
          {displayAmount(order.coin_amount)}
        </strong>
        <strong>{price}</strong>
      </p>
      <p className="zr-wallet-row">
        平台优惠
        <strong className="is-reduced">{discount}</strong>
      </p>
      <p className="zr-wallet-sum">
        <strong>实付：¥{displayAmount(order.pay_amount)}</strong> 金额{price} 平台优惠{discount}
      </p>
      <Button type="primary" size="large" block onClick={onClose}>
        知道了
      </Button>
    </WalletDialog>
  );
}
