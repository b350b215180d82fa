import { useCallback, useEffect, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { installGroupChannelInfoProviderFence } from '../../../base/Service/GroupChannelInfo';
import { ZRApp } from '../../../base/Service/ZRApp';
import { im } from '../../../im';
import { Channel, type ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import {
  parseGroupNotice,
  refreshGroupChannelInfo,
  saveGroupNotice,
  validateGroupNotice,
} from '../../core/groupNotice';

const READ_FAILED = '群公告资料刷新失败，请重试刷新';

/** The notice of a group as its chat shows it, with what one can do about it. */
export function useGroupNotice(groupNo: string) {
  const [origin] = useState(() => ({
    uid: ZRApp.loginInfo.uid,
    channel: new Channel(groupNo, ChannelTypeGroup),
  }));
  const { channel } = origin;
  const [info, setInfo] = useState(() => im.channelManager.getChannelInfo(channel));
  const [isOpen, setOpen] = useState(false);
  /** What is being written; undefined while the notice is only read. */
  const [draft, setDraft] = useState<string>();
  const [busy, setBusy] = useState(false);
  const [storing, setStoring] = useState(false);
  const [error, setError] = useState('');
  const [warning, setWarning] = useState('');
  const running = useRef(false);
  /** Stored, but perhaps not what is shown: nobody may store it twice. */
  const isUnread = useRef(false);
  const mounted = useRef(false);
  /** The notice that `draft` began from. */
  const began = useRef('');
  /** Raised by closing the dialog: what is on its way then no longer touches it. */
  const request = useRef(0);
  const isCurrent = useCallback(() => mounted.current && ZRApp.loginInfo.uid === origin.uid, [origin]);

  useEffect(() => {
    mounted.current = true;
    const onInfo = (changed: ChannelInfo) => {
      if (!changed.channel.isEqual(channel) || !isCurrent()) return;
      setInfo(changed);
      if (knowsRights(changed) && !isUnread.current) setWarning('');
    };
    installGroupChannelInfoProviderFence();
    im.channelManager.addListener(onInfo);
    if (!knowsRights(im.channelManager.getChannelInfo(channel))) {
      refreshGroupChannelInfo(channel, isCurrent).catch(() => {
        // Another reading may have told them meanwhile, and somebody may be writing.
        if (isCurrent() && !knowsRights(im.channelManager.getChannelInfo(channel))) setWarning(READ_FAILED);
      });
    }
    return () => {
      mounted.current = false;
      im.channelManager.removeListener(onInfo);
    };
  }, [channel, isCurrent]);

  /** One at a time; `isAsked` says whether the dialog still waits for it. */
  const run = async (work: (isAsked: () => boolean) => Promise<void>) => {
    if (running.current) return;
    running.current = true;
    request.current += 1;
    const asked = request.current;
    setBusy(true);
    setError('');
    await work(() => isCurrent() && asked === request.current);
    running.current = false;
    if (isCurrent()) setBusy(false);
  };
  const show = (read: ChannelInfo) => {
    setInfo(read);
    setDraft(undefined);
  };

  const refresh = () =>
    run(async (isAsked) => {
      try {
        const read = await refreshGroupChannelInfo(channel, isCurrent);
        if (!read || !isCurrent()) return;
        isUnread.current = false;
        setWarning('');
        if (isAsked()) show(read);
      } catch {
        if (isAsked()) setWarning(READ_FAILED);
      }
    });

  const save = () => {
    if (running.current || isUnread.current || draft === undefined) return;
    const refusal =
      validateGroupNotice(draft) ?? (parseGroupNotice(info).canEdit ? '' : '当前账号无权编辑群公告');
    if (refusal) {
      setError(refusal);
      return;
    }
    const { notice } = parseGroupNotice(info);
    if (notice === draft) {
      stopEditing();
      return;
    }
    if (notice !== began.current) {
      began.current = notice;
      setError('群公告已被其他成员更新，再次保存将覆盖');
      return;
    }
    setStoring(true);
    void run(async (isAsked) => {
      try {
        const getCurrentInfo = () => im.channelManager.getChannelInfo(channel);
        const saved = await saveGroupNotice(channel, draft, { isCurrent, getCurrentInfo });
        if (!isCurrent() || saved.stale) return;
        if (saved.refreshFailed) {
          isUnread.current = true;
          // What is stored isn't lost either.
          began.current = draft;
          setWarning('群公告已保存，但最新资料刷新失败。请刷新，不要重复保存。');
        } else if (saved.info && isAsked()) {
          show(saved.info);
          setWarning('');
        }
      } catch (failure) {
        const told = hallRequestErrorText(failure);
        if (isAsked()) setError(told);
        // Whoever has gone on would take it for stored.
        else toast.error(`群公告：${told}`);
      } finally {
        if (mounted.current) setStoring(false);
      }
    });
  };

  const stopEditing = () => {
    setDraft(undefined);
    setError('');
  };
  return {
    title: info?.title ?? '',
    notice: parseGroupNotice(info),
    isOpen,
    draft,
    /** What is being stored isn't lost. */
    isChanged: draft !== undefined && draft !== began.current && !storing,
    busy,
    error,
    warning,
    open: () => {
      setError('');
      setOpen(true);
    },
    close: () => {
      request.current += 1;
      setOpen(false);
      stopEditing();
    },
    edit: () => {
      setError('');
      began.current = parseGroupNotice(info).notice;
      setDraft(began.current);
    },
    write: setDraft,
    stopEditing,
    refresh,
    save,
  };
}

function knowsRights(info: ChannelInfo | undefined): boolean {
  return typeof info?.orgData.notice_can_edit === 'boolean';
}
