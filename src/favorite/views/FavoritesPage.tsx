/*
 * Shows the favourites of the chosen category, with a context menu, a picture preview and a mode
 * for choosing several. FavoritesVM holds the list, the loading state and the selection; the page
 * keeps only the record whose menu is open and the previewed address. Content picks between
 * loading, failure, emptiness and rows, and Rows handles focus and keys for all rows in one place.
 * Presses on a row reach the view model through the menu or, while several are being chosen,
 * through toggling.
 */
import { Button } from 'antd';
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useId,
  useRef,
  useState,
} from 'react';
import { askForMenu } from '../../base/Components/ContextMenus/askForMenu';
import { ContextMenus, type ContextMenusContext } from '../../base/Components/ContextMenus/ContextMenus';
import { Checkbox } from '../../base/Components/Form/Checkbox';
import { PageBar } from '../../base/Components/Layout/PageBar';
import { Icon } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { lateView } from '../../base/Components/Look/lateView';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { isStepBack } from '../../base/Utils/isStepBack';
import { keepFocus } from '../../base/Utils/keepFocus';
import { goingOn, keepingFocus } from '../../base/Utils/noteFocus';
import { FavoritesVM } from '../FavoritesVM';
import {
  FAVORITE_CATEGORIES,
  type FavoriteRecord,
  favoriteFileName,
  favoriteItemKey,
  favoriteText,
} from '../records';
import { favoriteSearchState } from '../searchState';
import { FavoriteCard } from './FavoriteCard';
import './favoritesPage.css';

/**
 * Imported on demand, so the viewer's code is not needed until a picture is opened.
 */
const ImageViewer = lateView(
  () => import('../../base/Messages/ImageViewer').then(({ ImageViewer }) => ImageViewer),
  null,
);

/** The right pane of the favourites: those of one category. */
export function FavoritesPage() {
  return <Provider create={() => new FavoritesVM()} render={(vm) => <Page vm={vm} />} />;
}

function Page({ vm }: { vm: FavoritesVM }) {
  // Filled by onContext below. A ref is enough because nothing drawn depends on it; until it is
  // filled, showing and hiding do nothing.
  const menu = useRef<ContextMenusContext>(undefined);
  // The record whose menu is open: its row is marked and the menu's actions apply to it. Hiding
  // the menu clears it.
  const [pressed, setPressed] = useState<FavoriteRecord>();
  // The address of the picture in the viewer; an empty one means that no viewer is shown.
  const [preview, setPreview] = useState('');
  // Read without subscribing, so a new category shows here only when something else renders the
  // page again.
  const { category } = favoriteSearchState.get();
  const title = FAVORITE_CATEGORIES.find(({ id }) => id === category)?.label ?? '全部收藏';
  const showMenu = (record: FavoriteRecord, event: MouseEvent) => {
    setPressed(record);
    menu.current?.show(event);
  };
  // Takes a list so that the menu, with one record, and the bar, with all chosen ones, delete the
  // same way.
  const remove = (records: FavoriteRecord[]) => keepingFocus(() => vm.delete(records));
  const leaveMultiSelect = () => keepingFocus(() => vm.leaveMultiSelect());
  const goBack = () => {
    // The view model is told before the route is popped, while the page still stands.
    vm.leave();
    ZRApp.routeRight.pop();
  };
  // The handler keeps the record of the render that made it, so clearing `pressed` when the menu
  // hides doesn't take the record from a handler already made.
  const withPressed = (action: (record: FavoriteRecord) => void) => () => pressed && action(pressed);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the key that goes a step back
    <div
      className="zr-favorites"
      onKeyDown={(event) => {
        // The key only ends the choosing of several; outside that mode it is left alone here.
        if (vm.multiSelect && isStepBack(event)) leaveMultiSelect();
      }}
    >
      <PageBar title={title} backLabel="返回收藏分类" onBack={goBack} />
      <div className="zr-favorites-list" onScroll={() => menu.current?.hide()}>
        <Content vm={vm} pressed={pressed} onMenu={showMenu} onPreview={setPreview} />
      </div>
      {vm.multiSelect && <MultiSelectBar vm={vm} onDelete={remove} onClose={leaveMultiSelect} />}
      <ContextMenus
        menus={[
          { title: '复制', onClick: withPressed((record) => vm.copy(record)) },
          { title: '另存为...', onClick: withPressed((record) => vm.saveAs(record)) },
          { title: '转发', onClick: withPressed((record) => vm.forward([record])) },
          { title: '多选', onClick: withPressed((record) => vm.select(record)) },
          { title: '删除', danger: true, onClick: withPressed((record) => remove([record])) },
        ]}
        onContext={(context) => {
          menu.current = context;
        }}
        onHide={() => setPressed(undefined)}
      />
      {preview && (
        <ImageViewer pictures={[{ src: preview, alt: '收藏图片' }]} onClose={() => setPreview('')} />
      )}
    </div>
  );
}

