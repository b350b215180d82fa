import { SendCancelled } from '../../im/Message';
import { toast } from '../Components/Look/toast';
import { failureMessage } from '../Utils/Failure';

/** Whoever has taken a message back, or cleared its chat, knows that it wasn't sent. */
export function tellNotSent(failure: unknown, text: string): void {
  if (!(failure instanceof SendCancelled)) toast.error(failureMessage(failure, text));
}
