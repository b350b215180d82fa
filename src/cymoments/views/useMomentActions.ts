import { useEffect, useRef } from 'react';
import { dialog } from '../../base/Components/Look/dialog';
import { toast } from '../../base/Components/Look/toast';
import { ZRApp } from '../../base/Service/ZRApp';
import { useBusy } from '../../base/Utils/useBusy';
import { toMomentsApiError } from '../api/MomentsApiError';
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

  const readAgain = async () => {
    if (!isHere.current) return;
    try {
      const fresh = await repository.detail(momentNo);
      if (isHere.current) latest.current.onChanged(fresh);
    } catch (failure) {
      if (!isHere.current) return;
      if (toMomentsApiError(failure).isGone) {
        latest.current.onDeleted(momentNo);
        toast.warning('动态已不可访问，请刷新后查看');
      } else {
        toast.warning('操作已成功，最新互动将在下次刷新时同步');
      }
    }
  };

  const act = (work: () => Promise<void>) =>
    run(
      async () => {
        await work();
        await readAgain();
      },
      () => {},
      (failure) => toast.error(toMomentsApiError(failure).message),
    );

  const toggleLike = () =>
    act(async () => {
      const { activeUID: uid, name } = ZRApp.loginInfo;
      const isLiked = moment.likes.some((like) => like.uid === uid);
      await (isLiked ? repository.unlike(momentNo) : repository.like(momentNo));
      change(({ likes }) => {
        const others = likes.filter((like) => like.uid !== uid);
        return { likes: isLiked ? others : [...others, { uid, name: name || uid }] };
      });
    });

  /** `sent` is called once the service has the comment. */
  const comment = (content: string, answered: MomentComment | undefined, sent: () => void) =>
    act(async () => {
      const { activeUID: uid, name } = ZRApp.loginInfo;
      const [replyUID, replyName] = [answered?.uid ?? '', answered?.name ?? ''];
      const reply = { replyCommentID: answered?.id, replyUID, replyName };
      const id = await repository.createComment(momentNo, { content, ...reply });
      const createdAt = new Date().toISOString();
      change(({ comments }) => ({
        comments: [
          ...comments.filter((one) => one.id !== id),
          { id, uid, name: name || uid, content, replyUID, replyName, createdAt },
        ],
      }));
      if (!isHere.current) return;
      sent();
      toast.success('评论成功');
    });

  const deleteComment = (id: string) =>
    dialog.confirm({
      title: '删除评论',
      content: '确认删除这条评论吗？',
      okText: '删除',
      danger: true,
      onOk: async () => {
        await repository.deleteComment(momentNo, id);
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
        await repository.deleteMoment(momentNo);
        latest.current.onDeleted(momentNo);
        toast.success('动态已删除');
      },
    });

  return { busy, toggleLike, comment, deleteComment, deleteMoment };
}
