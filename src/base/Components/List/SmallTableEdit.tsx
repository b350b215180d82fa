import { Icon } from '../Look/Icon';
import './smallTable.css';

export interface SmallTableEditItem {
  id: string;
  /** Image address. */
  icon: string;
  name: string;
  /** Shows the minus that takes the item away. */
  showAction?: boolean;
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
    <div className="zr-smalltable">
      {items.map((item) => (
        <div key={item.id} className="zr-smalltable-cell" title={item.name}>
          <img src={item.icon} alt="" data-avatar="person" />
          <span className="zr-smalltable-name">{item.name}</span>
          {item.showAction ? (
            <button
              type="button"
              className="zr-smalltable-remove"
              aria-label={`移除${item.name}`}
              onClick={() => item.onAction?.()}
            />
          ) : null}
        </div>
      ))}
      <button type="button" className="zr-smalltable-cell" onClick={() => onAdd?.()}>
        <span className="zr-smalltable-add">
          <Icon name="plus" size={20} />
        </span>
        <span className="zr-smalltable-name">{addTitle}</span>
      </button>
    </div>
  );
}
