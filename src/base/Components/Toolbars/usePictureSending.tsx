import { type ReactNode, useCallback, useRef, useState } from 'react';
import { ImageContent } from '../../Messages/Contents/ImageContent';
import type { ConversationContext } from '../../Service/ConversationContext';
import { expectPicture } from '../../Utils/expectPicture';
import { logFailure } from '../../Utils/Failure';
import { readDataURL } from '../../Utils/readDataURL';
import { withoutPlace } from '../../Utils/withoutPlace';
import { PictureDialog } from './PictureDialog';

interface Picture {
  /** Tells two openings with the same picture apart. */
  count: number;
  file: File;
  previewUrl: string;
  /** Known once the preview has loaded. */
  size?: { width: number; height: number };
}

export interface PictureSending {
  /** Shows the picture, to be sent or not. The latest one wins. */
  offer(file: File): Promise<void>;
  /** Drops the picture, also one that is still being read. */
  dismiss(): void;
  dialog: ReactNode;
}

/**
 * Sends pictures into the open chat, each after a look at it. `onUnreadable` gets what the browser can't show, whatever
 * its name says; `onClosed` runs when the dialog of one has gone.
 */
export function usePictureSending(
  context: ConversationContext,
  onUnreadable: (file: File) => void,
  onClosed?: () => void,
): PictureSending {
  const offers = useRef(0);
  const [picture, setPicture] = useState<Picture>();
  const [open, setOpen] = useState(false);

  const dismiss = useCallback(() => {
    offers.current += 1;
    setOpen(false);
  }, []);

  const offer = useCallback(
    async (chosen: File) => {
      const count = ++offers.current;
      try {
        const file = await withoutPlace(chosen);
        // One after the other: together they take longer with a large photo.
        await expectPicture(file);
        const previewUrl = await readDataURL(file);
        if (count !== offers.current) return;
        setPicture({ count, file, previewUrl });
        setOpen(true);
      } catch (failure) {
        logFailure('图片读取失败', failure);
        if (count === offers.current) onUnreadable(chosen);
      }
    },
    [onUnreadable],
  );

  const send = () => {
    if (!picture?.size) return;
    const { file, previewUrl, size } = picture;
    setOpen(false);
    context.startSending(new ImageContent(file, previewUrl, size.width, size.height));
  };

  const dialog = (
    <PictureDialog
      open={open}
      title="发送图片"
      canSend={!!picture?.size}
      maskClosable
      onSend={send}
      onClose={dismiss}
      onClosed={onClosed}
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
  );
  return { offer, dismiss, dialog };
}
