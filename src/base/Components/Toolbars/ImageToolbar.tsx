import { useCallback, useEffect } from 'react';
import { CHAT_PICTURE_TYPES, isChatPicture } from '../../Utils/chatFiles';
import { FilePicker } from './FilePicker';
import type { ToolbarProps } from './ToolbarProps';
import { pastedForChat, takesFile } from './takesFile';
import { usePictureSending } from './usePictureSending';

/** Sends a picture that was chosen, pasted or dropped. */
export function ImageToolbar({ icon, conversationContext }: ToolbarProps) {
  const { offer, dialog } = usePictureSending(conversationContext);
  const offerPicture = useCallback(
    (file?: File) => {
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
