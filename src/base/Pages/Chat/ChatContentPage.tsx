/*
 * Shows one conversation in three stages: an empty frame until the channel's info is there, the
 * password screen while the chat is locked, then the open chat. The info is read from the channel
 * manager on each render, and a listener triggers the redraw when it changes. The open chat draws
 * header and messages first; once the messages report that they are drawn, the items below the
 * header are told so and the settings panel is mounted. The conversation hands its context up to
 * the page, which passes it to the settings.
 */
import {
  type KeyboardEvent,
  type ReactElement,
  startTransition,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { im } from '../../../im';
import type { Channel, ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { ChannelSetting } from '../../Components/ChannelSetting/ChannelSetting';
import { ChatPwdUnlock } from '../../Components/ChatPwd/ChatPwdUnlock';
import { Conversation } from '../../Components/Conversation/Conversation';
import { Failed } from '../../Components/Look/States';
import {
  HALL_GUIDE_OPEN_EVENT,
  HALL_LEAVE_CAPABILITY_EVENT,
  type HallLeaveCapability,
} from '../../Hall/HallEvents';
import { ChatPageClass, GUIDE_GROUP_ATTRIBUTE } from '../../Messages/styleNames';
import { getChatBg, getChatBgMode, subscribeChatBg } from '../../Service/ChatBg';
import { channelNeedsChatPwdUnlock } from '../../Service/ChatPwdLock';
import type { ConversationContext } from '../../Service/ConversationContext';
import type { ConversationPageProps } from '../../Service/EndpointCommon';
import { ZRApp } from '../../Service/ZRApp';
import { isStepBack } from '../../Utils/isStepBack';
import { useRedraw } from '../../Utils/useRedraw';
import { ChatDrawn } from './ChatDrawn';
import { ChatHeader } from './ChatHeader';
import './chatContentPage.css';

/** The right pane's page of one conversation. Another conversation gets another page. */
export function ChatContentPage({ channel, initLocateMessageSeq }: ConversationPageProps) {
  const redraw = useRedraw();
  const [failed, setFailed] = useState(false);
  const info = wholeInfo(channel);

  // Also the retry of the failure notice, so an earlier failure is taken off the screen first. A
  // successful answer isn't used here: the info reaches the page through the listener below.
  const load = useCallback(() => {
    setFailed(false);
    im.channelManager.fetchChannelInfo(channel).catch(() => setFailed(true));
  }, [channel]);

  // The listener is in place before the request goes out, so its answer can't be missed. Info that
  // is already whole isn't fetched again.
  useEffect(() => {
    // Channels are compared by isEqual, as the one in the info may be another object for the same
    // chat.
    const onInfo = (changed: ChannelInfo) => changed.channel.isEqual(channel) && redraw();
    im.channelManager.addListener(onInfo);
    if (!wholeInfo(channel)) load();
    return () => im.channelManager.removeListener(onInfo);
  }, [channel, load, redraw]);

  // Here and not in the conversation: locked chats have none, and a chat can be locked while it is open.
  useLayoutEffect(() => {
    ZRApp.shared.openChannel = channel;
    return () => {
      // Cleared only while it still names this chat, so that leaving doesn't wipe what another
      // page has set meanwhile.
      if (channel.isEqual(ZRApp.shared.openChannel)) ZRApp.shared.openChannel = undefined;
    };
  }, [channel]);

  const isGroup = channel.channelType === ChannelTypeGroup;
  const root = {
    className: ChatPageClass.root,
    ...(isGroup && { [GUIDE_GROUP_ATTRIBUTE]: channel.channelID }),
  };
  // Nothing of a chat may be seen before it is known whether it is locked.
  if (!info) {
    return <div {...root}>{failed && <Failed message="会话加载失败" onRetry={load} />}</div>;
  }
  // Checked on each render and before the conversation is mounted, so a locked chat draws no
  // messages. Unlocking only redraws, which asks this question again.
  if (channelNeedsChatPwdUnlock(channel, info)) {
    return (
      <div {...root}>
        <ChatPwdUnlock channel={channel} onUnlocked={redraw} />
      </div>
    );
  }
  return <OpenChat root={root} info={info} channel={channel} initLocateMessageSeq={initLocateMessageSeq} />;
}

/** What the list shows of a favourite before its info is there says nothing about a lock. */
function wholeInfo(channel: Channel): ChannelInfo | undefined {
  const info = im.channelManager.getChannelInfo(channel);
  return info?.orgData.isStandIn ? undefined : info;
}

interface OpenChatProps extends ConversationPageProps {
  root: { className: string };
  info: ChannelInfo;
}

/**
 * Mounted only for a chat whose info is known and which isn't locked. If the chat gets locked
 * while open, the whole component goes, and with it the state of the panel and the drawn flag.
 */
function OpenChat({ root, info, channel, initLocateMessageSeq }: OpenChatProps) {
  const [settingsOpen, setSettingsOpen] = useState(false);
  // Set by the conversation and read by the settings panel; undefined until the conversation has
  // reported it.
  const [context, setContext] = useState<ConversationContext>();
  // Stays undefined until the hall tools announce something for this group, and the header then
  // treats leaving as possible.
  const [leaveCapability, setLeaveCapability] = useState<HallLeaveCapability>();
  const chatBg = useChatBg(channel);
  // The settings load with the page, but not before the messages are there. Whatever the user does next goes first.
  const [drawn, setDrawn] = useState(false);
  // Must stay the same function, since it is a dependency of the memoized conversation below; a
  // new one per render would draw the messages again.
  const messagesDrawn = useCallback(() => startTransition(() => setDrawn(true)), []);

  useEffect(() => {
    const onLeave = ({ detail }: CustomEvent<Partial<HallLeaveCapability>>) => {
      // The announcement may be incomplete, and what it lacks counts as a no: with only a group
      // number and known set to true, canLeave becomes false and the reason empty.
      const { groupNo, known, canLeave, reason } = detail;
      if (groupNo !== channel.channelID) return;
      setLeaveCapability({ groupNo, known: !!known, canLeave: !!canLeave, reason: reason ?? '' });
    };
    // The guide for this group closes the settings panel; one for another group leaves it alone.
    const onGuide = ({ detail }: CustomEvent<{ groupNo: string }>) => {
      if (detail.groupNo === channel.channelID) setSettingsOpen(false);
    };
    window.addEventListener(HALL_LEAVE_CAPABILITY_EVENT, onLeave as EventListener);
    window.addEventListener(HALL_GUIDE_OPEN_EVENT, onGuide as EventListener);
    return () => {
      window.removeEventListener(HALL_LEAVE_CAPABILITY_EVENT, onLeave as EventListener);
      window.removeEventListener(HALL_GUIDE_OPEN_EVENT, onGuide as EventListener);
    };
  }, [channel]);

  // The keyboard follows into the panel, which covers the button that opened it, and back again.
  const panel = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!settingsOpen) return;
    // Remembered before the focus moves, since afterwards the active element is the panel itself.
    // An effect is the right place: the panel is inert until the open state has been rendered, and
    // an inert element can't take the focus.
    const opener = document.activeElement as HTMLElement | null;
    panel.current?.focus({ preventScroll: true });
    return () => opener?.focus({ preventScroll: true });
  }, [settingsOpen]);
  // Closing by key only changes the state; the cleanup of the effect above then gives the focus
  // back.
  const pressed = (event: KeyboardEvent) => {
    if (isStepBack(event)) setSettingsOpen(false);
  };

  // The same element until something of it changes: what happens around the messages doesn't draw them.
  const conversation = useMemo(
    () => (
      <Conversation
        key={channel.getChannelKey()}
        channel={channel}
        initLocateMessageSeq={initLocateMessageSeq}
        chatBg={chatBg || undefined}
        onContext={setContext}
        onDrawn={messagesDrawn}
      />
    ),
    [channel, initLocateMessageSeq, chatBg, messagesDrawn],
  );

  // The class name stands after the spread and so replaces the one in root, while a group's
  // attribute from there is kept. The panel remains in the page when closed, merely inert, so its
  // settings keep their state between openings.
  return (
    <div
      {...root}
      className={settingsOpen ? `${root.className} ${ChatPageClass.settingsOpen}` : root.className}
    >
      <div className={ChatPageClass.chat}>
        <ChatHeader
          channel={channel}
          info={info}
          leaveCapability={leaveCapability}
          settingsOpen={settingsOpen}
          onSettings={() => setSettingsOpen(!settingsOpen)}
        />
        <ChatDrawn value={drawn}>
          {ZRApp.endpoints.channelHeaderBelowItems(channel).map((item) => (
            <div key={(item as ReactElement).key} className="zr-chat-conversation-below">
              {item}
            </div>
          ))}
        </ChatDrawn>
        <div className={ChatPageClass.conversation}>{conversation}</div>
      </div>
      <section
        ref={panel}
        className="zr-chat-channelsetting"
        aria-label="聊天信息"
        tabIndex={-1}
        inert={!settingsOpen}
        onKeyDown={pressed}
      >
        {drawn && (
          <ChannelSetting
            key={channel.getChannelKey()}
            channel={channel}
            conversationContext={context}
            onClose={() => setSettingsOpen(false)}
          />
        )}
      </section>
    </div>
  );
}

/** Address of the picture behind the messages; "" for none. */
function useChatBg(channel: Channel): string {
  // Read during the first render already, so the conversation doesn't start without its picture.
  const [url, setURL] = useState(() => getChatBg(channel));
  useEffect(() => {
    // Read again because the picture may have changed between rendering and subscribing.
    setURL(getChatBg(channel));
    return subscribeChatBg((changed) => {
      // A change that names no channel concerns this chat only while its mode follows the account;
      // a chat with another mode keeps its picture.
      const concerns = changed ? changed.isEqual(channel) : getChatBgMode(channel) === 'follow_account';
      if (concerns) setURL(getChatBg(channel));
    });
  }, [channel]);
  return url;
}
