/*
 * Draws the bar above a conversation: the way back, avatar and name, then the buttons for calls,
 * hall actions and settings. It keeps no state of its own; whether the settings are open and
 * whether leaving is possible come from the page. Call buttons are supplied by other features
 * through the endpoints, while hall actions are only announced as events for the hall tools to
 * carry out.
 */
import type { MouseEvent, ReactNode } from 'react';
import type { Channel, ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { ZRAvatar } from '../../Components/Avatar/ZRAvatar';
import { Icon, type IconName } from '../../Components/Look/Icon';
import { IconButton } from '../../Components/Look/IconButton';
import { dispatchHallQuickAction, type HallAction, type HallLeaveCapability } from '../../Hall/HallEvents';
import { leaveUnavailableTitle } from '../../Hall/leaveUnavailableTitle';
import { ChatPageClass, GUIDE_ACTION_ATTRIBUTE } from '../../Messages/styleNames';
import { ModuleManager } from '../../Service/Module';
import { rtcCallUnavailableTitle, rtcP2PCallEnabled } from '../../Service/RTCCapability';
import { leavePage } from '../../Service/unsent';
import { ZRApp } from '../../Service/ZRApp';
import { keepFocus } from '../../Utils/keepFocus';

/**
 * The order matters: CallButtons pairs these entries with the offered buttons by position, so
 * voice must stay first and video second.
 */
const calls: { label: string; icon: IconName }[] = [
  { label: '语音通话', icon: 'phone' },
  { label: '视频通话', icon: 'video' },
];

/**
 * Shown in this order. The action is what the event carries, and it also marks the button for the
 * guide, so it must be unique here.
 */
const hallActions: { label: string; icon: IconName; action: HallAction; iconSize?: number }[] = [
  { label: '感谢', icon: 'thanks', action: 'thanks' },
  { label: '报备', icon: 'report', action: 'report' },
  { label: '过任务', icon: 'task', action: 'tasks' },
  { label: '离场', icon: 'leave', action: 'leave' },
  { label: '提醒上麦', icon: 'remind', action: 'reminders', iconSize: 20 },
];

interface ChatHeaderProps {
  channel: Channel;
  info: ChannelInfo;
  /**
   * Undefined as long as nothing has been announced for the group.
   */
  leaveCapability?: HallLeaveCapability;
  settingsOpen: boolean;
  onSettings: () => void;
}

/** Whose chat it is, and what can be done in it. */
export function ChatHeader({ channel, info, leaveCapability, settingsOpen, onSettings }: ChatHeaderProps) {
  const { displayName } = info.orgData;
  // Both are needed: a group without the hall module gets no hall buttons, and neither does a
  // private chat with it.
  const isHall = channel.channelType === ChannelTypeGroup && !!ModuleManager.shared.get('HallModule');
  return (
    <header className="zr-chat-conversation-header">
      <IconButton
        className="zr-chat-conversation-header-back"
        icon="back"
        label="返回"
        onClick={() => leavePage(() => ZRApp.routeRight.pop())}
      />
      <ZRAvatar channel={channel} />
      <h2 className="zr-chat-conversation-header-name" title={displayName}>
        {displayName}
      </h2>
      <div className="zr-chat-conversation-header-right">
        <CallButtons channel={channel} />
        {isHall && <HallButtons groupNo={channel.channelID} leaveCapability={leaveCapability} />}
        <span className="zr-chat-conversation-header-split" />
        <IconButton
          icon="settings"
          label="设置"
          active={settingsOpen}
          aria-expanded={settingsOpen}
          onMouseDown={keepFocus}
          onClick={onSettings}
        />
      </div>
    </header>
  );
}

/** The calls' own buttons take the clicks, under drawings that look like all others here. */
function CallButtons({ channel }: { channel: Channel }) {
  // With calls switched off the list is empty and both places show disabled buttons. If only one
  // button is offered, voice gets it and video stays disabled; anything after the second is not
  // drawn.
  const buttons: ReactNode[] = rtcP2PCallEnabled() ? ZRApp.endpoints.channelHeaderRightItems(channel) : [];
  return calls.map(({ label, icon }, index) =>
    buttons[index] ? (
      <span key={label} className="zr-chat-conversation-header-slot zr-icon-button" title={label}>
        <Icon name={icon} size={22} />
        <span className="zr-chat-conversation-header-slot-item">{buttons[index]}</span>
      </span>
    ) : (
      <IconButton key={label} icon={icon} label={label} title={rtcCallUnavailableTitle(label)} disabled />
    ),
  );
}

interface HallButtonsProps {
  groupNo: string;
  leaveCapability?: HallLeaveCapability;
}

/**
 * The button press does nothing by itself beyond sending an event with group and action, so the
 * result depends on who listens.
 */
function HallButtons({ groupNo, leaveCapability: leave }: HallButtonsProps) {
  const press = (event: MouseEvent, action: HallAction) => {
    // Keeps the click from the handlers of the elements around the header.
    event.stopPropagation();
    dispatchHallQuickAction({ groupNo, action, source: 'header' });
  };
  return (
    <>
      <span className="zr-chat-conversation-header-split" />
      {hallActions.map(({ action, label, icon, iconSize }) => {
        // It still takes clicks: the hall tools answer them with the reason.
        const unavailable = action === 'leave' && !!leave && !(leave.known && leave.canLeave);
        // Leaving is held back only by an announcement: none at all leaves the button normal,
        // while known false with canLeave true already marks it unavailable. The label then states
        // the reason. Falling back to undefined drops the aria-disabled attribute, where false
        // would be written out as text.
        return (
          <IconButton
            key={action}
            icon={icon}
            iconSize={iconSize}
            label={unavailable ? leaveUnavailableTitle(leave.reason) : label}
            className={unavailable ? ChatPageClass.headerItemUnavailable : undefined}
            aria-disabled={unavailable || undefined}
            aria-haspopup="dialog"
            {...{ [GUIDE_ACTION_ATTRIBUTE]: action }}
            onClick={(event) => press(event, action)}
          />
        );
      })}
    </>
  );
}
