/*
 * Lets a user pick several members in two columns, while the caller holds the choice and the
 * keyword. `HallDualMemberPicker` first drops repeated and empty ids from both lists, then hands
 * them to `Available`, which filters by the keyword and draws the left column. A press on an entry
 * travels through `toggle` to `onToggle`, a press on a cross in the right column to `onRemove`;
 * both only report an id, so nothing changes until the caller passes new `selectedIDs`.
 * `pickerItemName` gives both columns the same name for an item.
 */
import { Button } from 'antd';
import { memo, type ReactNode, useCallback, useRef } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { groupMembersByInitial, isMemberFound } from '../runtime/members';
import { HallSearchField } from './HallSearchField';
import { moveInEntries } from './moveInEntries';
import './hallDualMemberPicker.css';

/**
 * One member on offer. `id` is what `selectedIDs` and the callbacks speak of; `uid` serves the
 * avatar and stands in for a blank name.
 */
export interface HallMemberPickerItem {
  id: string;
  /** May be empty: then the avatar is an initial. */
  uid: string;
  name: string;
  ownName?: string;
  avatar?: string;
  /**
   * Bars choosing on the left only; the cross on the right has its own `removeDisabled`, so a
   * barred member who is already chosen can still be taken out.
   */
  disabled?: boolean;
  disabledReason?: string;
  removeDisabled?: boolean;
}

export interface HallPickerAction {
  label: string;
  ariaLabel?: string;
  disabled?: boolean;
  onClick: () => void;
}

export interface HallDualMemberPickerProps {
  /**
   * Shown in this order on the left. Of items with the same id the first one counts, and an item
   * with an empty id is left out.
   */
  items: HallMemberPickerItem[];
  /** Choice and keyword belong to the caller. */
  selectedIDs: string[];
  keyword: string;
  onKeywordChange: (keyword: string) => void;
  onToggle: (id: string) => void;
  onRemove: (id: string) => void;
  primaryAction: HallPickerAction;
  /** With `selectionControl` a checkbox, such as "all". */
  secondaryAction: HallPickerAction & { selectionControl?: boolean; selected?: boolean };
  /**
   * Stops the whole picker: search, entries, crosses, reloading and both buttons.
   */
  disabled?: boolean;
  /**
   * Replaces the list on the left only; search, the chosen members and both buttons go on working
   * unless `disabled` is set, too.
   */
  loading?: boolean;
  error?: string;
  onReload?: () => void;
  className?: string;
  searchAriaLabel?: string;
  searchPlaceholder?: string;
  /**
   * Null or an empty string leaves the line out; undefined gives the default text.
   */
  modeLabel?: ReactNode;
  selectedTitle?: string;
  loadingText?: string;
  emptyText?: string;
  noMatchText?: string;
  selectedEmptyText?: string;
  reloadLabel?: string;
  selectionAriaLabel?: string;
  /**
   * Gets the number of items that match the keyword and the number of all items, repeated ones not
   * counted. Not called with `groupByInitial`, which has no title line.
   */
  renderAvailableTitle?: (visibleCount: number, totalCount: number) => ReactNode;
  renderSelectedCount?: (count: number) => ReactNode;
  getToggleAriaLabel?: (item: HallMemberPickerItem, selected: boolean) => string;
  getRemoveAriaLabel?: (item: HallMemberPickerItem) => string;
  groupByInitial?: boolean;
}

