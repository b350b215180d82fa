/*
 * Shows the dialog in which the daily schedules of one hall are listed, added, changed and
 * deleted, on top of a HostSettingsVM made for each opening. `vm.view` decides between the list
 * and the form, and a picker can lie over either. What a picker returns goes into the view model's
 * form first; from the list's side pane it is then sent at once, from the form it waits for the
 * form's own button. When the overview names another running session or version, the schedules are
 * read again, but not before the user is back at an idle list.
 */
import { Button } from 'antd';
import { type UIEvent, useEffect, useRef, useState } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { ConfirmDialog } from '../../base/Components/Look/ConfirmDialog';
import { Icon } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { leaving } from '../../base/Service/unsent';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import type { HallApiClient } from '../core/api/HallApiClient';
import type { HallGearSchedule } from '../core/records/reports';
import type { HallRuntimeOverview } from '../core/records/runtime';
import { HallModal } from '../core/views/HallModal';
import { FixedGearMemberModal } from './FixedGearMemberModal';
import { HostPicker } from './HostPicker';
import { type HostSettingsView, HostSettingsVM } from './HostSettingsVM';
import { ScheduleForm } from './ScheduleForm';
import { gearTypeNames, scheduleWindowText, sortedSchedules } from './schedules';
import './hostSettings.css';

interface HallHostSettingsModalProps {
  visible: boolean;
  groupNo: string;
  overview: HallRuntimeOverview;
  repository: HallApiClient;
  onSaved: () => void;
  onClose: () => void;
}

/** Plans which hours a hall opens every day, and who hosts them. Each opening starts afresh. */
export function HallHostSettingsModal({ visible, ...props }: HallHostSettingsModalProps) {
  const { groupNo, repository, onSaved } = props;
  // Nothing below stays mounted while hidden, so the open picker, the wide pane and unsaved
  // choices of the last opening are dropped.
  if (!visible) return null;
  // The key ties the view model to one hall: another `groupNo` mounts everything below anew. The
  // view model keeps the `onSaved` it was created with, so a later one doesn't reach it.
  return (
    <Provider
      key={groupNo}
      create={() => new HostSettingsVM(groupNo, repository, onSaved)}
      render={(vm) => <HostSettings vm={vm} {...props} />}
    />
  );
}

const titles: Record<HostSettingsView, string> = {
  list: '添加档时项目',
  'create-time': '添加时间段',
  create: '添加主持人',
  schedule: '编辑主持人',
};

/** Over the form or beside the list, where a choice is saved at once. */
type Picker = 'hosts' | 'fixed' | 'fixed-of-row';

interface HostSettingsProps extends Pick<HallHostSettingsModalProps, 'overview' | 'onClose'> {
  vm: HostSettingsVM;
}

