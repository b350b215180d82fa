/*
 * Renders a button that opens a listbox in a separate layer and reports the chosen option's value.
 * Mouse and keyboard share the same two pieces of state, whether the list is open and which entry
 * is active; the chosen value itself stays with the parent. The button keeps the focus throughout
 * and handles the keys, pointing to the active entry through aria-activedescendant. While open,
 * the layer asks the component for a position, which depends on the measured height of the list.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { Placing } from '../../../base/Components/Layer/beside';
import { Layer } from '../../../base/Components/Layer/Layer';
import { Icon } from '../../../base/Components/Look/Icon';
import { keepFocus } from '../../../base/Utils/keepFocus';
import type { OptionEntry } from '../../core/records/benefitRules';
import { placeSelect } from './selectPlacement';
import './hallSelect.css';

interface HallSelectProps {
  ariaLabel: string;
  /** Of the button, for the label that stands beside it. */
  buttonId?: string;
  value: string;
  options: readonly OptionEntry[];
  disabled?: boolean;
  variant?: 'filter' | 'form';
  menuClassName?: string;
  placeholder?: string;
  invalid?: boolean;
  /** The element that says what is wrong. */
  errorId?: string;
  onBlur?: () => void;
  onChange: (value: string) => void;
}

/**
 * Shared by all selects on the page, so that the ids of their lists and options don't collide.
 */
let selectCounter = 0;

/** A list to choose from that no dialog and no scrolling box cuts off. The focus stays on its button. */
export function HallSelect(props: HallSelectProps) {
  const { ariaLabel, value, options, disabled = false, variant = 'filter', menuClassName = '' } = props;
  const { placeholder = '请选择', invalid = false, buttonId, errorId, onBlur, onChange } = props;
  // The initializer function runs on mount and not on every render, so the id stays the same while
  // aria-controls and the option ids refer to it.
  const [id] = useState(() => `zr-hall-benefit-select-${++selectCounter}`);
  const [open, setOpen] = useState(false);
  const [active, setActive] = useState(0);
  const button = useRef<HTMLButtonElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // This is -1 when the value isn't among the options; the label is then undefined and the button
  // shows the placeholder.
  const chosen = options.findIndex((option) => option.value === value);
  const label = options[chosen]?.label;
  // Closes a list whose select gets disabled while open. Setting state during render is fine here
  // because the condition is false on the next pass.
  if (open && disabled) setOpen(false);

  useEffect(() => {
    // Relies on the list's children being exactly the options in their order. With nearest, an
    // entry already in view doesn't scroll.
    if (open) list.current?.children[active]?.scrollIntoView({ block: 'nearest' });
  }, [open, active]);

  // Starts at the chosen entry, or at the first when nothing matches. An empty list never opens,
  // so there is an entry to be active.
  const show = () => {
    if (disabled || options.length === 0) return;
    setActive(Math.max(0, chosen));
    setOpen(true);
  };
  // Reports the value even when it is the one already chosen.
  const choose = (index: number) => {
    setOpen(false);
    onChange(options[index].value);
  };
  const place: Placing = (anchor, size, view) => {
    // Before the list has a height, 35 pixels per option are assumed: 4 options give 140.
    const content = list.current?.scrollHeight || options.length * 35;
    const found = placeSelect(anchor, content, size.width || 100, view);
    menu.current?.style.setProperty('--arrow-right', `${found.arrowRight}px`);
    // The arrow's offset goes to the stylesheet as a custom property and is kept out of the
    // position that the layer receives.
    const { arrowRight: _, ...rest } = found;
    return rest;
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const last = options.length - 1;
    // The arrows wrap around: with 3 options, ArrowDown on index 2 leads to 0 and ArrowUp on 0 to
    // 2.
    const moves: Record<string, number> = {
      ArrowDown: active === last ? 0 : active + 1,
      ArrowUp: active === 0 ? last : active - 1,
      Home: 0,
      End: last,
    };
    // Tab closes the list but isn't prevented, so the focus moves on as usual.
    if (event.key === 'Tab') setOpen(false);
    const isArrow = event.key.startsWith('Arrow') && event.key in moves;
    const isPress = event.key === 'Enter' || event.key === ' ';
    // A closed select reacts to the up and down arrows, Enter and Space; Home and End are left to
    // the page.
    if (!open && !isArrow && !isPress) return;
    if (!isPress && !(event.key in moves)) return;
    // Otherwise Enter would also click the button and toggle the list again, and the arrows would
    // scroll the page.
    event.preventDefault();
    event.stopPropagation();
    // The key that opens the list does nothing else: it neither moves nor chooses.
    if (!open) show();
    else if (isPress) choose(active);
    else setActive(moves[event.key]);
  };

  const names = [`is-${variant}`, !value && 'is-empty', invalid && 'is-invalid'].filter(Boolean).join(' ');
  return (
    <div className={`zr-hall-benefit-select ${names}`}>
      <button
        ref={button}
        id={buttonId}
        type="button"
        role="combobox"
        aria-label={ariaLabel}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? id : undefined}
        aria-activedescendant={open ? `${id}-option-${active}` : undefined}
        aria-invalid={invalid || undefined}
        aria-describedby={errorId}
        title={label}
        disabled={disabled}
        onClick={() => (open ? setOpen(false) : show())}
        onKeyDown={onKeyDown}
        onBlur={onBlur}
      >
        <span>{label ?? placeholder}</span>
        <Icon name="down" size={14} />
      </button>
      {open && (
        <Layer
          anchor={button}
          layer={menu}
          place={place}
          focus="none"
          id={id}
          role="listbox"
          label={ariaLabel}
          className={`zr-hall-benefit-select-menu ${menuClassName}`}
          onDismiss={() => setOpen(false)}
        >
          {/* biome-ignore lint/a11y/noStaticElementInteractions: a press on an entry leaves the focus on the button */}
          <div ref={list} className="zr-hall-benefit-select-list" onMouseDown={keepFocus}>
            {options.map((option, index) => (
              <button
                key={option.value}
                id={`${id}-option-${index}`}
                type="button"
                role="option"
                tabIndex={-1}
                aria-selected={option.value === value}
                className={`zr-hall-benefit-option${index === active ? ' active' : ''}`}
                onMouseEnter={() => setActive(index)}
                onClick={() => choose(index)}
              >
                {option.label}
              </button>
            ))}
          </div>
        </Layer>
      )}
    </div>
  );
}
