/*
 * Offers a chat and two kinds of call with one person, and closes the card on the way to either.
 * Calls go through an endpoint that is looked up by its id, while the chat is opened from a
 * callback that passes through the modal host and leaveForChat first.
 */
import { Button } from 'antd';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { EndpointID } from '../../Service/Const';
import { rtcCallUnavailableTitle, rtcP2PCallEnabled } from '../../Service/RTCCapability';
import { leaveForChat } from '../../Service/unsent';
import { ZRApp } from '../../Service/ZRApp';
import { Icon } from '../Look/Icon';

const calls = [
  { callType: 'audio', label: '语音通话', icon: 'phone' },
  { callType: 'video', label: '视频通话', icon: 'video' },
] as const;

/** How to talk to a friend. `onLeave` closes the card that they stand on. */
export function FriendButtons({ uid, onLeave }: { uid: string; onLeave?: () => void }) {
  // Both parts are needed: the capability may be on while nothing is registered to start a call.
  // Either one missing disables both buttons and gives them a title.
  const canCall = rtcP2PCallEnabled() && !!ZRApp.endpointManager.get(EndpointID.startP2PCall);
  const chat = () => {
    const host = ZRApp.shared.baseContext;
    const channel = new Channel(uid, ChannelTypePerson);
    // Handed on as a callback, so the card stays open until the switch to the chat goes ahead.
    const show = () => {
      onLeave?.();
      // The card may stand over a dialog, which would hide the chat.
      host?.hideGlobalModal();
      ZRApp.endpoints.showConversation(channel);
    };
    host?.leaveGlobalModal(() => leaveForChat(channel, show));
  };
  const call = (callType: 'audio' | 'video') => {
    onLeave?.();
    ZRApp.endpointManager.invoke(EndpointID.startP2PCall, { uid, callType });
  };
  return (
    <div className="zr-friendbuttons">
      <Button type="primary" icon={<Icon name="message" size={18} />} onClick={chat}>
        发消息
      </Button>
      {calls.map(({ callType, label, icon }) => (
        <Button
          key={callType}
          icon={<Icon name={icon} size={18} />}
          disabled={!canCall}
          title={canCall ? undefined : rtcCallUnavailableTitle(label)}
          onClick={() => call(callType)}
        >
          {label}
        </Button>
      ))}
    </div>
  );
}
