/*
 * Lists the account's bills in a dialog, twenty at a time. The view model loads the first page
 * when it mounts and adds a further page for each press of the button. Its read object holds the
 * loading and error state and notifies the view, which draws the list, the failure or the empty
 * text from it.
 */
import { Button } from 'antd';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { LatestRead } from '../../base/Service/LatestRead';
import { Provider, ProviderListener } from '../../base/Service/Provider';
import { displayAmount } from '../../base/Utils/money';
import type { WalletApiClient } from '../api/WalletApiClient';
import { billEntryLabel, formatBillDate } from '../model/labels';
import type { WalletBill } from '../model/records';
import { CoinIcon } from './CoinIcon';
import { WalletDialog } from './WalletDialog';

const PAGE = 20;

/**
 * Holds the pages read so far together with the place where the next one begins.
 */
class BillsVM extends ProviderListener {
  bills: WalletBill[] = [];
  hasMore = false;
  readonly reading = new LatestRead(() => this.notifyListener());
  /**
   * Undefined until the first reply, which asks for the newest request's starting page. It moves
   * on with a successful reply, so a retry after a failure asks for the same page again.
   */
  private cursor?: string;

  constructor(private readonly repository: WalletApiClient) {
    super();
  }

  override didMount(): void {
    this.load();
  }

  override didUnMount(): void {
    // Drops the read on its way, since the view that wanted it is gone.
    this.reading.drop();
  }

  /** The next page, also after it has failed. */
  readonly load = () =>
    this.reading.run(
      () => this.repository.listBills({ cursor: this.cursor, limit: PAGE }),
      ({ items, next_cursor, has_more }) => {
        // Added behind the earlier pages, so the service's order is kept.
        this.bills = [...this.bills, ...items];
        this.cursor = next_cursor;
        // Without a cursor the next call would start from the first page again and list the same
        // bills twice, so has_more alone isn't enough.
        this.hasMore = has_more && !!next_cursor;
      },
      '钱包数据加载失败',
    );
}

interface BillsDialogProps {
  open: boolean;
  repository: WalletApiClient;
  onClose: () => void;
}

/** Where the coins came from and went. */
export function BillsDialog({ open, repository, onClose }: BillsDialogProps) {
  return (
    <WalletDialog open={open} title="账单明细" onClose={onClose}>
      <Provider create={() => new BillsVM(repository)} render={(vm) => <Bills vm={vm} />} />
    </WalletDialog>
  );
}

/**
 * A failure takes the place of the list, but the bills stay in the view model and come back once a
 * retry clears the error.
 */
function Bills({ vm: { bills, hasMore, reading, load } }: { vm: BillsVM }) {
  const { loading, error } = reading;
  return (
    // Else the Tab key would find nothing in the dialog, and lead out of it.
    // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys scroll it
    <section className="zr-wallet-bills" aria-label="账单" tabIndex={0}>
      {error ? (
        <Failed message={error} onRetry={load} retryText="重新加载" />
      ) : (
        <ul>
          {bills.map(({ ledger_no, entry_type, created_at, amount }) => (
            <li key={ledger_no} className="zr-wallet-row">
              <span>
                {billEntryLabel(entry_type)}
                <time dateTime={created_at}>{formatBillDate(created_at)}</time>
              </span>
              <strong>
                <CoinIcon size={16} />
                {displayAmount(amount)}
              </strong>
            </li>
          ))}
        </ul>
      )}
      {loading && <Loading text="加载中…" />}
      {!loading && !error && bills.length === 0 && <Empty text="暂无账单" />}
      {!loading && hasMore && <Button onClick={load}>加载更多</Button>}
    </section>
  );
}
