/*
 * One modal lets a member pick a type, write a report about it and look through what was reported.
 * HallReportPanel mounts the inner panel for an opening; ReportPanel holds the state, loads types
 * and members, and checks the parent's runtimeContext before a draft gets its hour. The draft goes
 * out through a ReportSubmissionController, and its failures decide what comes next: a retry with
 * the same content, a fresh look at the types, or a new hour. While an outcome is unknown, the
 * draft is locked and the panel can't be closed by its user.
 */
import { Button, Tooltip } from 'antd';
import { useEffect, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { toast } from '../../../base/Components/Look/toast';
import { leaving, useUnsent } from '../../../base/Service/unsent';
import { useReading } from '../../../base/Service/useReading';
import { ZRApp } from '../../../base/Service/ZRApp';
import { formatBeijingTimeRange } from '../../../base/Utils/beijingTime';
import { useBusy } from '../../../base/Utils/useBusy';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import { type HallGroupMember, loadHallGroupMembers } from '../../core/groupMembers';
import { HallErrorCode } from '../../core/records/common';
import type { HallReportSubmissionContext } from '../../core/records/reports';
import type { HallCycleRuntimeContext, HallSegment } from '../../core/records/runtime';
import type { HallStatisticType } from '../../core/records/settings';
import { awayRemainingMs } from '../../core/runtime/away';
import { pickHallBinding } from '../../core/runtime/bindings';
import { isReportableStatisticType, sortBySortOrder } from '../../core/statisticTypes';
import { HallModal } from '../../core/views/HallModal';
import { type GovernedReport, isRevoking, ReportRecords } from '../records/ReportRecords';
import { ReportSubmissionController } from '../submit/ReportSubmissionController';
import { ReportDraftForm } from './ReportDraftForm';
import { ReportMemberModal } from './ReportMemberModal';
import './choices.css';
import './reportPanel.css';

/**
 * A draft is a view as well, but no caller can open the panel in it: it is reached from the entry
 * view, where a type is chosen.
 */
export type ReportView = 'entry' | 'records';

export interface HallReportPanelProps {
  visible: boolean;
  groupNo: string;
  repository: HallApiClient;
  /** May see everybody's reports. */
  canManage: boolean;
  runtimeContext?: HallCycleRuntimeContext | null;
  /**
   * Goes with the server's time in the context into hasEnded, which tells whether the hour is
   * over.
   */
  runtimeContextReceivedAt?: number;
  runtimeContextResolved: boolean;
  runtimeContextError: string;
  initialView: ReportView;
  /**
   * Its promise may reject; both places here that call it swallow that.
   */
  onReloadRuntimeContext: () => Promise<unknown>;
  /** A report was sent, or something was done about one. */
  onReported: () => void;
  onClose: () => void;
}

/** Reports of one group: writing one, and what was reported. Each opening starts afresh. */
export function HallReportPanel({ visible, ...props }: HallReportPanelProps) {
  const uid = ZRApp.loginInfo.activeUID;
  // Another group, account or initial view makes another key, and the inner panel is thrown away
  // with its draft and controller.
  const key = JSON.stringify([props.groupNo, uid, props.initialView]);
  return visible && <ReportPanel key={key} uid={uid} {...props} />;
}

/** The hour that a draft is about, and what its writer may do in it. */
interface ReportedHour {
  submission: HallReportSubmissionContext;
  /**
   * Stays empty when nothing is bound as serving; the draft then begins all the same, but names no
   * hour.
   */
  segment?: HallSegment | null;
}

/** A window that was hidden, or that a slow line keeps waiting, may still know the hour before. */
const hasEnded = (
  { planned_end_at }: HallSegment,
  { server_time }: HallCycleRuntimeContext,
  receivedAt?: number,
) => awayRemainingMs(planned_end_at, server_time, receivedAt) <= 0;

/** The chosen type changed while the draft was written. */
interface Recovery {
  text: string;
  /**
   * Either action blocks sending until it is done. Without one, the notice merely asks for another
   * look, and the draft can be sent again.
   */
  action?: 'reload' | 'reselect';
}

const LOCKED = '上次提交结果暂时无法确认，草稿已锁定。请保持当前内容并点击“重试确认”。';

function ReportPanel(props: Omit<HallReportPanelProps, 'visible'> & { uid: string }) {
  const { groupNo, uid, repository, canManage, runtimeContext, onReported, onClose } = props;
  const { runtimeContextResolved: resolved, runtimeContextError: contextError } = props;
  const [view, setView] = useState<ReportView | 'draft'>(props.initialView);
  const [types, setTypes] = useState<HallStatisticType[]>([]);
  const typesReading = useReading();
  const [chosen, setChosen] = useState<HallStatisticType>();
  const [recovery, setRecovery] = useState<Recovery>();
  const [target, setTarget] = useState<GovernedReport>();
  // Starts with the writer himself. Without a known account it is empty, and submit refuses a
  // draft without members.
  const [members, setMembers] = useState(uid ? [uid] : []);
  const [isChoosing, setIsChoosing] = useState(false);
  const [groupMembers, setGroupMembers] = useState<HallGroupMember[]>([]);
  const membersReading = useReading();
  // True while it is unknown whether the last sending arrived. Members, form and closing are held
  // fast, since the retry has to ask about the same content.
  const [locked, setLocked] = useState(false);
  /** A draft stays with the hour in which it was begun, also when it is sent a little later. */
  const [begun, setBegun] = useState<ReportedHour>();
  const [saving, run] = useBusy();
  const [leave] = useState(leaving);
  const [controller] = useState(() => new ReportSubmissionController());
  // Runs when the panel goes, and also if the group or repository changes under it. A clean-up
  // can't wait, so the promise is let go.
  useEffect(() => () => void controller.dispose(groupNo, repository), [controller, groupNo, repository]);

  const submission = runtimeContext?.report_submission;
  const isFeed = !!submission?.available;
  // Another schema still lets the types be looked at, but the entry view shows a notice and blocks
  // the start.
  const isOutdated = isFeed && submission.schema_version !== 2;
  // A draft gets its hour when all of this holds together. The token is part of it because submit
  // sends it along, and a blank one counts as missing.
  const takesReports =
    resolved &&
    !contextError &&
    isFeed &&
    !isOutdated &&
    submission.write_available &&
    submission.hall_running &&
    !!submission.report_runtime_token?.trim();
  // Set while drawing, so the draft has its hour before it is shown. The check of begun ends the
  // loop and also holds the hour: a draft begun in the hour from 20:00 to 21:00 keeps that segment
  // and token when a context for 21:00 comes in.
  if (runtimeContext && view === 'draft' && !begun && takesReports) {
    const segment = pickHallBinding(runtimeContext, 'serving')?.segment;
    // With a planned end of 21:00, a draft opened at 21:05 by a stale context has no time left, so
    // begun stays unset and the form shows that it isn't ready. Without a segment there is no end
    // to check, and the draft begins.
    const isOver = segment && hasEnded(segment, runtimeContext, props.runtimeContextReceivedAt);
    // Then the running hour is on its way.
    if (!isOver) setBegun({ submission, segment });
  }
  // The hour of the draft decides this, and the current context just until there is one, so the
  // right to report for others doesn't change halfway through.
  const forOthers = !!(begun?.submission ?? submission)?.can_create_for_members;
  // Where the service tells of reports itself, its word counts; canManage is the fallback for one
  // that doesn't.
  const seesAll = isFeed ? submission.can_view_all : canManage;
  // What a reload no longer lists stays chosen as it was.
  const type = types.find(({ type_id }) => type_id === chosen?.type_id) ?? chosen;
  const ready = !!begun && !recovery?.action && !!type;
  // Whoever may report for himself alone by now still sees whom his draft names.
  const choosesMembers = forOthers || members.some((member) => member !== uid);
  // The form itself may be empty, since a report without a number counts as 1.
  useUnsent(view === 'draft' && (locked || members.join() !== uid));

  /** Resolves with the types, or with nothing when they couldn't be read. */
  const loadTypes = async (keep = false): Promise<HallStatisticType[] | undefined> => {
    // Filled in by the callback below, so it stays undefined when the reading failed or was
    // dropped. That is different from an empty list, which means that no type can be reported.
    let found: HallStatisticType[] | undefined;
    await typesReading.run(
      () => repository.getSettings(groupNo),
      ({ report }) => {
        // Types that can't be reported are left out here, so a type that loses this looks to
        // recover like one that was deleted.
        found = sortBySortOrder((report?.statistic_types ?? []).filter(isReportableStatisticType));
        setTypes(found);
      },
      hallRequestErrorText,
    );
    // A failed reading empties the list, except for recover, whose draft still needs the old
    // types.
    if (!found && !keep) setTypes([]);
    return found;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each opening
  useEffect(() => void loadTypes(), []);

  const loadMembers = () =>
    void membersReading.run(() => loadHallGroupMembers(groupNo), setGroupMembers, hallRequestErrorText);
  // The old form doesn't always name its members.
  const needsNames = resolved && !isFeed && view === 'records';
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when names are first needed
  useEffect(() => {
    // Names that were already read, for example for the choice of members, aren't read again.
    if (needsNames && !groupMembers.length) loadMembers();
  }, [needsNames]);
  // The name from the group comes first, then one's own login name or 我. Somebody unknown is shown
  // by uid, so 'u7' stays 'u7'.
  const nameOf = (member: string) =>
    groupMembers.find((one) => one.uid === member)?.name ||
    (member === uid ? ZRApp.loginInfo.name || '我' : member);

  // Called when the service refuses the type of a draft, and again by the button of the notice
  // when the reading itself failed. It compares the draft's type with what the service now lists;
  // the form stays mounted, and the notice says how to go on.
  const recover = async () => {
    if (!type) return;
    const found = await loadTypes(true);
    // type is still the one from before the reading, since this function keeps the values of the
    // drawing in which it was made. That is why old and new can be compared below.
    const next = found?.find(({ type_id }) => type_id === type.type_id);
    const tell = (text: string, action?: Recovery['action']) => {
      setRecovery({ text, action });
      toast.warning(text);
    };
    if (!found) {
      // Without an error the panel has gone meanwhile.
      if (typesReading.error) {
        tell('报备统计项已变化，但最新配置加载失败；草稿已保留，请重新加载统计配置', 'reload');
      }
    } else if (!next) {
      // The list no longer holds this type, and chosen may be an older copy of it. Storing the
      // latest known one keeps title and form as they were.
      setChosen(type);
      tell('当前报备统计项已停用或删除；草稿已保留，请返回选择其他统计项', 'reselect');
    } else if (next.method !== type.method || next.collect_screenshot !== type.collect_screenshot) {
      // No action is needed here or in the last case: the new type is already in the list, so the
      // next sending takes its version and method.
      tell('报备统计方式或截图规则已更新；草稿已保留，请重新核对后再提交');
    } else {
      tell('报备统计项已更新到最新版本；草稿已保留，请重新核对后再提交');
    }
  };

  const submit = ({ value, localImageFiles }: { value: string; localImageFiles: File[] }) => {
    // A locked draft passes even when it isn't ready, since sending it again is the way to learn
    // what became of it.
    if (!ready && !locked) return toast.warning('报备服务尚未就绪，请刷新后重试');
    if (!type || !isReportableStatisticType(type)) return toast.warning('请选择有效的报备统计项');
    if (!members.length) return toast.warning(forOthers ? '请至少选择 1 位报备成员' : '当前账号信息尚未加载');
    // Type, version and method go along as the writer saw them. The token is that of the hour in
    // which the draft was begun, not that of the newest context.
    const draft = {
      hallId: groupNo,
      selectedMemberUIDs: members,
      statisticTypeID: type.type_id,
      statisticTypeVersion: type.version,
      statisticMethod: type.method,
      collectScreenshot: type.collect_screenshot,
      value,
      localImageFiles,
      reportRuntimeToken: begun?.submission.report_runtime_token.trim() ?? '',
    };
    void run(
      () => controller.submit(draft, repository),
      () => {
        toast.success('报备成功');
        onReported();
        onClose();
      },
      (failure) => {
        const { status, code, msg } = HallApiError.from(failure);
        // Asked anew after each failure: a retry that fails with a clear answer unlocks the draft,
        // and one that stays unclear keeps it locked.
        setLocked(controller.outcomeUnknown);
        // The order matters. An unknown outcome comes before any code, as a report that may have
        // arrived mustn't be changed. The type conflict comes before the bare 409, so a conflict
        // with that status leads to recover and not to a new hour.
        if (controller.outcomeUnknown) {
          toast.warning('提交结果暂时无法确认，草稿已锁定；请保持当前内容并点击“重试确认”');
        } else if (code === HallErrorCode.statisticTypeConflict) {
          void recover();
        } else if (status === 409) {
          // The hour is cleared once the reload has worked; the next drawing then takes hour and
          // token from the new context, if that takes reports. After a failed reload the old hour
          // stays, and so does the draft.
          toast.warning('Hall 运行状态已变化，草稿已保留，请重试');
          // Its hour takes no more reports: the running one is next.
          props.onReloadRuntimeContext().then(
            () => setBegun(undefined),
            () => {},
          );
        } else {
          toast.error(msg || '报备提交失败，草稿已保留');
        }
      },
    );
  };

  // Offered when the type is gone. The form leaves the screen and loses its content, while the
  // chosen members stay for the next draft. The controller is used again, as it is made once for
  // an opening.
  const leaveDraft = () => {
    void controller.dispose(groupNo, repository);
    setChosen(undefined);
    setRecovery(undefined);
    setLocked(false);
    setBegun(undefined);
    setView('entry');
  };
  const close = () => {
    // A locked draft refuses with a hint, and a request under way makes this do nothing. Otherwise
    // the step is handed to leave: back to the records while a report is being revoked, out of the
    // panel in any other case.
    if (locked) toast.warning('请先点击“重试确认”核对上次报备结果');
    else if (saving) return;
    else void leave(() => (isRevoking(target) ? setTarget(undefined) : onClose()));
  };
  const startReport = () => {
    setTarget(undefined);
    setView('entry');
  };

  const revoking = isRevoking(target);
  // The button is missing while the context isn't resolved, and where the service has reports but
  // takes no writes. A service without them keeps the button, and the draft itself then says that
  // it isn't ready.
  const mayStart = view === 'records' && !revoking && resolved && !(isFeed && !submission.write_available);
  const titles = { entry: '报备', draft: type?.name || '报备', records: seesAll ? '所有报备' : '我的报备' };
  return (
    <HallModal
      title={revoking ? '撤销报备' : titles[view]}
      className="zr-hall-report-panel"
      closable={view !== 'entry' && !revoking}
      busy={saving}
      onClose={close}
      footer={
        mayStart && (
          <Button type="primary" disabled={saving} onClick={startReport}>
            发起报备
          </Button>
        )
      }
    >
      {view === 'entry' && (
        <EntryView
          {...{ resolved, contextError, types, saving, isOutdated }}
          reading={typesReading}
          selectedID={type?.type_id ?? ''}
          onReloadContext={() => props.onReloadRuntimeContext().catch(() => {})}
          onReloadTypes={() => void loadTypes()}
          onSelect={(id) => {
            setChosen(types.find(({ type_id }) => type_id === id));
            setRecovery(undefined);
          }}
          onStart={() => setView('draft')}
        />
      )}
      {view === 'draft' && (
        <>
          {recovery && (
            <Notice text={recovery.text}>
              {recovery.action === 'reload' && (
                <Button size="small" disabled={saving || typesReading.loading} onClick={() => void recover()}>
                  {typesReading.loading ? '加载中…' : '重新加载统计配置'}
                </Button>
              )}
              {recovery.action === 'reselect' && (
                <Button size="small" disabled={saving} onClick={leaveDraft}>
                  返回报备类型（将清空草稿）
                </Button>
              )}
            </Notice>
          )}
          {locked && <Notice text={LOCKED} isLock />}
          {!locked && !ready && <Notice text="报备服务尚未就绪或 Hall 当前不可报备，草稿仍会保留" />}
          {begun?.segment && <HourField segment={begun.segment} />}
          {choosesMembers && (
            <MemberField
              names={members.map(nameOf)}
              disabled={saving || locked}
              onChoose={() => {
                setIsChoosing(true);
                // Read when the list is first opened. An attempt that failed left it empty, so
                // opening it again tries once more; a reading under way isn't started twice.
                if (!groupMembers.length && !membersReading.loading) loadMembers();
              }}
            />
          )}
          <ReportDraftForm
            key={type?.type_id}
            disabled={saving}
            locked={locked}
            method={type?.method}
            collectScreenshot={type?.collect_screenshot ?? false}
            submitDisabled={(!ready && !locked) || !!recovery?.action || (!locked && !members.length)}
            submitLabel={saving ? '处理中…' : locked ? '重试确认' : '确定'}
            onFilesChange={(files) => void controller.releaseFilesNotIn(groupNo, files, repository)}
            onSubmit={submit}
          />
          {choosesMembers && isChoosing && (
            <ReportMemberModal
              members={groupMembers}
              selected={members}
              nameOf={nameOf}
              reading={membersReading}
              saving={saving}
              onReload={loadMembers}
              onCancel={() => setIsChoosing(false)}
              onConfirm={(uids) => {
                setMembers(uids);
                setIsChoosing(false);
              }}
            />
          )}
        </>
      )}
      {view === 'records' && (
        <ReportRecords
          {...{ groupNo, repository, types, nameOf, target, saving, run, isFeed, seesAll }}
          unready={resolved ? '' : contextError || '报备能力尚未加载，请稍后重试'}
          onTarget={setTarget}
          onChanged={onReported}
        />
      )}
    </HallModal>
  );
}

interface EntryViewProps {
  resolved: boolean;
  contextError: string;
  types: HallStatisticType[];
  reading: { loading: boolean; error: string };
  selectedID: string;
  saving: boolean;
  isOutdated: boolean;
  onReloadContext: () => void;
  onReloadTypes: () => void;
  onSelect: (typeID: string) => void;
  onStart: () => void;
}

/**
 * The steps are asked in order: the context, the types, then whether there are any. An early
 * return shows the first one that is missing, and its retry reloads just that one. A context error
 * counts here only before the context is resolved; after that, it is the draft that can't begin.
 */
function EntryView(props: EntryViewProps) {
  const { resolved, contextError, types, reading, selectedID, saving, isOutdated } = props;
  if (!resolved) {
    if (!contextError) return <Loading />;
    return <Failed message={contextError} retryText="重新加载" onRetry={props.onReloadContext} />;
  }
  if (reading.loading) return <Loading />;
  if (reading.error) {
    return <Failed message={reading.error} retryText="重新加载" onRetry={props.onReloadTypes} />;
  }
  if (!types.length) return <p className="zr-hall-report-none">当前群聊尚未配置可用的报备统计项</p>;
  return (
    <>
      {isOutdated && <Notice text="当前服务端报备协议版本过旧，暂不支持新版统计项报备" />}
      <ReportStatisticTypeOptions
        options={types}
        selectedID={selectedID}
        disabled={saving}
        onSelect={props.onSelect}
      />
      <Button
        type="primary"
        className="zr-hall-report-submit"
        disabled={saving || !selectedID || isOutdated}
        onClick={props.onStart}
      >
        一键报备
      </Button>
    </>
  );
}

interface ReportStatisticTypeOptionsProps {
  options: HallStatisticType[];
  selectedID: string;
  disabled?: boolean;
  onSelect: (typeID: string) => void;
}

/**
 * Holds no choice of its own: the parent passes selectedID, with "" for none, and gets the id of
 * the pressed button back. Pressing the chosen type again sends the same id and doesn't take the
 * choice back.
 */
export function ReportStatisticTypeOptions(props: ReportStatisticTypeOptionsProps) {
  const { options, selectedID, disabled = false, onSelect } = props;
  return (
    <fieldset
      className={selectedID ? 'zr-hall-report-choices has-selection' : 'zr-hall-report-choices'}
      aria-label="报备统计项"
    >
      {options.map(({ type_id, name }) => (
        <Button
          key={type_id}
          title={name}
          aria-pressed={type_id === selectedID}
          disabled={disabled}
          onClick={() => onSelect(type_id)}
        >
          {name}
        </Button>
      ))}
    </fieldset>
  );
}

/**
 * The role of status lets a screen reader tell of the text when it changes, without moving the
 * focus away from the form.
 */
function Notice({ text, isLock, children }: { text: string; isLock?: boolean; children?: React.ReactNode }) {
  return (
    <div className="zr-hall-report-notice" role="status">
      <Icon name={isLock ? 'lock' : 'alert'} size={16} />
      <span>
        {text}
        {children && <span>{children}</span>}
      </span>
    </div>
  );
}

/**
 * Gets the segment of the begun draft, so the writer sees the hour that the report counts for,
 * also when the next one is already running.
 */
function HourField({ segment: { planned_start_at, planned_end_at } }: { segment: HallSegment }) {
  return (
    <p className="zr-hall-report-hour">
      计入 {formatBeijingTimeRange(planned_start_at, planned_end_at)} 这一档
    </p>
  );
}

const NAMES_SHOWN = 3;

interface MemberFieldProps {
  names: string[];
  disabled: boolean;
  onChoose: () => void;
}

function MemberField({ names, disabled, onChoose }: MemberFieldProps) {
  // Three names are written out in full. With four, the first three are followed by 等 4 人, which
  // counts everybody and not just those left out.
  const more = names.length > NAMES_SHOWN ? ` 等 ${names.length} 人` : '';
  const chosen = names.length ? `${names.slice(0, NAMES_SHOWN).join('、')}${more}` : '请选择成员';
  return (
    <div className="zr-hall-report-members">
      <span>
        报备成员
        <Tooltip
          trigger={['hover', 'focus']}
          styles={{ root: { maxWidth: 280 } }}
          title={
            <>
              <strong>数据归属成员</strong>
              <p>所填数值将分别计入每位已选成员，不代表谁提交了报备。</p>
              <p>例如选择 3 人并填写“收光 1”，3 人各增加 1，群汇总通常增加 3；提交人会另外记录。</p>
              <p>群主或管理员可以替多人报备，普通成员只能报备自己。</p>
            </>
          }
        >
          <button type="button" aria-label="报备成员说明">
            <Icon name="help" size={14} />
          </button>
        </Tooltip>
      </span>
      <button type="button" aria-label={`报备成员：${chosen}`} disabled={disabled} onClick={onChoose}>
        <span>{chosen}</span>
        <Icon name="right" size={16} />
      </button>
    </div>
  );
}
