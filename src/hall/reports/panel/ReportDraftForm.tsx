/*
 * Draws the form in which a report is entered as text, as a value or as a group number with a
 * repeat count, optionally with pictures. Typed text and count are joined into one value, which
 * feeds the counter, the validation and the submission. Pictures live in a hook that owns their
 * preview URLs: picker and drop area hand it files, it validates them together with those already
 * held and tells the parent the new list. Submitting validates the value again and calls the
 * parent without clearing the form.
 */
import { Button } from 'antd';
import { type DragEvent, useEffect, useId, useRef, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { useChanged, useUnsent } from '../../../base/Service/unsent';
import type { HallStatisticMethod } from '../../core/records/settings';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import {
  REPORT_IMAGE_RULES,
  REPORT_TEXT_RULES,
  type ReportTextRules,
  validateReportImages,
  validateReportText,
} from '../submit/draft';
import './choices.css';
import './reportDraftForm.css';
import './reportPictures.css';

const times = [1, 2, 3];
const quickValues = ['666', '888', '520', '1314'];
const { maxCount, allowedMimeTypes } = REPORT_IMAGE_RULES;

/**
 * The previewUrl is an object URL, which holds on to the file until it is revoked, so whoever
 * drops a Picture has to release it.
 */
interface Picture {
  id: string;
  file: File;
  previewUrl: string;
}

export interface ReportDraftFormProps {
  disabled?: boolean;
  /** Shows what was sent; it can only be sent again. */
  locked?: boolean;
  /**
   * Blocks the send button alone and leaves the fields editable, the reverse of locked.
   */
  submitDisabled?: boolean;
  submitLabel?: string;
  method?: HallStatisticMethod;
  collectScreenshot?: boolean;
  textRules?: ReportTextRules;
  onFilesChange?: (files: File[]) => void;
  onSubmit: (entered: { value: string; localImageFiles: File[] }) => void;
}

/** What somebody reports, and the pictures that prove it. It keeps what was entered until it is drawn anew. */
export function ReportDraftForm(props: ReportDraftFormProps) {
  const { disabled = false, locked = false, submitDisabled = false, submitLabel = '确定' } = props;
  const { method = 'text', collectScreenshot = true, textRules = REPORT_TEXT_RULES } = props;
  const [entered, setEntered] = useState('');
  const [count, setCount] = useState(1);
  const [errors, setErrors] = useState<string[]>([]);
  const pictures = usePictures(collectScreenshot, props.onFilesChange);
  useUnsent(useChanged([entered, count, pictures.shown]));
  const hintID = useId();
  // A locked form freezes its fields and pictures, while the send button looks at disabled and
  // submitDisabled and so still works.
  const off = disabled || locked;
  // For group_sum a count above 1 is appended: 520 with count 3 gives 520+3, with count 1 it stays
  // 520, and an empty field with count 3 gives +3. Other methods pass the text on untrimmed.
  const value = method === 'group_sum' ? `${entered.trim()}${count > 1 ? `+${count}` : ''}` : entered;
  // Measured on the joined value, so the suffix uses up length too: 520+3 is counted, not 520.
  const { characterCount } = validateReportText(value, textRules);
  const { maxLength } = textRules;
  const counter = maxLength === null ? `${characterCount} 字 · 上限待确认` : `${characterCount}/${maxLength}`;

  const enter = (text: string) => {
    setEntered(text);
    setErrors([]);
  };
  const submit = () => {
    // Being filled in is required for the text method alone; the hint tells what the others make
    // of an empty field. Errors found here replace the hint and stop the submission.
    const found = validateReportText(value, { ...textRules, required: method === 'text' }).errors;
    setErrors(found);
    if (found.length > 0) return;
    props.onSubmit({ value, localImageFiles: collectScreenshot ? pictures.files : [] });
  };

  // Shared by the textarea and the input. The hint and the error paragraph carry the same id and
  // take turns, so aria-describedby points at whichever is drawn.
  const field = {
    autoFocus: true,
    value: entered,
    disabled: off,
    'aria-invalid': errors.length > 0 || undefined,
    'aria-describedby': hintID,
  };
  return (
    <div className="zr-hall-report-form">
      {method === 'text' ? (
        <label>
          报备文本
          <span className="zr-hall-report-input is-long">
            <textarea {...field} placeholder="请输入文本" onChange={(event) => enter(event.target.value)} />
            <small aria-hidden="true">{counter}</small>
          </span>
        </label>
      ) : (
        <div className="zr-hall-report-amount">
          <label>
            {method === 'group_sum' ? '报备分组' : '报备数值'}
            <span className="zr-hall-report-input">
              <input
                {...field}
                inputMode={method === 'group_sum' ? 'numeric' : 'decimal'}
                placeholder={method === 'group_sum' ? '请输入数字' : '请输入数值'}
                onChange={(event) => enter(event.target.value)}
              />
              <small aria-hidden="true">{counter}</small>
            </span>
          </label>
          {method === 'group_sum' && <CountField count={count} disabled={off} onChange={setCount} />}
        </div>
      )}
      {method === 'group_sum' && (
        <fieldset className="zr-hall-report-choices is-quick" aria-label="收光快捷金额">
          {quickValues.map((quick) => (
            <Button key={quick} aria-pressed={entered === quick} disabled={off} onClick={() => enter(quick)}>
              收光{quick}
            </Button>
          ))}
        </fieldset>
      )}
      {errors.length > 0 ? (
        <p id={hintID} className="zr-hall-report-hint is-error" role="alert">
          {errors.join('；')}
        </p>
      ) : (
        <p id={hintID} className="zr-hall-report-hint">
          {hintFor(method, count)}
        </p>
      )}
      {collectScreenshot && <PictureField pictures={pictures} off={off} />}
      <div className="zr-hall-report-foot">
        <Button type="primary" disabled={disabled || submitDisabled} onClick={submit}>
          {submitLabel}
        </Button>
      </div>
    </div>
  );
}

/**
 * For group_sum the hint follows the joined value: an empty field with count 3 sends +3, so
 * falling back to 1 is promised just for a count of 1.
 */
function hintFor(method: HallStatisticMethod, count: number): string {
  if (method === 'text') return '文本内容为必填项；仅空白内容视为未填写';
  if (method === 'numeric_sum') return '数值可选；未填写时按 1 处理';
  return count === 1
    ? '数字可选；未填写时按 1 处理'
    : `分组数字可选；未填写分组时按当前次数 ${count} 计入基础关键字`;
}

interface CountFieldProps {
  count: number;
  disabled: boolean;
  onChange: (count: number) => void;
}

function CountField({ count, disabled, onChange }: CountFieldProps) {
  const { open, anchorRef, menuRef, show, toggle, close } = useChoiceMenu();
  const shown = open && !disabled;
  // Hiding the menu isn't enough: if it weren't closed too, it would spring open again as soon as
  // the field is enabled.
  useEffect(() => {
    if (disabled) close();
  }, [disabled, close]);
  return (
    <div className="zr-hall-report-count">
      收光次数
      <button
        ref={anchorRef}
        type="button"
        aria-label={`收光次数：${count}`}
        aria-haspopup="listbox"
        aria-expanded={shown}
        disabled={disabled}
        onClick={toggle}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
          event.preventDefault();
          show();
        }}
      >
        {count}
        <Icon name="down" size={14} />
      </button>
      {shown && (
        <HallPortalMenu
          anchorRef={anchorRef}
          menuRef={menuRef}
          className="zr-hall-report-menu"
          role="listbox"
          ariaLabel="收光次数选项"
          align="end"
          gap={0}
          width={100}
        >
          {times.map((time) => (
            <button
              key={time}
              type="button"
              role="option"
              aria-selected={time === count}
              onClick={() => {
                onChange(time);
                close();
                // The chosen option disappears with the menu, so focus goes back to the button for
                // keyboard users.
                anchorRef.current?.focus();
              }}
            >
              {time}
            </button>
          ))}
        </HallPortalMenu>
      )}
    </div>
  );
}

