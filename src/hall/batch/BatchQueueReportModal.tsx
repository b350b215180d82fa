/*
 * Shows the dialog in which a user signs up, or reports, in many halls at once. The outer
 * component hands the deduplicated targets and one client to a BatchSendVM, and the inner one
 * draws whatever that model holds: a loading text during the check, then rows, counts and buttons.
 * Presses go back to the model through toggle, toggleAll, chooseReportType and send, so the
 * components keep no selection or result themselves. Both actions share this view and differ in
 * title, button wording and the choice of report type.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { HallApiClient } from '../core/api/HallApiClient';
import type { BatchResultItem } from '../core/records/reports';
import { HallModal } from '../core/views/HallModal';
import { BatchRowFace } from './BatchRow';
import { BatchSendVM } from './BatchSendVM';
import { BATCH_REPORT_TYPES, type BatchTarget, dedupeBatchTargets, isBatchDone } from './batch';

interface BatchQueueReportModalProps {
  action: 'batch-queue' | 'batch-report';
  targets: BatchTarget[];
  repository?: HallApiClient;
  onClose: () => void;
}

/** Signs up in many halls, or reports in them. */
export function BatchQueueReportModal(props: BatchQueueReportModalProps) {
  const { action, targets, repository, onClose } = props;
  // The initializer function runs on the first render alone, so without a given repository one new
  // client serves the dialog for its whole life instead of one per render.
  const [client] = useState(() => repository ?? new HallApiClient());
  return (
    <Provider
      create={() => new BatchSendVM(action, dedupeBatchTargets(targets), client)}
      render={(vm) => <BatchSend vm={vm} onClose={onClose} />}
    />
  );
}

function BatchSend({ vm, onClose }: { vm: BatchSendVM; onClose: () => void }) {
  const { action, rows, selected, selectable, results, loading, sending } = vm;
  const isReport = action === 'batch-report';
  const title = isReport ? '一键报备' : '一键排档';
  if (loading) {
    return (
      <HallModal title={title} onClose={onClose}>
        <div className="zr-hall-batch-checking">
          <Loading text="正在检查全部排档收藏群聊…" />
        </div>
      </HallModal>
    );
  }
  // The length test matters because every() is true on an empty list: with nothing selectable the
  // button would otherwise read 取消全选.
  const all = selectable.length > 0 && selectable.every(({ target }) => selected.has(target.groupNo));
  return (
    <HallModal
      title={title}
      className="zr-hall-batch"
      busy={sending}
      onClose={onClose}
      footer={
        <>
          <Button disabled={sending || !selectable.length} onClick={() => vm.toggleAll()}>
            {all ? '取消全选' : `全选（共${selectable.length}个）`}
          </Button>
          <Button type="primary" disabled={sending || !selected.size} onClick={() => void vm.send()}>
            {sending ? '处理中…' : `${isReport ? '确认' : '确定'}执行（${selected.size}）`}
          </Button>
        </>
      }
    >
      {isReport && (
        <fieldset className="zr-hall-batch-types" aria-label="报备类型">
          {BATCH_REPORT_TYPES.map(({ value, label }) => (
            <Button
              key={value}
              aria-pressed={value === vm.reportType}
              disabled={sending}
              onClick={() => vm.chooseReportType(value)}
            >
              {label}
            </Button>
          ))}
        </fieldset>
      )}
      <p className="zr-hall-batch-counts" role="status">
        <span>
          收藏群聊 <b>{rows.length}</b>
        </span>
        <span>
          可执行 <b>{selectable.length + vm.successes}</b>
        </span>
        <span>
          无需处理/不可执行 <b>{rows.filter(({ input }) => !input).length}</b>
        </span>
        {results.size > 0 && (
          <b>
            成功 {vm.successes} · 失败 {vm.failures}
          </b>
        )}
      </p>
      <div className="zr-hall-batch-list">
        {rows.map((row) => {
          const { groupNo } = row.target;
          const result = results.get(groupNo);
          // A failure that can't be retried counts as done too, so its row turns grey like a
          // success, while a retryable one can be pressed again once sending has ended.
          const isDone = isBatchDone(result);
          const isSelected = selected.has(groupNo);
          return (
            <button
              key={groupNo}
              type="button"
              aria-pressed={isSelected}
              disabled={sending || !selectable.includes(row)}
              onClick={() => vm.toggle(groupNo)}
            >
              <BatchRowFace
                row={row}
                result={result}
                status={result ? resultText(result) : row.error || row.reason || row.description}
                mark={{
                  isChecked: isSelected || !!result?.success,
                  isGrey: isDone || (!row.input && !row.error),
                }}
              />
            </button>
          );
        })}
      </div>
    </HallModal>
  );
}

function resultText({ success, code, message }: BatchResultItem): string {
  if (success) return '处理成功';
  // Empty parts drop out: code X with message 断了 gives "X · 断了", a message alone stands without
  // the dot, and two empty parts give 处理失败.
  return [code, message].filter(Boolean).join(' · ') || '处理失败';
}
