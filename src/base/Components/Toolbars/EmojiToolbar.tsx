import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { LottieSticker } from '../../Messages/Contents/LottieSticker';
import type { Sticker } from '../../Service/DataSource/DataSource';
import { keepFocus } from '../../Utils/keepFocus';
import { IconClick } from '../Form/IconClick';
import { EmojiPanel } from './EmojiPanel';
import type { ToolbarProps } from './ToolbarProps';

/** Writes emoji into the text and sends stickers. */
export function EmojiToolbar({ icon, conversationContext }: ToolbarProps) {
  const button = useRef<HTMLSpanElement>(null);
  const [open, setOpen] = useState(false);
  /** Where the panel was opened; absent before the first time. */
  const [place, setPlace] = useState<{ left: number; bottom: number }>();

  const toggle = () => {
    const at = button.current?.getBoundingClientRect();
    if (at && !open) setPlace({ left: at.left, bottom: window.innerHeight - at.top });
    setOpen(!open);
  };

  useEffect(() => {
    if (!open) return;
    const onKeyDown = (event: KeyboardEvent) => event.key === 'Escape' && setOpen(false);
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [open]);

  const closeOnEmptyPart = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('button, li')) setOpen(false);
  };

  const sendSticker = ({ category, path, placeholder, format }: Sticker) => {
    setOpen(false);
    const content = Object.assign(new LottieSticker(), { category, url: path, placeholder, format });
    conversationContext.startSending(content);
  };

  return (
    <span ref={button}>
      <IconClick icon={icon} title="表情" onClick={toggle} />
      {createPortal(
        <>
          {open && (
            // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same
            <div className="zr-emoji-mask" onMouseDown={keepFocus} onClick={() => setOpen(false)} />
          )}
          {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same */}
          <div
            className={open ? 'zr-emoji-panel is-open' : 'zr-emoji-panel'}
            style={place}
            onMouseDown={keepFocus}
            onClick={closeOnEmptyPart}
          >
            <EmojiPanel
              drawn={!!place}
              onEmoji={({ key }) => {
                setOpen(false);
                conversationContext.messageInputContext().insertText(key);
              }}
              onSticker={sendSticker}
            />
          </div>
        </>,
        document.body,
      )}
    </span>
  );
}
