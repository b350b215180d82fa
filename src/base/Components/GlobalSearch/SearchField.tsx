import { type KeyboardEvent, useEffect, useRef } from 'react';
import { isComposing } from '../../Utils/isComposing';
import { Icon } from '../Look/Icon';
import type { GlobalSearchVM } from './GlobalSearchVM';

export const placeholder = '搜索对话或工会框';

interface SearchFieldProps {
  vm: GlobalSearchVM;
  /** The compact form, which can be closed. */
  compact?: boolean;
  /** Something else is shown while the field is empty: leaving it then ends the search, not clearing it. */
  staysWhenEmpty?: boolean;
  onClose?: () => void;
}

export function SearchField({ vm, compact, staysWhenEmpty, onClose }: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (compact) return;
    // Not before the dialog around it has noted what had the focus.
    const frame = requestAnimationFrame(() => input.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, [compact]);

  const change = (text: string) => {
    vm.handleInputChange(text);
    if (compact && !staysWhenEmpty && !text) onClose?.();
  };
  const clear = () => {
    vm.finishComposition('');
    change('');
  };
  const leave = (text: string) => {
    if (vm.isComposing) vm.finishComposition(text);
    // Another window came to the front: the field still has the focus in this one.
    if (document.activeElement === input.current) return;
    if (staysWhenEmpty && !vm.keyword.trim()) onClose?.();
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !vm.isComposing && !isComposing(event)) onClose?.();
  };

  return (
    <label className="zr-search">
      <Icon name="search" size={18} />
      <input
        ref={input}
        type="text"
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for this field
        autoFocus={compact}
        placeholder={placeholder}
        aria-label={placeholder}
        value={vm.keyword}
        onChange={(event) => change(event.target.value)}
        onCompositionStart={() => vm.startComposition()}
        onCompositionEnd={(event) => vm.finishComposition(event.currentTarget.value)}
        onBlur={(event) => leave(event.target.value)}
        onKeyDown={press}
      />
      {vm.keyword && (
        <button
          type="button"
          className="zr-globalsearch-clear"
          aria-label="清空"
          title="清空"
          // The field keeps the focus.
          onMouseDown={(event) => event.preventDefault()}
          onClick={clear}
        >
          <Icon name="close" size={14} />
        </button>
      )}
    </label>
  );
}
