/*
 * Edits a text in place and stores it on commit. Without an edit the field shows the stored text;
 * focus or typing starts an edit, which remembers the text and version it began with. commit drops
 * it when nothing changed, keeps it with a note when the text is refused or the save fails, and
 * clears it after success. The owner's value and version come in through the stored state, which
 * bridges the time until a saved text comes back.
 */
import { useEffect, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { askToLeave, useUnsent } from '../../../base/Service/unsent';
import { hallErrorText } from '../../core/api/HallApiError';
import { HallTextArea } from '../../core/views/HallTextFields';
import { isConflict, saveErrorText, useAfterConflict } from './conflicts';
import { SmallLoader } from './rows';
import { useGrowingHeight } from './useGrowingHeight';
import './hallInlineTextField.css';

export interface HallInlineTextFieldProps {
  title: string;
  value: string;
  concurrencyToken: string;
  minLength: number;
  maxLength: number;
  disabled?: boolean;
  placeholder?: string;
  /** Switched off it goes, unless it holds something that isn't stored. */
  shown?: boolean;
  onSave: (text: string, token: string) => Promise<unknown>;
}

interface Edit {
  text: string;
  /** What was there, and its version, when the edit began. */
  baseline: string;
  token: string;
  /** Why it isn't stored, though the field was left. */
  unsaved?: string;
}

/** A text that is stored when it is left. */
export function HallInlineTextField(props: HallInlineTextFieldProps) {
  const {
    title,
    value,
    concurrencyToken,
    minLength,
    maxLength,
    placeholder,
    disabled = false,
    shown = true,
    onSave,
  } = props;
  const [edit, setEdit] = useState<Edit>();
  const [saving, setSaving] = useState(false);
  /** What was stored, until the owner brings it. */
  const [stored, setStored] = useState({ value, concurrencyToken, text: value });
  // Set while rendering, so that a new value or version isn't drawn with the old text. The
  // condition is false right after, which ends the repeat. Saving B over A at v1 leaves text at B
  // while the props still say A; the props B at v2 then reset all three.
  if (stored.value !== value || stored.concurrencyToken !== concurrencyToken) {
    setStored({ value, concurrencyToken, text: value });
  }
  const mounted = useRef(true);
  const areaRef = useRef<HTMLTextAreaElement>(null);
  const baseline = stored.text;
  const text = edit?.text ?? baseline;
  // Mere focus isn't a change, nor is a text that the owner has meanwhile brought itself.
  const isChanged = edit !== undefined && text !== edit.baseline && text !== baseline;
  useUnsent(isChanged && !saving);
  const isShown = shown || isChanged;
  useGrowingHeight(areaRef, text, isShown);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);

  // Keeps the typed text but moves it onto the current version, so that the next commit isn't sent
  // with the old token; an edit dropped meanwhile stays dropped.
  const rebase = useAfterConflict(() =>
    setEdit((held) => held && { ...held, baseline, token: concurrencyToken }),
  );

  const begin = (): Edit => edit ?? { text: baseline, baseline, token: concurrencyToken };
  const commit = async (next: string) => {
    if (disabled || saving) return;
    const current = begin();
    // If the edit began at A and the owner has since brought B, leaving with A drops the edit and
    // shows B instead of writing A over it.
    if (next === baseline || next === current.baseline) return setEdit(undefined);
    const refusal = refusalOf(title, next, minLength, maxLength);
    if (refusal) {
      setEdit({ ...current, text: next, unsaved: `${refusal}，尚未保存` });
      return toast.warning(refusal);
    }
    const { token } = current;
    setEdit({ ...current, text: next });
    setSaving(true);
    try {
      await onSave(next, token);
      if (!mounted.current) return;
      // A version the owner brought during the save wins over the text just sent.
      setStored((held) => (held.concurrencyToken === concurrencyToken ? { ...held, text: next } : held));
      setEdit(undefined);
      toast.success(`${title}已保存`);
    } catch (failure) {
      // Whoever has gone on would take it for stored.
      if (!mounted.current) return toast.error(`${title}：${hallErrorText(failure)}`);
      const told = saveErrorText(failure, title, true);
      const unsaved = isConflict(failure) ? `${told}，按 Esc 可改用新内容` : `${title}尚未保存`;
      setEdit({ ...current, text: next, unsaved });
      // Has to follow the setEdit above, which puts the old token from current back.
      if (isConflict(failure)) rebase();
      toast.error(told);
    } finally {
      if (mounted.current) setSaving(false);
    }
  };

  if (!isShown) return null;
  return (
    <div className="zr-hall-inline-text">
      <span className="zr-hall-inline-text-title">
        {title}
        <SmallLoader shown={saving} />
      </span>
      <HallTextArea
        inputRef={areaRef}
        value={text}
        aria-label={title}
        aria-busy={saving}
        required
        minLength={minLength}
        maxLength={maxLength}
        placeholder={placeholder}
        disabled={disabled || saving}
        onFocus={() => setEdit(begin())}
        onChange={(next) => setEdit({ ...begin(), text: next })}
        onCommit={commit}
        onReset={async () => {
          if (text === baseline || (await askToLeave())) setEdit(undefined);
        }}
      />
      {edit?.unsaved && (
        <p className="zr-hall-inline-text-unsaved" role="status">
          {edit.unsaved}
        </p>
      )}
    </div>
  );
}

/**
 * The length counts UTF-16 units, outer spaces included, though a text of spaces alone is refused
 * as empty.
 */
function refusalOf(title: string, text: string, minLength: number, maxLength: number): string | undefined {
  if (!text.trim()) return `${title}不能为空`;
  if (text.length < minLength) return `${title}不能少于${minLength}个字符`;
  if (text.length > maxLength) return `${title}不能超过${maxLength}个字符`;
}
