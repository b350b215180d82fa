import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { HallSettingRow, type HallSettingRowProps, SmallLoader } from './rows';
import './hallNumberField.css';

export interface HallNumberFieldProps extends Omit<HallSettingRowProps, 'children'> {
  value: number | string;
  inputLabel?: string;
  /** Before and after the number. */
  prefix?: string;
  suffix?: string;
  min: number;
  max: number;
  step?: number;
  /** Decimals; without them the number is whole, and stored while one types. */
  precision?: number;
  disabled?: boolean;
  loading?: boolean;
  /** Version of what the user sees; a write names the one seen when the edit began. */
  concurrencyToken: string;
  onCommit: (value: string, token: string) => Promise<unknown>;
}

const PAUSE_MS = 400;

/** An edit begins with the first key: until then the field follows its owner, and leaving it writes nothing. */
export function HallNumberField(props: HallNumberFieldProps) {
  const { value, inputLabel, prefix, suffix, min, max, step = 1, precision = 0 } = props;
  const { disabled = false, loading = false, concurrencyToken, onCommit, error, ...row } = props;
  const [edit, setEdit] = useState<{ text: string; token: string }>();
  const [ownError, setOwnError] = useState('');
  const inputRef = useRef<HTMLInputElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const writing = useRef(false);
  const wantsFocus = useRef(false);
  const isDecimal = precision > 0;
  const isDisabled = disabled || loading;

  const commit = async (text: string, leaving: boolean) => {
    clearTimeout(timer.current);
    if (writing.current) return;
    const next = isDecimal ? decimalOf(text, precision) : wholeOf(text, min, max, leaving);
    if (next === undefined && !leaving) return;
    if (isDecimal && (next === undefined || Number(next) < min || Number(next) > max)) {
      if (text.trim()) setOwnError(`请输入 ${min} 到 ${max} 之间、最多 ${precision} 位小数的数值`);
      setEdit(undefined);
      return;
    }
    if (next === undefined || Number(next) === Number(value)) {
      setEdit(undefined);
      return;
    }
    writing.current = true;
    // The page disables the field while it writes, which takes the focus from whoever goes on typing.
    wantsFocus.current = !leaving;
    try {
      await onCommit(next, edit?.token ?? concurrencyToken);
    } catch {
      // The owner has said why; the field shows what is stored.
    } finally {
      writing.current = false;
      setEdit(undefined);
    }
  };
  const latestCommit = useRef(commit);
  useEffect(() => {
    latestCommit.current = commit;
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  useEffect(() => {
    if (isDisabled || !wantsFocus.current || edit) return;
    wantsFocus.current = false;
    if (document.activeElement === document.body) inputRef.current?.focus();
  }, [isDisabled, edit]);

  const type = (text: string) => {
    setOwnError('');
    setEdit({ text, token: edit?.token ?? concurrencyToken });
    if (isDecimal) return;
    clearTimeout(timer.current);
    timer.current = setTimeout(() => latestCommit.current(text, false), PAUSE_MS);
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter') event.currentTarget.blur();
    const turn = { ArrowUp: step, ArrowDown: -step }[event.key];
    if (!turn || isDecimal) return;
    event.preventDefault();
    const turned = Number(event.currentTarget.value) + turn;
    type(String(Math.min(Math.max(turned, min), max)));
  };

  return (
    <HallSettingRow {...row} error={ownError || error}>
      <SmallLoader shown={loading} />
      {prefix && <span className="zr-hall-number-unit">{prefix}</span>}
      <input
        ref={inputRef}
        type="text"
        inputMode={isDecimal ? 'decimal' : 'numeric'}
        className={`zr-hall-number-field${isDecimal ? ' is-decimal' : ''}`}
        aria-label={inputLabel ?? row.title}
        value={edit ? edit.text : String(value)}
        disabled={isDisabled}
        onChange={(event) => type(event.target.value)}
        onKeyDown={onKeyDown}
        onBlur={() => {
          if (edit) commit(edit.text, true);
        }}
      />
      {suffix && <span className="zr-hall-number-unit">{suffix}</span>}
    </HallSettingRow>
  );
}

/** "007.25" and ".5" are numbers, too; nothing for all that isn't one. */
function decimalOf(text: string, precision: number): string | undefined {
  const plain = text
    .trim()
    .replace(/^0+(?=\d)/, '')
    .replace(/^\./, '0.');
  return new RegExp(`^\\d+(\\.\\d{1,${precision}})?$`).test(plain) ? plain : undefined;
}

/** Out of range it may still be on its way to a longer number; once the field is left, the nearest one counts. */
function wholeOf(text: string, min: number, max: number, leaving: boolean): string | undefined {
  if (!/^\d+$/.test(text.trim())) return undefined;
  const number = Number(text);
  const nearest = Math.min(Math.max(number, min), max);
  return number === nearest || leaving ? String(nearest) : undefined;
}
