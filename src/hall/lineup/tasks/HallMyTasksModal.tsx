/*
 * Shows the user's task totals and progress records in a group, and lets them pass a value or
 * remove a record. One read fills both the totals and the first page of records; scrolling near
 * the end appends further pages. Each successful write, and each conflict, reloads everything from
 * the first page, because totals, version and cursors belong together. Both writes share one busy
 * state, and each keeps its own request attempt for a retry.
 */
import { Button } from 'antd';
import { type UIEvent, useCallback, useEffect, useRef, useState } from 'react';
import { ConfirmDialog } from '../../../base/Components/Look/ConfirmDialog';
import { Capsules, Empty, Failed, Loading } from '../../../base/Components/Look/States';
import { toast } from '../../../base/Components/Look/toast';
import { useLeave } from '../../../base/Service/unsent';
import { useReading } from '../../../base/Service/useReading';
import { formatBeijingSeconds } from '../../../base/Utils/beijingTime';
import { formatHundredths, parseHundredths } from '../../../base/Utils/hundredths';
import { useBusy } from '../../../base/Utils/useBusy';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import type { HallMyTasks, HallTaskProgressRecord } from '../../core/records/runtime';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import { untilAnswered } from '../../core/untilAnswered';
import { HallModal } from '../../core/views/HallModal';
import { formatTaskValueDisplay } from './helpTasks';
import { firstPage, type RecordPages, withPage } from './RecordPages';
import { TaskValueInput } from './TaskValueInput';
import './tasks.css';

interface HallMyTasksModalProps {
  visible: boolean;
  groupNo: string;
  repository: HallApiClient;
  load: () => Promise<HallMyTasks>;
  onClose: () => void;
}

/** The user's own tasks in a group, and what was done for them. Each opening starts afresh. */
export function HallMyTasksModal({ visible, ...props }: HallMyTasksModalProps) {
  // Hiding unmounts the inner component; a new group number remounts it through the key. Input,
  // pages and request attempts therefore never carry over to another group.
  return visible && <MyTasks key={props.groupNo} {...props} />;
}

const figures = [
  ['remaining_total', '剩余任务'],
  ['today_total', '今日累计'],
  ['week_total', '周累计'],
] as const;
/**
 * Distance from the bottom of the list, in pixels, below which the next page is asked for.
 */
const NEAR_END_PX = 80;

