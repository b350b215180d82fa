/*
 * Draws the chosen round: tabs to switch rounds, its times, its slots and standby list, and a
 * sign-up bar when offersSignUp allows one. A click or an arrow key calls vm.select, and the
 * choice comes back through vm.scene, so the components keep no copy of it. In the scene,
 * effective decides which tab or menu item is marked, while displayPanel decides the sign-up rule
 * and which details are listed.
 */
import { type KeyboardEvent, useRef } from 'react';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { useModel } from '../../../base/Service/useModel';
import { formatBeijingTime, formatBeijingTimeRange } from '../../../base/Utils/beijingTime';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import { hourRange } from '../rules/labels';
import { lineupInsertWindow, lineupJoinWindow } from '../rules/windows';
import type { LineupProps } from './LineupPanel';
import type { LineupVM } from './LineupVM';
import { SignUpBar } from './SignUpBar';
import { SlotList } from './SlotList';
import { StandbyList } from './StandbyList';

/** The chosen round itself: its times, its people, and the way in. */
export function LineupDetails({ vm }: LineupProps) {
  const { loading, failed, hasCycle, canSignUp } = useModel(vm, (vm) => {
    const { loading } = vm.contexts.getState();
    const { shown } = vm.scene;
    // Loading counts only while no context has arrived, so a reload over known data does not bring
    // up the syncing hint. A failure leaves the round in place under the banner, and the "no
    // round" hint waits until neither holds.
    return {
      loading: loading && !vm.context,
      failed: !!vm.syncError,
      hasCycle: !!shown.cycle,
      canSignUp: offersSignUp(vm),
    };
  });
  return (
    <div className="zr-hall-lineup-details">
      <div className="zr-hall-lineup-scroll">
        {failed && (
          <p className="zr-hall-lineup-banner is-failed" role="alert">
            状态同步失败，已保留上次名单，排麦操作暂不可用
          </p>
        )}
        <Tabs vm={vm} />
        {hasCycle && (
          <>
            <Meta vm={vm} />
            <SlotList vm={vm} />
            <StandbyList vm={vm} />
          </>
        )}
        {loading && !hasCycle && (
          <p className="zr-hall-lineup-hint" role="status">
            正在同步排麦轮次…
          </p>
        )}
        {!hasCycle && !loading && !failed && (
          <p className="zr-hall-lineup-hint">当前没有开放或即将开放的排麦轮次</p>
        )}
      </div>
      {canSignUp && <SignUpBar vm={vm} />}
    </div>
  );
}

/**
 * Without a bound cycle the bar is not offered. Away from the serving panel, or when sameCycle
 * holds, it shows whatever the windows say; otherwise one open window is enough. Serving with
 * sameCycle false, join closed and repair open gives true.
 */
function offersSignUp({ scene, now }: LineupVM): boolean {
  const { shown, displayPanel, sameCycle } = scene;
  if (!shown.binding?.cycle) return false;
  if (displayPanel !== 'serving' || sameCycle) return true;
  const { cycle } = shown;
  return [
    lineupJoinWindow(cycle, now),
    lineupJoinWindow(cycle, now, 'repair'),
    lineupInsertWindow(cycle, now),
  ].some(({ open }) => open);
}

interface Tab {
  panel: 'serving' | 'booking';
  label: string;
  range: string;
  enabled: boolean;
  pressed: boolean;
}

function tabsOf({ scene }: LineupVM): Tab[] {
  const { current, next } = scene.tabs;
  // A tab without a round is not marked as pressed even when its panel is the effective one. While
  // a later round is chosen, neither tab is pressed.
  const tab = (panel: Tab['panel'], label: string, range: string, enabled: boolean): Tab => ({
    panel,
    label,
    range,
    enabled,
    pressed: enabled && scene.effective === panel,
  });
  return [
    tab('serving', '本档麦序', hourRange(current.segment, current.cycle, '暂无本档'), !!current.cycle),
    tab('booking', '下一档麦序', hourRange(next?.segment, next?.cycle, '暂无下一档'), scene.hasNext),
  ];
}