interface ContentProps {
  vm: FavoritesVM;
  pressed?: FavoriteRecord;
  onMenu: (record: FavoriteRecord, event: MouseEvent) => void;
  onPreview: (address: string) => void;
}

function Content({ vm, pressed, onMenu, onPreview }: ContentProps) {
  const { category, keyword } = favoriteSearchState.get();
  if (vm.loading) return <Loading text="正在加载收藏…" />;
  // Checked before the empty list, so that a failed reading is not shown as having no favourites.
  if (vm.reading.error) {
    return <Failed message={vm.reading.error} retryText="重新加载" onRetry={() => vm.load()} />;
  }
  if (!vm.shown.length) {
    // A keyword of only spaces doesn't count as a search, in line with the trimming in the
    // records' matching.
    if (keyword.trim()) return <Empty text="没有找到匹配的收藏" />;
    return <Empty text={category === 'recent' ? '还没有最近使用的收藏' : '暂无收藏'} />;
  }
  const loadMore = ({ currentTarget: button }: MouseEvent<HTMLElement>) => {
    // This is the list drawn by Rows. It must stay directly before the button; an element put
    // between them would be taken for the list.
    const rows = button.previousElementSibling!;
    // The button is only aria-disabled while loading, which lets it keep the focus but also lets
    // clicks through, so a second load is held off here.
    if (!vm.loadingMore)
      goingOn(
        button,
        () => rows.children,
        () => vm.loadMore(),
      );
  };
  return (
    <>
      <Rows>
        {vm.shown.map((record) => (
          <FavoriteRow
            key={favoriteItemKey(record)}
            record={record}
            vm={vm}
            isPressed={record === pressed}
            onMenu={onMenu}
            onPreview={onPreview}
          />
        ))}
      </Rows>
      {vm.hasMore && (
        <Button size="small" className="zr-favorites-more" aria-disabled={vm.loadingMore} onClick={loadMore}>
          {vm.loadingMore ? '加载中…' : '加载更多'}
        </Button>
      )}
    </>
  );
}

/** One stop of the Tab key. Arrows lead from row to row, Enter opens the menu of one or chooses it. */
function Rows({ children }: { children: ReactNode }) {
  // React's focus events bubble, so this runs for rows too. Only when the list itself gets the
  // focus is it handed on to the first row.
  const focused = ({ target, currentTarget: list }: FocusEvent<HTMLElement>) => {
    if (target === list) focusRow(list.firstElementChild);
    // With the focus inside, the list leaves the Tab order. Otherwise Shift+Tab from a row would
    // land on the list and be sent to the first row again. It is set on the element, as the
    // rendered value stays 0.
    list.tabIndex = -1;
  };
  const left = ({ relatedTarget, currentTarget: list }: FocusEvent<HTMLElement>) => {
    // A move from row to row keeps the list out of the Tab order. When the focus goes outside, or
    // nowhere at all, the list can be reached by Tab again.
    if (!list.contains(relatedTarget)) list.tabIndex = 0;
  };
  const typed = (event: KeyboardEvent) => {
    const { key } = event;
    const target = event.target as Element;
    const row = target.closest('li');
    // Focus may be on the row itself or on its mark. On the mark only the arrows are handled here:
    // Enter and Space stay with the browser, whose click on the button rises to the row and
    // toggles it.
    const isRow = target === row;
    // What else can be pressed in a row has keys of its own.
    if (!row || !(isRow || target.matches('.zr-favorites-mark'))) return;
    // At either end there is no neighbour and the focus stays where it is.
    if (key === 'ArrowDown') focusRow(row.nextElementSibling);
    else if (key === 'ArrowUp') focusRow(row.previousElementSibling);
    else if (!isRow || (key !== 'Enter' && key !== ' ')) return;
    else if (row.querySelector('.zr-favorites-mark')) row.click();
    else askForMenu(row);
    // Reached only for keys handled above. It keeps arrows and Space from scrolling the list as
    // well.
    event.preventDefault();
  };
  return (
    <ul
      className="zr-favorites-rows"
      aria-label="收藏"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: leads to the rows
      tabIndex={0}
      onFocus={focused}
      onBlur={left}
      onKeyDown={typed}
      // Between two rows nothing is meant, least of all the first one.
      onMouseDown={(event) => event.target === event.currentTarget && keepFocus(event)}
    >
      {children}
    </ul>
  );
}

