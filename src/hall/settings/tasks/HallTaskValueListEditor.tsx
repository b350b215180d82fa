import { useEffect, useId, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { keepFocus } from '../../../base/Utils/keepFocus';
import { HallApiError, hallErrorText } from '../../core/api/HallApiError';
import type { Version } from '../../core/records/common';
import type { HallSettingsOptions } from '../../core/records/settings';
import { HallTextArea } from '../../core/views/HallTextFields';
import { parseTaskAssignment, type TaskAssignment, taskPresets } from './taskAssignment';
import './taskValueList.css';

export interface HallTaskValueListEditorProps {
  initialText: string;
  /** The version of the rules that `initialText` comes from. */
  initialToken: Version;
  options: HallSettingsOptions;
  editable: boolean;
  externalLoading: boolean;
  getToken: () => Version;
  onSavingChange: (saving: boolean) => void;
  onSave: (list: TaskAssignment, token: Version) => Promise<unknown>;
}

/** The list of task values as a text, stored when it is left. */
export function HallTaskValueListEditor(props: HallTaskValueListEditorProps) {
  const { initialText, initialToken, options, editable, externalLoading, onSavingChange } = props;
  const id = useId();
  const [text, setText] = useState(initialText);
  const [saving, setSaving] = useState(false);
  const stored = useRef(initialText.trim());
  // Of the list that the user has seen: a newer one of somebody else is never replaced without a word.
  const token = useRef(initialToken);
  const running = useRef(false);
  const { error } = parseTaskAssignment(text, options);
  const disabled = !editable || externalLoading || saving;
  const tellSaving = useRef(onSavingChange);
  useEffect(() => () => tellSaving.current(false), []);

  const save = async (next: string) => {
    if (!editable || externalLoading || running.current) return;
    const parsed = parseTaskAssignment(next, options);
    if (parsed.error) {
      toast.warning(parsed.error);
      return;
    }
    if (next.trim() === stored.current) return;
    running.current = true;
    setSaving(true);
    onSavingChange(true);
    try {
      await props.onSave(parsed.assignment, token.current);
      stored.current = next.trim();
    } catch (failure) {
      toast.error(hallErrorText(failure));
      // Whoever saves again after a conflict has been told of it, and means it.
      if (HallApiError.from(failure).status === 409) token.current = props.getToken();
    }
    running.current = false;
    setSaving(false);
    onSavingChange(false);
  };

  return (
    <div className="zr-hall-task-values">
      <div>
        <label htmlFor={id}>任务值</label>
        <HallTextArea
          id={id}
          value={text}
          rows={5}
          disabled={disabled}
          aria-invalid={error !== ''}
          onChange={setText}
          onCommit={save}
          onReset={() => setText(stored.current)}
        />
      </div>
      {error && (
        <p className="zr-hall-task-values-error" role="alert">
          {error}
        </p>
      )}
      <h4>常用任务值</h4>
      {taskPresets.map((preset) => (
        <button
          key={preset.caption}
          type="button"
          className="zr-hall-task-preset"
          title={preset.text}
          disabled={disabled}
          onMouseDown={keepFocus}
          onClick={() => {
            setText(preset.text);
            void save(preset.text);
          }}
        >
          {preset.caption}
        </button>
      ))}
    </div>
  );
}
