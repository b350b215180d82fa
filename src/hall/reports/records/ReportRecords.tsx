/*
 * Shows a group's reports and carries out what may be done about them: revoking, correcting and
 * returning. A view model, made once per mount, reads either the combined feed or the old reports,
 * and both are turned into the same kind of row for the list. A row's action either writes at once
 * or sets the target held by the parent, which opens the matching form. Writes share one path that
 * closes the form and reloads on success, and reports failures.
 */
import { Select } from 'antd';
import { useEffect, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { wholeNumber, wholeNumberField } from '../../../base/Utils/typedNumber';
import type { RunBusy } from '../../../base/Utils/useBusy';
import { useRedraw } from '../../../base/Utils/useRedraw';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import type { LegacyReport, ReportSubmission } from '../../core/records/reports';
import type { HallStatisticType } from '../../core/records/settings';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import { untilAnswered } from '../../core/untilAnswered';
import { ReportRecordList } from './ReportRecordList';
import { type ReportRecordSource, ReportRecordsVM } from './ReportRecordsVM';
import { ReasonButtons, ReportReason, ReportRevokeForm } from './ReportRevokeForm';
import {
  oldReportRow,
  oldReportTypes,
  oldTypeLabel,
  type ReportRecordAction,
  reportStatuses,
  reportTime,
  reportValueText,
  statusLabel,
  submissionRow,
} from './rows';

/** What is about to be revoked or corrected. */
export type GovernedReport =
  { form: 'new'; report: ReportSubmission } | { form: 'old'; report: LegacyReport; correct: boolean };

/**
 * True for both kinds of revocation but not for a correction. Behind a revocation form the list is
 * hidden yet stays mounted, while a correction is drawn below the visible list.
 */
export const isRevoking = (target?: GovernedReport) => !!target && !(target.form === 'old' && target.correct);

interface ReportRecordsProps extends ReportRecordSource {
  groupNo: string;
  repository: HallApiClient;
  /**
   * In the type filter their ids get the prefix statistic: and the old kinds the prefix legacy:,
   * so that equal ids from the two sources stay apart.
   */
  types: HallStatisticType[];
  nameOf: (uid: string) => string;
  target?: GovernedReport;
  onTarget: (target?: GovernedReport) => void;
  saving: boolean;
  run: RunBusy;
  /** Something was revoked, corrected or returned from. */
  onChanged: () => void;
}

/** What was reported, and what may still be done about it. */
export function ReportRecords(props: ReportRecordsProps) {
  const { groupNo, repository, types, nameOf, target, onTarget, saving, run, onChanged } = props;
  const { unready, isFeed, seesAll } = props;
  // The initializer runs once, so a later change of groupNo or repository doesn't reach the view
  // model; for another group the component has to be mounted anew.
  const [vm] = useState(() => new ReportRecordsVM(groupNo, repository));
  useRedraw(vm.subscribe);
  useEffect(() => () => vm.didUnMount(), [vm]);
  // Depends on the three values and not on an object built from them, which would be new on each
  // drawing and start the reading again.
  useEffect(() => vm.show({ unready, isFeed, seesAll }), [vm, unready, isFeed, seesAll]);
  // Lives here and not in the form, so it outlasts closing and reopening the form.
  const revocation = useRef<HallRequestAttempt>(undefined);

  // The shared path for writes. The send function receives its request id from untilAnswered,
  // which is handed one only by the revocation of a new submission. On failure the target is left
  // set, so an open form stays with what was typed.
  const write = (send: (requestId: string) => Promise<unknown>, done: string, requestId?: string) =>
    void run(
      () => untilAnswered(send, requestId),
      () => {
        toast.success(done);
        // Closes the form, which brings the list back, before the list is read again and the
        // parent is told.
        onTarget(undefined);
        vm.reload();
        onChanged();
      },
      (failure) => {
        toast.error(hallRequestErrorText(failure));
        const { status, isOutcomeOpen } = HallApiError.from(failure);
        // Somebody else was quicker, or it is done and only the answer was lost: the row would be refused from now on.
        if (isOutcomeOpen || [403, 404, 409].includes(status)) vm.reload();
      },
    );

  // Takes the report first and the action name second, so the row builder can turn a list of names
  // into buttons. A name other than the three below gives undefined. Returning writes at once,
  // while the other two open a form.
  const actOnOld =
    (report: LegacyReport) =>
    (action: string): ReportRecordAction | undefined => {
      const { report_id, version } = report;
      const back = (id: string) => repository.returnReport(groupNo, report_id, version, id);
      const actions: Record<string, ReportRecordAction> = {
        return: { label: '返场', onClick: () => write(back, '已返场') },
        correct: { label: '更正', onClick: () => onTarget({ form: 'old', report, correct: true }) },
        revoke: { label: '撤销', onClick: () => onTarget({ form: 'old', report, correct: false }) },
      };
      return actions[action];
    };
  const rows = isFeed
    ? vm.feed.flatMap((item) => {
        const { record_id: id, sort_at: time, submission, legacy } = item;
        if (item.source === 'legacy') {
          if (!legacy) return [];
          // The first type that isn't empty wins, with the one on the feed item ahead of those on
          // the report itself.
          const type =
            item.legacy_report_type || legacy.legacy_report_type || legacy.report_type || 'unknown';
          // Here an empty list on the item counts as an answer and leaves the row without actions;
          // the report's own list is used only when the item has none at all.
          const available = item.available_actions ?? legacy.available_actions;
          return oldReportRow(legacy, { id, time, type, available }, nameOf, actOnOld(legacy));
        }
        if (!submission) return [];
        const revoke = () => onTarget({ form: 'new', report: submission });
        return submissionRow(item, submission, { types, nameOf }, () => ({ label: '撤销', onClick: revoke }));
      })
    : vm.old.map((report) => {
        const { report_id: id, reported_at: time, report_type: type, status } = report;
        // Old reports outside the feed get their actions from the rights and the status: a viewer
        // of everything may correct and revoke what isn't cancelled, and others get nothing.
        // Returning is offered in the feed alone.
        const available = seesAll && status !== 'cancelled' ? ['correct', 'revoke'] : [];
        return oldReportRow(report, { id, time, type, available }, nameOf, actOnOld(report));
      });

  // Shared by both forms; clearing the target is what closes them.
  const governing = { saving, onCancel: () => onTarget(undefined) };
  return (
    <>
      <div className="zr-hall-records-view zr-hall-modal-list" hidden={isRevoking(target)}>
        <ReportRecordList
          records={rows}
          types={[
            ...types.map(({ type_id, name }) => ({ id: `statistic:${type_id}`, name })),
            ...Object.entries(oldReportTypes).map(([type, name]) => ({
              id: `legacy:${type}`,
              name: `${name}（离场）`,
            })),
          ]}
          groupNo={groupNo}
          repository={repository}
          canViewAll={seesAll}
          loading={vm.loading}
          saving={saving}
          error={vm.reading.error}
          hasMore={vm.hasMore}
          keyword={vm.keyword}
          typeID={vm.typeID}
          onKeywordChange={(keyword) => vm.search(keyword)}
          onTypeChange={(typeID) => vm.chooseType(typeID)}
          legacyFilters={isFeed ? undefined : <OldFilters vm={vm} disabled={saving || vm.loading} />}
          onReload={vm.reload}
          onLoadMore={vm.loadMore}
        />
      </div>
      {target?.form === 'new' && (
        <RevokeSubmission
          {...governing}
          report={target.report}
          onRevoke={(reason) => {
            // Report, version and reason together identify the attempt. The NUL character between
            // them keeps the parts apart: 1 and 23 would otherwise read the same as 12 and 3. A
            // different reason therefore makes a different attempt.
            const { report_id, version } = target.report;
            // Sent again unchanged, even from a form opened anew, it is the same revocation.
            revocation.current = attemptFor(revocation.current, [report_id, version, reason].join('\0'));
            write(
              (id) => repository.revokeReportSubmission(groupNo, report_id, version, reason, id),
              // A member can't take back what was paid.
              seesAll ? '报备已撤销；相关福利若已计算，需在财务中心重新计算' : '报备已撤销',
              revocation.current.requestId,
            );
          }}
        />
      )}
      {target?.form === 'old' && (
        <GovernOldReport
          key={`${target.report.report_id}|${target.correct}`}
          {...governing}
          report={target.report}
          correct={target.correct}
          onRevoke={(reason) => {
            // The form's key is made of the report id and the correct flag, so another report, or
            // a switch between revoking and correcting, starts with fresh fields.
            const { report_id, version } = target.report;
            write((id) => repository.revokeReport(groupNo, report_id, version, reason, id), '报备已撤销');
          }}
          onCorrect={(correction) => {
            const { report_id, version } = target.report;
            // Carries the version the user was looking at along with the correction.
            const change = { ...correction, reportVersion: version };
            write((id) => repository.correctReport(groupNo, report_id, change, id), '报备已更正');
          }}
        />
      )}
    </>
  );
}

/**
 * Stands in for search and type filter when the old reports are shown outside the feed. It is also
 * disabled while they load.
 */
function OldFilters({ vm, disabled }: { vm: ReportRecordsVM; disabled: boolean }) {
  const options = (all: string, labels: Record<string, string>) => [
    { value: '', label: all },
    ...Object.entries(labels).map(([value, label]) => ({ value, label })),
  ];
  return (
    <>
      <Select
        aria-label="报备状态"
        value={vm.status}
        disabled={disabled}
        options={options('全部状态', reportStatuses)}
        onChange={(status) => vm.filterOld({ status })}
      />
      <Select
        aria-label="报备类型"
        value={vm.oldType}
        disabled={disabled}
        options={options('全部类型', oldReportTypes)}
        onChange={(oldType) => vm.filterOld({ oldType })}
      />
    </>
  );
}

interface Governing {
  saving: boolean;
  onCancel: () => void;
}

interface RevokeSubmissionProps extends Governing {
  report: ReportSubmission;
  onRevoke: (reason: string) => void;
}

function RevokeSubmission({ report, onRevoke, saving, onCancel }: RevokeSubmissionProps) {
  const [reason, setReason] = useState('');
  // The cancel button goes through this guard, which counts the form as unsent once a reason was
  // typed.
  const leave = useLeave(reason !== '', onCancel);
  return (
    <ReportRevokeForm
      saving={saving}
      onCancel={leave}
      summary={`${report.statistic_name}${reportValueText(report) ?? ''}·${report.member_uids.length}`}
      time={reportTime(report.created_at)}
      status={statusLabel(report.status)}
      reason={reason}
      onReasonChange={setReason}
      onConfirm={() => onRevoke(reason.trim())}
    />
  );
}

interface GovernOldReportProps extends Governing {
  report: LegacyReport;
  correct: boolean;
  onRevoke: (reason: string) => void;
  onCorrect: (correction: { reportType: string; reportCount: number; reason: string }) => void;
}

/**
 * Upper limit for a corrected count, used by both the input field and the clamping.
 */
const MOST_TIMES = 100;

/**
 * One component for two forms: revoking asks for a reason, correcting also for type and count. The
 * hooks stand before the early return because React needs them to run in the same order on each
 * drawing.
 */
function GovernOldReport({ report, correct, onRevoke, onCorrect, ...props }: GovernOldReportProps) {
  const [reason, setReason] = useState('');
  const [reportType, setType] = useState(report.report_type);
  // Kept as text while typing, so the field can be empty for a moment; the number is derived from
  // it further down.
  const [count, setCount] = useState(String(report.report_count));
  const leave = useLeave(useChanged([reason, reportType, count]), props.onCancel);
  // Replaces the plain onCancel, so that both forms leave through the guard against losing
  // changes.
  const rest = { ...props, onCancel: leave };
  if (!correct) {
    return (
      <ReportRevokeForm
        {...rest}
        summary={`${oldTypeLabel(report.report_type)}·${report.report_count}`}
        time={reportTime(report.reported_at)}
        status={statusLabel(report.status)}
        reason={reason}
        onReasonChange={setReason}
        onConfirm={() => onRevoke(reason.trim())}
      />
    );
  }
  // Clamped to 1 through 100: a typed 250 becomes 100 and 0 becomes 1. Leaving the field writes
  // the result back, and confirming sends this number and not the raw text, so both agree.
  const reportCount = Math.min(Math.max(1, wholeNumber(count)), MOST_TIMES);
  return (
    <section className="zr-hall-report-correct" aria-label="更正报备">
      <strong>更正报备</strong>
      <div>
        <Select
          autoFocus
          aria-label="更正后的类型"
          value={reportType}
          disabled={rest.saving}
          options={Object.entries(oldReportTypes).map(([value, label]) => ({ value, label }))}
          onChange={setType}
        />
        <span className="zr-hall-report-input">
          <input
            {...wholeNumberField(1, MOST_TIMES, setCount)}
            aria-label="更正后的次数"
            value={count}
            disabled={rest.saving}
            onBlur={() => setCount(String(reportCount))}
          />
        </span>
      </div>
      <ReportReason
        label="更正原因"
        placeholder="请填写更正原因"
        reason={reason}
        saving={rest.saving}
        onReasonChange={setReason}
      />
      <ReasonButtons
        {...rest}
        reason={reason}
        onConfirm={() => onCorrect({ reportType, reportCount, reason: reason.trim() })}
      />
    </section>
  );
}