function MyTasks(props: Omit<HallMyTasksModalProps, 'visible'>) {
  const { groupNo, repository, onClose } = props;
  const [tasks, setTasks] = useState<HallMyTasks>();
  const [pages, setPages] = useState<RecordPages>();
  const [input, setInput] = useState('');
  const [asked, setAsked] = useState<HallTaskProgressRecord>();
  const [busy, run] = useBusy();
  // The last attempt at each write, held in refs because changing it needn't draw anything. It
  // outlives a failed try, so that confirming the same thing again can go out as the same request.
  const passing = useRef<HallRequestAttempt>(undefined);
  const removing = useRef<HallRequestAttempt>(undefined);
  const leave = useLeave(input !== '', onClose);
  const listRef = useRef<HTMLDivElement>(null);
  const reading = useReading();
  const paging = useReading();

  const { load: read } = props;
  // Keeps the loader given at the first render. A parent that passes a new function on each render
  // therefore doesn't change load, and the effect below doesn't read again.
  const readRef = useRef(read);
  const load = useCallback(
    async (how: 'run' | 'refresh') => {
      // A page still under way must not arrive after the reload: it would be joined to the pages
      // it was asked from and put the old list back over the new one.
      paging.drop();
      // A remaining paging error would keep scrolling from loading anything in the new list.
      paging.error = '';
      // Back to the top, since the list is about to hold only its first page again.
      listRef.current?.scrollTo({ top: 0 });
      await reading[how](
        () => readRef.current(),
        (found) => {
          reading.error = '';
          setTasks(found);
          setPages(firstPage(found));
        },
        (failure) => {
          // Also behind a list: what it shows is no longer true after a write.
          reading.error = hallRequestErrorText(failure);
          // Without tasks there is no version, so the field and the button are disabled until a
          // read succeeds.
          setTasks(undefined);
          setPages(undefined);
          toast.error(reading.error);
          return reading.error;
        },
      );
    },
    [reading, paging],
  );
  useEffect(() => void load('run'), [load]);

  const loadMore = (again = false) => {
    // After a failed page, scrolling alone asks no more, or each scroll event would repeat the
    // failure; only the buttons of the paging line pass `again`. Nothing is paged during a write,
    // whose reload replaces the list anyway.
    if (!pages?.hasMore || !pages.cursor || paging.loading || busy || (paging.error && !again)) return;
    void paging.run(
      () => repository.getMyTaskProgressRecords(groupNo, { cursor: pages.cursor, limit: 20 }),
      (page) => setPages(withPage(pages, page, groupNo)),
      hallRequestErrorText,
    );
  };
  const scrolled = ({ currentTarget: list }: UIEvent) => {
    // With 1000 pixels of content, a 400 pixel view and a scroll position of 530, 70 remain, which
    // is under 80 and loads more.
    if (list.scrollHeight - list.scrollTop - list.clientHeight < NEAR_END_PX) loadMore();
  };

  const value = parseHundredths(input);
  // Without readable totals the limit is 0, so any positive value is too much.
  const remaining = parseHundredths(tasks?.summary.remaining_total) ?? 0;
  const tooMuch = value !== null && value > remaining;
  // Enter in the field gets here without the button, so the conditions that disable the button are
  // checked again, now each with its message.
  const pass = () => {
    if (busy) return;
    if (value === null) {
      toast.error('请输入大于 0 且最多两位小数的任务值');
      return;
    }
    if (!tasks?.tasks_version) {
      toast.error('任务信息尚未加载，请稍后重试');
      return;
    }
    if (tooMuch) {
      toast.error('任务值不能超过剩余任务');
      return;
    }
    const text = formatHundredths(value);
    // The key joins value and version: the same value after a reload with a new version is a
    // different request, not a repeat of the former.
    const sent = attemptFor(passing.current, `${text}:${tasks.tasks_version}`);
    passing.current = sent;
    void run(
      () =>
        untilAnswered(
          (requestId) => repository.progressMyTasks(groupNo, text, tasks.tasks_version, requestId),
          sent.requestId,
        ),
      () => {
        // Forgotten on success, so passing the same value once more counts as a new request.
        passing.current = undefined;
        setInput('');
        toast.success('过任务成功');
        void load('refresh');
      },
      (failure) => {
        const { status } = HallApiError.from(failure);
        toast.error(hallRequestErrorText(failure));
        // A conflict means the version shown is out of date. The input stays, and can be sent
        // again once the new version has been read.
        if (status === 409) void load('refresh');
      },
    );
  };

  const remove = ({ progress_id, version }: HallTaskProgressRecord) => {
    // The record's own version is part of the key, so a confirmation repeated after a failure
    // matches the earlier attempt while a changed record doesn't.
    const sent = attemptFor(removing.current, `${progress_id}:${version}`);
    removing.current = sent;
    void run(
      () =>
        untilAnswered(
          (requestId) => repository.revokeMyTaskProgress(groupNo, progress_id, version, requestId),
          sent.requestId,
        ),
      () => {
        removing.current = undefined;
        setAsked(undefined);
        toast.success('任务记录已移除');
        void load('refresh');
      },
      (failure) => {
        const { status } = HallApiError.from(failure);
        toast.error(hallRequestErrorText(failure));
        // Other failures leave the question open, so the user can confirm again with the same
        // attempt; a conflict closes it, because the record it asked about is out of date.
        if (status !== 409) return;
        setAsked(undefined);
        void load('refresh');
      },
    );
  };

  // An open removal question makes the modal busy too. As both writes share the busy flag, `asked`
  // tells them apart, and the pass button doesn't claim to be submitting during a removal.
  return (
    <HallModal
      title="我的任务"
      closable={false}
      busy={busy || !!asked}
      onClose={leave}
      footer={
        <>
          <Button disabled={busy} onClick={leave}>
            取消
          </Button>
          <Button
            type="primary"
            disabled={busy || !tasks?.tasks_version || value === null || tooMuch}
            onClick={pass}
          >
            {busy && !asked ? '提交中…' : '过任务'}
          </Button>
        </>
      }
    >
      <dl className="zr-hall-task-figures">
        {figures.map(([field, label]) => {
          // Totals not yet read show as 0. Texts over six characters, such as "12345.6", get the
          // class for long figures.
          const text = formatTaskValueDisplay(tasks?.summary[field] ?? '0');
          return (
            <div key={field}>
              <dt>{label}</dt>
              <dd className={text.length > 6 ? 'is-long' : ''}>{text}</dd>
            </div>
          );
        })}
      </dl>
      <div className="zr-hall-task-field">
        过任务
        <TaskValueInput
          label="过任务值"
          value={input}
          invalid={!!input && (value === null || tooMuch)}
          disabled={!tasks || busy}
          onChange={(text) => {
            // Any typing gives up the former attempt, even if the same value is typed again.
            passing.current = undefined;
            setInput(text);
          }}
          onEnter={pass}
        />
      </div>
      <h3 className="zr-hall-task-heading">过任务记录</h3>
      <div ref={listRef} className="zr-hall-task-records" onScroll={scrolled}>
        {reading.loading ? (
          <Loading />
        ) : reading.error ? (
          <Failed message={reading.error} onRetry={() => void load('run')} />
        ) : (
          <Records pages={pages} busy={busy} onRemove={setAsked} />
        )}
      </div>
      {pages && (pages.hasMore || pages.seen.length > 0) && (
        <PagingLine
          loading={paging.loading}
          error={paging.error}
          hasMore={pages.hasMore}
          onMore={() => loadMore(true)}
        />
      )}
      <ConfirmDialog
        open={!!asked}
        danger
        icon="shield"
        title="温馨提示"
        okText={busy ? '移除中…' : '确认'}
        busy={busy}
        onOk={() => asked && remove(asked)}
        onCancel={() => setAsked(undefined)}
      >
        您确认要移除任务吗？
      </ConfirmDialog>
    </HallModal>
  );
}

