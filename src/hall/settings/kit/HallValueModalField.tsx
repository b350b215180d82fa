/*
 * Shows a stored text as a button in a settings row and edits it in a dialog. Pressing the button
 * starts an edit that records the text, the value it began from and the token of that moment; the
 * dialog is drawn for as long as this edit exists. Saving hands the draft and its recorded token
 * to the owner, and success ends the edit.
 */
import { Input } from 'antd';
import { useState } from 'react';
import { clearMark } from '../../../base/Components/Look/clearMark';
import { Icon } from '../../../base/Components/Look/Icon';
import { useLeave } from '../../../base/Service/unsent';
import { isConflict, useAfterConflict } from './conflicts';
import { HallSettingRow, type HallSettingRowProps } from './rows';
import { SettingsDialog } from './SettingsDialog';
import './hallValueModalField.css';

export interface HallValueModalFieldProps extends Omit<HallSettingRowProps, 'children'> {
  value: string;
  maxLength: number;
  multiline?: boolean;
  disabled?: boolean;
  loading?: boolean;
  placeholder?: string;
  concurrencyToken: string;
  onSave: (text: string, token: string) => Promise<unknown>;
}

/** A longer text, edited in a dialog of its own. */
export function HallValueModalField(props: HallValueModalFieldProps) {
  const { value, maxLength, multiline = false, disabled = false, loading = false, placeholder } = props;
  const { concurrencyToken, onSave, ...row } = props;
  const [edit, setEdit] = useState<{ text: string; began: string; token: string }>();
  const [saving, setSaving] = useState(false);
  const text = edit?.text ?? value;
  // Compared with what the edit began from, not with the current `value`, so a change by the owner
  // alone doesn't count as unsent typing.
  const leave = useLeave(text !== (edit?.began ?? value), () => setEdit(undefined));
  const begin = (typed = value) => setEdit({ text: typed, began: value, token: concurrencyToken });
  // An untouched draft takes the new value, a typed one stays, and both get the new token. Began
  // "a", typed "b", now "c": the edit becomes text "b", began "c".
  const rebase = useAfterConflict(() => begin(edit?.text === edit?.began ? value : edit?.text));

  const save = async () => {
    if (!edit) return;
    setSaving(true);
    try {
      // The token is the one from the start of the edit, so a newer one that has arrived since
      // isn't passed off as seen.
      await onSave(edit.text, edit.token);
      setEdit(undefined);
    } catch (failure) {
      // The owner has said why; the text stays for another try, which replaces what somebody else has written.
      if (isConflict(failure)) rebase();
    }
    setSaving(false);
  };
  const field = {
    value: text,
    maxLength,
    placeholder,
    disabled,
    'aria-label': row.title,
    onChange: (event: { target: { value: string } }) => {
      if (edit) setEdit({ ...edit, text: event.target.value });
    },
  };

  return (
    <HallSettingRow {...row}>
      <button
        type="button"
        className="zr-hall-value-button"
        title={value}
        aria-label={`${row.title}：${value || '未设置'}`}
        disabled={disabled || loading}
        onClick={() => begin()}
      >
        <span>{value || '未设置'}</span>
        <Icon name="edit" size={14} />
      </button>
      {edit && (
        <SettingsDialog
          title={row.title}
          saving={saving}
          canSave={!disabled && text.trim() !== '' && text.length <= maxLength}
          onSave={save}
          onCancel={leave}
        >
          {multiline ? (
            <Input.TextArea {...field} showCount autoSize={{ minRows: 4, maxRows: 8 }} />
          ) : (
            <Input {...field} allowClear={clearMark} />
          )}
        </SettingsDialog>
      )}
    </HallSettingRow>
  );
}