function Tabs({ vm }: LineupProps) {
  // The tabs are built anew on each read, so the selector returns a string, which is equal
  // whenever the tabs are. Parsing makes new objects on each render, so enabled and stop have to
  // come from this same array for the identity tests below to match.
  const tabs: Tab[] = JSON.parse(useModel(vm, (vm) => JSON.stringify(tabsOf(vm))));
  const groupRef = useRef<HTMLDivElement>(null);
  const enabled = tabs.filter((tab) => tab.enabled);
  // The two tabs share one tab stop: the pressed tab, or the first enabled one while a later round
  // is chosen. The other gets tabIndex -1 and is reached with the arrow keys.
  const stop = tabs.find(({ pressed }) => pressed) ?? enabled[0];

  const pressKey = (event: KeyboardEvent, tab: Tab) => {
    const at = enabled.indexOf(tab);
    const count = enabled.length;
    // Arrows wrap round the enabled tabs. With two, ArrowRight from 1 gives (1 + 1) % 2 = 0 and
    // ArrowLeft from 0 gives (0 - 1 + 2) % 2 = 1; without adding count the remainder would be -1.
    // Other keys give undefined and keep their default action.
    const to = { ArrowRight: (at + 1) % count, ArrowLeft: (at - 1 + count) % count, Home: 0, End: count - 1 }[
      event.key
    ];
    if (to === undefined) return;
    event.preventDefault();
    vm.select(enabled[to].panel);
    const buttons = groupRef.current?.querySelectorAll<HTMLElement>('.zr-hall-chat-queue-tab');
    // The queried buttons include disabled tabs, so the position is taken in tabs, not in enabled:
    // when only booking is enabled it is 0 in enabled but 1 among the buttons.
    buttons?.[tabs.indexOf(enabled[to])]?.focus();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would be a form's
    <div ref={groupRef} className="zr-hall-lineup-tabs" role="group" aria-label="麦序档位">
      {tabs.map((tab) => (
        <button
          key={tab.panel}
          type="button"
          className="zr-hall-chat-queue-tab"
          aria-label={`${tab.label} ${tab.range}`}
          aria-pressed={tab.pressed}
          tabIndex={tab === stop ? 0 : -1}
          disabled={!tab.enabled}
          onClick={() => vm.select(tab.panel)}
          onKeyDown={(event) => pressKey(event, tab)}
        >
          <strong>{tab.label}</strong>
          <span>{tab.range}</span>
        </button>
      ))}
      <LaterRounds vm={vm} />
    </div>
  );
}

/** Rounds after the next one that already have entries. */
function LaterRounds({ vm }: LineupProps) {
  const { tabs, effective, range } = useModel(vm, ({ scene }) => ({
    tabs: scene.tabs.supplemental,
    effective: scene.effective,
    range: hourRange(scene.shown.segment, scene.shown.cycle),
  }));
  const menu = useChoiceMenu();
  if (!tabs.length) return null;
  // Panels of later rounds carry this prefix, so the button is active for whichever of them is
  // chosen, and its title then shows that round's hours.
  const selected = effective.startsWith('supplemental:');
  return (
    <>
      <IconButton
        ref={menu.anchorRef}
        icon="down"
        iconSize={16}
        small
        label="更多待上档麦序"
        title={selected ? `待上档 ${range}` : '更多待上档麦序'}
        active={selected}
        aria-haspopup="menu"
        aria-expanded={menu.open}
        onClick={menu.toggle}
      />
      {menu.open && (
        <HallPortalMenu
          anchorRef={menu.anchorRef}
          menuRef={menu.menuRef}
          className="zr-hall-lineup-menu"
          role="menu"
          ariaLabel="更多待上档麦序"
          align="end"
          width={180}
        >
          {tabs.map(({ panel, segment, cycle }) => (
            <button
              key={panel}
              type="button"
              role="menuitemradio"
              aria-checked={panel === effective}
              onClick={() => {
                menu.close();
                vm.select(panel);
              }}
            >
              待上档 {hourRange(segment, cycle)}
            </button>
          ))}
        </HallPortalMenu>
      )}
    </>
  );
}

function Meta({ vm }: LineupProps) {
  const stage = useModel(vm, ({ stage }) => stage);
  const parts = useModel(vm, metaOf);
  return (
    <div className="zr-hall-lineup-meta">
      <strong className="zr-hall-lineup-stage">{stage}</strong>
      {parts.map((part) => (
        <span key={part}>{part}</span>
      ))}
    </div>
  );
}

function metaOf({ scene }: LineupVM): string[] {
  const { shown, displayPanel, effective, booking } = scene;
  const { segment, cycle, hosts } = shown;
  const hour = segment
    ? `第 ${segment.segment_index} 档 · ${hourRange(segment, cycle)}`
    : hourRange(null, cycle);
  const parts = [`${effective === 'booking' ? '服务时间' : '时间'}：${hour}`];
  if (displayPanel === 'serving') {
    const names = hosts.map(({ display_name, uid }) => display_name || uid).join(' / ');
    parts.push(`主持：${names || '主持人待设置'}`);
  }
  if (displayPanel === 'booking' && booking.cycle) {
    const {
      collection_open_at,
      collection_close_at,
      repair_close_at,
      repair_task_at,
      late_repair_task_value,
    } = booking.cycle;
    parts.push(`收集窗口：${formatBeijingTimeRange(collection_open_at, collection_close_at)}`);
    if (repair_close_at) parts.push(`补排截止：${formatBeijingTime(repair_close_at)}`);
    // Both the start and the task value are needed for this line; with either missing it is left
    // out, as the line above is without a closing time.
    if (repair_task_at && late_repair_task_value) {
      parts.push(`任务补排：${formatBeijingTime(repair_task_at)} 起 · 任务 ${late_repair_task_value}`);
    }
  }
  return parts;
}
