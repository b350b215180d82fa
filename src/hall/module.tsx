/*
 * The hall features are plugged into the app here: init hands the base program its listeners,
 * message type, menu, pages, settings and the views drawn in and around a chat. Larger screens are
 * wrapped in lateView, so their scripts come through imports of their own. Lineup sits above the
 * messages and holds its room until its panel can be drawn, while HeaderListeners answers buttons
 * whose layers aren't there yet. Views meant for groups give way to false in other channels, which
 * React draws as nothing.
 */
import { type ReactNode, useContext, useEffect, useState } from 'react';
import { registerPage } from '../base/Components/Layout/registerPage';
import { Icon } from '../base/Components/Look/Icon';
import { lateView } from '../base/Components/Look/lateView';
import { tellOfLoss } from '../base/Components/Look/pageUpdates';
import { toast } from '../base/Components/Look/toast';
import { HALL_GUIDE_OPEN_EVENT, HALL_QUICK_ACTION_EVENT } from '../base/Hall/HallEvents';
import { ChatDrawn } from '../base/Pages/Chat/ChatDrawn';
import { installGroupChannelInfoProviderFence } from '../base/Service/GroupChannelInfo';
import { Menus } from '../base/Service/Menus';
import type { FeatureModule } from '../base/Service/Module';
import { Row, Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import { StorageService } from '../base/Utils/StorageService';
import { im } from '../im';
import type { Channel } from '../im/Channel';
import { ChannelTypeGroup } from '../im/wire';
import { HallBatchActionLayer } from './batch/HallBatchActionLayer';
import { HallGroupAnnouncement } from './chat/announcement/HallGroupAnnouncement';
import { HallConversationMetadata } from './chat/conversationList/HallConversationMetadata';
import { HallConversationStateBadge } from './chat/conversationList/HallConversationStateBadge';
import { HallEventMessageCell } from './chat/events/HallEventMessageCell';
import { hallCommandListener } from './commandListener';
import { getHallConversationMetadataLoader } from './core/conversationMetadata';
import { HALL_EVENT_CONTENT_TYPE, HallEventMessageContent } from './core/events/HallEventMessageContent';
import { hallHeaderExpandedKey, normalizeHeaderMode } from './core/runtime/panelModes';
import { useHallRuntimeOverview } from './core/stores/useHallRuntime';
import { DataCenterMenuIcon, openDataCenter } from './dataCenter/DataCenterEmptyView';
import { DataCenterSidebar } from './dataCenter/DataCenterSidebar';
import { HallSenderRoleTag } from './guild/members/HallSenderRoleTag';
import { GuideRow } from './lineup/guide/GuideRow';
import { HallReturnReminderLayer } from './lineup/reminders/HallReturnReminderLayer';
import { decorateGroupSection, gatherBasicSettings, registerGroupSetting } from './settings/decorators';

const HallBasicSettings = lateView(() =>
  import('./settings/basic/HallBasicSettings').then((module) => module.HallBasicSettings),
);
/**
 * As the third argument of lateView it shows a failure where the view itself would have stood.
 */
const inItsPlace = (failure: ReactNode) => failure;
const HallBusinessSettings = lateView(
  () => import('./settings/HallBusinessSettings').then((module) => module.HallBusinessSettings),
  null,
  inItsPlace,
);
/**
 * LineupRoom stands in while the script is on its way and also when it couldn't be fetched. A
 * failure is drawn inside that room, so it takes the place of the panel.
 */
const LineupPanel = lateView(
  () => import('./lineup/panel/HallMicLineupPanel').then(({ HallMicLineupPanel }) => HallMicLineupPanel),
  ({ groupNo }) => <LineupRoom groupNo={groupNo} />,
  (failure, { groupNo }) => <LineupRoom groupNo={groupNo}>{failure}</LineupRoom>,
);

/**
 * Nothing is drawn while this loads. HeaderListeners asks for it and for ThanksLayer early, as
 * both answer buttons of the chat.
 */
const ToolsMenu = lateView(
  () => import('./tools/HallChatToolsMenu').then(({ HallChatToolsMenu }) => HallChatToolsMenu),
  null,
);

const GuildCertificationCenter = lateView(() =>
  import('./guild/certification/GuildCertificationCenter').then((module) => module.GuildCertificationCenter),
);
const SummaryCard = lateView(
  () => import('./guild/room/HallGroupSummaryCard').then((module) => module.HallGroupSummaryCard),
  null,
  inItsPlace,
);
const MemberCard = lateView(
  () => import('./guild/members/HallMemberCard').then((module) => module.HallMemberCard),
  null,
  inItsPlace,
);

const ThanksLayer = lateView(
  () => import('./lineup/thanks/HallThanksLayer').then(({ HallThanksLayer }) => HallThanksLayer),
  null,
);
/**
 * Left out of the early loading in HeaderListeners, but fetched there as well when a press goes
 * unanswered.
 */
const ChatGuide = lateView(
  () => import('./lineup/guide/HallChatGuide').then(({ HallChatGuide }) => HallChatGuide),
  null,
);

const FinanceCenter = lateView(() =>
  import('./finance/FinanceCenter').then((module) => module.FinanceCenter),
);
const BenefitRulesPage = lateView(() =>
  import('./finance/rules/BenefitRulesPage').then((module) => module.BenefitRulesPage),
);

const openFinance = () => ZRApp.routeRight.replaceToRoot(<FinanceCenter />);
const openBenefitRules = () => ZRApp.routeRight.replaceToRoot(<BenefitRulesPage />);

/**
 * The messages come first: a panel over them takes as long to draw as they do. Its room is there from the start, or
 * they would move; but not once a reading has failed, since nobody knows when there will be a panel. Ordinary groups
 * never load it.
 */
function Lineup({ groupNo }: { groupNo: string }) {
  const drawn = useContext(ChatDrawn);
  const { overview, error } = useHallRuntimeOverview(groupNo).state;
  // Stays while it is read again, or the messages would move each time.
  const [failed, setFailed] = useState(false);
  // Set while drawing and not in an effect, so React draws again before the room of a failed
  // reading is shown. The check of failed keeps this from looping.
  if (error && !failed) setFailed(true);
  // An overview outweighs a failure: one that is still there keeps its panel, and one that comes
  // after a failed reading brings the panel after all.
  if (failed && !overview) return null;
  // The list of chats knows the halls before one is opened.
  const isHall = overview?.hall_enabled ?? !!getHallConversationMetadataLoader().peek(groupNo)?.hall_state;
  // Ordinary groups end here. Once there is an overview its hall_enabled decides, also when it is
  // false; before that, a hall_state known to the list of chats is enough to hold the room.
  if (!isHall) return null;
  // The panel needs both: the chat drawn and the overview read. If just one of them is there, the
  // empty room stays.
  return drawn && overview ? <LineupPanel groupNo={groupNo} /> : <LineupRoom groupNo={groupNo} />;
}

function LineupRoom({ groupNo, children }: { groupNo: string; children?: ReactNode }) {
  // The mode is stored for each group by itself, so the room takes the class that belongs to this
  // group. What was stored goes through normalizeHeaderMode before it becomes part of a class
  // name.
  const mode = normalizeHeaderMode(StorageService.shared.getItem(hallHeaderExpandedKey(groupNo)));
  return <div className={`zr-hall-chat-header is-${mode}`}>{children}</div>;
}

/** Buttons of a chat speak to layers that hear nothing before their scripts are there, and they are drawn. */
function HeaderListeners() {
  useEffect(() => {
    // A failed fetch is repeated when a chat draws them, and when somebody presses a button that nobody answers.
    for (const layer of [ToolsMenu, ThanksLayer]) layer.load().catch(() => {});
    // Whether somebody answered is asked one microtask later. The listeners of a dispatched event
    // run synchronously, so by then those added after this one have been called too, whatever the
    // order in which the layers were mounted.
    const pressed = (event: Event) =>
      queueMicrotask(() => {
        // A prevented event counts as answered by a layer.
        if (event.defaultPrevented) return;
        toast.warning('排档信息正在加载，请稍后重试');
        // The press doesn't tell which script is missing, so all three are asked for. Somebody is
        // waiting this time, so a failure goes to tellOfLoss, while the early loading above keeps
        // quiet about it.
        for (const layer of [ToolsMenu, ThanksLayer, ChatGuide]) layer.load().catch(tellOfLoss);
      });
    const events = [HALL_QUICK_ACTION_EVENT, HALL_GUIDE_OPEN_EVENT];
    for (const name of events) window.addEventListener(name, pressed);
    // Removes the very function that was added; a listener left behind would warn a second time
    // after the next mounting.
    return () => {
      for (const name of events) window.removeEventListener(name, pressed);
    };
  }, []);
  return null;
}

const isGroup = ({ channelType }: Channel) => channelType === ChannelTypeGroup;

/**
 * The key makes a new view for another channel, so no state of one group's announcement is carried
 * into the next.
 */
const announcement = (channel: Channel) => (
  <HallGroupAnnouncement
    key={channel.getChannelKey()}
    groupNo={channel.channelID}
    announcementIcon={<Icon name="megaphone" size={20} />}
    chevronIcon={<Icon name="right" size={16} />}
  />
);

/** Voice-chat halls: what groups get beyond chatting. */
export class HallModule implements FeatureModule {
  id(): string {
    return 'HallModule';
  }

  init(): void {
    const { endpoints } = ZRApp;
    installGroupChannelInfoProviderFence();
    // The section of members gives way to one with a single MemberCard row. The section that was
    // there travels along in the properties, so the card can still use it.
    decorateGroupSection(
      'channel.subscribers',
      'hall.member-card',
      (context, section) =>
        new Section({ rows: [new Row({ cell: MemberCard, properties: { context, section } })] }),
    );
    gatherBasicSettings(HallBasicSettings);
    im.chatManager.addCMDListener(hallCommandListener);
    // This and the cell below go by the same content type: one makes the object that holds such a
    // message, the other names the component that draws it. A change of type has to reach both.
    im.registerMessageContent(HALL_EVENT_CONTENT_TYPE, () => new HallEventMessageContent());
    ZRApp.messageManager.registerCell(HALL_EVENT_CONTENT_TYPE, () => HallEventMessageCell);
    // The entry names the path /data-center, and the route registered below gives that path its
    // sidebar, so the two strings must agree.
    ZRApp.menus.register(
      'hall-data-center',
      () => {
        const icon = <DataCenterMenuIcon />;
        const menu = new Menus('hall-data-center', '/data-center', '数据汇总', icon, icon, openDataCenter);
        menu.isWide = true;
        return menu;
      },
      2500,
    );
    ZRApp.route.register('/data-center', () => <DataCenterSidebar />);
    registerPage('finance', '财务中心', 'finance', 4000, openFinance);
    registerPage('welfare', '福利规则', 'welfare', 5000, openBenefitRules);
    ZRApp.route.register('/guild-certification', () => <GuildCertificationCenter />);
    registerGroupSetting('channel.hall.group-summary', SummaryCard, -100);
    endpoints.registerConversationListMetadata(
      'hall.guild.conversation-metadata',
      ({ channel }) => isGroup(channel) && <HallConversationMetadata groupNo={channel.channelID} />,
      100,
    );
    // The badge is for the list filtered by hall-favorite. A list without a context gets none.
    endpoints.registerConversationListAvatarBadge(
      'hall.conversation.state-badge',
      ({ channel, listContext }) =>
        isGroup(channel) &&
        listContext?.filter === 'hall-favorite' && <HallConversationStateBadge groupNo={channel.channelID} />,
      100,
    );
    endpoints.registerChannelHeaderBelowItem(
      'hall.chat.group-announcement',
      ({ channel }) => isGroup(channel) && announcement(channel),
      90,
    );
    // The key starts Lineup afresh for another channel. Without it, a failure remembered for one
    // group could take away the room of the next.
    endpoints.registerChannelHeaderBelowItem(
      'hall.chat.runtime-header',
      ({ channel }) =>
        isGroup(channel) && <Lineup key={channel.getChannelKey()} groupNo={channel.channelID} />,
      100,
    );
    // A missing or empty uid ends the condition early, and React draws nothing for it.
    endpoints.registerMessageSenderAccessory(
      'hall.message.sender-role',
      ({ channel, uid }) =>
        isGroup(channel) && uid && <HallSenderRoleTag groupNo={channel.channelID} uid={uid} />,
      100,
    );
    endpoints.registerConversationFloatingLayer(
      'hall.chat.floating-menu',
      (context) => {
        // The channel is asked for when the layer is drawn, not when it is registered, since the
        // registration outlives a single chat.
        const channel = context.channel();
        return isGroup(channel) && <ToolsMenu groupNo={channel.channelID} />;
      },
      100,
    );
    endpoints.registerConversationFloatingLayer(
      'hall.chat.thanks',
      (context) => {
        const channel = context.channel();
        const { activeUID } = ZRApp.loginInfo;
        // Account and group are both in the key, so a change of either starts the layer afresh,
        // without what it held for the other.
        const key = `${activeUID}:${channel.channelID}`;
        return isGroup(channel) && <ThanksLayer key={key} groupNo={channel.channelID} />;
      },
      110,
    );
    endpoints.registerConversationFloatingLayer(
      'hall.chat.guide',
      (context) => {
        const channel = context.channel();
        const { activeUID } = ZRApp.loginInfo;
        // The key holds the account alone: another group reaches the same guide as a new groupNo,
        // while another account gets a new guide.
        return isGroup(channel) && <ChatGuide key={activeUID} groupNo={channel.channelID} uid={activeUID} />;
      },
      120,
    );
    registerGroupSetting('channel.hall.guide', GuideRow, 5100);
    // Once mounted, this layer fetches the two scripts and answers for layers that aren't
    // listening yet.
    endpoints.registerChatPageLayer('hall.chat.header-listeners', () => <HeaderListeners />, 90);
    endpoints.registerChatPageLayer('hall.chat.batch-actions', () => <HallBatchActionLayer />, 100);
    endpoints.registerChatPageLayer('hall.chat.return-reminder', () => <HallReturnReminderLayer />, 110);
    registerGroupSetting('channel.hall.business-setting', HallBusinessSettings, 5000);
  }
}
