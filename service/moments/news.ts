import { MOMENT_COMMAND, type MomentAction, type MomentCommand } from '../../src/cymoments/model/wire.ts';
import type { Service } from '../Service.ts';
import type { Comment, Moment } from './rows.ts';
import { maySee } from './visibility.ts';

/** Tells others what somebody has done with a moment. */
export function tellOfMoment(
  { store, events, clock }: Service,
  action: MomentAction,
  actor: string,
  moment: Moment,
  to: string[],
  comment?: Comment,
): void {
  // Whoever may no longer see a moment hears no more of it either.
  const uids = [...new Set(to)].filter((uid) => uid !== actor && maySee(store, uid, moment));
  if (!uids.length) return;
  const nameOf = (uid = '') => store.users.get(uid)?.name ?? '';
  const param: MomentCommand = {
    action,
    uid: actor,
    name: nameOf(actor),
    moment_no: moment.no,
    comment_id: comment?.id ?? '',
    comment: comment?.content ?? '',
    reply_name: nameOf(comment?.answers),
    action_at: clock.seconds(),
    content: { moment_content: moment.text, imgs: moment.images, video_conver_path: moment.cover },
  };
  events.command({ uids }, { from: actor, cmd: MOMENT_COMMAND, param });
}
