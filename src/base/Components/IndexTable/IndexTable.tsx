/*
 * Shows items under their letters with a search field above, and reports what is clicked. The
 * state holds the index of the items that match the search and, apart from it, the choice, so a
 * search changes the rows but not what is chosen. Clicks on rows and removals in the search field
 * both go through choose, which toggles an item and hands the whole new choice to onSelect.
 * Without canSelect it reports the one item and keeps no choice.
 */
import { Component } from 'react';
import { Search } from '../Form/Search';
import { PickRow } from '../List/PickRow';
import { Empty } from '../Look/States';
import { type IndexTableItem, type ItemIndex, indexItems, searchItems } from './itemIndex';
import './indexTable.css';

export interface IndexTableProps {
  /** Read at the start and on each search: a caller that changes the list makes a new picker. */
  items: IndexTableItem[];
  /** Several can be chosen, with check marks; otherwise a click reports its item at once. */
  canSelect?: boolean;
  onSelect?: (items: IndexTableItem[]) => void;
  /** Ids that can't be chosen. */
  disableSelectList?: string[];
}

export interface IndexTableState extends ItemIndex {
  /** The newest choice first. */
  selectedList: IndexTableItem[];
}

/** A picker of people or groups, indexed by letter. */
export class IndexTable extends Component<IndexTableProps, IndexTableState> {
  override state: IndexTableState = { ...indexItems(this.props.items), selectedList: [] };

  getSelectedUsers(): IndexTableItem[] {
    return this.state.selectedList;
  }

  /**
   * Searches the full items, not the rows now shown, so a shorter text brings rows back and an
   * empty one matches everything. setState merges, which leaves selectedList alone.
   */
  private readonly search = (text: string) => {
    this.setState(indexItems(searchItems(this.props.items, text)));
  };

  private readonly choose = (item: IndexTableItem) => {
    const { canSelect, disableSelectList, onSelect } = this.props;
    if (!canSelect) {
      onSelect?.([item]);
      return;
    }
    // Also holds for removal: an item that is disabled after it was chosen stays in the choice.
    if (disableSelectList?.includes(item.id)) return;
    const others = this.state.selectedList.filter((one) => one.id !== item.id);
    // Equal lengths mean that the filter removed nothing, so the item is new. With [B, A],
    // choosing C gives [C, B, A]; choosing B gives [A].
    const added = others.length === this.state.selectedList.length;
    const selectedList = added ? [item, ...others] : others;
    this.setState({ selectedList });
    // Passes the local list, because this.state may still hold the old one right after setState.
    onSelect?.(selectedList);
  };

  override render() {
    const { canSelect, disableSelectList } = this.props;
    const { indexList, indexItemMap, selectedList } = this.state;
    // A single pick disables nothing, in step with choose, which returns before it looks at
    // disableSelectList.
    const disabled = new Set(canSelect ? disableSelectList : []);
    const chosen = new Set(selectedList.map((item) => item.id));
    // The field shows the oldest choice first; toReversed copies, so the state keeps its order.
    const strip = selectedList.toReversed().map((item) => ({
      key: item.id,
      name: item.name,
      avatar: item.avatar,
      onRemove: () => this.choose(item),
    }));
    return (
      <div className="zr-indextable">
        <div className="zr-indextable-search">
          <Search autoFocus placeholder="搜索" chosen={strip} onChange={this.search} />
        </div>
        <div className="zr-indextable-list">
          {indexList.length === 0 && (
            <Empty text={this.props.items.length ? '没有匹配的联系人' : '暂无可选择的联系人'} />
          )}
          {indexList.map((letter) => (
            <div key={letter} className="zr-indextable-group">
              <div className="zr-indextable-letter">{letter}</div>
              {indexItemMap.get(letter)!.map((item) => (
                <PickRow
                  key={item.id}
                  avatar={item.avatar}
                  name={item.name}
                  checked={canSelect ? chosen.has(item.id) : undefined}
                  disabled={disabled.has(item.id)}
                  onClick={() => this.choose(item)}
                />
              ))}
            </div>
          ))}
        </div>
      </div>
    );
  }
}
