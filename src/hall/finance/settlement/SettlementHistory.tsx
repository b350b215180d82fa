/*
 * Lists the calculations of one period or one qualification window, page by page, and reports
 * which revision the user wants to see. The outer component turns the choice of period into a key,
 * so that the inner one starts afresh whenever it changes. The inner one reads a page in an
 * effect, and page changes, retries and the parent's reload counter all lead back to that effect.
 * A refusal of access is passed to the parent once the read has ended.
 */
import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { useReading } from '../../../base/Service/useReading';
import { BEIJING_TIME_LABEL } from '../../../base/Utils/beijingTime';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import type { DataScope } from '../../core/records/dataCenter';
import type { SettlementHistory as History, SettlementCycle } from '../../core/records/finance';
import { formatYuanText } from '../labels';
import { formatBeijingMinute } from '../periods';
import { isAccessLoss } from './access';
import './settlementHistory.css';

interface SettlementHistoryProps {
  repository: Pick<HallApiClient, 'getBenefitSettlementHistory' | 'getBenefitWindowSettlementHistory'>;
  groupNo: string;
  windowID: string;
  cycle: SettlementCycle;
  /** Empty for a time that doesn't exist. */
  at: string;
  scope: DataScope;
  /**
   * A counter: only its change matters, and it makes the current page be read again.
   */
  reload: number;
  accessBlocked: boolean;
  onAccessDenied: () => void;
  onSelectRevision: (revision: string) => void;
}

/**
 * Also stands in when an answer names no limit of its own or 0, which would spoil the division
 * into pages.
 */
const LIMIT = 10;

/** Every calculation of one period. */
export function SettlementHistory(props: SettlementHistoryProps) {
  const { groupNo, windowID, cycle, at, scope } = props;
  // A window is found by its id alone, so cycle and time are left out of its key and a change of
  // them doesn't throw the user back to page 1.
  const key = [groupNo, windowID, ...(windowID ? [] : [cycle, at]), scope].join('\n');
  // Another period begins at its own first page.
  return <Revisions key={key} {...props} />;
}

function Revisions(props: SettlementHistoryProps) {
  const { repository, groupNo, windowID, cycle, at, scope, reload, accessBlocked, onAccessDenied } = props;
  const [page, setPage] = useState(1);
  const [retries, setRetries] = useState(0);
  const [history, setHistory] = useState<History>();
  const read = useReading();

  // biome-ignore lint/correctness/useExhaustiveDependencies: both counters ask for the same page again
  useEffect(() => {
    // The old rows go before the new read begins, so figures of another page never stand under the
    // new page number.
    setHistory(undefined);
    // A calendar period needs a time, a window doesn't. When nothing can be asked, the running
    // read is dropped too.
    if (accessBlocked || !groupNo || (!windowID && !at)) {
      read.drop();
      return;
    }
    // Stays 0 unless the read fails. It belongs to this run of the effect, so the check after the
    // read looks at its own failure and not at that of another run.
    let status = 0;
    const query = { scope, page, limit: LIMIT };
    const ask = () =>
      windowID
        ? repository.getBenefitWindowSettlementHistory(groupNo, windowID, query)
        : repository.getBenefitSettlementHistory(groupNo, { cycle, at, ...query });
    const take = (answer: History) => {
      // The list may have become shorter than the page asked for. With page 4 open and 25 records
      // left at 10 each, the last page is 3: the answer isn't shown, and the new page number
      // starts another read.
      const last = Math.max(1, Math.ceil(answer.pagination.total / (answer.pagination.limit || LIMIT)));
      if (page > last) setPage(last);
      else setHistory(answer);
    };
    const failed = (failure: unknown) => {
      const error = HallApiError.from(failure);
      status = error.status;
      return error.msg || '无法加载计算记录';
    };
    void read.run(ask, take, failed).then(() => {
      if (isAccessLoss(status)) onAccessDenied();
    });
  }, [repository, groupNo, windowID, cycle, at, scope, page, reload, retries, accessBlocked, read]);

  const title = windowID ? '资格窗口历史计算' : '计算记录';
  // Without an answer there is one page, which hides the paging buttons during a read. They need
  // no loading check for that reason.
  const pages = history
    ? Math.max(1, Math.ceil(history.pagination.total / (history.pagination.limit || LIMIT)))
    : 1;
  return (
    <section className="zr-settlement-history" aria-label={windowID ? '资格窗口历史记录' : '福利计算记录'}>
      <h2>{title}</h2>
      {read.loading && <Loading text="正在加载计算记录…" />}
      {read.error && <Failed inline message={read.error} onRetry={() => setRetries(retries + 1)} />}
      {history && (
        <table>
          <thead>
            <tr>
              <th>计算记录</th>
              <th>计算金额</th>
              <th>变化</th>
              <th>{`计算时间（${BEIJING_TIME_LABEL}）`}</th>
              {scope === 'all' && <th>操作者</th>}
              {scope === 'all' && <th>管理员原因</th>}
              <th>操作</th>
            </tr>
          </thead>
          <tbody>
            {history.items.map((item) => (
              <tr key={item.revision}>
                <td>
                  {item.revision}
                  {item.is_current && <span className="zr-settlement-current">当前</span>}
                </td>
                <td>{formatYuanText(item.total)}</td>
                <td>{formatYuanText(item.change_amount)}</td>
                <td>{formatBeijingMinute(item.calculated_at)}</td>
                {scope === 'all' && <td>{item.actor_uid || '—'}</td>}
                {scope === 'all' && <td>{item.reason || '—'}</td>}
                <td>
                  <button type="button" onClick={() => props.onSelectRevision(item.revision)}>
                    查看
                  </button>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {history?.items.length === 0 && <p>暂无计算记录</p>}
      {pages > 1 && (
        <nav aria-label="计算记录分页">
          <Button size="small" disabled={page === 1} onClick={() => setPage(page - 1)}>
            上一页
          </Button>
          <span>{`${page} / ${pages}`}</span>
          <Button size="small" disabled={page >= pages} onClick={() => setPage(page + 1)}>
            下一页
          </Button>
        </nav>
      )}
    </section>
  );
}
