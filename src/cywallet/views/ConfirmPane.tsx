/*
 * Shows the payment side of the wallet page, drawn from the page's view model. Body picks between
 * a closed notice, a hint to choose a tier and the current attempt; Attempt then decides whether
 * loading, the order or a failure is seen, and Progress turns the order's status into a code or an
 * outcome. Presses go back to the view model, which pays, retries or orders anew. The pane itself
 * keeps little state: the clock for the countdown and which order's details are open.
 */
import { Button, QRCode } from 'antd';
import { type ReactNode, useEffect, useState } from 'react';
import { moveAlong } from '../../base/Components/ContextMenus/moveAlong';
import { Icon, type IconName } from '../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { displayAmount, isPositiveMoney } from '../../base/Utils/money';
import { padTwoDigits } from '../../base/Utils/timeText';
import { WALLET_CHANNEL_LABELS } from '../model/labels';
import { isRechargeOrderPending, payableFor, rechargeOrderDiscount } from '../model/order';
import { tierPrice } from '../model/prices';
import type { RechargeChannel, RechargeOrder } from '../model/records';
import { AgreementLink } from './AgreementLink';
import { ChannelMark } from './ChannelMark';
import { PaymentDetailDialog } from './PaymentDetailDialog';
import type { WalletPageVM } from './WalletPageVM';
import './confirmPane.css';

/**
 * Sets the order of the marks, both in the row of choices and in the closed notice.
 */
const channels: RechargeChannel[] = ['alipay', 'wechat'];
const QR_SIZE = 172;

/** The order for what is chosen, from the first press to the coins. */
export function ConfirmPane({ vm }: { vm: WalletPageVM }) {
  const { agreement } = vm.overview ?? {};
  return (
    <section className="zr-wallet-confirm" aria-label="确认充值" tabIndex={-1}>
      <h2>确认充值</h2>
      <div className="zr-wallet-confirm-body">{vm.isReady && <Body vm={vm} />}</div>
      {agreement && (
        <footer>
          支付前请阅读
          <AgreementLink url={agreement.url} />
        </footer>
      )}
    </section>
  );
}

function Body({ vm }: { vm: WalletPageVM }) {
  const { loading, error, order } = vm.recharge;
  // Comes first, so that a closed recharge hides even an order that exists.
  if (!vm.isEnabled) return <Closed vm={vm} />;
  if (!vm.selection) return <Empty text="请先选择充值挡位" />;
  // Something is chosen but no attempt has begun, so there is nothing to report yet.
  if (!loading && !error && !order) return null;
  return (
    <>
      <Attempt vm={vm} />
      <Channels vm={vm} />
    </>
  );
}

function Attempt({ vm }: { vm: WalletPageVM }) {
  const { loading, error, order } = vm.recharge;
  if (loading) return <Loading text="正在创建充值订单…" />;
  // One failed look at an order doesn't take its code from whoever is paying.
  const isPayable = isRechargeOrderPending(order) && vm.isAttemptChosen;
  // With an error, the order stays in view while it is pending and belongs to what is chosen, and
  // the message stands below it. Otherwise the failure takes its place.
  if (order && (!error || isPayable)) {
    return (
      <>
        <Order vm={vm} order={order} />
        {error && <Failed inline message={error.message} />}
      </>
    );
  }
  // No error at this point means there is no order either.
  if (!error) return null;
  return (
    <Outcome
      icon="alert"
      look="danger"
      title={error.channelUnavailable ? '支付通道暂未开放' : '下单失败'}
      text={error.message}
    >
      <Button onClick={() => vm.retry()}>重试</Button>
    </Outcome>
  );
}

function Order({ vm, order }: { vm: WalletPageVM; order: RechargeOrder }) {
  // Holds an order number rather than a flag, so a different order doesn't match and its details
  // start out closed.
  const [detailOf, setDetailOf] = useState('');
  const discount = rechargeOrderDiscount(order);
  const isReduced = isPositiveMoney(discount);
  return (
    <>
      <Amount amount={displayAmount(order.pay_amount)} />
      <button
        type="button"
        className="zr-wallet-detail"
        aria-label={isReduced ? '查看优惠明细' : '查看支付明细'}
        onClick={() => setDetailOf(order.order_no)}
      >
        {isReduced ? `已优惠 ¥${displayAmount(discount)} 明细` : '支付明细'}
        <Icon name="right" size={14} />
      </button>
      <Progress vm={vm} order={order} />
      <PaymentDetailDialog
        // A new order closes it.
        open={detailOf === order.order_no}
        order={order}
        onClose={() => setDetailOf('')}
      />
    </>
  );
}

function Progress({ vm, order }: { vm: WalletPageVM; order: RechargeOrder }) {
  const isPending = isRechargeOrderPending(order);
  // The clock ticks while the order is pending and stops once it has ended.
  const now = useNow(isPending);
  // Undefined when the time left isn't known, which differs from 0: the code is still offered
  // then, with dashes for the countdown.
  const left = payableFor(order, now, vm.recharge.intent?.createdAt);
  const again = (label: string) => (
    <Button type="primary" onClick={() => vm.orderAnew()}>
      {label}
    </Button>
  );
  // Checked before the time left, so a paid order is shown as paid however late it is.
  if (order.status === 'paid') {
    const text = `${displayAmount(order.coin_amount)} CV币已到账`;
    return <Outcome icon="check" look="success" title="支付成功" text={text} />;
  }
  // A pending order whose time has run out counts as expired here, without waiting for the service
  // to say so.
  if (order.status === 'expired' || (isPending && left === 0)) {
    return (
      <Outcome icon="clock" look="lamp" title="二维码已过期">
        {again('重新获取二维码')}
      </Outcome>
    );
  }
  if (order.status === 'canceled' || order.status === 'failed') {
    return (
      <Outcome icon="alert" look="danger" title={order.status === 'failed' ? '支付失败' : '订单已取消'}>
        {again('重新下单')}
      </Outcome>
    );
  }
  // The reply may lack a code, and a placeholder then fills its space.
  const code = order.channel_payload?.code_url;
  return (
    <div className="zr-wallet-pay">
      <TimeLeft ms={left} />
      {code ? (
        <span className="zr-wallet-qr" role="img" aria-label="付款二维码">
          <QRCode
            type="svg"
            value={code}
            errorLevel="M"
            size={QR_SIZE}
            bordered={false}
            color="#000"
            bgColor="#fff"
          />
        </span>
      ) : (
        <PlaceholderQRCode label="二维码不可用" />
      )}
    </div>
  );
}

