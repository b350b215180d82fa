/*
 * Takes files from the picker, the clipboard or a drop and sends each on its way: chat pictures to
 * `usePictureSending`, others to `FilePreviewDialog`, whose confirmation starts sending a
 * `FileContent`. A drop of several fills a queue in a ref, and `offerNext` takes one more from it
 * whenever a dialog has closed. `offer` dismisses one preview before it opens the other.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { FilePicker } from '../base/Components/Toolbars/FilePicker';
import type { ToolbarProps } from '../base/Components/Toolbars/ToolbarProps';
import { filesOf, pastedForChat, takesFile } from '../base/Components/Toolbars/takesFile';
import { usePictureSending } from '../base/Components/Toolbars/usePictureSending';
import { isChatPicture } from '../base/Utils/chatFiles';
import { FileContent } from './FileContent';
import { FilePreviewDialog } from './FilePreviewDialog';

/** Sends a file of any kind that was chosen, pasted or dropped. Pictures go out as such. */
export function FileSendToolbar({ icon, conversationContext }: ToolbarProps) {
  /** Dropped together with the one that is shown: each has its turn. */
  const waiting = useRef<File[]>([]);
  // With a, b and c dropped, a is shown at once; closing it brings b, then c, then nothing.
  // `offer` is declared further down, which works because it is read only when this runs, after
  // the render.
  const offerNext = () => {
    const next = waiting.current.shift();
    if (next) offer(next);
  };
  const [file, setFile] = useState<File>();
  const [open, setOpen] = useState(false);
  const offerFile = useCallback((offered: File) => {
    setFile(offered);
    setOpen(true);
  }, []);
  const {
    offer: offerPicture,
    dismiss: dismissPicture,
    dialog,
  } = usePictureSending(conversationContext, offerFile, offerNext);

  const offer = useCallback(
    (offered: File) => {
      // Picked and pasted files arrive here unchecked, so a refused one must end before either
      // dialog changes.
      if (!takesFile(offered)) return;
      if (isChatPicture(offered)) {
        setOpen(false);
        offerPicture(offered);
      } else {
        dismissPicture();
        offerFile(offered);
      }
    },
    [offerPicture, dismissPicture, offerFile],
  );

  useEffect(() => {
    const onPaste = (event: ClipboardEvent) => {
      const data = pastedForChat(event);
      const [pasted] = data ? filesOf(data) : [];
      // Pictures belong to the tool beside this one.
      if (pasted && !isChatPicture(pasted)) offer(pasted);
    };
    window.addEventListener('paste', onPaste);
    return () => window.removeEventListener('paste', onPaste);
  }, [offer]);

  useEffect(() => {
    conversationContext.setDragFileCallback((dropped, more) => {
      // A new drop replaces what still waits from the last one. Refused files are taken out first:
      // `offer` would open no dialog for them, so none would close and the queue would stand
      // still.
      waiting.current = [dropped, ...more].filter(takesFile);
      const first = waiting.current.shift();
      if (first) offer(first);
    });
  }, [conversationContext, offer]);

  const send = () => {
    setOpen(false);
    conversationContext.startSending(new FileContent(file));
  };

  return (
    <>
      <FilePicker icon={icon} title="文件" onPick={offer} />
      {dialog}
      <FilePreviewDialog
        open={open}
        file={file}
        onSend={send}
        onClose={() => setOpen(false)}
        onClosed={offerNext}
      />
    </>
  );
}
