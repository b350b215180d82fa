/*
 * Shows a labelled switch for whether new members of a group may read earlier messages, and saves
 * each change. A change passes a guard, goes to the service, and is followed by a fresh read of
 * the group's info. That answer then sets the switch, the client's cache and the page. Two refs
 * decide whether a job may start and whether outside updates are taken, while state drives what is
 * drawn. If the save succeeds but the read fails, the switch stays locked and a button repeats
 * only the read.
 */
import { Button, Switch } from 'antd';
import { useEffect, useId, useRef, useState } from 'react';
import { im } from '../../../im';
import type { ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { installGroupChannelInfoProviderFence } from '../../Service/GroupChannelInfo';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage, logFailure } from '../../Utils/Failure';
import { toast } from '../Look/toast';
import './groupHistorySetting.css';

const TITLE = '允许新成员查看历史消息';
const NOTE = '开启后，新加入聊天的成员能看见以前的聊天记录。';

/** Another group or account gets a row of its own. */
export function GroupHistorySetting({ context }: { context: RouteContext }) {
  const { channel } = context.routeData<ChannelSettingRouteData>();
  // A changed key makes React mount a new row, so the state, the refs and the channel and uid
  // captured below start afresh.
  return <HistoryRow key={`${channel.getChannelKey()}:${ZRApp.loginInfo.uid}`} context={context} />;
}

/**
 * Who may read old messages is too delicate for a guess: after a change the switch waits for what the service
 * says of the group, and stays locked until that is known.
 */
function HistoryRow({ context }: { context: RouteContext }) {
  const page = context.routeData<ChannelSettingRouteData>();
  // Kept from the first render, so that isValid can compare them with the account and channel that
  // are current when it runs.
  const [{ channel, uid }] = useState({ channel: page.channel, uid: ZRApp.loginInfo.uid });
  const [checked, setChecked] = useState(page.channelInfo?.orgData.allow_view_history_msg === 1);
  const [saving, setSaving] = useState(false);
  const [refreshFailed, setRefreshFailed] = useState(false);
  // A ref changes at once, so a second toggle is refused even before the render that shows the
  // spinner.
  const busy = useRef(false);
  /** Saved, but not yet read back. */
  const awaitsRefresh = useRef(false);
  const mounted = useRef(false);
  const noteID = useId();

  // Asked again after each wait, because the row may have closed or the account changed in the
  // meantime.
  const isValid = () =>
    mounted.current &&
    ZRApp.loginInfo.uid === uid &&
    context.routeData<ChannelSettingRouteData>().channel.isEqual(channel);

  useEffect(() => {
    mounted.current = true;
    installGroupChannelInfoProviderFence();
    const follow = (info: ChannelInfo) => {
      // During a save, or before it is confirmed, a notification could still carry the old value
      // and flip the switch back. This also skips the one that readBack itself sends, as busy is
      // still set then.
      if (!info.channel.isEqual(channel) || busy.current || awaitsRefresh.current) return;
      setChecked(info.orgData.allow_view_history_msg === 1);
    };
    im.channelManager.addListener(follow);
    return () => {
      mounted.current = false;
      im.channelManager.removeListener(follow);
    };
  }, [channel]);

  /** Runs one save or refresh at a time, with the spinner. */
  const work = async (job: () => Promise<void>) => {
    // A job has to handle its own failures: a rejection would skip the two resets after it and
    // leave the row busy.
    busy.current = true;
    setSaving(true);
    await job();
    busy.current = false;
    setSaving(false);
  };

  const readBack = async () => {
    installGroupChannelInfoProviderFence();
    // Past the client's cache: only the service's own answer counts.
    const ask = im.provider.channelInfoCallback;
    if (!ask) throw new Error('群资料服务尚未就绪');
    const info = await ask(channel);
    // Checked before anything is written, so an answer that comes too late touches neither the
    // cache nor the page.
    if (!isValid()) return;
    const allowed = info.orgData.allow_view_history_msg;
    // Only 0 and 1 are accepted. A missing field would otherwise read as "off" in the comparison
    // below.
    if (!info.channel.isEqual(channel) || (allowed !== 0 && allowed !== 1)) {
      throw new Error('历史消息设置返回不完整，请刷新后重试');
    }
    setChecked(allowed === 1);
    page.channelInfo = info;
    // The cache is filled before listeners are told, so one that reads it finds the new info.
    im.channelManager.setChannleInfoForCache(info);
    im.channelManager.notifyListeners(info);
    page.refresh();
    awaitsRefresh.current = false;
    setRefreshFailed(false);
  };

  const save = async (on: boolean) => {
    try {
      const fields = { allow_view_history_msg: on ? 1 : 0 };
      await ZRApp.dataSource.channelDataSource.updateSetting(fields, channel);
    } catch (failure) {
      // The switch has not moved yet at this point, so a failed save leaves it showing the old
      // value.
      if (isValid()) toast.error(failureMessage(failure, '保存失败，请重试'));
      return;
    }
    if (!isValid()) return;
    setChecked(on);
    // Set before the read: if that throws, the flag stays true and toggle refuses further changes
    // until a refresh gets through.
    awaitsRefresh.current = true;
    try {
      await readBack();
      if (isValid()) toast.success('历史消息设置已保存');
    } catch (failure) {
      logFailure('历史消息设置刷新失败', failure);
      if (!isValid()) return;
      setRefreshFailed(true);
      toast.warning('设置已保存，资料刷新失败，请刷新后继续修改');
    }
  };

  const toggle = (on: boolean) => {
    const mayChange =
      page.isManagerOrCreatorOfMe && page.channelInfo && channel.channelType === ChannelTypeGroup;
    if (isValid() && mayChange && !busy.current && !awaitsRefresh.current) work(() => save(on));
  };

  const refresh = () => {
    if (!isValid() || busy.current) return;
    work(() =>
      readBack().catch((failure) => {
        logFailure('历史消息设置刷新失败', failure);
        if (isValid()) toast.error('资料刷新失败，请重试');
      }),
    );
  };

  return (
    <div className="zr-grouphistory">
      <div className="zr-grouphistory-line">
        <span className="zr-grouphistory-title">{TITLE}</span>
        <Switch
          checked={checked}
          loading={saving}
          disabled={!page.isManagerOrCreatorOfMe || !page.channelInfo || refreshFailed}
          aria-label={TITLE}
          aria-describedby={noteID}
          onChange={toggle}
        />
      </div>
      <p className="zr-grouphistory-note" id={noteID}>
        {NOTE}
      </p>
      {refreshFailed && (
        <div className="zr-grouphistory-failed" role="status">
          设置已保存，资料刷新失败。
          <Button size="small" disabled={saving} onClick={refresh}>
            刷新
          </Button>
        </div>
      )}
    </div>
  );
}
