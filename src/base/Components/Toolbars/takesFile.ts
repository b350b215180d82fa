import { isTooLargeForChat, MOST_CHAT_FILE_MEGABYTES, tooLargeText } from '../../Utils/chatFiles';
import { toast } from '../Look/toast';

/** Whether the file may be sent into a chat. If not, it says why before anything has been uploaded. */
export function takesFile(file: File): boolean {
  if (!isTooLargeForChat(file)) return true;
  toast.error(tooLargeText(MOST_CHAT_FILE_MEGABYTES));
  return false;
}

/** What was dropped or pasted, without folders, which no browser can send. */
export function filesOf({ files, items }: DataTransfer): File[] {
  const folders = [...items]
    .filter(({ kind }) => kind === 'file')
    .map((item) => !!item.webkitGetAsEntry()?.isDirectory);
  if (folders.includes(true)) toast.error('不能发送文件夹，请压缩后再发送');
  return [...files].filter((_, index) => !folders[index]);
}

const FORM = '[aria-modal="true"]:not(.zr-picture-dialog)';
const OTHER_FIELD = 'input, textarea:not(.zr-message-input *)';

/**
 * What was pasted for the open chat. Whoever fills in a form over it doesn't mean to show everybody there what they
 * have copied, and a copied table, which comes as text and as a picture, goes into its field as text.
 */
export function pastedForChat({ clipboardData, target }: ClipboardEvent): DataTransfer | null {
  const place = target instanceof Element ? target : document.body;
  const isText = clipboardData?.types.includes('text/plain') && place.matches(OTHER_FIELD);
  return place.closest(FORM) || isText ? null : clipboardData;
}
