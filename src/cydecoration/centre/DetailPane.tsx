/*
 * Renders the pane for the item selected in the view model and turns its buttons into calls on
 * that model. It keeps no state of its own: heading, price, terms and actions are worked out from
 * the view, the quote and the entitlement on each render. The usual path is a term or the main
 * button calling askPrice, a quote appearing in the model, and the confirm button taking the place
 * of the asking one. Whenever the model drops the quote, the pane falls back to the asking state.
 */
import { Button } from 'antd';
import { Icon } from '../../base/Components/Look/Icon';
import { Capsules } from '../../base/Components/Look/States';
import { displayAmount } from '../../base/Utils/money';
import { CoinIcon } from '../../cywallet/views/CoinIcon';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationItem, DecorationSku } from '../api/records';
import type { DecorationCentreVM } from './DecorationCentreVM';
import { DecorationItemImage } from './DecorationItemImage';
import { decorationEntitlementLabel, termLabel } from './labels';
import './detailPane.css';

interface PaneProps {
  vm: DecorationCentreVM;
  repository: DecorationApiClient;
}

/** The selected item: what it looks like, what it costs, and what can be done with it. */
export function DetailPane({ vm, repository }: PaneProps) {
  const { selected } = vm;
  return (
    <section className="zr-decoration-detail" aria-label="装扮详情" tabIndex={-1}>
      <h2>{headingOf(vm)}</h2>
      {selected && (
        <>
          <div className="zr-decoration-about">
            <button
              type="button"
              className="zr-decoration-look"
              aria-label="查看效果"
              onClick={() => vm.open('preview')}
            >
              <DecorationItemImage
                className="zr-decoration-look-image"
                item={selected}
                purpose="primary"
                repository={repository}
              />
            </button>
            <div className="zr-decoration-name">
              <h3>{selected.name}</h3>
              {isPurchase(vm) ? <Price vm={vm} /> : <Right vm={vm} item={selected} />}
            </div>
            {isPurchase(vm) && <Terms vm={vm} />}
          </div>
          <footer>
            <Notes item={selected} />
            <p className="zr-decoration-balance">
              剩余 <CoinIcon size={16} />
              <b>{displayAmount(vm.balance)}</b> 可用
              <span role="img" aria-label={`CV币余额：${vm.balance}`} />
            </p>
            <div className="zr-decoration-actions">
              <Actions vm={vm} item={selected} />
            </div>
            <small>
              <span>商品更新会替换已购外观；</span>
              <span>安全禁用时恢复默认，不自动补偿。</span>
            </small>
          </footer>
        </>
      )}
    </section>
  );
}

/**
 * A quote makes a purchase of any view: asking for a renewal in the bag swaps the entitlement
 * label for the price and brings up the terms, and dropping the quote swaps them back.
 */
const isPurchase = ({ view, quote }: DecorationCentreVM) => view === 'all' || !!quote;
/**
 * Only an explicit null means without end. An active entitlement whose expires_at is undefined
 * doesn't count, so the button for asking a price stays.
 */
const ownsForGood = ({ entitlement }: DecorationItem) =>
  entitlement?.state === 'active' && entitlement.expires_at === null;

/**
 * The order matters: a purchase heading wins even if the item could also be worn, and canWear is
 * asked before isWearingSelected because a worn item that may not be taken off gets the neutral
 * heading.
 */
function headingOf(vm: DecorationCentreVM): string {
  if (!vm.selected) return '请选择装扮';
  if (isPurchase(vm)) return '确认兑换';
  if (!vm.canWear) return '装扮详情';
  return vm.isWearingSelected ? '正在使用' : '立即使用';
}

function Price({ vm: { quote, terms, canPurchase, chosenSku } }: { vm: DecorationCentreVM }) {
  // The price comes from the quote first, then the chosen term, then the first enabled term by
  // sort_order. With terms at 100 and 250 and nothing chosen it shows 100; choosing the second
  // shows 250 even before its quote arrives. Without any term it is '--'.
  const shown = terms.find(({ sku_id }) => sku_id === chosenSku) ?? terms[0];
  const isRenewable = canPurchase && terms.length === 1 && terms[0]?.kind === 'duration';
  return (
    <span className="zr-decoration-cost">
      {isRenewable && <em>可续期</em>}
      CV币 <CoinIcon size={20} />
      <b>{displayAmount(quote?.price_cv ?? shown?.price_cv ?? '--')}</b>
    </span>
  );
}

function Right({ vm, item }: { vm: DecorationCentreVM; item: DecorationItem }) {
  const { expires_at } = item.entitlement ?? {};
  // In the invalid view the item's own status explains more than the entitlement does, so it is
  // looked at first; other statuses fall through to the entitlement label.
  if (vm.view === 'invalid' && item.status === 'disabled') return <span className="is-lost">安全禁用</span>;
  if (vm.view === 'invalid' && item.status === 'offline') return <span className="is-lost">已下架</span>;
  // Shown in the time zone of the browser. Without an end there is no tooltip at all.
  const until = expires_at ? `到期时间：${new Date(expires_at).toLocaleString('zh-CN')}` : undefined;
  return (
    <span className="zr-decoration-right">
      <b className={vm.view === 'invalid' ? 'is-lost' : undefined} title={until}>
        {decorationEntitlementLabel(item)}
      </b>
      {vm.view === 'bag' && vm.terms.some((sku) => vm.canRedeem(sku)) && <em>可续期</em>}
    </span>
  );
}

