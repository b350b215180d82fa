import { UserSelect } from '../base/Components/IndexTable/UserSelect';
import { toast } from '../base/Components/Look/toast';
import { pushFinishPage } from '../base/Service/pushFinishPage';
import type { RouteContext } from '../base/Service/Route';
import { failureMessage } from '../base/Utils/Failure';
import type { Subscriber } from '../im/Channel';
import { toItem } from './members';

/** Opens a page on which members are chosen. It closes once `finish` is over, whether or not it succeeded. */
export function pushMemberSelect(
  context: RouteContext,
  title: string,
  members: Subscriber[],
  finish: (uids: string[]) => Promise<unknown>,
): void {
  let uids: string[] = [];
  const view = (
    <UserSelect
      users={members.map(toItem)}
      onSelect={(chosen) => {
        uids = chosen.map(({ id }) => id);
        context.disable(uids.length === 0);
      }}
    />
  );
  const run = () => finish(uids).catch((failure) => toast.error(failureMessage(failure, '保存失败，请重试')));
  pushFinishPage(context, view, run, title);
}
