/*
 * A button names the chosen type and opens a listbox of types, with an entry for all put in front
 * of those that the parent gives. The parent holds the choice: a pick goes out through onChange,
 * and the label changes once a new value comes back. Whether the list is open is kept by
 * useChoiceMenu, whose refs tie the button and the menu together.
 */
import { Icon } from '../../../base/Components/Look/Icon';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import './topCards.css';

interface HallTopCardTypeFilterProps {
  menuID: string;
  /** The id of a type, or "" for all. */
  value: string;
  options: { typeID: string; name: string }[];
  onChange: (typeID: string) => void;
  ariaLabel: string;
  wide?: boolean;
  disabled?: boolean;
}

/** Element ids can't hold every character of a group's number. */
export const filterMenuID = (kind: string, groupNo: string) =>
  `zr-hall-${kind}-filter-${groupNo.replace(/[^\w-]/g, '-')}`;

/** Shows the cards of one type only. */
export function HallTopCardTypeFilter(props: HallTopCardTypeFilterProps) {
  const { menuID, value, onChange, ariaLabel, wide = false, disabled = false } = props;
  const options = [{ typeID: '', name: '全部' }, ...props.options];
  // A value that no option carries falls back to the first entry, so the button reads 全部 while the
  // parent still holds the unknown id.
  const chosen = options.find(({ typeID }) => typeID === value) ?? options[0];
  const { open, anchorRef, menuRef, show, toggle, close } = useChoiceMenu();
  // A filter that becomes disabled while its list is open hides the list at once, and the aria
  // attributes of the button follow.
  const shown = open && !disabled;

  return (
    <>
      <button
        ref={anchorRef}
        type="button"
        className={wide ? 'zr-hall-top-card-filter is-wide' : 'zr-hall-top-card-filter'}
        aria-label={`${ariaLabel}：${chosen.name}`}
        aria-haspopup="listbox"
        aria-expanded={shown}
        aria-controls={shown ? menuID : undefined}
        disabled={disabled}
        onClick={toggle}
        onKeyDown={(event) => {
          // Either arrow opens the list; without preventDefault the page would scroll as well.
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
          event.preventDefault();
          show();
        }}
      >
        {chosen.name}
        <Icon name="down" size={14} />
      </button>
      {shown && (
        <HallPortalMenu
          anchorRef={anchorRef}
          menuRef={menuRef}
          className="zr-hall-top-card-menu"
          align="end"
          fitContent
          width={wide ? Math.max(100, anchorRef.current?.offsetWidth || 394) : 100}
        >
          <div id={menuID} role="listbox" aria-label={ariaLabel}>
            {options.map(({ typeID, name }) => {
              // Compared with chosen and not with value, so one entry is marked also when value is
              // unknown.
              const isChosen = typeID === chosen.typeID;
              return (
                <button
                  key={typeID}
                  type="button"
                  role="option"
                  aria-selected={isChosen}
                  aria-label={isChosen ? `${name}，已选择` : name}
                  data-top-card-type-id={typeID || 'all'}
                  onClick={() => {
                    onChange(typeID);
                    close();
                    // The option that had the focus goes away with the menu, so the focus is
                    // handed back to the button.
                    anchorRef.current?.focus();
                  }}
                >
                  {name}
                </button>
              );
            })}
          </div>
        </HallPortalMenu>
      )}
    </>
  );
}
