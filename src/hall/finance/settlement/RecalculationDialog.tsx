/*
 * Asks for the reason of a recalculation and sends it, drawing everything from the `Recalculation`
 * it is given. That object holds the text, the errors and the sending state, and this component
 * only passes typing and presses on to it. Its fields are plain, so the dialog shows a change once
 * the listening page draws again.
 */
import { Button, Input } from 'antd';
import { dialog } from '../../../base/Components/Look/dialog';
import { useLeave } from '../../../base/Service/unsent';
import { HallModal } from '../../core/views/HallModal';
import type { Recalculation } from './Recalculation';
import './recalculationDialog.css';

export function RecalculationDialog({ recalculation }: { recalculation: Recalculation }) {
  const { reason, reasonError, error, restored, canClear, submitting, cancel } = recalculation;
  // What was sent is kept until its outcome is known.
  const leave = useLeave(!!reason && !restored && !submitting, cancel);
  // Clearing gives up the chance to ask about the old requests, so it waits for an explicit yes. A
  // failure to clear comes back as `error` and is shown in the dialog.
  const clear = async () => {
    const checked = await dialog.confirm({
      title: '清理恢复记录',
      danger: true,
      content:
        '请先核对历史计算记录，确认本标签页当前账号所有待确认重算的结果；仍在处理中或无法确认时请不要清理。清理将删除这些恢复记录；之后提交会开始新的重算，不能再用旧请求号确认。确定已核对并清理吗？',
    });
    if (checked) recalculation.clear();
  };
  // The field stops at 400 UTF-16 units while the check counts 200 code points: 200 emoji of two
  // units each just fit. Plain text can thus run past 200 and gets the error message instead of
  // being cut.
  return (
    <HallModal
      title="重新计算人民币金额"
      width={433}
      closable={false}
      onClose={leave}
      footer={
        <>
          <Button onClick={leave}>取消</Button>
          <Button
            type="primary"
            disabled={!recalculation.isReady}
            onClick={() => void recalculation.submit()}
          >
            {submitting ? '计算中…' : '确认重新计算'}
          </Button>
        </>
      }
    >
      <div className="zr-recalculation">
        <p>使用该周期原规则重新计算并保存统计结果，保留此前计算记录。</p>
        {restored && (
          <p className="is-restored" role="status">
            本周期有结果待确认的重算，已恢复原原因与请求号。点击“确认重新计算”将原样重试；请保留本标签页，刷新后仍可恢复。
          </p>
        )}
        <label htmlFor="zr-recalculation-reason">重算原因</label>
        <Input
          id="zr-recalculation-reason"
          autoFocus
          value={reason}
          maxLength={400}
          disabled={submitting || restored}
          onChange={(event) => recalculation.write(event.target.value)}
        />
        {(reasonError || error) && (
          <p className="is-error" role="alert">
            {reasonError || error}
          </p>
        )}
        {canClear && (
          <Button size="small" danger onClick={() => void clear()}>
            核对历史后清理恢复记录
          </Button>
        )}
      </div>
    </HallModal>
  );
}
