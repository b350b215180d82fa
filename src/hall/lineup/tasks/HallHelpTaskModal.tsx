/*
 * Lets a user pick somebody's pending task and pass all or part of it for them. The runtime
 * context is read and reduced to a list; choosing an entry swaps the list for a value form in the
 * same component. Confirming reads the context again, sends the value only if the entry is still
 * there, and closes on success. An entry that has vanished or changed leads back to the list with
 * a warning.
 */
import { Button } from 'antd';
import { useCallback, useEffect, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../../base/Components/Look/States';
import { toast } from '../../../base/Components/Look/toast';
import { useLeave } from '../../../base/Service/unsent';
import { useReading } from '../../../base/Service/useReading';
import { formatHundredths, parseHundredths } from '../../../base/Utils/hundredths';
import { useBusy } from '../../../base/Utils/useBusy';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText, hallWriteErrorText } from '../../core/api/HallApiError';
import { remainingTaskHundredths } from '../../core/runtime/lineup';
import { readRuntimeContext } from '../../core/runtime/readContext';
import type { HallRuntimeOverviewStore } from '../../core/stores/HallRuntimeOverviewStore';
import { HallModal } from '../../core/views/HallModal';
import { collectPendingHelpTasks, type HallPendingHelpTask, helpPresets } from './helpTasks';
import { TaskValueInput } from './TaskValueInput';
import './tasks.css';

interface HallHelpTaskModalProps {
  visible: boolean;
  groupNo: string;
  repository: HallApiClient;
  store: HallRuntimeOverviewStore;
  onClose: () => void;
}

/** Passes tasks in somebody else's name. Each opening starts afresh. */
export function HallHelpTaskModal({ visible, ...props }: HallHelpTaskModalProps) {
  // Hiding unmounts the inner component and so discards its state; a new group number does the
  // same through the key, so a task chosen in one group can't be sent under another.
  return visible && <HelpTask key={props.groupNo} {...props} />;
}

const CHANGED = '任务或所属场次已更新，请重新选择';

function HelpTask({ groupNo, repository, store, onClose }: Omit<HallHelpTaskModalProps, 'visible'>) {
  const [tasks, setTasks] = useState<HallPendingHelpTask[]>([]);
  const [chosen, setChosen] = useState<HallPendingHelpTask>();
  const [input, setInput] = useState('');
  const [busy, run] = useBusy();
  const reading = useReading();
  // Both the first load and the check before sending go through this, so their keys are built the
  // same way and can be compared.
  const read = useCallback(
    async () => collectPendingHelpTasks(await readRuntimeContext(repository, groupNo)),
    [repository, groupNo],
  );
  const load = useCallback(() => void reading.run(read, setTasks, hallRequestErrorText), [reading, read]);
  useEffect(load, [load]);

  // Only a value that isn't one of the presets counts as typed work to be guarded on leaving;
  // picking a preset is quickly done again.
  const isTyped = !!chosen && !helpPresets(chosen.membership).includes(input);
  const leave = useLeave(isTyped, onClose);

  const choose = (task: HallPendingHelpTask) => {
    setChosen(task);
    // The form starts with everything that remains, so confirming at once completes the task.
    setInput(formatHundredths(remainingTaskHundredths(task.membership)));
  };
  // Clears the choice together with its value, so the next task doesn't inherit the old input.
  const backWith = (warning: string) => {
    setChosen(undefined);
    setInput('');
    toast.warning(warning);
  };
  const help = ({ key, membership, task }: HallPendingHelpTask) => {
    // Amounts are compared as whole hundredths. Nothing left is refused with the same message as
    // an unreadable input.
    const left = remainingTaskHundredths(membership);
    const value = parseHundredths(input);
    if (value === null || !left) {
      toast.error('请输入大于 0、最多两位小数的任务分值');
      return;
    }
    void run(
      async () => {
        // The list may be old by the time of confirming. Reading it again also refreshes what the
        // user sees on going back.
        const now = await read();
        setTasks(now);
        // A vanished entry is a plain result, not an exception, so it reaches the warning below
        // and not the failure branch.
        if (!now.some((one) => one.key === key)) return false;
        // More than what remains is cut down, not refused: with 500 hundredths left, an input of
        // 700 is sent as 500. The version is the one the user chose from, so a task changed since
        // then can be answered with a conflict.
        await store.helpTask(task.task_id, task.version, formatHundredths(Math.min(value, left)));
        return true;
      },
      (helped) => {
        if (!helped) {
          backWith(CHANGED);
          return;
        }
        toast.success('已帮助完成任务');
        onClose();
      },
      (failure) => {
        const { status } = HallApiError.from(failure);
        // Failures other than a missing task or a conflict keep the form and its value, so the
        // user can simply confirm again.
        if (status !== 404 && status !== 409) {
          toast.error(hallWriteErrorText(failure, '帮助任务失败'));
          return;
        }
        backWith(CHANGED);
        // The user has already been warned, so a failure of this extra read is swallowed and the
        // earlier list stays.
        read().then(setTasks, () => {});
      },
    );
  };

  // The list stays in state behind this form, so cancelling shows it again without another read.
  if (chosen) {
    const { membership, bindingLabel } = chosen;
    return (
      <HallModal
        title="选择任务值"
        busy={busy}
        onClose={leave}
        footer={
          <>
            <Button disabled={busy} onClick={() => setChosen(undefined)}>
              取消
            </Button>
            <Button type="primary" disabled={busy} onClick={() => help(chosen)}>
              {busy ? '处理中…' : '确认'}
            </Button>
          </>
        }
      >
        <p className="zr-hall-help-member">
          <strong>{membership.display_name || membership.uid}</strong> <span>{bindingLabel}</span>
        </p>
        <div className="zr-hall-task-field">
          自定义帮助分值（最多 {formatHundredths(remainingTaskHundredths(membership))}）
          <TaskValueInput
            label="自定义帮助分值"
            value={input}
            disabled={busy}
            onChange={setInput}
            onEnter={() => help(chosen)}
          />
        </div>
        <div className="zr-hall-help-presets">
          {helpPresets(membership).map((preset) => (
            <Button
              key={preset}
              aria-pressed={preset === input}
              disabled={busy}
              onClick={() => setInput(preset)}
            >
              {preset}
            </Button>
          ))}
        </div>
      </HallModal>
    );
  }
  // This view has nothing typed to lose and closes directly, without the guard the form uses.
  return (
    <HallModal title="帮助过任务" onClose={onClose}>
      {reading.loading ? (
        <Loading />
      ) : reading.error ? (
        <Failed message={reading.error} onRetry={load} />
      ) : (
        <div className="zr-hall-help-list">
          {tasks.map((task) => (
            <button key={task.key} type="button" onClick={() => choose(task)}>
              <span>
                <strong>{task.membership.display_name || task.membership.uid}</strong>
                <small>{task.bindingLabel}</small>
              </span>
              <b>{task.task.task_value}</b>
              <Icon name="right" size={14} />
            </button>
          ))}
          {tasks.length === 0 && <Empty text="当前可管理场次没有待完成任务" />}
        </div>
      )}
    </HallModal>
  );
}
