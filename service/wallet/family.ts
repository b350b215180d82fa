/*
 * Ties the wallet together as a family: its routes, its sample entries and, as errands, the orders
 * still waiting for payment. Paying an order marks its row and adds the coins to the ledger, from
 * which the balance is summed; letting it fail changes only the status.
 */
import { displayAmount, formatMoneyHundredths } from '../../src/base/Utils/money.ts';
import type { Family } from '../Family.ts';
import type { Errand } from '../http/Errands.ts';
import type { Service } from '../Service.ts';
import { walletRoutes } from './routes.ts';
import { addToLedger, type Order, walletRows } from './rows.ts';
import { addCoins } from './samples.ts';

const yuan = (hundredths: number) => displayAmount(formatMoneyHundredths(hundredths));

/** Stands in for the payment app: each order that waits can be paid, or fail. */
function openOrders(service: Service): Errand[] {
  const { store, clock } = service;
  const { orders } = walletRows(store);
  // An order that ran out of time keeps `created` in its row, so the clock has to be asked too.
  const isOpen = ({ status, expires_at }: Order) => status === 'created' && clock.now() < expires_at;
  return [...orders.values()].filter(isOpen).map(({ no, uid, price, discount, coins }) => ({
    id: no,
    text: `${store.users.get(uid)?.name}：¥${yuan(price - discount)}，${yuan(coins)} CV币`,
    actions: {
      支付: () => {
        orders.patch(no, { status: 'paid' });
        addToLedger(service, { uid, type: 'recharge', amount: coins });
      },
      支付失败: () => {
        orders.patch(no, { status: 'failed' });
      },
    },
  }));
}

export const wallet: Family = {
  name: 'wallet',
  routes: [walletRoutes],
  samples: addCoins,
  errands: { title: '支付充值订单', open: openOrders },
};
