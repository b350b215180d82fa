/*
 * Takes one frame of a shared display, shows it in a preview and sends it as a picture. A capture
 * becomes a PNG file and then an ImageContent, which is kept in state and serves both the preview
 * and the sending. Capturing and sending have separate busy flags: the first turns the icon into a
 * spinner, the second locks the dialog.
 */
import { Spin } from 'antd';
import { useState } from 'react';
import { ImageContent } from '../../Messages/Contents/ImageContent';
import { logFailure } from '../../Utils/Failure';
import { keepFocus } from '../../Utils/keepFocus';
import { readDataURL } from '../../Utils/readDataURL';
import { useBusy } from '../../Utils/useBusy';
import { toast } from '../Look/toast';
import { captureDisplayFrame, ScreenshotCaptureError } from './captureDisplayFrame';
import { PictureDialog } from './PictureDialog';
import { sendMedia } from './sendMedia';
import type { ToolbarProps } from './ToolbarProps';
import '../Form/form.css';

const captureFailures: Record<string, string> = {
  unsupported: '当前浏览器不支持截屏',
  NotAllowedError: '截屏已取消或未授予屏幕共享权限',
  AbortError: '截屏已取消',
  NotReadableError: '无法读取所选屏幕，请检查系统权限',
  SecurityError: '当前页面环境不允许截屏',
};

function captureFailureText(failure: unknown): string {
  // Our own error has the same name every time, so its code tells the cases apart; browser errors
  // are told apart by name. A code without an entry, such as 'invalid-frame', gets the general
  // text.
  const reason = failure instanceof ScreenshotCaptureError ? failure.code : (failure as Error).name;
  return captureFailures[reason] ?? '截屏失败，请重试';
}

/** Sends a picture of a screen, window or tab; the desktop shell has a tool of its own for that. */
export function ScreenshotToolbar({ icon, conversationContext }: ToolbarProps) {
  const [capturing, runCapture] = useBusy();
  const [sending, runSending] = useBusy();
  const [open, setOpen] = useState(false);
  const [screenshot, setScreenshot] = useState<ImageContent>();

  const capture = () => {
    // The end of a sending closes the dialog, so a capture begun meanwhile could have its new
    // preview closed by the older picture.
    if (sending) return;
    const take = async () => {
      const { blob, width, height } = await captureDisplayFrame();
      const file = new File([blob], `screenshot-${Date.now()}.png`, { type: 'image/png' });
      return new ImageContent(file, await readDataURL(file), width, height);
    };
    const taken = (picture: ImageContent) => {
      setScreenshot(picture);
      setOpen(true);
    };
    const failed = (failure: unknown) => {
      logFailure('截屏失败', failure);
      toast.warning(captureFailureText(failure));
    };
    runCapture(take, taken, failed);
  };

  const send = () => {
    if (!screenshot) return;
    // After a failure the dialog stays open with the same ImageContent. sendMedia remembers
    // messages by that object, so pressing again resends the same message instead of starting a
    // second one.
    runSending(
      () => sendMedia(conversationContext, screenshot),
      () => setOpen(false),
      (failure) => toast.error((failure as { msg?: string }).msg || '截屏发送失败，请重试'),
    );
  };

  return (
    <>
      <button
        type="button"
        className="zr-iconclick"
        title="截屏"
        aria-label="截屏"
        aria-busy={capturing}
        onMouseDown={keepFocus}
        onClick={capture}
      >
        {capturing ? <Spin size="small" aria-label="正在截屏" /> : icon}
      </button>
      <PictureDialog
        open={open}
        title="截屏预览"
        canSend
        sending={sending}
        maskClosable={false}
        onSend={send}
        onClose={() => setOpen(false)}
      >
        {screenshot && (
          <>
            <img src={screenshot.imgData} alt="截屏预览" />
            <span className="zr-picture-dialog-size">{`${screenshot.width} × ${screenshot.height}`}</span>
          </>
        )}
      </PictureDialog>
    </>
  );
}
