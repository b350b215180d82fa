import { useCallback, useEffect, useRef, useState } from 'react';
import { ImageContent } from '../../Messages/Contents/ImageContent';
import { logFailure } from '../../Utils/Failure';
import { readDataURL } from '../../Utils/readDataURL';
import { IconClick } from '../Form/IconClick';
import { PictureDialog } from './PictureDialog';
import type { ToolbarProps } from './ToolbarProps';

interface Picture {
  /** Tells two openings with the same picture apart. */
  count: number;
  file: File;
  previewUrl: string;
  /** Known once the preview has loaded. */
  size?: { width: number; height: number };
}

/** Sends a picture that was chosen, pasted or dropped. */
export function ImageToolbar({ icon, conversationContext }: ToolbarProps) {
  const picker = useRef<HTMLInputElement>(null);
  const offers = useRef(0);
  const [picture, setPicture] = useState<Picture>();
  const [open, setOpen] = useState(false);

  const offer = useCallback(async (file?: File) => {
    if (!file?.type.startsWith('image/')) return;
    const count = ++offers.current;
    try {
      const previewUrl = await readDataURL(file);
      if (count !== offers.current) return;
      setPicture({ count, file, previewUrl });
      setOpen(true);
    } catch (failure) {
      logFailure('图片读取失败', failure);
    }
  }, []);

  useEffect(() => {
    const onPaste = ({ clipboardData }: ClipboardEvent) => offer(clipboardData?.files[0]);
    window.addEventListener('paste', onPaste);
    return () => window.removeEventListener('paste', onPaste);
  }, [offer]);

  useEffect(() => conversationContext.setDragFileCallback(offer), [conversationContext, offer]);

  const pick = () => {
    if (!picker.current) return;
    picker.current.value = '';
    picker.current.click();
  };

  const send = () => {
    if (!picture?.size) return;
    const { file, previewUrl, size } = picture;
    setOpen(false);
    conversationContext.startSending(new ImageContent(file, previewUrl, size.width, size.height));
  };

  return (
    <>
      <IconClick icon={icon} title="图片" onClick={pick} />
      <input
        ref={picker}
        type="file"
        accept="image/*"
        aria-label="图片"
        hidden
        onChange={(event) => offer(event.target.files?.[0])}
      />
      <PictureDialog
        open={open}
        title="发送图片"
        canSend={!!picture?.size}
        maskClosable
        onSend={send}
        onClose={() => setOpen(false)}
      >
        {picture && (
          <img
            key={picture.count}
            src={picture.previewUrl}
            alt="图片"
            onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
              setPicture({ ...picture, size: { width, height } })
            }
          />
        )}
      </PictureDialog>
    </>
  );
}
