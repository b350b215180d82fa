/*
 * Draws the button, menu and panels for one hall's tools and answers requests that reach it as
 * window events. The overview decides what appears: nothing before it is read, only the banner and
 * the report panel while the hall is off, and the rest when it is on. A single state names the
 * open panel, so two can't be open together. Requests pass through act, which checks them against
 * overview and permissions, while panels that change something call reload, after which the
 * ability to leave is broadcast again.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { Icon, type IconName } from '../../base/Components/Look/Icon';
import { lateView } from '../../base/Components/Look/lateView';
import { toast } from '../../base/Components/Look/toast';
import {
  HALL_LEAVE_CAPABILITY_EVENT,
  HALL_QUICK_ACTION_EVENT,
  type HallLeaveCapability,
  type HallQuickAction,
} from '../../base/Hall/HallEvents';
import { HallApiClient } from '../core/api/HallApiClient';
import { hallErrorText } from '../core/api/HallApiError';
import type { HallRuntimePermissions } from '../core/records/runtime';
import { awayRefusalText } from '../core/runtime/away';
import { HALL_BATCH_COMPLETED_EVENT, HALL_OPEN_TOOLS_EVENT, type HallBatchCompleted } from '../core/signals';
import { useHallCycleRuntimeContext, useHallRuntimeOverview } from '../core/stores/useHallRuntime';
import { useChoiceMenu } from '../core/views/useChoiceMenu';
import { HallAwayBanner } from './HallAwayBanner';
import { HallAwayConfirmModal } from './HallAwayConfirmModal';
import { useAway } from './useAway';
import './toolsMenu.css';

/**
 * This panel and those below come through import(), so their code isn't bundled into the menu's
 * own imports; each loader picks the named component out of its module.
 */
const MyTasks = lateView(
  () => import('../lineup/tasks/HallMyTasksModal').then(({ HallMyTasksModal }) => HallMyTasksModal),
  null,
);
const HelpTask = lateView(
  () => import('../lineup/tasks/HallHelpTaskModal').then(({ HallHelpTaskModal }) => HallHelpTaskModal),
  null,
);
const MicReminder = lateView(
  () =>
    import('../lineup/reminders/HallMicReminderModal').then(
      ({ HallMicReminderModal }) => HallMicReminderModal,
    ),
  null,
);
const MyTopCards = lateView(
  () =>
    import('../lineup/topCards/HallMyTopCardsModal').then(({ HallMyTopCardsModal }) => HallMyTopCardsModal),
  null,
);
const TopCardSettings = lateView(
  () =>
    import('../lineup/topCards/HallTopCardSettingsModal').then(
      ({ HallTopCardSettingsModal }) => HallTopCardSettingsModal,
    ),
  null,
);
const HostSettings = lateView(
  () => import('../hosts/HallHostSettingsModal').then(({ HallHostSettingsModal }) => HallHostSettingsModal),
  null,
);
const ReportPanel = lateView(
  () => import('../reports/panel/HallReportPanel').then(({ HallReportPanel }) => HallReportPanel),
  null,
);

/**
 * The menu offers only the first four; the others are opened by events, and 'reports' by both.
 */
type Panel =
  | 'reports'
  | 'my-top-cards'
  | 'top-card-settings'
  | 'host-settings'
  | 'tasks'
  | 'help-task'
  | 'reminders'
  | 'leave';

interface Entry {
  panel: Panel;
  title: string;
  icon: IconName;
  shown: boolean;
}

/** The tools of one hall: their menu and panels, and what the chat's header asks for. */
export function HallChatToolsMenu({ groupNo }: { groupNo: string }) {
  // The key mounts everything anew for another group, so no open panel, menu or client is carried
  // over from the former one.
  return <Tools key={groupNo} groupNo={groupNo} />;
}