function Terms({ vm }: { vm: DecorationCentreVM }) {
  const { terms, chosenSku, quotingSku, selected, isBusy } = vm;
  const { entitlement } = selected ?? {};
  // This only picks the tooltip that explains a permanent term. Whether the term can be pressed is
  // decided by canRedeem alone.
  const isTimed = !!entitlement?.expires_at && entitlement.state !== 'revoked';
  // A single term leaves its price to the Price line above; with several, each button has to carry
  // its own.
  const shown = (sku: DecorationSku) =>
    termLabel(sku) + (terms.length > 1 ? ` · ${displayAmount(sku.price_cv)} CV币` : '');
  // A 30 day term at 100 coins for an item with an entitlement is named "30天 · 100 CV币（续期）". If
  // the visible text isn't part of that name, it is added at the end.
  const label = (sku: DecorationSku) => {
    const time = sku.kind === 'permanent' ? '永久' : `${sku.duration_days}天`;
    const renewal = selected?.entitlement && sku.kind === 'duration' ? '（续期）' : '';
    const name = `${time} · ${sku.price_cv} CV币${renewal}`;
    // Whoever speaks to the page says what stands on the button.
    return name.includes(shown(sku)) ? name : `${name}，${shown(sku)}`;
  };
  // While one price is being asked for, quotingSku locks all the terms, not just the pressed one.
  // The tick follows the choice and not the quote, so it remains after a reload has dropped the
  // price.
  return (
    <div className="zr-decoration-terms">
      {terms.map((sku) => (
        <button
          key={sku.sku_id}
          type="button"
          className="zr-decoration-term"
          aria-label={label(sku)}
          aria-pressed={sku.sku_id === chosenSku}
          title={isTimed && sku.kind === 'permanent' ? '限时权益只能按天数续期' : undefined}
          disabled={isBusy || !!quotingSku || !vm.canRedeem(sku)}
          onClick={() => vm.askPrice(sku)}
        >
          {shown(sku)}
          {sku.sku_id === quotingSku && <Capsules />}
          {sku.sku_id === chosenSku && !quotingSku && <Icon name="check" size={16} />}
        </button>
      ))}
    </div>
  );
}

/**
 * The notes are independent of each other: a permanent item that has been disabled shows two of
 * them.
 */
function Notes({ item }: { item: DecorationItem }) {
  return (
    <>
      {ownsForGood(item) && <p>永久权益已拥有，不能重复兑换。</p>}
      {item.entitlement?.state === 'revoked' && <p>权益已撤销，不能兑换、续期或佩戴。</p>}
      {item.status === 'disabled' && <p>该商品已安全禁用，外观恢复默认；权益和原订单保留。</p>}
    </>
  );
}

/** The main one stands at the right. */
function Actions({ vm, item }: { vm: DecorationCentreVM; item: DecorationItem }) {
  // nextTerm is undefined when nothing can be redeemed, and also when the chosen term no longer
  // can; the button is then disabled rather than asking for another term's price.
  const { view, quote, canWear, equipped, nextTerm } = vm;
  const isWaiting = vm.isBusy || !!vm.quotingSku;
  // Keeps a single primary button. In the bag wearing is primary and renewing is plain, until a
  // quote arrives and confirming takes over; in the invalid view the disabled wear button is the
  // primary one.
  const wearIsMain = view === 'bag' && !quote && canWear;
  return (
    <>
      {!quote && !ownsForGood(item) && (
        <Button
          size="large"
          type={wearIsMain || view === 'invalid' ? 'default' : 'primary'}
          disabled={isWaiting || !nextTerm}
          onClick={() => nextTerm && vm.askPrice(nextTerm)}
        >
          {item.entitlement ? '续期装扮' : '立即兑换'}
        </Button>
      )}
      {canWear && (
        <Button
          size="large"
          type={wearIsMain ? 'primary' : 'default'}
          disabled={isWaiting || !equipped}
          onClick={() => vm.toggleWorn()}
        >
          {vm.isWearingSelected ? '取消佩戴' : '立即使用'}
        </Button>
      )}
      {view === 'invalid' && (
        <Button size="large" type="primary" disabled title="装扮已失效，不能使用">
          立即使用
        </Button>
      )}
      {quote && (
        <Button
          size="large"
          type="primary"
          // Not disabled, or the dialog that tells the outcome couldn't give the focus back.
          loading={isWaiting && { delay: 200 }}
          // It takes the place of the button that asks for the price: a double click there must not pay.
          onClick={({ detail }) => detail < 2 && vm.confirm()}
        >
          确认兑换 {quote.price_cv} CV币
        </Button>
      )}
    </>
  );
}
