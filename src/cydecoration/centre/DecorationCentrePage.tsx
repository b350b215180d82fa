/*
 * Builds the page of the decoration shop: category tabs, a searchable catalogue, a detail pane and
 * the dialogs for preview and purchase. One view model holds the state. The parts read from it and
 * send clicks and typing back to its methods, keeping no state of their own. Which dialog is open
 * is also decided there, so going from too few coins to a recharge is a change in the model, not
 * in these components.
 */
import { Button } from 'antd';
import { moveAlong } from '../../base/Components/ContextMenus/moveAlong';
import { Icon } from '../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { StorageService } from '../../base/Utils/StorageService';
import {
  sharedWalletApiClient,
  walletAccountStoreFor,
  walletRechargeSessionFor,
} from '../../cywallet/shared';
import { CoinPage } from '../../cywallet/views/CoinPage';
import { type DecorationApiClient, sharedDecorationApiClient } from '../api/DecorationApiClient';
import { DECORATION_CATEGORIES } from '../api/records';
import { DecorationCatalogGrid } from './DecorationCatalogGrid';
import { type CentreView, DecorationCentreVM } from './DecorationCentreVM';
import { DetailPane } from './DetailPane';
import { DecorationInsufficientCoinsDialog } from './InsufficientCoinsDialog';
import { CATEGORY_LABELS } from './labels';
import { DecorationPreviewDialog } from './PreviewDialog';
import { DecorationRechargeDialog } from './RechargeDialog';
import { DecorationRedeemSuccessDialog } from './RedeemSuccessDialog';
import { RedemptionJournal } from './RedemptionJournal';
import './decorationCentre.css';

/**
 * The first entry is the key the view model understands, the second the text on the tab.
 */
const views: [CentreView, string][] = [
  ['all', '全部'],
  ['bag', '背包'],
  ['invalid', '已失效'],
];

/** The shop of decorations, and the user's own bag. */
export function DecorationCentrePage() {
  const repository = sharedDecorationApiClient();
  const create = () => {
    // A function and not a value, so the journal can ask for the account that is logged in at that
    // moment.
    const getAccountUID = () => ZRApp.loginInfo.activeUID;
    const journal = new RedemptionJournal({ repository, getAccountUID, storage: StorageService.shared });
    return new DecorationCentreVM(repository, walletAccountStoreFor(), journal);
  };
  return <Provider create={create} render={(vm) => <Page vm={vm} repository={repository} />} />;
}

/** Stand still in the place of those to come. */
function WaitingCards() {
  return (
    <div className="zr-decoration-grid zr-late" aria-hidden="true">
      {Array.from({ length: 12 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <span key={index} className="zr-decoration-waiting" />
      ))}
    </div>
  );
}

interface PageProps {
  vm: DecorationCentreVM;
  repository: DecorationApiClient;
}

function Page({ vm, repository }: PageProps) {
  // Choosing a category passes no view, whereas the view tabs further down pass the current
  // category along with theirs.
  const tabs = (
    <Tabs
      look="tab"
      label="装扮分类"
      entries={DECORATION_CATEGORIES.map((category) => [category, CATEGORY_LABELS[category]] as const)}
      chosen={vm.category}
      disabled={vm.isBusy}
      onChoose={(category) => vm.show(category)}
    />
  );
  return (
    <CoinPage title="装扮中心" tabs={tabs}>
      <Catalogue vm={vm} repository={repository} />
      <DetailPane vm={vm} repository={repository} />
      <Dialogs vm={vm} repository={repository} />
    </CoinPage>
  );
}

interface TabsProps<Key> {
  /**
   * Also forms the class names: 'tab' gives zr-decoration-tabs for the row and zr-decoration-tab
   * for each button.
   */
  look: 'tab' | 'view';
  label: string;
  entries: readonly (readonly [Key, string])[];
  /**
   * Must be one of the keys in entries. Otherwise every button gets a tabIndex of -1 and the Tab
   * key can't reach the row.
   */
  chosen: Key;
  disabled: boolean;
  onChoose: (key: Key) => void;
}

/** One stop for the Tab key; arrow keys lead to the others. */
function Tabs<Key extends string>({ look, label, entries, chosen, disabled, onChoose }: TabsProps<Key>) {
  return (
    <div className={`zr-decoration-${look}s`} role="tablist" aria-label={label} onKeyDown={moveAlong}>
      {entries.map(([key, text]) => (
        <button
          key={key}
          type="button"
          className={`zr-decoration-${look}`}
          role="tab"
          aria-selected={key === chosen}
          tabIndex={key === chosen ? 0 : -1}
          disabled={disabled}
          onClick={() => onChoose(key)}
        >
          {text}
        </button>
      ))}
    </div>
  );
}

