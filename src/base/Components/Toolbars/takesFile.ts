import { isTooLargeForChat, MOST_CHAT_FILE_MEGABYTES, tooLargeText } from '../../Utils/chatFiles';
import { toast } from '../Look/toast';

/** Whether the file may be sent into a chat. If not, it says why before anything has been uploaded. */
export function takesFile(file: File): boolean {
  if (!isTooLargeForChat(file)) return true;
  toast.error(tooLargeText(MOST_CHAT_FILE_MEGABYTES));
  return false;
}