/** While some are chosen, the mark tells what a press does. */
function focusRow(row: Element | null): void {
  // Without a mark the row itself takes the focus; with no row nothing happens.
  (row?.querySelector<HTMLElement>('.zr-favorites-mark') ?? (row as HTMLElement | null))?.focus();
}

/**
 * A row is told only whether it is the pressed one, not which record is.
 */
interface FavoriteRowProps extends Omit<ContentProps, 'pressed'> {
  record: FavoriteRecord;
  /** Its menu is open. */
  isPressed: boolean;
}

function FavoriteRow({ record, vm, isPressed, onMenu, onPreview }: FavoriteRowProps) {
  const { multiSelect } = vm;
  // Chosen rows are known by key, while the pressed one is compared as an object. Outside
  // multi-select no row counts as chosen, whatever keys are still held.
  const isSelected = multiSelect && vm.selectedKeys.has(favoriteItemKey(record));
  const toggle = () => vm.toggle(record);
  // Ties the row to its card, so that the row is announced by what the card says.
  const card = useId();
  const names = ['zr-favorites-row', isPressed && 'is-pressed', isSelected && 'is-selected'];
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list hears the keys of all rows
    <li
      className={names.filter(Boolean).join(' ')}
      tabIndex={-1}
      aria-labelledby={card}
      onClick={multiSelect ? toggle : undefined}
      onContextMenu={(event) => onMenu(record, event)}
    >
      {multiSelect && (
        <button
          type="button"
          className="zr-favorites-mark"
          tabIndex={-1}
          aria-label={`${isSelected ? '取消选择' : '选择收藏'} ${favoriteText(record) || favoriteFileName(record)}`}
        >
          <Checkbox checked={isSelected} />
        </button>
      )}
      <FavoriteCard id={card} item={record} onPreview={multiSelect ? undefined : onPreview} />
    </li>
  );
}

interface MultiSelectBarProps {
  vm: FavoritesVM;
  onDelete: (records: FavoriteRecord[]) => void;
  onClose: () => void;
}

function MultiSelectBar({ vm, onDelete, onClose }: MultiSelectBarProps) {
  const { selected, deleting } = vm;
  // Moves the focus from the bar to the first chosen row before the dialog opens.
  const forward = (event: MouseEvent) => {
    // The bar goes once they are sent, and the dialog gives the focus back to what had it before.
    const chosen = event.currentTarget.closest('.zr-favorites')?.querySelector('.is-selected');
    // Rows have a tabIndex of -1, so a script can focus them. The list must not jump to a chosen
    // row that is out of view.
    if (chosen instanceof HTMLElement) chosen.focus({ preventScroll: true });
    vm.forward(selected);
  };
  return (
    <div className="zr-favorites-bar" role="toolbar" aria-label="收藏多选操作">
      <button type="button" className="zr-favorites-action" disabled={!selected.length} onClick={forward}>
        <Icon name="reply" size={18} className="zr-favorites-bar-forward" />
        转发
      </button>
      <button
        type="button"
        className="zr-favorites-action is-danger"
        disabled={!selected.length || deleting}
        onClick={() => onDelete(selected)}
      >
        <Icon name="trash" size={18} />
        {deleting ? '删除中' : '删除'}
      </button>
      <span className="zr-favorites-bar-line" />
      <IconButton small icon="close" iconSize={18} label="退出多选" onClick={onClose} />
    </div>
  );
}
