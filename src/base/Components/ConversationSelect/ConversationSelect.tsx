/*
 * Lets the user tick recent conversations and friends, and hands the chosen channels to
 * onFinished. The choice lives in one list of channels, from which both the check marks and the
 * strip in the search box are drawn. The two sections share the same row function, so the keyword
 * filters both, and somebody who stands in both is ticked in both. Conversations come from memory,
 * while friends are loaded and can be retried.
 */
import { Button } from 'antd';
import { useCallback, useEffect, useState } from 'react';
import { im } from '../../../im';
import type { Channel, ChannelInfo } from '../../../im/Channel';
import { displayName } from '../../Messages/senderName';
import { ConversationWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import { useRedraw } from '../../Utils/useRedraw';
import { Search } from '../Form/Search';
import { PickRow } from '../List/PickRow';
import { Failed, Loading } from '../Look/States';
import { sortConversations } from './selectOrder';
import './conversationSelect.css';

interface ConversationSelectProps {
  title?: string;
  /**
   * Gets the channels in the order they were chosen; the list is empty when nothing was.
   */
  onFinished: (channels: Channel[]) => void;
}

/** Chooses conversations and friends, to send something to each. */
export function ConversationSelect({ title = '转发', onFinished }: ConversationSelectProps) {
  const [chosen, setChosen] = useState<Channel[]>([]);
  const [keyword, setKeyword] = useState('');
  const conversations = useConversations();
  const friends = useFriends();

  // Channels are compared with isEqual, as the same one may come as different objects from the two
  // sections. If filtering it out shortens the list it was chosen, and is now removed; otherwise
  // it is added at the end.
  const toggle = (channel: Channel) => {
    const others = chosen.filter((one) => !one.isEqual(channel));
    setChosen(others.length < chosen.length ? others : [...chosen, channel]);
  };
  const row = (channel: Channel, info: ChannelInfo | undefined) => {
    const name = displayName(info);
    // An empty keyword is part of any name, so all rows show at first. Hidden rows stay chosen.
    if (!name.includes(keyword)) return null;
    return (
      <PickRow
        key={channel.getChannelKey()}
        channel={channel}
        name={name}
        checked={chosen.some((one) => one.isEqual(channel))}
        onClick={() => toggle(channel)}
      />
    );
  };
  const strip = chosen.map((channel) => {
    // The friend's own record supplies the name when the channel manager has no info for the
    // channel.
    const friend = friends.list.find((one) => one.channel.isEqual(channel));
    const name = displayName(im.channelManager.getChannelInfo(channel) ?? friend);
    return { key: channel.getChannelKey(), name, channel, onRemove: () => toggle(channel) };
  });

  return (
    <div className="zr-conversationselect">
      <h2 className="zr-conversationselect-title">{title}</h2>
      <div className="zr-conversationselect-search">
        <Search autoFocus placeholder="搜索" chosen={strip} onChange={setKeyword} />
      </div>
      <div className="zr-conversationselect-list">
        <h3>最近聊天</h3>
        {sortConversations(conversations).map(({ channel, channelInfo }) => row(channel, channelInfo))}
        <h3>好友</h3>
        {friends.state === 'loading' && <Loading text="好友加载中…" />}
        {friends.state === 'failed' && (
          <Failed inline message="好友加载失败，请重试。" onRetry={friends.load} />
        )}
        {friends.list.map((friend) => row(friend.channel, friend))}
      </div>
      <div className="zr-conversationselect-footer">
        <Button type="primary" block onClick={() => onFinished(chosen)}>
          确认{chosen.length > 0 && `(${chosen.length})`}
        </Button>
      </div>
    </div>
  );
}

/** Those that there are now, drawn again when one of their names arrives. */
function useConversations(): ConversationWrap[] {
  // Taken once on mounting, so that conversations arriving meanwhile don't join the list.
  const [conversations] = useState(() =>
    im.conversationManager.conversations.map((conversation) => new ConversationWrap(conversation)),
  );
  const redraw = useRedraw();
  useEffect(() => {
    const onInfo = ({ channel }: ChannelInfo) => {
      if (conversations.some((one) => one.channel.isEqual(channel))) redraw();
    };
    // Listens before asking, so that no answer is missed.
    im.channelManager.addListener(onInfo);
    for (const { channel } of conversations) im.channelManager.needChannelInfo(channel);
    return () => im.channelManager.removeListener(onInfo);
  }, [conversations, redraw]);
  return conversations;
}

function useFriends() {
  const [list, setList] = useState<ChannelInfo[]>([]);
  const [state, setState] = useState<'loading' | 'failed' | 'loaded'>('loading');
  // Keeps its identity, so the effect below runs it once on mounting; the retry button calls the
  // same function. A retry that fails leaves the earlier list in place.
  const load = useCallback(async () => {
    setState('loading');
    try {
      setList((await ZRApp.dataSource.commonDataSource.searchFriends()) ?? []);
      setState('loaded');
    } catch (failure) {
      logFailure('好友加载失败', failure);
      setState('failed');
    }
  }, []);
  useEffect(() => {
    load();
  }, [load]);
  return { list, state, load };
}
