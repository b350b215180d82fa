import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  type SyntheticEvent,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { isComposing } from '../../Utils/isComposing';
import { useRedraw } from '../../Utils/useRedraw';
import { everybody, type Mentionable, MentionDraft, mentionQuery, readMarkup } from './MentionDraft';
import { MentionList } from './MentionList';

export interface MentionBoxHandle {
  readonly draft: MentionDraft;
  focus(): void;
  /** Appends a text, in which "@[name] " is a mention, and moves the focus here. */
  append(markup: string, uid?: string): void;
  /** Sets the text of the empty box. It isn't typed, so it can't be undone, and a long one is there at once. */
  restore(markup: string): void;
  /** At the caret, or at the end while the focus is elsewhere. */
  breakLine(): void;
  clear(): void;
}

interface MentionBoxProps {
  ref: Ref<MentionBoxHandle>;
  members: Mentionable[];
  onEnter: () => void;
  onEmptied?: () => void;
}

/** Somebody is being looked for, from the "@" at `start` on. */
interface Search {
  start: number;
  found: Mentionable[];
  chosen: number;
}

/**
 * A text box that knows the mentions in its text. The text belongs to the browser and the input method: only
 * what the user picks is written into it, and that so that it can be undone.
 */
export function MentionBox({ ref, members, onEnter, onEmptied }: MentionBoxProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  const backdrop = useRef<HTMLDivElement>(null);
  const anchor = useRef<HTMLSpanElement>(null);
  const composing = useRef(false);
  const lookedAt = useRef('');
  const listID = useId();
  const [draft] = useState(() => new MentionDraft());
  const [search, setSearch] = useState<Search>();
  const redraw = useRedraw();

  /** Writes as if it were typed, in place of what stands between the two. */
  const write = (text: string, start: number, end: number) => {
    const field = box.current;
    if (!field || !text) return;
    field.focus({ preventScroll: true });
    field.setSelectionRange(start, end);
    // This old command alone keeps the steps that can be undone. It writes where the focus is.
    if (document.activeElement !== field || !document.execCommand?.('insertText', false, text)) {
      field.setRangeText(text, start, end, 'end');
      draft.edit(field.value, field.selectionEnd);
      redraw();
    }
    if (field.selectionEnd === field.value.length) field.scrollTop = field.scrollHeight;
  };

  useImperativeHandle(ref, () => ({
    draft,
    focus: () => box.current?.focus({ preventScroll: true }),
    append(markup, uid) {
      const { text, mentions } = readMarkup(markup);
      const end = draft.text.length;
      write(text, end, end);
      draft.place(mentions.map(({ start, name }) => ({ start: end + start, name, uid })));
      redraw();
    },
    restore(markup) {
      const field = box.current;
      if (!field) return;
      const { text, mentions } = readMarkup(markup);
      field.value = text;
      field.setSelectionRange(text.length, text.length);
      field.scrollTop = field.scrollHeight;
      draft.edit(text, text.length);
      draft.place(mentions);
      redraw();
    },
    breakLine() {
      const field = box.current;
      if (!field) return;
      if (document.activeElement === field) return write('\n', field.selectionStart, field.selectionEnd);
      field.value += '\n';
      draft.edit(field.value, field.value.length);
      redraw();
    },
    clear() {
      if (box.current) box.current.value = '';
      draft.clear();
      setSearch(undefined);
      redraw();
    },
  }));

  const look = () => {
    // What is being composed is nobody's name yet.
    if (composing.current) return;
    const { selectionStart = 0, selectionEnd = 0 } = box.current ?? {};
    // Keys are reported as changes of the selection too, even when they only moved through the list or closed it.
    const place = `${selectionStart} ${selectionEnd} ${draft.text}`;
    if (place === lookedAt.current) return;
    lookedAt.current = place;
    const query = selectionStart === selectionEnd ? mentionQuery(draft, selectionEnd) : undefined;
    const keyword = query?.keyword.toLowerCase() ?? '';
    const known = query && members.length > 0 ? [everybody, ...members] : [];
    const found = known.filter(({ name }) => name.toLowerCase().includes(keyword));
    setSearch(query && found.length > 0 ? { start: query.start, found, chosen: 0 } : undefined);
  };

  const onInput = ({ currentTarget, nativeEvent }: SyntheticEvent<HTMLTextAreaElement, InputEvent>) => {
    const { value, selectionEnd } = currentTarget;
    if (nativeEvent.inputType?.startsWith('history')) draft.restore(value);
    else draft.edit(value, selectionEnd);
    if (!value) onEmptied?.();
    redraw();
    look();
  };

  const pick = ({ uid, name }: Mentionable) => {
    if (!search || !box.current) return;
    write(`@${name} `, search.start, box.current.selectionEnd);
    draft.place([{ start: search.start, name, uid }]);
    setSearch(undefined);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposing(event)) {
      event.stopPropagation();
      // Some input methods pass on the key that ends a composition: here it would break the line or move on.
      if (event.key === 'Enter' || event.key === 'Tab') event.preventDefault();
      return;
    }
    if (event.ctrlKey) return;
    const act = search ? searchKeys(search)[event.key] : event.key === 'Enter' && onEnter;
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  };

  const searchKeys = (search: Search): Record<string, () => void> => {
    const { found, chosen } = search;
    const choose = (index: number) => {
      if (found[index]) setSearch({ ...search, chosen: index });
    };
    const take = () => pick(found[chosen]!);
    return {
      ArrowUp: () => choose(chosen - 1),
      ArrowDown: () => choose(chosen + 1),
      Enter: take,
      Tab: take,
      Escape: () => setSearch(undefined),
    };
  };

  const alignBackdrop = () => {
    // To ask for a place costs a layout, also in a box that has just been opened.
    if (box.current && backdrop.current && draft.text) backdrop.current.scrollTop = box.current.scrollTop;
  };
  useLayoutEffect(alignBackdrop);

  return (
    <div className="zr-mention-box">
      <div ref={backdrop} className="zr-mention-box-backdrop" aria-hidden="true">
        {marked(draft)}
        {search && (
          <div className="zr-mention-box-anchor">
            {draft.text.slice(0, search.start)}
            <span ref={anchor}>@</span>
          </div>
        )}
      </div>
      <textarea
        ref={box}
        aria-label="输入消息"
        placeholder="请输入消息..."
        title="按 Enter 发送，按 Ctrl + Enter 换行"
        aria-autocomplete="list"
        aria-controls={search && listID}
        aria-activedescendant={search && `${listID}-${search.chosen}`}
        onInput={onInput}
        onSelect={look}
        onCompositionStart={() => {
          composing.current = true;
        }}
        onCompositionEnd={() => {
          composing.current = false;
          look();
        }}
        onKeyDown={onKeyDown}
        onScroll={alignBackdrop}
        onBlur={() => setSearch(undefined)}
      />
      {search && <MentionList {...search} id={listID} anchor={anchor} onPick={pick} />}
    </div>
  );
}

/** The same text again, with a ground behind each mention. */
function marked({ text, mentions }: MentionDraft): ReactNode[] {
  const parts: ReactNode[] = [];
  let end = 0;
  for (const { start, name } of mentions) {
    parts.push(text.slice(end, start), <mark key={start}>{`@${name}`}</mark>);
    end = start + name.length + 1;
  }
  parts.push(text.slice(end));
  return parts;
}
