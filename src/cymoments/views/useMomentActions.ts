import { useEffect, useRef } from 'react';
import { dialog } from '../../base/Components/Look/dialog';
import { toast } from '../../base/Components/Look/toast';
import { ZRApp } from '../../base/Service/ZRApp';
import { useBusy } from '../../base/Utils/useBusy';
import { toMomentsApiError, unlessGone } from '../api/MomentsApiError';
import { sharedMomentsRepository } from '../api/MomentsRepository';
import type { MomentComment, MomentRecord } from '../model/records';

export interface MomentChanges {
  /** The moment's new copy. */
  onChanged: (moment: MomentRecord) => void;
  /** Deleted, or no longer to be seen. */
  onDeleted: (momentNo: string) => void;
}

/**
 * What can be done with a moment, one thing at a time. Each change shows once the service has confirmed it; then
 * the moment is read again, for what others did meanwhile.
 */
export function useMomentActions(moment: MomentRecord, changes: MomentChanges) {
  const repository = sharedMomentsRepository;
  const { momentNo } = moment;
  const [busy, run] = useBusy();
  const latest = useRef({ moment, ...changes });
  latest.current = { moment, ...changes };
  /** A comment that was sent, perhaps in vain, and those that there were before. */
  const tried = useRef<{ what: string; before: string[] }>(undefined);
  const isHere = useRef(true);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);

  const change = (make: (moment: MomentRecord) => Partial<MomentRecord>) => {
    if (!isHere.current) return;
    const { moment: current, onChanged } = latest.current;
    onChanged({ ...current, ...make(current) });
  };

  const drop = () => {
    latest.current.onDeleted(momentNo);
    toast.warning('动态已不可访问，请刷新后查看');
  };

  const readAgain = async () => {
    if (!isHere.current) return;
    try {
      const fresh = await repository.detail(momentNo);
      if (isHere.current) latest.current.onChanged(fresh);
    } catch (failure) {
      if (!isHere.current) return;
      if (toMomentsApiError(failure).isGone) drop();
      else toast.warning('操作已成功，最新互动将在下次刷新时同步');
    }
  };

  /**
   * `isDone` tells from a new copy of the moment whether it has happened, though no answer came. `name` is for what
   * somebody has written: whoever has gone on hears that it failed.
   */
  const act = (
    work: () => Promise<void>,
    isDone: (fresh: MomentRecord) => boolean,
    done: () => void = () => {},
    name = '',
  ) =>
    run(
      async () => {
        try {
          await work();
        } catch (failure) {
          if (!(await happened(failure, isDone))) {
            if (name && !isHere.current) toast.error(`${name}：${toMomentsApiError(failure).message}`);
            throw failure;
          }
        }
        if (isHere.current) done();
        await readAgain();
      },
      () => {},
      (failure) => {
        const { status, message } = toMomentsApiError(failure);
        // Other refusals say why, and the moment stays with what was written.
        if (status === 404) drop();
        else toast.error(message);
      },
    );

  const happened = async (failure: unknown, isDone: (fresh: MomentRecord) => boolean) =>
    !toMomentsApiError(failure).isGone && isDone(await repository.detail(momentNo).catch(() => moment));

  const toggleLike = () => {
    const { activeUID: uid, name } = ZRApp.loginInfo;
    const likes = (one: MomentRecord) => one.likes.some((like) => like.uid === uid);
    const isLiked = likes(moment);
    return act(
      async () => {
        await (isLiked ? repository.unlike(momentNo) : repository.like(momentNo));
        change(({ likes }) => {
          const others = likes.filter((like) => like.uid !== uid);
          return { likes: isLiked ? others : [...others, { uid, name: name || uid }] };
        });
      },
      (fresh) => likes(fresh) !== isLiked,
    );
  };

  /** `sent` is called once the service has the comment. */
  const comment = (content: string, answered: MomentComment | undefined, sent: () => void) => {
    const { activeUID: uid, name } = ZRApp.loginInfo;
    const [replyUID, replyName] = [answered?.uid ?? '', answered?.name ?? ''];
    const what = `${answered?.id}:${content}`;
    const isSecondTry = tried.current?.what === what;
    if (!isSecondTry) tried.current = { what, before: moment.comments.map(({ id }) => id) };
    const { before } = tried.current!;
    const isSaid = ({ comments }: MomentRecord) =>
      comments.some((one) => one.uid === uid && one.content === content && !before.includes(one.id));
    return act(
      async () => {
        // The first may have arrived all the same.
        if (isSecondTry && isSaid(await repository.detail(momentNo))) return;
        const reply = { replyCommentID: answered?.id, replyUID, replyName };
        const id = await repository.createComment(momentNo, { content, ...reply });
        const createdAt = new Date().toISOString();
        change(({ comments }) => ({
          comments: [
            ...comments.filter((one) => one.id !== id),
            { id, uid, name: name || uid, content, replyUID, replyName, createdAt },
          ],
        }));
      },
      isSaid,
      () => {
        tried.current = undefined;
        sent();
        toast.success('评论成功');
      },
      '评论',
    );
  };

  const deleteComment = (id: string) =>
    dialog.confirm({
      title: '删除评论',
      content: '确认删除这条评论吗？',
      okText: '删除',
      danger: true,
      onOk: async () => {
        await unlessGone(repository.deleteComment(momentNo, id));
        change(({ comments }) => ({ comments: comments.filter((one) => one.id !== id) }));
        readAgain();
      },
    });

  const deleteMoment = () =>
    dialog.confirm({
      title: '删除动态',
      content: '删除后不可恢复，确认删除这条朋友圈吗？',
      okText: '删除',
      danger: true,
      onOk: async () => {
        await unlessGone(repository.deleteMoment(momentNo));
        latest.current.onDeleted(momentNo);
        toast.success('动态已删除');
      },
    });

  return { busy, toggleLike, comment, deleteComment, deleteMoment };
}
