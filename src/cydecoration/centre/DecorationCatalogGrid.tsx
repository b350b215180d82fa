/*
 * Shows decorations as a grid of cards, each with one button that selects the item and another
 * that opens its preview. The grid holds no state: what is selected, worn or locked comes in as
 * props, and clicks go back through the callbacks. A status line under each name turns the item's
 * state, the user's entitlement and its prices into one short label.
 */
import { Icon } from '../../base/Components/Look/Icon';
import { displayAmount } from '../../base/Utils/money';
import { CoinIcon } from '../../cywallet/views/CoinIcon';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationItem } from '../api/records';
import type { CentreView } from './DecorationCentreVM';
import { DecorationItemImage } from './DecorationItemImage';
import { decorationEntitlementLabel } from './labels';
import './catalogGrid.css';

interface GridProps {
  items: DecorationItem[];
  selectedID?: string;
  equippedItemID?: string;
  view: CentreView;
  /**
   * Locks both buttons of every card.
   */
  disabled: boolean;
  repository: DecorationApiClient;
  onSelect: (item: DecorationItem) => void;
  onPreview: (item: DecorationItem) => void;
}

export function DecorationCatalogGrid(props: GridProps) {
  const { items, selectedID, equippedItemID, view, disabled, repository, onSelect, onPreview } = props;
  return (
    <ul className="zr-decoration-grid">
      {items.map((item) => (
        <li key={item.item_id} className="zr-decoration-card">
          <button
            type="button"
            className="zr-decoration-select"
            aria-pressed={item.item_id === selectedID}
            disabled={disabled}
            onClick={() => onSelect(item)}
          >
            {item.item_id === equippedItemID && <em>使用中</em>}
            <DecorationItemImage
              className="zr-decoration-cover"
              item={item}
              purpose="cover"
              repository={repository}
            />
            <strong>{item.name}</strong>
            <Status item={item} view={view} />
          </button>
          <button
            type="button"
            className="zr-decoration-preview"
            aria-label={`预览${item.name}`}
            disabled={disabled}
            onClick={() => onPreview(item)}
          >
            <Icon name="expand" size={16} />
          </button>
        </li>
      ))}
    </ul>
  );
}

function Status({ item, view }: { item: DecorationItem; view: CentreView }) {
  const { status, entitlement, skus } = item;
  // The order matters, as the first match wins: a disabled item says so even if the user owns it,
  // and a revoked entitlement hides the price.
  if (status === 'disabled') return <span className="is-lost">安全禁用 · 默认展示</span>;
  if (entitlement?.state === 'revoked') return <span className="is-lost">权益已撤销</span>;
  // Under 'all' an owned item still shows its price. The other views show what has become of the
  // entitlement.
  if (view !== 'all' && entitlement) {
    const label = decorationEntitlementLabel(item);
    // Compares with the label's own wording, so a change to that text in the labels must be made
    // here too.
    return <span className={label === '已过期' ? 'is-lost' : undefined}>{label}</span>;
  }
  // Disabled skus don't count. With one disabled and two enabled, the first enabled one gives the
  // price and the second adds 起.
  const [first, ...more] = skus.filter(({ enabled }) => enabled);
  if (!first) return <span>暂未开放</span>;
  // Amounts are strings, and only exactly '0.00' counts as free.
  if (first.price_cv === '0.00') return <span>免费</span>;
  return (
    <span className="zr-decoration-price">
      <CoinIcon size={15} />
      <b>{displayAmount(first.price_cv)}</b>
      <i> CV币</i>
      {more.length > 0 && '起'}
    </span>
  );
}