function TimeLeft({ ms }: { ms: number | undefined }) {
  if (ms === undefined) return <Countdown minutes="--" seconds="--" label="支付剩余时间不可用" />;
  // 125,400 ms is 125 whole seconds, shown as 02:05. Minutes stop at 99 to keep two digits, so 100
  // minutes read 99:00.
  const seconds = Math.floor(ms / 1000);
  return (
    <Countdown
      minutes={padTwoDigits(Math.min(99, Math.floor(seconds / 60)))}
      seconds={padTwoDigits(seconds % 60)}
    />
  );
}

/** Milliseconds, read anew each second while it matters. */
function useNow(isRunning: boolean): number {
  // Passed as a function, so React calls it for the first render and not on later ones.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // The value may be old after a pause in ticking, so it is renewed at once and not a second
    // later.
    setNow(Date.now());
    if (!isRunning) return undefined;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Stops the interval when the order ends or the view goes away; otherwise it would keep
    // setting state.
    return () => clearInterval(timer);
  }, [isRunning]);
  return now;
}

/** Recharge is closed: the amount can be looked at, and nothing can be paid. */
function Closed({ vm: { selection } }: { vm: WalletPageVM }) {
  // A tier shows its price after discount, a custom amount is shown as entered, and dashes stand
  // in when nothing is chosen.
  const amount =
    selection?.kind === 'sku' ? tierPrice(selection.sku) : displayAmount(selection?.amount ?? '--');
  return (
    <>
      <Amount amount={amount} />
      <div className="zr-wallet-pay is-closed">
        <p role="status">充值暂未开放</p>
        <Countdown minutes="--" seconds="--" label="支付剩余时间不可用" />
        <PlaceholderQRCode label="暂未开放" />
      </div>
      <p className="zr-wallet-channels" role="img" aria-label="支付方式待接入，预计支持支付宝和微信扫码支付">
        预计支持
        {channels.map((channel) => (
          <ChannelMark key={channel} channel={channel} />
        ))}
        扫码支付
      </p>
    </>
  );
}

function Amount({ amount }: { amount: string }) {
  return (
    <p className="zr-wallet-amount">
      <span>实付金额</span>
      <strong>
        <small>¥</small>
        {amount}
      </strong>
    </p>
  );
}

function Countdown({ minutes, seconds, label }: { minutes: string; seconds: string; label?: string }) {
  // A label turns the whole line into one image for screen readers, which then read the label
  // instead of the dashes.
  return (
    <p className="zr-wallet-countdown" {...(label && { role: 'img', 'aria-label': label })}>
      支付剩余时间 <b>{minutes}</b> : <b>{seconds}</b>
    </p>
  );
}

/** Looks like a code and can't be paid by any app. */
function PlaceholderQRCode({ label }: { label: string }) {
  // The code carries a fixed text that is no payment address, and the label lies over it and is
  // part of the accessible name.
  return (
    <span className="zr-wallet-qr is-placeholder" role="img" aria-label={`${label}，无效支付二维码`}>
      <QRCode
        type="svg"
        value="PX_WALLET_PAYMENT_UNAVAILABLE"
        errorLevel="L"
        size={QR_SIZE}
        bordered={false}
        color="#000"
        bgColor="#fff"
      />
      <span className="zr-wallet-qr-label">{label}</span>
    </span>
  );
}

interface OutcomeProps {
  icon: IconName;
  look: 'success' | 'lamp' | 'danger';
  title: string;
  text?: string;
  children?: ReactNode;
}

function Outcome({ icon, look, title, text, children }: OutcomeProps) {
  // A failure is announced as an alert, which screen readers speak at once; other outcomes are a
  // status and wait their turn.
  return (
    <div className={`zr-wallet-outcome is-${look}`} role={look === 'danger' ? 'alert' : 'status'}>
      <span>
        <Icon name={icon} size={28} />
      </span>
      <h3>{title}</h3>
      {text && <p>{text}</p>}
      {children}
    </div>
  );
}

function Channels({ vm }: { vm: WalletPageVM }) {
  // The checked choice comes from the view model, so the row follows the channel there and keeps
  // none of its own.
  return (
    <div className="zr-wallet-channels" role="radiogroup" aria-label="支付方式" onKeyDown={moveAlong}>
      支持
      {channels.map((channel) => (
        // biome-ignore lint/a11y/useSemanticElements: a press orders at once, so moving the arrow keys must not
        <button
          key={channel}
          type="button"
          role="radio"
          aria-checked={vm.channel === channel}
          onClick={() => vm.pay(channel)}
        >
          <ChannelMark channel={channel} />
          {WALLET_CHANNEL_LABELS[channel]}
        </button>
      ))}
      扫码支付
    </div>
  );
}
