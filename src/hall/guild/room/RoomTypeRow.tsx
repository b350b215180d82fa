import { type KeyboardEvent, useEffect, useId, useState } from 'react';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useMenu } from '../../core/views/useMenu';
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
  const { open, anchorRef, menuRef, show, close } = useMenu<HTMLButtonElement>();
  const [chosen, setActive] = useState('');
  const active = [chosen, current?.code, types[0]?.code].find((code) =>
    types.some((type) => type.code === code),
  );

  useEffect(() => {
    // A choice that can't be saved leaves the menu open.
    if (!open || !active || savingType) return;
    const frame = requestAnimationFrame(() =>
      menuRef.current?.querySelector<HTMLElement>(`[data-code="${CSS.escape(active)}"]`)?.focus(),
    );
    return () => cancelAnimationFrame(frame);
  }, [open, active, savingType, menuRef]);

  const leave = () => {
    close();
    setActive('');
    anchorRef.current?.focus();
  };
  const openMenu = () => {
    setActive('');
    show();
  };
  const onMenuKey = (event: KeyboardEvent) => {
    if (event.key === 'Tab') {
      event.preventDefault();
      leave();
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step || !types.length) return;
    event.preventDefault();
    const index = types.findIndex(({ code }) => code === active);
    setActive(types[(index + step + types.length) % types.length]!.code);
  };
  const choose = async (code: string) => {
    if (await vm.saveType(code)) leave();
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
        onClick={mayEdit || open ? () => (open ? leave() : openMenu()) : undefined}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown' || !mayEdit) return;
          event.preventDefault();
          openMenu();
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
          <div id={id} role="listbox" aria-label="选择房间类型" onKeyDown={onMenuKey}>
            {types.map(({ code, display_name }) => {
              const selected = code === current?.code;
              return (
                <button
                  key={code}
                  type="button"
                  role="option"
                  data-code={code}
                  aria-selected={selected}
                  aria-label={selected ? `${display_name}，已选择` : display_name}
                  tabIndex={code === active ? 0 : -1}
                  disabled={!!savingType}
                  onFocus={() => setActive(code)}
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