function Tools({ groupNo }: { groupNo: string }) {
  // Made by an initializer, so the same client serves all panels until the group changes.
  const [repository] = useState(() => new HallApiClient());
  const hall = useHallRuntimeOverview(groupNo);
  const { store, state } = hall;
  const { overview, overviewReceivedAt, error } = state;
  // The second argument stays false until an overview says that the hall is on.
  const runtime = useHallCycleRuntimeContext(groupNo, !!overview?.hall_enabled);
  const { context, contextReceivedAt, error: contextError } = runtime.state;
  const contextStore = runtime.store;
  const [panel, setPanel] = useState<Panel>();
  const [reportView, setReportView] = useState<'entry' | 'records'>('entry');
  const menu = useChoiceMenu();
  const { active, acting, leave, comeBack, expired } = useAway(hall, repository);

  const reload = useCallback(() => void store.load(true), [store]);
  // Hands back the promise, which the report panel receives; refreshContext is for callers that
  // don't wait, and it drops a failure because contextError is read from the store's state.
  const reloadContext = useCallback(() => contextStore.load(true), [contextStore]);
  const refreshContext = useCallback(() => void reloadContext().catch(() => {}), [reloadContext]);

  const { permissions, leave_capability: capability, server_time: serverTime = '' } = overview ?? {};
  const open = (next?: Panel) => {
    setPanel(next);
    menu.close();
  };

  // The reasons have an order: being away comes first, then the capability's own reason, then a
  // capability that is absent altogether. Without an overview null is passed, and the hook fills
  // in 'loading'.
  useCapabilityBroadcast(
    groupNo,
    overviewReceivedAt,
    overview && {
      canLeave: overview.hall_enabled && !active && !!capability?.can_leave,
      reason: active
        ? 'already_away'
        : capability
          ? capability.disabled_reason || 'loading'
          : 'server_upgrade_required',
    },
  );

  // Carries out one request or tells why it can't. An action without a branch of its own, such as
  // 'thanks', opens nothing, but a refusal is still shown for it unless the overview was denied
  // with 403.
  const act = (detail: HallQuickAction) => {
    const isOut = !overview && error?.status === 403;
    // Then the thanks say so themselves.
    if (isOut && detail.action === 'thanks') return;
    // False when nothing stands in the way. Without an overview the text is the server's own for a
    // 403 and a request to wait otherwise; with one, only a hall that is off refuses.
    const refusal = !overview
      ? (isOut && error.msg) || '排档信息正在加载，请稍后重试'
      : !overview.hall_enabled && HALL_OFF;
    // A report request that doesn't come from the header goes on in spite of a refusal: the report
    // panel can be shown while the hall is off, and it then gets HALL_OFF as its error.
    if (refusal && (detail.source === 'header' || detail.action !== 'report')) return toast.warning(refusal);
    if (detail.action === 'report') {
      setReportView('entry');
      if (!refusal) refreshContext();
      return open('reports');
    }
    if (detail.action === 'leave') {
      if (active) return toast.warning('你已离场，请先点击“立即返场”');
      if (!capability?.can_leave) return toast.warning(awayRefusalText(capability));
      return open('leave');
    }
    if (detail.action === 'tasks') {
      if (!permissions?.can_view_queue) return toast.warning('当前账号没有查看任务的权限');
      if (permissions.can_help_task) refreshContext();
      // Somebody who may help with tasks gets that panel, with a fresh context; others who may see
      // the queue get the list of their own tasks.
      return open(permissions.can_help_task ? 'help-task' : 'tasks');
    }
    if (detail.action === 'reminders') {
      if (!permissions?.can_manage_queue) return toast.warning('当前账号没有提醒上麦的权限');
      refreshContext();
      open('reminders');
    }
  };
  useWindowEvent<HallQuickAction>(HALL_QUICK_ACTION_EVENT, (detail, event) => {
    // Window events reach every listener, so those for another group are left alone.
    if (detail.groupNo !== groupNo) return;
    // For a cancelable event this makes dispatchEvent return false, which lets the sender see that
    // it was taken; 'thanks' is not marked this way.
    if (detail.action !== 'thanks') event.preventDefault();
    act(detail);
  });
  useWindowEvent<{ groupNo: string }>(HALL_OPEN_TOOLS_EVENT, (detail) => {
    if (detail.groupNo !== groupNo) return;
    // An open panel gives way before the menu appears.
    setPanel(undefined);
    menu.show();
  });
  useWindowEvent<HallBatchCompleted>(HALL_BATCH_COMPLETED_EVENT, ({ groupNos }) => {
    // A batch can span several groups; only a group in it reads its overview and context again.
    if (!groupNos.includes(groupNo)) return;
    reload();
    refreshContext();
  });

  // Another window left, or the answer to leaving was lost: there is nothing to confirm any more.
  if (panel === 'leave' && active && !acting) setPanel(undefined);

  // Stands below all the hooks, since a return above one of them would change their order between
  // drawings.
  if (!overview) return null;
  const session = active?.session;
  // The key gives each leave a banner of its own, so its step of making room in the message list
  // runs again.
  const banner = session && (
    <HallAwayBanner
      key={session.away_id}
      session={session}
      serverTime={serverTime}
      overviewReceivedAt={overviewReceivedAt}
      capabilityReminderText={capability?.reminder_text}
      returning={acting}
      onReturn={comeBack}
      onExpired={expired}
    />
  );
  const submission = context?.report_submission;
  // While the hall is off, this text takes the place of any error in reading the context.
  const contextFault = overview.hall_enabled ? contextError && hallErrorText(contextError) : HALL_OFF;
  // visible can be fixed at true because a panel is mounted only while it is the chosen one.
  const panelProps = { visible: true, groupNo, repository, onClose: () => setPanel(undefined) };
  // Built once for both returns below. Its key lets React find the same panel at another position
  // when the hall is switched off or on, so what was typed isn't lost. canManage follows the
  // submission's can_view_all where one is available, and the overview's permission otherwise.
  const reports = panel === 'reports' && (
    <ReportPanel
      key="reports"
      {...panelProps}
      canManage={submission?.available ? submission.can_view_all : !!permissions?.can_view_all_reports}
      runtimeContext={context}
      runtimeContextReceivedAt={contextReceivedAt}
      runtimeContextResolved={contextReceivedAt !== undefined}
      runtimeContextError={contextFault ?? ''}
      initialView={reportView}
      onReloadRuntimeContext={reloadContext}
      onReported={reload}
    />
  );
  if (!overview.hall_enabled) {
    return (
      <>
        {banner}
        {/* Somebody may be writing in it. */}
        {reports}
      </>
    );
  }

  return (
    <>
      {banner}
      <button
        ref={menu.anchorRef}
        type="button"
        className="zr-hall-tools"
        aria-label="排档功能"
        aria-haspopup="menu"
        aria-expanded={menu.open}
        title={menu.open ? '收起排档功能菜单' : '打开排档功能菜单'}
        onClick={() => {
          menu.toggle();
          // Asked for on opening and closing alike, because the context decides whether the entry
          // for reports is offered.
          refreshContext();
        }}
      >
        <Icon name="hall" size={22} />
      </button>
      {menu.open && (
        <ToolsMenu
          menuRef={menu.menuRef}
          entries={entriesFor(permissions, !!submission?.available)}
          onChoose={(chosen) => {
            // From the menu the panel starts with the records; a request by event sets 'entry'
            // instead.
            if (chosen === 'reports') setReportView('records');
            // The entry goes with the menu, and the panel gives the focus back to what had it before.
            menu.anchorRef.current?.focus();
            open(chosen);
          }}
        />
      )}
      {panel === 'tasks' && <MyTasks {...panelProps} load={() => repository.getMyTasks(groupNo)} />}
      {panel === 'help-task' && <HelpTask {...panelProps} store={store} />}
      {panel === 'reminders' && <MicReminder {...panelProps} />}
      {panel === 'my-top-cards' && <MyTopCards {...panelProps} onChanged={reload} />}
      {panel === 'top-card-settings' && <TopCardSettings {...panelProps} onChanged={reload} />}
      {panel === 'host-settings' && <HostSettings {...panelProps} overview={overview} onSaved={reload} />}
      {reports}
      <HallAwayConfirmModal
        visible={panel === 'leave'}
        capability={capability}
        saving={acting}
        onConfirm={() => leave(() => setPanel(undefined))}
        onClose={() => setPanel(undefined)}
      />
    </>
  );
}

