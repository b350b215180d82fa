/*
 * Brings pictures from the file chooser, a paste in the window and a drop to one check of type and
 * size. What passes is shown in a preview, and the dialog of usePictureSending does the sending.
 */
import { useCallback, useEffect } from 'react';
import { CHAT_PICTURE_TYPES, isChatPicture } from '../../Utils/chatFiles';
import { toast } from '../Look/toast';
import { FilePicker } from './FilePicker';
import type { ToolbarProps } from './ToolbarProps';
import { pastedForChat, takesFile } from './takesFile';
import { usePictureSending } from './usePictureSending';

/**
 * Kept outside the component so that offer, and the two effects that depend on it, stay the same
 * between renders.
 */
const tellUnreadable = () => toast.error('图片无法读取，可以用“文件”发送');

/** Sends a picture that was chosen, pasted or dropped. */
export function ImageToolbar({ icon, conversationContext }: ToolbarProps) {
  const { offer, dialog } = usePictureSending(conversationContext, tellUnreadable);
  const offerPicture = useCallback(
    (file?: File) => {
      // A file of another type is dropped silently; only a picture that is too large gets a toast.
      if (file && isChatPicture(file) && takesFile(file)) offer(file);
    },
    [offer],
  );

  useEffect(() => {
    const onPaste = (event: ClipboardEvent) => offerPicture(pastedForChat(event)?.files[0]);
    window.addEventListener('paste', onPaste);
    return () => window.removeEventListener('paste', onPaste);
  }, [offerPicture]);

  useEffect(() => conversationContext.setDragFileCallback(offerPicture), [conversationContext, offerPicture]);

  return (
    <>
      <FilePicker icon={icon} title="图片" accept={CHAT_PICTURE_TYPES.join()} onPick={offerPicture} />
      {dialog}
    </>
  );
}
