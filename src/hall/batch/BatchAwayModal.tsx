/*
 * Shows how leaving many halls goes and what came of it. `BatchAwayModal` sets up the client and
 * the view model, and `BatchAway` draws the rows, results and counts the view model holds. The
 * work starts when the view model mounts, with no confirming step; the buttons are disabled until
 * it is over, then the user can retry or finish.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { HallApiClient } from '../core/api/HallApiClient';
import { HallModal } from '../core/views/HallModal';
import { BatchAwayVM } from './BatchAwayVM';
import { BatchRowFace } from './BatchRow';
import { type BatchTarget, dedupeBatchTargets } from './batch';

interface BatchAwayModalProps {
  targets: BatchTarget[];
  repository?: HallApiClient;
  onClose: () => void;
}

/** Leaves many halls at once, and tells what came of it in each. */
export function BatchAwayModal({ targets, repository, onClose }: BatchAwayModalProps) {
  // Made once at the first render; a `repository` passed later has no effect.
  const [client] = useState(() => repository ?? new HallApiClient());
  // Duplicates are taken out first, because `groupNo` is both the key of a list item and the key
  // of its result.
  return (
    <Provider
      create={() => new BatchAwayVM(dedupeBatchTargets(targets), client)}
      render={(vm) => <BatchAway vm={vm} onClose={onClose} />}
    />
  );
}

function BatchAway({ vm, onClose }: { vm: BatchAwayVM; onClose: () => void }) {
  const { rows, results, running, error, retryable } = vm;
  // An error means the run broke off, so retrying takes all targets; otherwise it takes just the
  // retryable ones, and 3 of them show as （3）.
  const retryText = error ? '重新加载并离场' : `重试失败群聊（${retryable.length}）`;
  return (
    <HallModal
      title="一键离场"
      className="zr-hall-batch"
      busy={running}
      onClose={onClose}
      footer={
        <>
          {(error || retryable.length > 0) && (
            <Button disabled={running} onClick={() => vm.retry()}>
              {retryText}
            </Button>
          )}
          <Button type="primary" disabled={running} onClick={onClose}>
            完成
          </Button>
        </>
      }
    >
      {running && <Loading inline text="正在检查并离场，请稍候…" />}
      {error && (
        <p className="zr-hall-batch-error" role="alert">
          {error}
        </p>
      )}
      <p className="zr-hall-batch-counts" role="status">
        <span>
          收藏群聊 <b>{rows.length}</b>
        </span>
        <b>
          离场成功 {vm.successes} · 失败 {vm.failures}
        </b>
        <span>
          无需处理/不可执行 <b>{rows.filter((row) => !row.input && !row.error).length}</b>
        </span>
      </p>
      <ul className="zr-hall-batch-list" aria-label="离场结果">
        {rows.map((row) => {
          // Undefined until the chunk with this hall has been answered.
          const result = results.get(row.target.groupNo);
          // Stays undefined without a result, so the status falls back to the row's error, then
          // its reason, then the text for a hall still being left.
          const told = result && (result.success ? '离场成功' : result.message || '离场失败');
          // The check went through but gave nothing to send. The counts above use the same
          // condition. A failure turns grey as well, but only if `retryable` is exactly false;
          // when it is missing, the hall can still be retried.
          const isRefused = !row.input && !row.error;
          return (
            <li key={row.target.groupNo}>
              <BatchRowFace
                row={row}
                result={result}
                status={told || row.error || row.reason || '正在离场…'}
                mark={{
                  isRound: true,
                  isChecked: !!result?.success,
                  isGrey: isRefused || (!!result && !result.success && result.retryable === false),
                }}
              />
            </li>
          );
        })}
      </ul>
    </HallModal>
  );
}
