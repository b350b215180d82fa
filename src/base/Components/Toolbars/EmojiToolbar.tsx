/*
 * Adds the emoji button to the toolbar and opens the panel in a layer above it. A press notes
 * whether the focus was on the button, which decides if it moves into the panel, and that the
 * panel has been opened, after which its contents stay drawn. Picking closes the panel and goes
 * through the conversation context: an emoji's key is inserted into the text, a sticker is sent as
 * a message of its own.
 */
import { type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { LottieSticker } from '../../Messages/Contents/LottieSticker';
import type { Sticker } from '../../Service/DataSource/DataSource';
import { keepFocus } from '../../Utils/keepFocus';
import { IconClick } from '../Form/IconClick';
import { beside } from '../Layer/beside';
import { Layer } from '../Layer/Layer';
import { EmojiPanel } from './EmojiPanel';
import type { ToolbarProps } from './ToolbarProps';

/** 8 px above the composer, whose edge is 6 px above the button. */
const above = beside({ side: 'top', gap: 14, shift: -8 });

/** Arrows go from button to button, and up and down by whole rows. */
function moveInRows(event: KeyboardEvent): void {
  // The siblings of the focused element, in document order, make up the grid.
  const all = [...((event.target as Element).parentElement?.children ?? [])] as HTMLElement[];
  // Counts the elements level with the first one, so the row length follows the actual layout.
  // With 8 in a row, ArrowDown goes from index 3 to 11, while ArrowUp from 3 gives -5, where there
  // is no element, and the focus stays.
  const columns = all.filter(({ offsetTop }) => offsetTop === all[0].offsetTop).length;
  const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }[event.key];
  const next = step && all[all.indexOf(event.target as HTMLElement) + step];
  // Other keys give no step and end here too, so they keep their usual effect.
  if (!(next instanceof HTMLButtonElement)) return;
  // Keeps the arrow key from scrolling the panel as well.
  event.preventDefault();
  next.focus();
}

/** Writes emoji into the text and sends stickers. */
export function EmojiToolbar({ icon, conversationContext }: ToolbarProps) {
  const button = useRef<HTMLSpanElement>(null);
  const [open, setOpen] = useState(false);
  const [wasOpen, setWasOpen] = useState(false);
  /** A pointer leaves the focus in the text, where the emoji go. */
  const [byKeys, setByKeys] = useState(false);

  const toggle = () => {
    // Never set back, so closing the panel does not throw away its drawn contents.
    setWasOpen(true);
    // Looked up at the press, before the opening layer can move the focus.
    setByKeys(!!button.current?.contains(document.activeElement));
    setOpen(!open);
  };

  const closeOnEmptyPart = ({ target }: MouseEvent) => {
    // Clicks on buttons and list items are left to their own handlers; a click in a gap between
    // them closes the panel.
    if (!(target as Element).closest('button, li')) setOpen(false);
  };

  const sendSticker = ({ category, path, placeholder, format }: Sticker) => {
    setOpen(false);
    // The sticker's path becomes the url of the message content; the other three fields keep their
    // names.
    const content = Object.assign(new LottieSticker(), { category, url: path, placeholder, format });
    conversationContext.startSending(content);
    // Returns to the text box, so that typing can go on even if the sticker was picked with the
    // keyboard.
    conversationContext.messageInputContext().focus();
  };

  return (
    <span ref={button} className={open ? 'zr-emoji-tool is-open' : 'zr-emoji-tool'}>
      <IconClick icon={icon} title="表情" onClick={toggle} />
      <Layer
        anchor={button}
        place={above}
        closed={!open}
        mask="zr-emoji-mask"
        focus={byKeys ? 'first' : 'none'}
        holdTab
        className={open ? 'zr-emoji-panel is-open' : 'zr-emoji-panel'}
        onDismiss={() => setOpen(false)}
        onMouseDown={keepFocus}
        onClick={closeOnEmptyPart}
        onKeyDown={moveInRows}
      >
        <EmojiPanel
          drawn={wasOpen}
          onEmoji={({ key }) => {
            setOpen(false);
            // Inserts the key, which is text, and not the picture that was clicked.
            conversationContext.messageInputContext().insertText(key);
          }}
          onSticker={sendSticker}
        />
      </Layer>
    </span>
  );
}
