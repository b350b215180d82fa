/*
 * Draws a grid of people and a last cell with a plus for adding one. It keeps no state: a minus
 * runs its item's own `onAction`, the last cell runs `onAdd`, and the grid changes when the caller
 * passes other `items`.
 */
import { SmallTable, SmallTableCell, SmallTableIcon } from './SmallTable';

export interface SmallTableEditItem {
  /**
   * Serves as the React key, so it must be unique within `items`; names may repeat.
   */
  id: string;
  /** Image address. */
  icon: string;
  name: string;
  /** Shows the minus that takes the item away. */
  showAction?: boolean;
  /**
   * Without it a minus still shows if `showAction` is set, but pressing it does nothing.
   */
  onAction?: () => void;
}

export interface SmallTableEditProps {
  items: SmallTableEditItem[];
  onAdd?: () => void;
  addTitle?: string;
}

/** A grid of people, ended by a cell that adds one. */
export function SmallTableEdit({ items, onAdd, addTitle = '添加' }: SmallTableEditProps) {
  return (
    <SmallTable>
      {items.map(({ id, icon, name, showAction, onAction }) => (
        <SmallTableCell
          key={id}
          title={name}
          face={<img src={icon} alt="" data-avatar="person" />}
          name={name}
        >
          {showAction && (
            <button
              type="button"
              className="zr-smalltable-remove"
              aria-label={`移除${name}`}
              onClick={() => onAction?.()}
            />
          )}
        </SmallTableCell>
      ))}
      <SmallTableCell face={<SmallTableIcon icon="plus" />} name={addTitle} onClick={() => onAdd?.()} />
    </SmallTable>
  );
}