/** Chooses members: those to choose from on the left, the chosen ones on the right. */
export function HallDualMemberPicker(props: HallDualMemberPickerProps) {
  const { selectedIDs, keyword, primaryAction, secondaryAction, disabled = false, loading = false } = props;
  const { selectedTitle = '群成员', selectedEmptyText = '尚未选择群成员' } = props;
  const { searchAriaLabel = '搜索群成员', searchPlaceholder = '搜索名称', modeLabel = '多选' } = props;
  const { renderSelectedCount = (count: number) => `已选${count}位` } = props;
  const { getRemoveAriaLabel = (item) => `移除群成员 ${pickerItemName(item)}` } = props;
  // A Map keeps the order of insertion, so its values can serve as the list on the left while the
  // right column looks up items by id.
  const known = new Map(firstOfEach(props.items, ({ id }) => id).map((item) => [item.id, item]));
  // Everything on the right, the count too, comes from this cleaned list: ['a', '', 'a', 'b']
  // gives two rows and 已选2位. It also keeps the React keys of the rows unique.
  const chosen = firstOfEach(selectedIDs, (id) => id);
  // Read apart from the other props because its default needs the length of `chosen`.
  const { selectionAriaLabel = `已选择 ${chosen.length} 位群成员` } = props;
  const { selectionControl, selected: allSelected = false } = secondaryAction;

  return (
    <div className={`zr-hall-dual-picker ${props.className ?? ''}`} aria-busy={loading}>
      <div className="zr-hall-dual-picker-available">
        <HallSearchField
          value={keyword}
          label={searchAriaLabel}
          placeholder={searchPlaceholder}
          disabled={disabled}
          onChange={props.onKeywordChange}
        />
        {modeLabel !== null && modeLabel !== '' && (
          <div className="zr-hall-dual-picker-mode">{modeLabel}</div>
        )}
        <Available {...props} known={[...known.values()]} chosen={new Set(chosen)} />
      </div>
      <section className="zr-hall-dual-picker-selection" aria-label={selectionAriaLabel}>
        <h3>
          {selectedTitle}
          <span>{renderSelectedCount(chosen.length)}</span>
        </h3>
        <ul>
          {chosen.map((id) => {
            // A chosen id may have no item, for instance while the items are still loading. It
            // keeps a row, named by the id itself, so that it stays counted and can be removed.
            const item = known.get(id) ?? { id, uid: '', name: '' };
            return (
              <li key={id} className={known.has(id) ? '' : 'is-unavailable'}>
                <PickerAvatar uid={item.uid} name={pickerItemName(item)} />
                <span className="zr-hall-dual-picker-name">{pickerItemName(item)}</span>
                <IconButton
                  icon="close"
                  small
                  label={getRemoveAriaLabel(item)}
                  title={item.disabledReason}
                  disabled={disabled || item.removeDisabled}
                  onClick={() => props.onRemove(id)}
                />
              </li>
            );
          })}
          {chosen.length === 0 && <li className="zr-hall-dual-picker-hint">{selectedEmptyText}</li>}
        </ul>
        <footer>
          <Button
            aria-label={secondaryAction.ariaLabel}
            aria-pressed={selectionControl ? allSelected : undefined}
            disabled={disabled || secondaryAction.disabled}
            icon={selectionControl && <PickerMark checked={allSelected} />}
            onClick={secondaryAction.onClick}
          >
            {secondaryAction.label}
          </Button>
          <Button
            type="primary"
            aria-label={primaryAction.ariaLabel}
            disabled={disabled || primaryAction.disabled}
            onClick={primaryAction.onClick}
          >
            {primaryAction.label}
          </Button>
        </footer>
      </section>
    </div>
  );
}

interface AvailableProps extends HallDualMemberPickerProps {
  known: HallMemberPickerItem[];
  chosen: Set<string>;
}

/**
 * Draws the left column from lists that are already free of repeated ids. Chosen members stay in
 * it, marked, so that a second press can report them again.
 */