function HostSettings({ vm, overview, onClose }: HostSettingsProps) {
  const { view, saving, form } = vm;
  const { session_id = '', version = '' } = overview.current_gear ?? {};
  const [picker, setPicker] = useState<Picker>();
  const [isWide, setIsWide] = useState(false);
  // React calls `leaving` as the initializer on mount, so `leave` is what that call returned and
  // stays the same function from render to render.
  const [leave] = useState(leaving);
  // The effect and the retry read the newest gear from here. The effect can then leave the object
  // out of its dependencies, so a new object with the same session and version starts no reload.
  const gear = useRef(overview.current_gear);
  gear.current = overview.current_gear;
  const isList = view === 'list';
  // Other hosts or hours run now. Whoever is choosing something keeps that: the list is read afterwards.
  const running = JSON.stringify([session_id, version]);
  // Mark of the last load that was started. It is a ref because setting it needs no render.
  const read = useRef('');
  // Part of the effect's dependencies, so a change that came during a choice, an edit or a save is
  // caught up on when this turns true again.
  const isIdle = isList && !picker && !saving;
  // If the version goes from 3 to 4 while the form is open, nothing is read yet. Back at the list
  // the marks differ, and one load follows.
  useEffect(() => {
    if (!isIdle || read.current === running) return;
    // Marked before the load begins, so the same session and version are not read twice. A failed
    // load is therefore not repeated from here either; that takes the retry button.
    read.current = running;
    setIsWide(false);
    void vm.load(gear.current);
  }, [vm, isIdle, running]);

  // One way back for both views: the list closes the dialog, the form returns to the list. During
  // a save it does nothing, so the answer still finds the view it was sent from.
  const dismiss = () => {
    if (saving) return;
    setPicker(undefined);
    if (isList) onClose();
    else vm.backToList();
  };
  // A falsy `limit` locks the form just as a running save does.
  const off = saving || !vm.limit;
  // `isWide` outlives a visit to the form, which is drawn narrow, so the side pane is there again
  // afterwards unless a reload has folded it.
  const wide = isList && isWide;
  // Closing passes through `leave`, which is handed `dismiss`. The cross in the corner calls
  // `dismiss` directly, as it is there only in the list, where no form is open.
  return (
    <HallModal
      title={titles[view]}
      width={wide ? 868 : 434}
      className={`zr-hall-schedules${isList ? ' is-list' : ''}${wide ? ' is-wide' : ''}`}
      closable={false}
      busy={saving}
      back={isList ? { icon: 'close', label: '关闭添加档时项目', onClick: dismiss } : undefined}
      extra={
        isList && (
          <button
            type="button"
            className="zr-hall-schedules-side-toggle"
            aria-expanded={isWide}
            onClick={() => setIsWide(!isWide)}
          >
            固定档管理
            <Icon name={isWide ? 'left' : 'right'} size={16} />
          </button>
        )
      }
      onClose={() => void leave(dismiss)}
    >
      {isList ? (
        <ScheduleList
          vm={vm}
          isWide={isWide}
          onRetry={() => void vm.load(gear.current)}
          onFixed={(schedule) => {
            // This has to come before the picker opens: the picker takes its members and hosts
            // from the form, and the later `update` writes the schedule selected here.
            vm.pick(schedule);
            setPicker('fixed-of-row');
          }}
        />
      ) : (
        <ScheduleForm vm={vm} off={off} onPick={setPicker} />
      )}
      {picker === 'hosts' && (
        <HostPicker
          people={vm.people}
          selected={form.hosts}
          fixed={form.fixed}
          saving={saving}
          onClose={() => setPicker(undefined)}
          onConfirm={(hosts) => {
            // Only the form changes; the hosts are sent when the form itself is confirmed.
            vm.editPeople({ hosts });
            setPicker(undefined);
          }}
        />
      )}
      <FixedGearMemberModal
        visible={picker === 'fixed' || picker === 'fixed-of-row'}
        members={vm.people}
        selectedUIDs={form.fixed}
        hostUIDs={form.hosts}
        maxMemberCount={vm.limit}
        disabled={off}
        onCancel={() => setPicker(undefined)}
        onConfirm={(fixed) => {
          // Has to precede `update`, which builds its request from the form.
          vm.editPeople({ fixed });
          setPicker(undefined);
          // `picker` is still the value of this render, so clearing the state above doesn't hide
          // where the choice began.
          if (picker === 'fixed-of-row') void vm.update();
        }}
      />
    </HallModal>
  );
}

interface ScheduleListProps {
  vm: HostSettingsVM;
  isWide: boolean;
  onRetry: () => void;
  onFixed: (schedule: HallGearSchedule) => void;
}

