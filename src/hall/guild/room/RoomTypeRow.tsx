/*
 * Shows the hall's room type as a row that opens a menu of the available types. The row reads
 * profile, options and savingType from the view model on rendering and hands a choice to saveType;
 * the menu closes when that says the choice stands. While a choice is being saved the buttons are
 * disabled and the chosen one shows a loader.
 */
import { useId } from 'react';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import { SmallLoader } from '../../settings/kit/rows';
import type { RoomProfileVM } from './RoomProfileVM';
import { RoomProfileRow } from './rows';
import './roomTypeRow.css';

/** The room type, chosen from a menu that stays open until the choice is saved. */
export function RoomTypeRow({ vm }: { vm: RoomProfileVM }) {
  const { profile, options, mayEdit, savingType } = vm;
  const types = options?.room_types ?? [];
  const current = profile?.room_type;
  const id = useId();
  const { open, anchorRef, menuRef, show, toggle, close } = useChoiceMenu();
  const choose = async (code: string) => {
    // A refused write gives false and leaves the menu open for another choice; the type that is
    // already stored gives true without a request and closes it.
    if (await vm.saveType(code)) close();
  };

  return (
    <>
      <RoomProfileRow
        label="房间类型"
        value={current?.display_name || '未设置'}
        buttonRef={anchorRef}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? id : undefined}
        onClick={mayEdit || open ? toggle : undefined}
        onKeyDown={(event) => {
          // An open menu can still be closed by a click after the right to edit is gone, but the
          // arrow key, which opens it, needs that right.
          if (event.key !== 'ArrowDown' || !mayEdit) return;
          event.preventDefault();
          show();
        }}
      />
      {open && (
        <HallPortalMenu
          anchorRef={anchorRef}
          menuRef={menuRef}
          align="end"
          width={100}
          gap={6}
          fitContent
          className="zr-room-types"
        >
          <div id={id} role="listbox" aria-label="选择房间类型">
            {types.map(({ code, display_name }) => {
              // Follows the stored type, so the mark moves when the save has been applied, not on
              // the click.
              const selected = code === current?.code;
              return (
                <button
                  key={code}
                  type="button"
                  role="option"
                  aria-selected={selected}
                  aria-label={selected ? `${display_name}，已选择` : display_name}
                  disabled={!!savingType}
                  onClick={() => void choose(code)}
                >
                  {display_name}
                  <SmallLoader shown={savingType === code} />
                </button>
              );
            })}
            {types.length === 0 && <p>暂无可用房间类型</p>}
          </div>
        </HallPortalMenu>
      )}
    </>
  );
}
