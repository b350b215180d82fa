/*
 * Tells the user that the coins don't suffice and leads on to recharging. The tiers come from
 * useRechargeTiers, and both ways on end in onRecharge: a picked tier passes its sku_no, the main
 * button passes nothing and leaves the choice open.
 */
import { Button } from 'antd';
import type { WalletApiClient } from '../../cywallet/api/WalletApiClient';
import { DecorationModal } from './DecorationModal';
import { RechargeTiers, useRechargeTiers } from './RechargeTiers';

interface InsufficientProps {
  balance: string;
  walletRepository: WalletApiClient;
  onCancel: () => void;
  /** With the number of a tier, if one was picked. */
  onRecharge: (tier?: string) => void;
}

export function DecorationInsufficientCoinsDialog(props: InsufficientProps) {
  const { balance, walletRepository, onCancel, onRecharge } = props;
  // isClosed replaces the tiers with a notice. The main button is disabled then, and also while
  // items is empty, so recharging can't be started without a tier to offer.
  const { items, isClosed } = useRechargeTiers(walletRepository);
  return (
    <DecorationModal title="CV币不足" kind="insufficient" closeLabel="关闭余额不足提示" onClose={onCancel}>
      <h3>你的CV币不足，请充值</h3>
      <p>余额 {balance} CV币</p>
      {isClosed ? (
        <p className="zr-decoration-closed">当前支付渠道暂未开放，不能创建充值订单。</p>
      ) : (
        <RechargeTiers items={items} onChoose={({ sku_no }) => onRecharge(sku_no)} />
      )}
      <div className="zr-decoration-buttons">
        <Button size="large" onClick={onCancel}>
          取消
        </Button>
        <Button
          type="primary"
          size="large"
          disabled={isClosed || items.length === 0}
          onClick={() => onRecharge()}
        >
          去充值
        </Button>
      </div>
    </DecorationModal>
  );
}