interface RecordsProps {
  pages: RecordPages | undefined;
  busy: boolean;
  onRemove: (record: HallTaskProgressRecord) => void;
}

function Records({ pages, busy, onRemove }: RecordsProps) {
  if (!pages?.records.length) return <Empty text="暂无过任务记录" />;
  return (
    <ul>
      {pages.records.map((record) => {
        // Only a removable record that is neither a help nor revoked gets the button; the others
        // get a label, a help its own and the rest that of history.
        const { progress_id, record_kind, task_value, created_at, removable, status } = record;
        const helped = record_kind === 'task_help';
        const value = formatTaskValueDisplay(task_value);
        // The fallback comes after the replacement, or its own dashes would turn into dots.
        const time = formatBeijingSeconds(created_at).replaceAll('-', '.') || '--';
        return (
          <li key={progress_id}>
            <span>
              任务值：{value}
              <small>{time}</small>
            </span>
            {removable && !helped && status !== 'revoked' ? (
              <Button
                size="small"
                aria-label={`移除任务值 ${value}，${time} 的记录`}
                disabled={busy}
                onClick={() => onRemove(record)}
              >
                移除
              </Button>
            ) : (
              <small>{helped ? '帮过记录' : '历史记录'}</small>
            )}
          </li>
        );
      })}
    </ul>
  );
}

interface PagingLineProps {
  loading: boolean;
  error: string;
  hasMore: boolean;
  onMore: () => void;
}

function PagingLine({ loading, error, hasMore, onMore }: PagingLineProps) {
  // Once a further page has been read, the parent keeps this line, so the end of the list is
  // announced; a list that fitted on its first page shows none.
  const more = hasMore ? (
    <Button type="link" size="small" onClick={onMore}>
      下滑加载更多
    </Button>
  ) : (
    '已加载全部记录'
  );
  // Exactly one of three shows: loading hides an earlier error, and an error hides the link for
  // more, so a retry is the only button then.
  return (
    <div className="zr-hall-task-paging" role="status">
      {loading && (
        <>
          <Capsules />
          正在加载更多…
        </>
      )}
      {!loading && error && (
        <>
          加载失败：{error}
          <Button type="link" size="small" onClick={onMore}>
            重试加载记录
          </Button>
        </>
      )}
      {!loading && !error && more}
    </div>
  );
}
