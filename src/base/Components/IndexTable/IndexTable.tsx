import { Component, createRef } from 'react';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Checkbox } from '../Form/Checkbox';
import { Search } from '../Form/Search';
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
  private strip = createRef<HTMLDivElement>();

  getSelectedUsers(): IndexTableItem[] {
    return this.state.selectedList;
  }

  private readonly search = (text: string) => {
    this.setState(indexItems(searchItems(this.props.items, text)));
  };

  private readonly choose = (item: IndexTableItem) => {
    const { canSelect, disableSelectList, onSelect } = this.props;
    if (!canSelect) {
      onSelect?.([item]);
      return;
    }
    if (disableSelectList?.includes(item.id)) return;
    const others = this.state.selectedList.filter((one) => one.id !== item.id);
    const added = others.length === this.state.selectedList.length;
    const selectedList = added ? [item, ...others] : others;
    this.setState({ selectedList }, () => this.strip.current?.scrollTo({ left: 0 }));
    onSelect?.(selectedList);
  };

  override render() {
    const { canSelect, disableSelectList } = this.props;
    const { indexList, indexItemMap, selectedList } = this.state;
    const disabled = new Set(canSelect ? disableSelectList : []);
    const chosen = new Set(selectedList.map((item) => item.id));
    return (
      <div className="zr-indextable">
        {selectedList.length > 0 ? (
          <div className="zr-indextable-selected" ref={this.strip}>
            {selectedList.map((item) => (
              <button
                key={item.id}
                type="button"
                title={item.name}
                aria-label={`移除${item.name}`}
                onClick={() => this.choose(item)}
              >
                <ZRAvatar src={item.avatar} />
              </button>
            ))}
          </div>
        ) : null}
        <div className="zr-indextable-search">
          <Search placeholder="搜索" onChange={this.search} />
        </div>
        <div className="zr-indextable-list">
          {indexList.map((letter) => (
            <div key={letter} className="zr-indextable-group">
              <div className="zr-indextable-letter">{letter}</div>
              {indexItemMap.get(letter)!.map((item) => (
                <button
                  key={item.id}
                  type="button"
                  className="zr-indextable-item"
                  disabled={disabled.has(item.id)}
                  aria-pressed={canSelect ? chosen.has(item.id) : undefined}
                  onClick={() => this.choose(item)}
                >
                  {canSelect ? <Checkbox checked={chosen.has(item.id) || disabled.has(item.id)} /> : null}
                  <ZRAvatar src={item.avatar} />
                  <span className="zr-indextable-name">{item.name}</span>
                </button>
              ))}
            </div>
          ))}
        </div>
      </div>
    );
  }
}
