import { Icon } from '../base/Components/Look/Icon';
import { tellOfLoss } from '../base/Components/Look/pageUpdates';
import { toast } from '../base/Components/Look/toast';
import { MessageContentTypeConst } from '../base/Service/Const';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import type { Channel } from '../im/Channel';
import type { CMDContent } from '../im/contents/CMDContent';
import type { Message } from '../im/Message';
import { ChannelTypeGroup, ChannelTypePerson } from '../im/wire';
import { RTCCallType } from './constants';
import { EndedRooms } from './endedRooms';
import { RTCCallResultCell, RTCCallResultContent, RTCDataContent } from './messages';
import type { RoomParam, RoomSignalling } from './signalling';

type Calls = typeof import('./signalling') & { signalling: RoomSignalling };

const endedRooms = new EndedRooms();
let calls: Promise<Calls> | undefined;

/** Everything that a call needs. It's fetched with the first one, so that a page without calls does without it. */
function loadCalls(): Promise<Calls> {
  calls ??= import('./signalling').then(
    (script) => ({ ...script, signalling: new script.RoomSignalling(endedRooms) }),
    (error) => {
      calls = undefined;
      throw error;
    },
  );
  return calls;
}

/** Steps go on in the order in which they were asked for, also while the script is on its way. */
function withCalls(step: (calls: Calls) => Promise<void>): void {
  loadCalls().then(
    (calls) => step(calls).catch(calls.showCallError),
    // The browser's own words about the script would say nothing to the user.
    (failure) => tellOfLoss(failure, () => toast.info('音视频操作失败，请重试')),
  );
}

/** Answers the endpoint under which all pages call a friend. */
export function callFriend({ uid, callType }: { uid: string; callType: 'audio' | 'video' }): void {
  const type = callType === 'video' ? RTCCallType.Video : RTCCallType.Audio;
  withCalls(({ startP2PCall }) => startP2PCall(uid, type));
}

/** Audio and video calls. */
export class RTCModule implements FeatureModule {
  id(): string {
    return 'RTCModule';
  }

  init(): void {
    const { rtcData, rtcResult, rtcSwitchToVideo, rtcSwitchToVideoReply } = MessageContentTypeConst;
    im.registerMessageContent(rtcData, () => new RTCDataContent());
    im.registerSilentContentTypes([rtcData]);
    for (const type of [rtcResult, rtcSwitchToVideo, rtcSwitchToVideoReply]) {
      im.registerMessageContent(type, () => new RTCCallResultContent(type));
      ZRApp.messageManager.registerCell(type, () => RTCCallResultCell);
    }

    // The header takes the first two that it gets, in this order.
    const register = (name: string, callType: RTCCallType) =>
      ZRApp.endpoints.registerChannelHeaderRightItem(`rtc.p2p.call.${name}`, ({ channel }) =>
        callButton(channel, callType),
      );
    register('audio', RTCCallType.Audio);
    register('video', RTCCallType.Video);

    im.chatManager.addCMDListener(hearCommand);
    im.chatManager.addMessageListener(hearResult);
  }
}

function hearCommand(message: Message): void {
  const { cmd, param } = message.content as CMDContent;
  if (cmd.startsWith('room.'))
    withCalls(({ signalling }) => signalling.handleCommand(cmd, param as RoomParam));
}

function hearResult({ content, channel }: Message): void {
  if (!(content instanceof RTCCallResultContent) || !content.roomID) return;
  if (content.contentType !== MessageContentTypeConst.rtcResult) return;
  const { roomID } = content;
  // Without the script there has been no call here, but an invitation may still be on its way.
  if (calls) withCalls(({ signalling }) => signalling.handleResult(content, channel));
  else endedRooms.add(roomID);
}

function callButton(channel: Channel, callType: RTCCallType) {
  const isGroup = channel.channelType === ChannelTypeGroup;
  if (!isGroup && channel.channelType !== ChannelTypePerson) return undefined;
  const isVideo = callType === RTCCallType.Video;
  const call = () =>
    withCalls(({ signalling, startP2PCall }) =>
      isGroup
        ? signalling.openGroupCallSelector(channel, callType)
        : startP2PCall(channel.channelID, callType),
    );
  return (
    <button
      type="button"
      className="zr-call-start"
      aria-label={isVideo ? '视频通话' : '语音通话'}
      onClick={(event) => {
        event.stopPropagation();
        call();
      }}
    >
      <Icon name={isVideo ? 'video' : 'phone'} size={isVideo ? 34 : 30} />
    </button>
  );
}