function Available(props: AvailableProps) {
  const { known, chosen, keyword, disabled = false, groupByInitial = false } = props;
  const { loadingText = '正在加载群成员...', reloadLabel = '重新加载' } = props;
  const { emptyText = '暂无可选群成员', noMatchText = '没有匹配的群成员' } = props;
  const { renderAvailableTitle = (visible: number) => `群成员（${visible}人）` } = props;
  const { getToggleAriaLabel = (item) => `选择群成员 ${pickerItemName(item)}` } = props;
  // A keyword of blanks becomes '', which every id includes, so the whole list shows.
  const wanted = keyword.trim().toLowerCase();
  const visible = known.filter(
    (item) => isMemberFound(item, wanted) || item.id.toLowerCase().includes(wanted),
  );
  // Holds the handler of the latest render. Callers may pass a new function each time, and an
  // entry that skipped rendering must still reach the current one.
  const latest = useRef(props.onToggle);
  latest.current = props.onToggle;
  // Keeps its identity for the life of the component; a new function on each render would defeat
  // the `memo` of every `Entry`.
  const toggle = useCallback((id: string) => latest.current(id), []);
  // Passes strings, booleans and the lasting `toggle` rather than the item, since `memo` compares
  // props by identity and callers may build new item objects each time. `barred` leaves out the
  // picker's own `disabled`, so stopping the whole picker does not turn the marks of members who
  // can be chosen into barred ones.
  const entry = (item: HallMemberPickerItem) => {
    const selected = chosen.has(item.id);
    return (
      <Entry
        key={item.id}
        id={item.id}
        uid={item.uid}
        name={pickerItemName(item)}
        label={getToggleAriaLabel(item, selected)}
        title={item.disabledReason || item.uid || item.id}
        selected={selected}
        barred={!!item.disabled}
        disabled={disabled || !!item.disabled}
        onToggle={toggle}
      />
    );
  };

  let content: ReactNode;
  // Loading comes before an error, so a reload hides the old message even if the caller has not
  // cleared it. An empty error string counts as none.
  if (props.loading) {
    content = <Loading text={loadingText} />;
  } else if (props.error) {
    content = (
      <Failed message={props.error} retryText={reloadLabel} disabled={disabled} onRetry={props.onReload} />
    );
  } else {
    content = (
      <>
        {groupByInitial ? (
          groupMembersByInitial(visible, pickerItemName).map(({ key, label, items }) => (
            <div key={key} className="zr-hall-dual-picker-initial">
              <span>{label}</span>
              <div className="zr-hall-dual-picker-entries">{items.map(entry)}</div>
            </div>
          ))
        ) : (
          <div className="zr-hall-dual-picker-entries">{visible.map(entry)}</div>
        )}
        {visible.length === 0 && (
          <p className="zr-hall-dual-picker-hint" role="status">
            {wanted ? noMatchText : emptyText}
          </p>
        )}
      </>
    );
  }
  // The title stands outside `content` and so keeps its count during loading and after an error.
  // The default shows matches only: 3 of 10 gives 群成员（3人）.
  return (
    <>
      {!groupByInitial && (
        <div className="zr-hall-dual-picker-title">{renderAvailableTitle(visible.length, known.length)}</div>
      )}
      <fieldset className="zr-hall-dual-picker-grid" aria-label="可选群成员" onKeyDown={moveInEntries}>
        {content}
      </fieldset>
    </>
  );
}

interface EntryProps {
  id: string;
  uid: string;
  name: string;
  label: string;
  title: string;
  selected: boolean;
  /** This one can't be chosen, whatever else goes on. */
  barred: boolean;
  /**
   * True for a barred entry and also while the whole picker is stopped; this is what blocks the
   * press.
   */
  disabled: boolean;
  onToggle: (id: string) => void;
}

/** Thousands may be there, and a press changes one. */
const Entry = memo(({ id, uid, name, label, title, selected, barred, disabled, onToggle }: EntryProps) => (
  <button
    type="button"
    aria-pressed={selected}
    aria-label={label}
    title={title}
    disabled={disabled}
    onClick={() => onToggle(id)}
  >
    <PickerMark checked={selected} disabled={barred} />
    <PickerAvatar uid={uid} name={name} />
    <span className="zr-hall-dual-picker-name">{name}</span>
  </button>
));

/**
 * Blank names fall through: name '  ' with uid 'u1' gives 'u1', and with a blank uid, too, the id.
 * Labels, initials and grouping use the same result, so they agree with what is shown.
 */
export function pickerItemName({ name, uid, id }: HallMemberPickerItem): string {
  return name.trim() || uid.trim() || id;
}

/**
 * Without a uid there is no channel to ask for a picture, so the first character of the name
 * stands in, or '?' if the name is empty.
 */
function PickerAvatar({ uid, name }: { uid: string; name: string }) {
  if (uid) return <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />;
  return <span className="zr-hall-initial">{name.charAt(0).toUpperCase() || '?'}</span>;
}

/**
 * Checked wins over disabled: a member who is chosen but barred still shows the check.
 */
function PickerMark({ checked, disabled = false }: { checked: boolean; disabled?: boolean }) {
  const state = checked ? ' is-checked' : disabled ? ' is-disabled' : '';
  return <span className={`zr-hall-picker-mark${state}`}>{checked && <Icon name="check" size={12} />}</span>;
}

/** Without what has no key, and without what comes again. */
export function firstOfEach<Item>(items: Item[], keyOf: (item: Item) => string): Item[] {
  // Starting with '' already seen drops items without a key by the same test that drops repeated
  // ones.
  const seen = new Set(['']);
  return items.filter((item) => {
    const key = keyOf(item);
    if (seen.has(key)) return false;
    seen.add(key);
    return true;
  });
}