interface Pictures {
  shown: Picture[];
  files: File[];
  error: string;
  add(files: File[], replace?: boolean): void;
  remove(picture: Picture): void;
}

/**
 * Keeps the pictures twice: as state for drawing, and in a ref from which callbacks and the
 * unmount cleanup read the newest list. Changes to the list go through change, which keeps both in
 * step.
 */
function usePictures(collects: boolean, onFilesChange?: (files: File[]) => void): Pictures {
  const [shown, setShown] = useState<Picture[]>([]);
  const [error, setError] = useState('');
  // Counts up and is never reset, so ids stay unique as React keys even when the same file is
  // added twice.
  const made = useRef(0);
  const held = useRef<Picture[]>([]);
  const change = (next: Picture[]) => {
    // Compared by object identity, so a kept picture must be passed on as the same object; a copy
    // would have its preview revoked while still on screen.
    for (const { previewUrl } of held.current.filter((one) => !next.includes(one))) {
      URL.revokeObjectURL(previewUrl);
    }
    held.current = next;
    setShown(next);
    setError('');
    onFilesChange?.(next.map(({ file }) => file));
  };
  // Lets the effect on collects call the newest change, and with it the current onFilesChange,
  // without depending on it. It is updated first because effects run in the order they are
  // declared.
  const latest = useRef(change);
  useEffect(() => {
    latest.current = change;
  });
  useEffect(() => {
    // Pictures are dropped once they are no longer collected. The length check keeps a form
    // without pictures from reporting an empty list on mount.
    if (!collects && held.current.length > 0) latest.current([]);
  }, [collects]);
  useEffect(
    () => () => {
      // Reads the ref at unmount; state captured by this effect, which runs once, would still be
      // the initial empty list.
      for (const { previewUrl } of held.current) URL.revokeObjectURL(previewUrl);
    },
    [],
  );

  return {
    shown,
    error,
    files: shown.map(({ file }) => file),
    remove: (picture) => change(held.current.filter((one) => one !== picture)),
    add(files, replace = false) {
      // Without this, an empty choice with replace set would wipe the present pictures.
      if (files.length === 0) return;
      // When replacing, the old pictures don't count towards the limits; otherwise 2 held and 3
      // new files are validated as 5. One error rejects the whole batch and leaves the held ones
      // alone.
      const kept = replace ? [] : held.current;
      const { errors } = validateReportImages([...kept.map(({ file }) => file), ...files]);
      if (errors.length > 0) {
        setError(errors.join('；'));
        return;
      }
      // Previews are made before old pictures are let go, so a failure here keeps the former list.
      const added = previewsOf(files, () => `hall-report-image-${++made.current}`);
      if (added) change([...kept, ...added]);
      else setError('当前浏览器无法预览本地图片');
    },
  };
}

