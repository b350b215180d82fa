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
  /** What else would help a number that lies outside. */
  rangeHint?: string;
  /** Decimals; without them the number is whole, and stored while one types. */
  precision?: number;
  disabled?: boolean;
  /** It is being stored. Whoever types on isn't held up by that. */
  loading?: boolean;
  /** Version of what the user sees; a write names the one seen when the edit began. */
  concurrencyToken: string;
  onCommit: (value: string, token: string) => Promise<unknown>;
}

interface Edit {
  text: string;
  token: string;
}

const PAUSE_MS = 400;

/** An edit begins with the first key: until then the field follows its owner, and leaving it writes nothing. */
export function HallNumberField(props: HallNumberFieldProps) {
  const { value, inputLabel, prefix, suffix, min, max, step = 1, rangeHint = '', precision = 0 } = props;
  const { disabled = false, loading = false, concurrencyToken, onCommit, error, ...row } = props;
  const [edit, setEdit] = useState<Edit>();
  const [ownError, setOwnError] = useState('');
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** The last write on its way to the owner, who still gives the number before it. */
  const sent = useRef<{ number: number }>(undefined);
  const isDecimal = precision > 0;

  const commit = async (typed: Edit, leaving: boolean) => {
    clearTimeout(timer.current);
    const next = numberIn(typed.text, precision);
    if (next === undefined || Number(next) < min || Number(next) > max) {
      // It may be on its way to a longer number.
      if (!leaving) return;
      const sort = isDecimal ? `、最多 ${precision} 位小数的数值` : '的整数';
      if (typed.text.trim()) setOwnError(`请输入 ${min} 到 ${max} 之间${sort}${rangeHint}`);
      return setEdit(undefined);
    }
    const number = Number(next);
    if (number === sent.current?.number) return;
    if (!sent.current && number === Number(value)) return setEdit(undefined);
    const write = { number };
    sent.current = write;
    try {
      await onCommit(next, typed.token);
    } catch {
      // The owner has said why; the field shows what is stored.
    }
    if (sent.current !== write) return;
    sent.current = undefined;
    // Another number that has been typed since then stays.
    setEdit((now) => (now && Number(numberIn(now.text, precision)) === number ? undefined : now));
  };
  const latestCommit = useRef(commit);
  useEffect(() => {
    latestCommit.current = commit;
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  const type = (text: string) => {
    setOwnError('');
    const typed = { text, token: edit?.token ?? concurrencyToken };
    setEdit(typed);
    if (isDecimal) return;
    clearTimeout(timer.current);
    timer.current = setTimeout(() => latestCommit.current(typed, false), PAUSE_MS);
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter') event.currentTarget.blur();
    if (event.key === 'Escape' && edit) {
      event.preventDefault();
      // The page around it would go a step back.
      event.stopPropagation();
      clearTimeout(timer.current);
      setEdit(undefined);
    }
    const turn = { ArrowUp: step, ArrowDown: -step }[event.key];
    if (!turn || isDecimal) return;
    event.preventDefault();
    const turned = (Number(event.currentTarget.value) || 0) + turn;
    type(String(Math.min(Math.max(turned, min), max)));
  };

  return (
    <HallSettingRow {...row} error={ownError || error}>
      <SmallLoader shown={loading} />
      {prefix && <span className="zr-hall-number-unit">{prefix}</span>}
      <input
        type="text"
        inputMode={isDecimal ? 'decimal' : 'numeric'}
        className={`zr-hall-number-field${isDecimal ? ' is-decimal' : ''}`}
        aria-label={inputLabel ?? row.title}
        value={edit ? edit.text : String(value)}
        disabled={disabled}
        onChange={(event) => type(event.target.value)}
        onKeyDown={onKeyDown}
        onBlur={() => {
          if (edit) commit(edit, true);
        }}
      />
      {suffix && <span className="zr-hall-number-unit">{suffix}</span>}
    </HallSettingRow>
  );
}

/** "007.25" and ".5" are numbers, too; nothing for all that isn't one, or has more decimals. */
function numberIn(text: string, precision: number): string | undefined {
  const plain = text
    .trim()
    .replace(/^0+(?=\d)/, '')
    .replace(/^\./, '0.');
  const decimals = precision ? `(\\.\\d{1,${precision}})?` : '';
  return new RegExp(`^\\d+${decimals}$`).test(plain) ? plain : undefined;
}