/**
 * Declared below its use, which works because it is read only when the component draws, after the
 * module has run.
 */
const HALL_OFF = '当前群聊未开启排档功能';

function entriesFor(permissions: Partial<HallRuntimePermissions> = {}, hasReports: boolean): Entry[] {
  const { can_view_all_reports, can_view_queue, can_manage_top_cards, can_manage_hosts } = permissions;
  // Without permissions only the reports can remain, and then only if a submission is available.
  const entries: Entry[] = [
    { panel: 'reports', title: '所有报备', icon: 'report', shown: hasReports || !!can_view_all_reports },
    { panel: 'my-top-cards', title: '我的置顶卡', icon: 'topcard', shown: !!can_view_queue },
    { panel: 'top-card-settings', title: '置顶卡设置', icon: 'settings', shown: !!can_manage_top_cards },
    { panel: 'host-settings', title: '主持人设置', icon: 'mic', shown: !!can_manage_hosts },
  ];
  return entries.filter(({ shown }) => shown);
}

interface ToolsMenuProps {
  menuRef: React.RefObject<HTMLDivElement | null>;
  entries: Entry[];
  onChoose: (panel: Panel) => void;
}

function ToolsMenu({ menuRef, entries, onChoose }: ToolsMenuProps) {
  return (
    <div ref={menuRef} className="zr-hall-tools-menu" role="menu" aria-label="排档功能菜单">
      {entries.map(({ panel, title, icon }) => (
        <button key={panel} type="button" role="menuitem" onClick={() => onChoose(panel)}>
          <Icon name={icon} size={18} />
          {title}
        </button>
      ))}
    </div>
  );
}

/** Listens with the function of the latest drawing. */
function useWindowEvent<Detail>(name: string, listener: (detail: Detail, event: Event) => void): void {
  // Holds the newest listener, so it sees current state and props although the window listener
  // itself is added only once for each name.
  const latest = useRef(listener);
  useEffect(() => {
    latest.current = listener;
  });
  useEffect(() => {
    const heard = (event: Event) => latest.current((event as CustomEvent<Detail>).detail, event);
    window.addEventListener(name, heard);
    return () => window.removeEventListener(name, heard);
  }, [name]);
}

/** Tells the chat's header, after every reading, whether its button may offer to leave. */
function useCapabilityBroadcast(
  groupNo: string,
  readAt: number | null,
  known: Pick<HallLeaveCapability, 'canLeave' | 'reason'> | null,
): void {
  // With nothing known yet the header is told that leaving isn't possible and the reason is
  // 'loading'.
  const { canLeave = false, reason = 'loading' } = known ?? {};
  const isKnown = !!known;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the header may have missed the one before
  useEffect(() => {
    // Built from single values and not from the object passed in, which is new at each drawing and
    // would set off a broadcast every time if it were a dependency.
    const detail: HallLeaveCapability = { groupNo, known: isKnown, canLeave, reason };
    window.dispatchEvent(new CustomEvent(HALL_LEAVE_CAPABILITY_EVENT, { detail }));
  }, [groupNo, readAt, isKnown, canLeave, reason]);
}
