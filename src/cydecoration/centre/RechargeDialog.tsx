/*
 * Shows the recharge modal, where the user picks a tier and a payment channel, accepts the
 * agreement if needed, and starts an order. The session owns the request, the order and its error,
 * read here through a snapshot, while local state holds just the choices on screen. A click on the
 * main button goes back to the session as a start or a retry, and the next snapshot decides
 * whether the form or the payment code is drawn. A paid order is marked in the session as told
 * about, and then the owner hears of it through a callback.
 */
import { Button, QRCode } from 'antd';
import { useEffect, useRef, useState } from 'react';
import { moveAlong } from '../../base/Components/ContextMenus/moveAlong';
import { Checkbox } from '../../base/Components/Form/Checkbox';
import { Capsules, Failed } from '../../base/Components/Look/States';
import { useModel } from '../../base/Service/useModel';
import { displayAmount } from '../../base/Utils/money';
import type { WalletApiClient } from '../../cywallet/api/WalletApiClient';
import { isRechargeOrderPending } from '../../cywallet/model/order';
import type { RechargeChannel, RechargeOrder, WalletOverview } from '../../cywallet/model/records';
import type { WalletRechargeSession } from '../../cywallet/state/WalletRechargeSession';
import { ChannelMark } from '../../cywallet/views/ChannelMark';
import { DecorationModal } from './DecorationModal';
import { RechargeTiers, useRechargeTiers } from './RechargeTiers';

/**
 * In the order of display: the first of each pair goes into the order, the second is the label
 * beside the mark.
 */
const channels: [RechargeChannel, string][] = [
  ['wechat', '微信支付'],
  ['alipay', '支付宝'],
];

interface RechargeProps {
  session: WalletRechargeSession;
  walletRepository: WalletApiClient;
  /**
   * While this is missing, recharging counts as disabled and no agreement is asked for.
   */
  overview?: WalletOverview;
  /** The tier that was chosen before. */
  selectedTier?: string;
  onClose: () => void;
  /**
   * The dialog doesn't close itself after payment, so the owner decides what happens next.
   */
  onPaid: () => void;
}