/**
 * Typing is passed on together with whether an input method is still composing, and the end of
 * composition sends the finished text once more. Without that flag, half-typed pinyin would look
 * like a finished keyword. An error of the list offers a retry only while there is no list, but an
 * error about what is worn always does.
 */
function Catalogue({ vm, repository }: PageProps) {
  const { isBusy, list, wearing, items, message } = vm;
  // Loading blocks the retries and the button for more, but not the cards or the tabs, which are
  // locked only while the model is busy.
  const isWaiting = isBusy || list.loading;
  return (
    <div className="zr-decoration-catalogue">
      <div className="zr-decoration-bar">
        <Tabs
          look="view"
          label="装扮范围"
          entries={views}
          chosen={vm.view}
          disabled={isBusy}
          onChoose={(view) => vm.show(vm.category, view)}
        />
        <label className="zr-decoration-search">
          <input
            type="search"
            placeholder="搜索装扮名称"
            aria-label="搜索装扮名称"
            value={vm.keyword}
            disabled={isBusy}
            onChange={({ target, nativeEvent }) =>
              vm.search(target.value, (nativeEvent as InputEvent).isComposing)
            }
            onCompositionEnd={({ currentTarget }) => vm.search(currentTarget.value)}
          />
          <Icon name="search" size={16} />
        </label>
      </div>
      {message && <Notice text={message} />}
      {list.error && (
        <Notice text={list.error} disabled={isWaiting} onRetry={vm.hasNoList ? vm.reload : undefined} />
      )}
      {wearing.error && <Notice text={wearing.error} disabled={isWaiting} onRetry={vm.reload} />}
      <div className="zr-decoration-shelf">
        <DecorationCatalogGrid
          items={items}
          selectedID={vm.selected?.item_id}
          equippedItemID={vm.wornItemID}
          view={vm.view}
          disabled={isBusy}
          repository={repository}
          onSelect={(item) => vm.select(item)}
          onPreview={(item) => {
            // Selecting comes first, because the preview dialog shows the selected item and isn't
            // drawn without one.
            vm.select(item);
            vm.open('preview');
          }}
        />
        {list.loading && items.length === 0 && <WaitingCards />}
        {list.loading && !vm.isReloading && <Loading text="正在加载装扮…" />}
        {!list.loading && items.length === 0 && !list.error && <Empty text="暂无装扮" />}
        {vm.nextCursor && (
          <Button className="zr-decoration-more" disabled={isWaiting} onClick={() => vm.loadMore()}>
            加载更多
          </Button>
        )}
      </div>
    </div>
  );
}

function Notice({ text, disabled, onRetry }: { text: string; disabled?: boolean; onRetry?: () => void }) {
  // Without onRetry this is a plain message, as for the general one above the errors.
  return (
    <div className="zr-decoration-notice">
      <Failed inline message={text} disabled={disabled} onRetry={onRetry} />
    </div>
  );
}

/**
 * At most one dialog is drawn. A preview without a selected item, or a success without a
 * redemption, falls through to null instead of opening an empty dialog.
 */
function Dialogs({ vm, repository }: PageProps) {
  const { dialog, selected, redemption } = vm;
  const walletRepository = sharedWalletApiClient();
  const onClose = () => vm.closeDialog();
  if (dialog === 'preview' && selected) {
    return <DecorationPreviewDialog item={selected} repository={repository} onClose={onClose} />;
  }
  if (dialog === 'success' && redemption) {
    return (
      <DecorationRedeemSuccessDialog
        item={vm.successItem}
        result={redemption}
        repository={repository}
        busy={vm.isBusy}
        onClose={onClose}
        onUse={() => vm.wearRedeemed()}
      />
    );
  }
  // Choosing a tier here hands it to the model, and the recharge dialog below reads it back as
  // rechargeTier.
  if (dialog === 'insufficient') {
    return (
      <DecorationInsufficientCoinsDialog
        balance={vm.balance}
        walletRepository={walletRepository}
        onCancel={onClose}
        onRecharge={(tier) => vm.recharge(tier)}
      />
    );
  }
  // The wallet overview is a snapshot taken when this is drawn. After payment the model carries on
  // through finishRecharge.
  if (dialog === 'recharge') {
    return (
      <DecorationRechargeDialog
        session={walletRechargeSessionFor()}
        walletRepository={walletRepository}
        overview={walletAccountStoreFor().getSnapshot()}
        selectedTier={vm.rechargeTier}
        onClose={onClose}
        onPaid={() => vm.finishRecharge()}
      />
    );
  }
  return null;
}
