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
