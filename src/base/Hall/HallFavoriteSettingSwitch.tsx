/*
 * Shows whether a channel's group is among the favourites, and lets the user change it. The effect
 * subscribes to the shared service, then takes its cached list or loads one. A press only asks the
 * service; the change it announces comes back through the subscription and moves the switch, also
 * when the change was made elsewhere.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { Channel } from '../../im/Channel';
import { ListItemSwitch } from '../Components/List/ListItemSwitch';
import { toast } from '../Components/Look/toast';
import { failureMessage } from '../Utils/Failure';
import { HallFavoriteGroupService } from './HallFavoriteGroups';

const service = HallFavoriteGroupService.shared;
const FAILED = '排档收藏状态加载失败';

/** Keeps the group among the user's favourite halls. */
export function HallFavoriteSettingSwitch({ channel }: { channel: Channel }) {
  const groupNo = channel.channelID;
  const [checked, setChecked] = useState(false);
  const [loading, setLoading] = useState(true);
  const [error, setError] = useState('');
  /** Raised by each change of this group: a list that was asked for before it is out of date. */
  const changes = useRef(0);

  const show = useCallback((on: boolean) => {
    setChecked(on);
    setLoading(false);
    setError('');
  }, []);

  const load = useCallback(
    async ({ force = false, withToast = false } = {}) => {
      // If the count is 0 here and an announcement makes it 1 before the reply, the reply is
      // dropped, or it would put the older state back.
      const before = changes.current;
      setLoading(true);
      setError('');
      try {
        const groups = await service.list(force);
        if (before === changes.current) show(groups.some((group) => group.groupNo === groupNo));
      } catch (failure) {
        if (before !== changes.current) return;
        const reason = failureMessage(failure, FAILED);
        setLoading(false);
        setError(reason);
        if (withToast) toast.error(`${reason}，请点击开关重试`);
      }
    },
    [groupNo, show],
  );

  useEffect(() => {
    const unsubscribe = service.subscribe((change) => {
      if (change.groupNo !== groupNo) return;
      changes.current += 1;
      show(change.favorited);
    });
    const known = service.snapshot();
    if (known) show(known.some((group) => group.groupNo === groupNo));
    else load();
    return () => {
      // Replies still on their way belong to the former group or to a switch that is gone; raising
      // the count drops them too.
      changes.current += 1;
      unsubscribe();
    };
  }, [groupNo, show, load]);

  const press = async (on: boolean) => {
    // After a failed load `checked` may be wrong, so the press loads again instead of changing
    // anything. Only this retry shows a toast when it fails.
    if (error) return load({ force: true, withToast: true });
    setLoading(true);
    try {
      // The service announces the change, which moves the switch.
      await (on ? service.add(groupNo) : service.remove(groupNo));
      toast.success(on ? '已保存到排档收藏' : '已从排档收藏移除');
    } catch (failure) {
      // `checked` was not touched and `error` stays empty, so the next press tries the change
      // again.
      toast.error(failureMessage(failure, FAILED));
      setLoading(false);
    }
  };

  return <ListItemSwitch title="保存到排档收藏" checked={checked} loading={loading} onCheck={press} />;
}