function ScheduleList({ vm, isWide, onRetry, onFixed }: ScheduleListProps) {
  const { reading, saving } = vm;
  // Only the id is kept. The dialog is open while the list has a schedule with that id, so it
  // closes by itself if a reread no longer brings it.
  const [deletingID, setDeletingID] = useState('');
  // As the list has it now: after a conflict the same press must name the new version.
  const deleting = vm.schedules.find(({ schedule_id }) => schedule_id === deletingID);
  const panes = useRef<HTMLDivElement>(null);
  // Keeps the rows of both panes level: scrolling one list moves the other. The move fires a
  // scroll event there too, but the positions agree by then, and the comparison ends the echo.
  const follow = ({ currentTarget: { scrollTop } }: UIEvent) => {
    for (const list of panes.current?.querySelectorAll('ul') ?? []) {
      if (list.scrollTop !== scrollTop) list.scrollTop = scrollTop;
    }
  };
  // These returns must stay below the hooks, which React needs in the same order on each render.
  if (reading.loading) return <Loading />;
  if (reading.error) return <Failed message={reading.error} onRetry={onRetry} />;
  // Both panes map over this one array, so a schedule has the same row in each.
  const schedules = sortedSchedules(vm.schedules);
  return (
    <div ref={panes} className="zr-hall-schedules-panes">
      <div>
        {schedules.length === 0 && <Empty text="暂未添加时间段" />}
        <ul onScroll={follow}>
          {schedules.map((schedule) => (
            <ScheduleRow
              key={schedule.schedule_id}
              vm={vm}
              schedule={schedule}
              onDelete={() => setDeletingID(schedule.schedule_id)}
            />
          ))}
        </ul>
        <footer>
          <Button
            type="primary"
            block
            disabled={saving}
            icon={<Icon name="plus" size={16} />}
            onClick={() => vm.start()}
          >
            添加时间段
          </Button>
        </footer>
      </div>
      {isWide && (
        <section aria-label="固定档管理">
          {schedules.length === 0 && <p>暂未添加时间段</p>}
          <ul onScroll={follow}>
            {schedules.map((schedule) => {
              // Without fixed members this is empty text, and the button shows 未设置 instead.
              const names = vm.namesOf(schedule.fixed_member_uids);
              return (
                <li key={schedule.schedule_id}>
                  <button
                    type="button"
                    aria-label={`选择固定档成员 ${scheduleWindowText(schedule)}`}
                    title={names}
                    disabled={saving || !vm.limit}
                    onClick={() => onFixed(schedule)}
                  >
                    <span className={names ? '' : 'is-none'}>{names || '未设置'}</span>
                    <Icon name="right" size={16} />
                  </button>
                </li>
              );
            })}
          </ul>
        </section>
      )}
      <ConfirmDialog
        open={!!deleting}
        title="提示"
        okText="确认"
        danger
        busy={saving}
        onCancel={() => setDeletingID('')}
        onOk={async () => {
          // `delete` resolves with false when it fails, and the dialog then stays open for another
          // try.
          if (deleting && (await vm.delete(deleting))) setDeletingID('');
        }}
      >
        您确认要删除些排档及所有排档成员吗？
      </ConfirmDialog>
    </div>
  );
}

interface ScheduleRowProps {
  vm: HostSettingsVM;
  schedule: HallGearSchedule;
  onDelete: () => void;
}

/**
 * Pressing the hours opens the schedule in the form, whereas the cross beside a host sends the
 * removal straight away, without the form.
 */
function ScheduleRow({ vm, schedule, onDelete }: ScheduleRowProps) {
  const { saving } = vm;
  const hours = scheduleWindowText(schedule);
  const type = gearTypeNames[schedule.gear_type];
  return (
    <li>
      <button type="button" disabled={saving} onClick={() => vm.open(schedule)}>
        <span
          className={`zr-hall-schedules-type is-${schedule.gear_type}`}
          role="img"
          aria-label={`排档类型：${type}`}
        >
          {type}
        </span>
        <strong>{hours}</strong>
      </button>
      {[0, 1].map((place) => {
        // Two places are drawn whatever the length of the list: with one host, place 1 is
        // undefined and appears as a free seat.
        const uid = schedule.host_uids[place];
        if (!uid) {
          return (
            <span key={place} className="zr-hall-schedules-host is-free">
              <Icon name="user" size={16} />
            </span>
          );
        }
        const name = vm.nameOf(uid);
        return (
          <span key={place} className="zr-hall-schedules-host">
            <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />
            <button
              type="button"
              aria-label={`移除主持人 ${name}`}
              disabled={saving}
              onClick={() => void vm.removeHost(schedule, uid)}
            >
              <Icon name="close" size={10} />
            </button>
            <small title={name}>{name}</small>
          </span>
        );
      })}
      <IconButton icon="trash" small label={`删除固定排档 ${hours}`} disabled={saving} onClick={onDelete} />
    </li>
  );
}