/** Buys coins without leaving the shop. The order outlives the dialog, and the wallet page shows it too. */
export function DecorationRechargeDialog(props: RechargeProps) {
  const { session, walletRepository, overview, selectedTier, onClose, onPaid } = props;
  const {
    intent,
    order: last,
    loading,
    error,
    terminalNotified,
  } = useModel(session, () => session.getSnapshot());
  const { items, isClosed } = useRechargeTiers(walletRepository);
  // The prop only seeds this state, so a later change of it doesn't move the choice. With "a"
  // pending and "b" passed in, the form appears for "b" instead of the code for "a".
  const [chosen, setChosen] = useState(selectedTier);
  const [channel, setChannel] = useState<RechargeChannel>('wechat');
  // Holds the version that was agreed to, not a mere yes: after accepting "1", an agreement that
  // arrives as "2" has to be accepted again.
  const [accepted, setAccepted] = useState<string>();
  // Keeps the callback of the first render, so that a new function from the owner doesn't run the
  // payment effect again.
  const paid = useRef(onPaid);

  // One that was paid and told about is history: the next purchase begins as if there were none.
  const order = last?.status === 'paid' && terminalNotified ? undefined : last;
  const isPaid = order?.status === 'paid';
  useEffect(() => {
    session.restore();
  }, [session]);
  // Depends on the flag, not on the order object, so a fresh snapshot of the same paid order
  // doesn't tell the owner twice. The session is marked before the owner is called.
  useEffect(() => {
    if (!isPaid) return;
    session.markTerminalNotified();
    paid.current();
  }, [isPaid, session]);

  const { agreement } = overview ?? {};
  // Both sources must allow it: the overview has to say so outright, and the tier list must not be
  // closed. While the list still loads it doesn't count as closed, so the overview decides alone.
  const isEnabled = overview?.recharge_enabled === true && !isClosed;
  const mustAgree = agreement?.need_ack === true && accepted !== agreement.version;
  // Whoever has just picked another tier doesn't want the code of an older order: a new one takes its place.
  const isPending = isRechargeOrderPending(order) && (!selectedTier || intent?.skuNo === chosen);
  /** A request went out, and nobody knows whether it made an order. */
  const isUnanswered = !!intent && !last;
  // Tiers and channels are locked in both cases, because a retry repeats the original request and
  // a new choice would have no effect on it.
  const isFixed = loading || isUnanswered;
  // Falls back to the first tier in sort order when nothing was chosen or the chosen one is no
  // longer offered. It is undefined while the list is empty, which disables the button.
  const tier = items.find(({ sku_no }) => sku_no === chosen) ?? items[0];
  /** Until that is known, what was asked for stands there, wherever it was chosen. */
  const shown = isUnanswered ? intent : { skuNo: tier?.sku_no, channel };

  const buy = () => {
    // Retry takes no arguments: the tier and channel held here play no part in it. Starting anew
    // instead could make a second order beside one that may exist already.
    if (isUnanswered) session.retry();
    else if (tier) {
      // Names the purchase by its choices: tier "c60" paid by alipay gives
      // "decoration:c60:alipay", and the same choices give the same key again.
      const key = `decoration:${tier.sku_no}:${channel}`;
      session.start({ key, channel, skuNo: tier.sku_no, agreementVersion: agreement?.version });
    }
  };
  // The form and the code exclude each other. If recharging closes while an order is pending, its
  // code stays on screen and the closed notice is left out.
  return (
    <DecorationModal title="确认充值" kind="recharge" closeLabel="关闭充值确认" onClose={onClose}>
      {!isEnabled && !isPending && (
        <p className="zr-decoration-closed">当前支付渠道暂未开放，无法创建充值订单。</p>
      )}
      {(isEnabled || isPending) && error && <Failed inline message={error.message} />}
      {isPending && <Code order={order} />}
      {isEnabled && !isPending && (
        <>
          <RechargeTiers
            items={items}
            selected={shown.skuNo}
            disabled={isFixed}
            onChoose={({ sku_no }) => setChosen(sku_no)}
          />
          <div
            className="zr-decoration-channels"
            role="radiogroup"
            aria-label="支付方式"
            onKeyDown={moveAlong}
          >
            {channels.map(([name, label]) => (
              // biome-ignore lint/a11y/useSemanticElements: looks and works like the tiers above it
              <button
                key={name}
                type="button"
                className="zr-decoration-choice"
                role="radio"
                aria-checked={name === shown.channel}
                disabled={isFixed}
                onClick={() => setChannel(name)}
              >
                <ChannelMark channel={name} />
                {label}
              </button>
            ))}
          </div>
          {agreement?.need_ack && (
            <div className="zr-decoration-agreement">
              <Checkbox
                checked={accepted === agreement.version}
                label="我已阅读并同意《付款授权服务协议》"
                onCheck={() => setAccepted(mustAgree ? agreement.version : undefined)}
              />
              我已阅读并同意
              <a href={agreement.url} target="_blank" rel="noopener noreferrer">
                《付款授权服务协议》
              </a>
            </div>
          )}
          {isPaid ? (
            <p role="status">充值已确认到账，正在刷新 CV币余额。</p>
          ) : (
            <Button
              className="zr-decoration-main"
              type="primary"
              size="large"
              block
              disabled={!tier || loading || mustAgree}
              onClick={buy}
            >
              {buttonText(loading, isUnanswered)}
            </Button>
          )}
        </>
      )}
    </DecorationModal>
  );
}

/**
 * Loading is checked first because both flags can hold at once, while a request is out and no
 * order is known.
 */
function buttonText(loading: boolean, isUnanswered: boolean): string {
  if (loading) return '正在核对订单…';
  return isUnanswered ? '重试原充值请求' : '确认充值';
}

function Code({ order }: { order: RechargeOrder }) {
  // The payload may be absent. Without a code the text below takes the place of the QR code, while
  // the amounts and the waiting notice remain.
  const code = order.channel_payload?.code_url;
  return (
    <div className="zr-decoration-code">
      {code ? (
        <span role="img" aria-label="付款二维码">
          <QRCode
            type="svg"
            value={code}
            errorLevel="M"
            size={144}
            bordered={false}
            color="#000"
            bgColor="#fff"
          />
        </span>
      ) : (
        <p>二维码暂不可用，请勿向非本订单付款。</p>
      )}
      {/* It may have begun on another screen, with another amount than was chosen here. */}
      <p>
        {displayAmount(order.coin_amount)} CV币 ¥{displayAmount(order.pay_amount)}
      </p>
      <p role="status">
        <Capsules />
        等待支付确认
      </p>
    </div>
  );
}
