import { type RefObject, useEffect, useId, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { useLeave } from '../../../base/Service/unsent';
import { keepFocus } from '../../../base/Utils/keepFocus';
import type { Version } from '../../core/records/common';
import type { HallSettingsOptions } from '../../core/records/settings';
import { HallTextArea } from '../../core/views/HallTextFields';
import { isConflict } from '../kit/conflicts';
import { parseTaskAssignment, type TaskAssignment, taskPresets, withLineBreaks } from './taskAssignment';
import './taskValueList.css';

export interface HallTaskValueListEditorProps {
  initialText: string;
  /** The version of the rules that `initialText` comes from. */
  initialToken: Version;
  options: HallSettingsOptions;
  editable: boolean;
  externalLoading: boolean;
  getToken: () => Version;
  /** Gets the function that says whether one may go back now. */
  canLeave: RefObject<() => boolean>;
  /** Goes back. */
  onLeave: () => void;
  onSave: (list: TaskAssignment, token: Version) => Promise<unknown>;
}

/** The list of task values as a text, stored when it is left: going back waits for that. */
export function HallTaskValueListEditor(props: HallTaskValueListEditorProps) {
  const { initialText, initialToken, options, editable, externalLoading, canLeave, onLeave } = props;
  const id = useId();
  const [text, setText] = useState(() => withLineBreaks(initialText));
  const [saving, setSaving] = useState(false);
  const stored = useRef(text.trim());
  // Of the list that the user has seen: a newer one of somebody else is never replaced without a word.
  const token = useRef(initialToken);
  const running = useRef(false);
  const { error } = parseTaskAssignment(text, options);
  const disabled = !editable || externalLoading || saving;
  /** Somebody has pressed "back" while it is saved, or may go since nothing keeps them any more. */
  const leaving = useRef<'waits' | 'goes'>(undefined);
  const goBack = () => {
    leaving.current = 'goes';
    onLeave();
  };
  const isChanged = !saving && text.trim() !== stored.current;
  const askToLeave = useLeave(isChanged, goBack);
  useEffect(() => {
    canLeave.current = () => {
      if (leaving.current === 'goes') return true;
      if (running.current) leaving.current = 'waits';
      else askToLeave();
      return false;
    };
  });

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
    try {
      await props.onSave(parsed.assignment, token.current);
      stored.current = next.trim();
      if (leaving.current) goBack();
    } catch (failure) {
      // The owner has said why. Whoever saves again after a conflict has been told of it, and means it.
      if (isConflict(failure)) token.current = props.getToken();
      leaving.current = undefined;
    }
    running.current = false;
    setSaving(false);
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
            const next = withLineBreaks(preset.text);
            setText(next);
            void save(next);
          }}
        >
          {preset.caption}
        </button>
      ))}
    </div>
  );
}
