/*
 * Lets the user pick another hall and, after a confirmation, copies its lineup rules into the
 * target hall. The list is loaded anew for each keyword; pressing a card sets `selected`, and that
 * alone opens the dialog. Confirming checks the rights once more against the store and hands the
 * source's number and queue version to `onCopy`. While that runs, `copying` locks the cards and
 * the dialog, and the owner is told through `onSavingChange`, which also hears false when the page
 * goes away.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Search } from '../../../base/Components/Form/Search';
import { ConfirmDialog } from '../../../base/Components/Look/ConfirmDialog';
import { Empty, Failed, Skeleton } from '../../../base/Components/Look/States';
import { toast } from '../../../base/Components/Look/toast';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallErrorText } from '../../core/api/HallApiError';
import type { Version } from '../../core/records/common';
import type { HallManagedGroup } from '../../core/records/settings';
import { hallMemberInitial } from '../../core/runtime/members';
import type { HallSettingsStore } from '../../core/stores/HallSettingsStore';
import { useStoreState } from '../../core/stores/useHallRuntime';
import { COPIED_RULE_GROUPS, COPY_REFUSED, hallCopyQueueAccess } from './copyAccess';
import './hallCopyQueuePage.css';

export interface HallCopyQueuePageProps {
  targetStore: HallSettingsStore;
  targetGroupNo: string;
  onComplete: () => void;
  onSavingChange: (saving: boolean) => void;
  /**
   * Has to reject when copying fails: any resolved promise is reported as success and completes
   * the page. `sourceVersion` is the one the list held when the hall was picked.
   */
  onCopy: (sourceGroupNo: string, sourceVersion: Version, ruleGroups: string[]) => Promise<unknown>;
}

/**
 * Counts from the last change of a keyword that isn't empty.
 */
const SEARCH_DELAY_MS = 300;

/** Takes over the lineup rules of another hall that the user manages. */
export function HallCopyQueuePage(props: HallCopyQueuePageProps) {
  const { targetStore, targetGroupNo, onComplete, onSavingChange, onCopy } = props;
  const access = hallCopyQueueAccess(useStoreState(targetStore), targetStore.isRateLimited('queue'));
  const [keyword, setKeyword] = useState('');
  const { groups, error, load } = useManagedGroups(targetGroupNo, keyword);
  const [selected, setSelected] = useState<HallManagedGroup>();
  const [copying, setCopying] = useState(false);
  // The question that ends it has the focus, and so the page's own way back leaves it alone.
  useFocusReturn();
  // Lets a copy that ends after the page is gone stop short of setting state, showing toasts and
  // calling `onComplete`.
  const mounted = useRef(true);
  // Keeps the callback of the first draw for the cleanup below, so that one must still reach the
  // owner at the end.
  const tellSaving = useRef(onSavingChange);
  useEffect(() => {
    // Set again here, since in Strict Mode React runs the cleanup and then the effect once more on
    // the same component.
    mounted.current = true;
    return () => {
      mounted.current = false;
      tellSaving.current(false);
    };
  }, []);

  const copy = async () => {
    if (!selected || copying) return;
    // Others may have changed what this page shows since it was drawn.
    const now = hallCopyQueueAccess(targetStore.getState(), targetStore.isRateLimited('queue'));
    // A target without a version is refused as well, before anything is sent.
    if (!now.editable || !now.targetVersion) {
      toast.error(COPY_REFUSED);
      return;
    }
    const ended = () => {
      setCopying(false);
      onSavingChange(false);
    };
    setCopying(true);
    onSavingChange(true);
    try {
      await onCopy(selected.group_no, selected.queue_version, COPIED_RULE_GROUPS);
      if (!mounted.current) return;
      ended();
      toast.success('麦序规则已复制');
      onComplete();
    } catch (failure) {
      // The cleanup has already told the owner that saving is over, so there is nothing left to do
      // here.
      if (!mounted.current) return;
      ended();
      const { status } = HallApiError.from(failure);
      // After these the picked entry may be out of date, so the dialog closes and the list is
      // loaded again. Other failures leave `selected` alone, and the user can confirm once more.
      if ([403, 404, 409].includes(status)) {
        setSelected(undefined);
        load();
      }
      toast.error(hallErrorText(failure));
    }
  };

  return (
    <div className="zr-hall-copy">
      <Search placeholder="搜索厅名称" onChange={setKeyword} />
      {error && <Failed message={error} retryText="重新加载" onRetry={load} />}
      {!error && !groups && <Skeleton rows={3} height={64} avatar={40} />}
      {groups?.length === 0 && <Empty text="没有找到可引用的厅" />}
      {groups?.map((group) => (
        <button
          key={group.group_no}
          type="button"
          className="zr-hall-copy-card"
          aria-label={`引用${group.name}的规则`}
          aria-pressed={group === selected}
          aria-haspopup="dialog"
          disabled={!access.editable || copying}
          onClick={() => setSelected(group)}
        >
          {group.avatar ? (
            <ZRAvatar channel={new Channel(group.group_no, ChannelTypeGroup)} />
          ) : (
            <span className="zr-hall-copy-initial">
              {hallMemberInitial({ name: group.name, uid: group.group_no })}
            </span>
          )}
          <strong>{group.name}</strong>
        </button>
      ))}
      <ConfirmDialog
        open={selected !== undefined}
        title="温馨提示"
        danger
        okText={copying ? '复制中' : '确认'}
        busy={copying}
        width={260}
        maskCancels
        onOk={copy}
        onCancel={() => {
          // The dialog can't be cancelled while a copy runs, because that wouldn't stop the
          // request.
          if (!copying) setSelected(undefined);
        }}
      >
        修改后数据可能会丢失，
        <br />
        确认要操作吗
      </ConfirmDialog>
    </div>
  );
}

/** The other halls that the user manages; undefined while they are on their way. */
function useManagedGroups(targetGroupNo: string, keyword: string) {
  // One client for the life of the component. A new one at each draw would change `load`, and with
  // it run the effect below each time.
  const repository = useMemo(() => new HallApiClient(), []);
  const [groups, setGroups] = useState<HallManagedGroup[]>();
  const [error, setError] = useState('');
  const latest = useRef(0);

  const load = useCallback(async () => {
    // Each load takes a number, and only the latest may set a result. Example: load 1 is waiting
    // when the keyword changes; the cleanup raises the counter to 2 and the next load to 3, so the
    // late answer of 1 is dropped.
    latest.current += 1;
    const turn = latest.current;
    setGroups(undefined);
    setError('');
    try {
      // Asks for one page of at most 100 halls. The target is filtered out afterwards and can take
      // up one of those places, so halls beyond the page are reached by keyword.
      const { items } = await repository.listManagedGroups({
        queueModeEnabled: true,
        page: 1,
        limit: 100,
        keyword: keyword.trim() || undefined,
      });
      if (turn === latest.current) setGroups(items.filter(({ group_no }) => group_no !== targetGroupNo));
    } catch (failure) {
      if (turn !== latest.current) return;
      setError(hallErrorText(failure));
      toast.error(hallErrorText(failure));
    }
  }, [repository, keyword, targetGroupNo]);

  useEffect(() => {
    // The first load and a cleared search start without the delay; typing waits, and each change
    // starts the wait over.
    const timer = setTimeout(load, keyword ? SEARCH_DELAY_MS : 0);
    return () => {
      clearTimeout(timer);
      // Clearing the timer stops only a load that hasn't begun. Raising the counter also makes one
      // under way drop its answer, including after unmounting.
      latest.current += 1;
    };
  }, [load, keyword]);
  return { groups, error, load };
}
