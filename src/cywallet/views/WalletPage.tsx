/*
 * Draws the wallet: balance, tiers, notes, the confirming pane, the bills and the question about
 * the agreement. WalletPage hands Provider a factory for the view model, and Page renders from
 * that model's fields. Presses go to its methods, and what they change comes back through its
 * notifications. Only whether the bills are open is kept here.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { ConfirmDialog } from '../../base/Components/Look/ConfirmDialog';
import { Icon } from '../../base/Components/Look/Icon';
import { Failed, Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import type { WalletApiClient } from '../api/WalletApiClient';
import { sharedWalletApiClient, walletAccountStoreFor, walletRechargeSessionFor } from '../shared';
import { AgreementLink } from './AgreementLink';
import { BalanceBanner } from './BalanceBanner';
import { BillsDialog } from './BillsDialog';
import { CoinPage } from './CoinPage';
import { ConfirmPane } from './ConfirmPane';
import { TierGrid } from './TierGrid';
import { WalletPageVM } from './WalletPageVM';
import './walletPage.css';

/** Coins: how many there are, how to get more, and where they went. */
export function WalletPage({ repository = sharedWalletApiClient() }: { repository?: WalletApiClient }) {
  // The lookups of the store and the session get the same repository as the view model, so a
  // client passed in reaches all three.
  const create = () =>
    new WalletPageVM(repository, walletAccountStoreFor(repository), walletRechargeSessionFor(repository));
  return <Provider create={create} render={(vm) => <Page vm={vm} repository={repository} />} />;
}

function Page({ vm, repository }: { vm: WalletPageVM; repository: WalletApiClient }) {
  // An error wins over data loaded earlier: isReady is false while reading.error is set, so the
  // retry message replaces the tiers even if both overview and tiers hold values.
  const { overview, tiers, reading, waiting } = vm;
  const [billsOpen, setBillsOpen] = useState(false);
  // The question needs a waiting choice and an agreement to link to. The tile is already marked by
  // then, because choose sets the selection first; declining clears only the waiting, so the mark
  // stays and nothing is ordered.
  const { agreement } = overview ?? {};
  return (
    <CoinPage title="我的钱包">
      <div className="zr-wallet-content">
        {reading.error && <Failed message={reading.error} onRetry={vm.load} retryText="重新加载" />}
        {!reading.error && !vm.isReady && <Loading text="正在加载钱包…" />}
        {vm.isReady && overview && tiers && (
          <>
            <BalanceBanner balance={overview.balance} />
            <section className="zr-wallet-card" aria-labelledby="zr-wallet-tiers">
              <div className="zr-wallet-card-head">
                <h2 id="zr-wallet-tiers">选择充值金额</h2>
                <span>1元 = 10枚 CV币</span>
                <Button icon={<Icon name="bill" size={16} />} onClick={() => setBillsOpen(true)}>
                  账单明细
                </Button>
              </div>
              <TierGrid tiers={tiers} selection={vm.selection} onChoose={(choice) => vm.choose(choice)} />
            </section>
            <section className="zr-wallet-notes">
              <h2>充值须知</h2>
              <p>1、充值前请确认您已满18岁；</p>
              <p>2、刷单、代充均为骗局；</p>
              <p>3、不支持转赠、提现和兑换现金；</p>
            </section>
          </>
        )}
      </div>
      <ConfirmPane vm={vm} />
      <BillsDialog open={billsOpen} repository={repository} onClose={() => setBillsOpen(false)} />
      <ConfirmDialog
        open={!!waiting && !!agreement}
        label="请阅读并同意协议"
        icon="bill"
        width={360}
        okText="同意并继续"
        maskCancels
        onOk={() => vm.agree()}
        onCancel={() => vm.decline()}
      >
        请阅读并同意一下协议
        <br />
        <AgreementLink url={agreement?.url} />
      </ConfirmDialog>
    </CoinPage>
  );
}