/**
 * Makes previews for the whole batch or for none: if one throws, those already created are revoked
 * and undefined is returned.
 */
function previewsOf(files: File[], newID: () => string): Picture[] | undefined {
  const made: Picture[] = [];
  try {
    for (const file of files) made.push({ id: newID(), file, previewUrl: URL.createObjectURL(file) });
    return made;
  } catch {
    for (const { previewUrl } of made) URL.revokeObjectURL(previewUrl);
    return undefined;
  }
}

function PictureField({ pictures, off }: { pictures: Pictures; off: boolean }) {
  const { shown, error, add, remove } = pictures;
  const input = useRef<HTMLInputElement>(null);
  // A ref, since it is read when the file dialog reports back and nothing drawn depends on it.
  const replaces = useRef(false);
  const [isOver, setIsOver] = useState(false);
  const choose = (replace: boolean) => {
    replaces.current = replace;
    input.current?.click();
  };
  const drop = {
    onDragOver: (event: DragEvent) => {
      // Cancelling dragover is what allows a drop here. It happens even when the field is off, so
      // that a dropped file is swallowed instead of opened by the browser.
      event.preventDefault();
      if (!off) setIsOver(true);
    },
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
      // Moving onto a child fires dragleave as well. It counts as leaving when the pointer enters
      // something outside, or when relatedTarget is null, as on leaving the window.
      if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
    },
    onDrop: (event: DragEvent) => {
      event.preventDefault();
      setIsOver(false);
      if (!off) add([...event.dataTransfer.files]);
    },
  };
  const over = isOver && !off ? ' is-over' : '';
  return (
    <>
      <input
        ref={input}
        type="file"
        hidden
        multiple
        accept={allowedMimeTypes.join(',')}
        aria-label="选择报备图片"
        onChange={({ currentTarget }) => {
          // Copied into an array first, because resetting the input empties its file list.
          add([...(currentTarget.files ?? [])], replaces.current);
          // The same file can be chosen again.
          currentTarget.value = '';
        }}
      />
      {shown.length === 0 ? (
        <button
          type="button"
          className={`zr-hall-report-drop${over}`}
          aria-label="选择或拖拽报备图片"
          disabled={off}
          onClick={() => choose(false)}
          {...drop}
        >
          <Icon name="image" size={28} />
          拖拽图片到这里，或点击上传
          <small>支持png、jpg格式，每次最多上传{maxCount}张</small>
        </button>
      ) : (
        <fieldset
          className={`zr-hall-report-pictures${over}`}
          aria-label="已选择的报备图片，可继续拖拽添加"
          {...drop}
        >
          <button
            type="button"
            className="is-add"
            aria-label="继续选择报备图片"
            disabled={off || shown.length >= maxCount}
            onClick={() => choose(false)}
          >
            <Icon name="plus" size={18} />
            {shown.length}/{maxCount}
          </button>
          {shown.map((picture, index) => (
            <span key={picture.id} className={off ? 'is-off' : ''}>
              <img src={picture.previewUrl} alt={`报备图片预览 ${index + 1}`} />
              {!off && (
                <button
                  type="button"
                  aria-label={`删除报备图片 ${index + 1}`}
                  onClick={() => remove(picture)}
                >
                  <Icon name="close" size={12} />
                </button>
              )}
            </span>
          ))}
          <button type="button" disabled={off} onClick={() => choose(true)}>
            <Icon name="refresh" size={18} />
            重新选择
          </button>
        </fieldset>
      )}
      {error ? (
        <p className="zr-hall-report-hint is-error" role="alert">
          {error}
        </p>
      ) : (
        <p className="zr-hall-report-hint">
          单图不超过 10 MiB，总大小不超过 50 MiB；服务端还会校验图片分辨率
        </p>
      )}
    </>
  );
}
