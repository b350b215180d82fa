/*
 * Lets a user ask for a platform to be added and shows the applications made so far. The list is
 * loaded at opening; a pending entry in it replaces the form and blocks a further submission.
 * Sending trims and checks the text, ties it to a request id and puts the returned application at
 * the top of the list. Closing goes through one guarded function, and the ways to close are shut
 * off while a submission runs.
 */
import { Button, Input, Modal } from 'antd';
import { useEffect, useRef, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { Failed } from '../../../base/Components/Look/States';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { useReading } from '../../../base/Service/useReading';
import { formatBeijingDate } from '../../../base/Utils/beijingTime';
import { useBusy } from '../../../base/Utils/useBusy';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import type { GuildPlatformApplication } from '../../core/records/guild';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import { GuildState } from '../GuildState';
import './platformApplicationModal.css';

/**
 * Just the two calls needed here, so anything that offers them can stand in for the full client.
 */
type Repository = Pick<HallApiClient, 'getGuildPlatformApplications' | 'submitGuildPlatformApplication'>;

interface PlatformApplicationModalProps {
  repository: Repository;
  visible: boolean;
  onClose: () => void;
}

const LONGEST_NOTE = 500;

const states: Record<string, string> = { PENDING: '待审核', APPROVED: '已通过', REJECTED: '已驳回' };

/** Each opening begins anew; whatever belongs to an earlier one has gone with it. */
export function PlatformApplicationModal({ visible, ...props }: PlatformApplicationModalProps) {
  // Unmounting is what resets the state: text, messages, list and request attempt all live in
  // Application.
  return visible ? <Application {...props} /> : null;
}

/**
 * Expects trimmed text, since a name of spaces would pass as filled. Spreading counts code points,
 * so an emoji made of one code point counts as 1 where String.length would give 2.
 */
export function applicationFault(name: string, note: string): string {
  if (!name || [...name].length > 64) return '平台名称不能为空且不能超过 64 个字符';
  return [...note].length > LONGEST_NOTE ? '补充说明不能超过 500 个字符' : '';
}

function Application({ repository, onClose }: Omit<PlatformApplicationModalProps, 'visible'>) {
  const [items, setItems] = useState<GuildPlatformApplication[]>([]);
  const [name, setName] = useState('');
  const [note, setNote] = useState('');
  // Error and success share one state, so setting one clears the other.
  const [said, setSaid] = useState<{ error?: string; success?: string }>({});
  // Kept in a ref because it must outlast renders and nothing on screen depends on it. It survives
  // a failed submission and is cleared after a successful one.
  const attempt = useRef<HallRequestAttempt>(undefined);
  const reading = useReading();
  const [busy, run] = useBusy();
  // The cancel action of the dialog and the close button both use this, so unsent text is treated
  // alike whichever is used.
  const leave = useLeave(useChanged([name, note]), onClose);
  useFocusReturn();
  // The void matters: load is handed straight to useEffect, which would take a returned value for
  // a cleanup function. The same function serves the retry after a failed load.
  const load = () =>
    void reading.run(
      () => repository.getGuildPlatformApplications(),
      (answer) => setItems(answer.items),
      hallRequestErrorText,
    );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, at opening
  useEffect(load, []);

  // Until the list has loaded, finding none proves nothing; the submit button is therefore
  // disabled during loading and after a failed load.
  const pending = items.find(({ status }) => status === 'PENDING');
  const send = () => {
    const [platform_name, description] = [name.trim(), note.trim()];
    const error = applicationFault(platform_name, description);
    // Set even when there is no fault: the empty error removes an earlier message before the new
    // attempt.
    setSaid({ error });
    if (error || pending) return;
    // The key is built from the trimmed texts, so extra spaces around them don't make a different
    // request. The attempt from before is passed in, which lets a retry be recognised as the same
    // one.
    attempt.current = attemptFor(attempt.current, JSON.stringify([platform_name, description]));
    const { requestId: request_id } = attempt.current;
    void run(
      () => repository.submitGuildPlatformApplication({ request_id, platform_name, description }),
      (added) => {
        // The next application has to start with a new attempt, even if its text is the same.
        attempt.current = undefined;
        // An entry with the same id is removed before the new one goes on top, so the list holds
        // no duplicate and its React keys stay unique. If the new entry is PENDING, the form gives
        // way to the waiting notice at once.
        setItems([added, ...items.filter((item) => item.application_id !== added.application_id)]);
        setName('');
        setNote('');
        setSaid({ success: '平台申请已提交，等待管理员审核' });
      },
      (failure) => setSaid({ error: hallRequestErrorText(failure) }),
    );
  };
  // Builds a change handler for either field; typing also removes the last message, which no
  // longer fits the text.
  const type = (set: (text: string) => void) => (event: { target: { value: string } }) => {
    set(event.target.value);
    setSaid({});
  };
  // Counts code points as applicationFault does, but of the text as typed, with outer spaces
  // included.
  const length = [...note].length;
  return (
    <Modal
      open
      centered
      width={520}
      className="zr-platform-application"
      title="申请添加平台"
      keyboard={!busy}
      closable={!busy}
      mask={{ closable: !busy }}
      onCancel={leave}
      footer={
        <>
          <Button disabled={busy} onClick={leave}>
            关闭
          </Button>
          <Button
            type="primary"
            loading={busy}
            disabled={reading.loading || !!reading.error || !!pending}
            onClick={send}
          >
            {pending ? '已有待审核申请' : '提交申请'}
          </Button>
        </>
      }
    >
      {pending ? (
        <div className="zr-platform-application-pending">
          <Icon name="clock" size={18} />
          <strong>{pending.platform_name}</strong>
          <p>申请正在审核，请勿重复提交。</p>
        </div>
      ) : (
        <>
          <h4>平台名称</h4>
          <Input
            aria-label="申请平台名称"
            placeholder="请输入希望添加的平台名称"
            value={name}
            onChange={type(setName)}
          />
          <h4>补充说明（选填）</h4>
          <Input.TextArea
            aria-label="平台申请补充说明"
            rows={4}
            placeholder="可填写平台官网、使用场景等，方便管理员核验"
            value={note}
            onChange={type(setNote)}
          />
          <p className={length > LONGEST_NOTE ? 'is-count is-over' : 'is-count'}>
            {length}/{LONGEST_NOTE}
          </p>
        </>
      )}
      {reading.error && <Failed inline message={reading.error} retryText="重新加载" onRetry={load} />}
      {said.error && (
        <p className="is-error" role="alert">
          {said.error}
        </p>
      )}
      {said.success && <p role="status">{said.success}</p>}
      <h4>申请记录{reading.loading && <small>加载中…</small>}</h4>
      <ul>
        {items.map((item) => (
          <li key={item.application_id}>
            <strong>{item.platform_name}</strong>
            <GuildState status={item.status} label={states[item.status]} />
            <small>
              {formatBeijingDate(item.submitted_at)}
              {item.approved_platform_code && ` · 平台编码 ${item.approved_platform_code}`}
            </small>
            {item.description && <p>{item.description}</p>}
            {item.review_reason && <p>审核意见：{item.review_reason}</p>}
          </li>
        ))}
      </ul>
      {items.length === 0 && !reading.loading && <p>暂无申请记录</p>}
    </Modal>
  );
}
