/*
 * Offers the fixed tiers and, if enabled, a tile for a custom amount that turns into an input when
 * pressed. The parent owns the selection; only the text being typed and its error live here. A
 * tier is reported at once through onChoose, a typed amount only after Enter or blur has passed
 * validation. Two refs carry what the key and blur handlers must know before the next render.
 */
import { type KeyboardEvent, useRef, useState } from 'react';
import { moveAlong } from '../../base/Components/ContextMenus/moveAlong';
import { isComposing } from '../../base/Utils/isComposing';
import { displayAmount, isPositiveMoney, validateCustomRechargeAmount } from '../../base/Utils/money';
import { coinsFor, tierPrice } from '../model/prices';
import type { RechargeSKUList } from '../model/records';
import type { RechargeSelection } from '../model/selection';
import { CoinIcon } from './CoinIcon';
import './tierGrid.css';

interface TierGridProps {
  tiers: RechargeSKUList;
  selection?: RechargeSelection;
  onChoose: (selection: RechargeSelection) => void;
}

export function TierGrid({ tiers, selection, onChoose }: TierGridProps) {
  const { items, custom } = tiers;
  const range = `${displayAmount(custom.min_amount)}～${displayAmount(custom.max_amount)}`;
  /** What is being typed; undefined while the editor is closed. */
  const [typed, setTyped] = useState<string>();
  const [error, setError] = useState('');
  // Leaving the field must not take what Enter or Escape has just settled.
  const isEditing = useRef(false);
  /** A key has closed the editor, and the focus belongs to the tile that takes its place. */
  const isClosedByKey = useRef(false);
  // Undefined for text that buys nothing, such as 0.99 under a minimum of 1.00; the hint then
  // falls back to the unit.
  const coins = coinsFor(typed ?? '', custom);
  // Serves three ends: the label of the custom tile, its selected state, and the text the editor
  // reopens with.
  const amount = selection?.kind === 'custom' ? displayAmount(selection.amount) : '';

  // Text opens the editor or keeps it open, undefined closes it. As reason defaults to empty, each
  // change of the text also clears the error.
  const edit = (text: string | undefined, reason = '') => {
    isEditing.current = text !== undefined;
    setTyped(text);
    setError(reason);
  };
  const commit = () => {
    // The ref is up to date at once, while typed in this closure keeps the old text until the next
    // render. So a blur caused by closing the editor stops here and doesn't choose twice.
    if (!isEditing.current || typed === undefined) return;
    const outcome = validateCustomRechargeAmount(typed, custom.min_amount, custom.max_amount);
    // A rejected amount stays in the field beside its message, and onChoose isn't called.
    if (outcome.reason === 'format') edit(typed, '请输入正确的金额（最多两位小数）');
    else if (outcome.reason) edit(typed, `请输入 ${range} 之间的金额`);
    else {
      edit(undefined);
      onChoose({ kind: 'custom', amount: outcome.amount });
    }
  };
  const pressKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it.
    if (isComposing(event)) return;
    if (event.key === 'Enter') {
      // Else the same press would also answer the dialog that asks about the agreement.
      event.preventDefault();
      commit();
    }
    if (event.key === 'Escape') edit(undefined);
    // Must come after the keys are handled: Enter with a wrong amount leaves the editor open, so
    // this stays false.
    isClosedByKey.current = !isEditing.current;
  };
  // Runs when the tile is mounted again. After a blur the flag is false, so the focus stays where
  // the user has moved it.
  const takeFocus = (tile: HTMLElement | null) => {
    if (tile && isClosedByKey.current) tile.focus();
    isClosedByKey.current = false;
  };

  return (
    <>
      <div className="zr-wallet-tiers" role="listbox" aria-label="充值挡位" onKeyDown={moveAlong}>
        {items.map((sku) => {
          // Compared by number, since a reload brings new objects for the same tiers.
          const isSelected = selection?.kind === 'sku' && selection.sku.sku_no === sku.sku_no;
          return (
            <button
              key={sku.sku_no}
              type="button"
              role="option"
              aria-selected={isSelected}
              className="zr-wallet-tier"
              onClick={() => {
                // Also closes an editor that an error has kept open.
                edit(undefined);
                onChoose({ kind: 'sku', sku });
              }}
            >
              <strong>
                <CoinIcon size={20} />
                {displayAmount(sku.coin_amount)}
              </strong>
              <span>{tierPrice(sku)}元</span>
              {isPositiveMoney(sku.discount_amount ?? '') && (
                <em>立减{displayAmount(sku.discount_amount ?? '')}</em>
              )}
            </button>
          );
        })}
        {custom.enabled && typed === undefined && (
          <button
            ref={takeFocus}
            type="button"
            role="option"
            aria-selected={!!amount}
            className="zr-wallet-tier"
            onClick={() => edit(amount)}
          >
            <strong>{amount ? `${amount}元` : '自定义'}</strong>
            <span>充值金额单位：元</span>
          </button>
        )}
        {custom.enabled && typed !== undefined && (
          <label className={`zr-wallet-tier is-editing${error ? ' is-wrong' : ''}`}>
            <input
              // biome-ignore lint/a11y/noAutofocus: the press on the tile asked for it
              autoFocus
              inputMode="decimal"
              aria-label="自定义充值金额"
              aria-invalid={!!error}
              placeholder={range}
              value={typed}
              onChange={(event) => edit(event.target.value)}
              onKeyDown={pressKey}
              onBlur={commit}
            />
            <span>{coins ? `可得 ${coins} 枚 CV币` : '充值金额单位：元'}</span>
          </label>
        )}
      </div>
      {error && (
        <p ref={bringIntoSight} className="zr-wallet-tier-error" role="alert">
          {error}
        </p>
      )}
    </>
  );
}

/** In a low window it would stand below the edge. */
const bringIntoSight = (error: HTMLElement | null) => error?.scrollIntoView({ block: 'nearest' });
