/*
 * Corrects who counts for one settled hour. Changes are gathered first, from the buttons of
 * existing entries or from a uid typed by hand, and are then sent together under one reason.
 * Correction hands the same SettledHourVM, request and blocked flag to the parts that edit, so a
 * running or undecided write shuts the inputs in each of them. After success the hour is loaded
 * again and this view stays open.
 */
import { Button, Select } from 'antd';
import { Icon } from '../../../base/Components/Look/Icon';
import { Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { keepingFocus } from '../../../base/Utils/noteFocus';
import type { SettledHourChange, SettledMetric } from '../../core/records/dataCenter';
import { type IdempotentRequest, useIdempotentRequest } from '../../core/useIdempotentRequest';
import { correctionReasonFault, isValidCorrectionReason } from '../checks';
import { instantText } from '../times';
import type { FactRepository } from './FactRecordsVM';
import { Alert, confirmLabel, Field, tellCorrected, useReportLock } from './parts';
import { SettledHourVM } from './SettledHourVM';
import './settledHourCorrection.css';

interface SettledHourCorrectionProps {
  repository: FactRepository;
  groupNo: string;
  slotId: string;
  onChanged?: () => void;
  onLockedChange?: (locked: boolean) => void;
  onBack: () => void;
  /**
   * Handed on to SettledHourVM. FactRecordManager gives vm.loseAccess here, which empties its own
   * lists.
   */
  onAccessLost?: () => void;
}

const actionLabels = { include: '补计入', exclude: '排除', reset: '恢复原始记录' };
/**
 * Any key other than 'host_mic' gets the name of the normal metric.
 */
const metricName = (metric: string) => (metric === 'host_mic' ? '主持麦序' : '普通麦序');
/**
 * Changes still to be sent and those in the history are worded by the same function: u1 with
 * host_mic and exclude gives 'u1 · 主持麦序 · 排除'.
 */
const changeLine = ({ uid, metric_key, action }: SettledHourChange) =>
  `${uid} · ${metricName(metric_key)} · ${actionLabels[action]}`;

/** Who counts for one hour of service, and the way to correct it. */
export function SettledHourCorrection(props: SettledHourCorrectionProps) {
  // The model is made for one slot. Whoever shows another hour has to remount this component, as
  // FactRecordManager does by using the slot as key.
  const { repository, groupNo, slotId, onAccessLost } = props;
  return (
    <Provider
      create={() => new SettledHourVM(repository, groupNo, slotId, onAccessLost)}
      render={(vm) => <Correction {...props} vm={vm} />}
    />
  );
}

interface PartProps {
  vm: SettledHourVM;
  request: IdempotentRequest;
  /**
   * A write runs, or its outcome is unknown.
   */
  blocked: boolean;
}

function Correction({
  vm,
  onBack,
  onLockedChange,
  onChanged,
}: SettledHourCorrectionProps & { vm: SettledHourVM }) {
  const request = useIdempotentRequest();
  const blocked = request.busy || request.locked;
  useReportLock(blocked, onLockedChange);
  // The typed uid, the gathered changes and the reason count as unsent input; the chosen metric
  // does not.
  const leave = useLeave(useChanged([vm.uid, vm.changes, vm.reason]), onBack);
  // The Alert at the end shows one text, the first it finds in this order: reading the hour,
  // reading the history, the write, a fault in the reason.
  const { hour, read, history } = vm;
  const part = { vm, request, blocked };
  return (
    <div className="zr-hall-facts zr-hall-settled-hour">
      <div className="zr-hall-settled-hour-head">
        <Button icon={<Icon name="back" size={14} />} disabled={blocked} onClick={leave}>
          返回事实列表
        </Button>
        <h3>修正有效小时</h3>
        <Button icon={<Icon name="refresh" size={14} />} disabled={blocked || read.loading} onClick={vm.load}>
          刷新当前记录
        </Button>
      </div>
      <p className="zr-hall-facts-hint">
        仅调整已有结算档中谁计入普通／主持麦序，每人每项为1小时。不会修改原始收据，也不会直接改金额；已计算金额需要另行重算。
      </p>
      {read.loading && <Loading inline text="正在读取结算档…" />}
      {hour && (
        <>
          <strong>
            {instantText(hour.start_at)} 至 {instantText(hour.end_at)} · 修订 {hour.revision}
          </strong>
          <Entries {...part} />
          <AddMember {...part} />
          <Changes {...part} />
          <Confirm {...part} onChanged={onChanged} />
        </>
      )}
      {!hour && !read.loading && (
        <div className="zr-hall-facts-foot">
          <Button disabled={blocked} onClick={vm.load}>
            重新读取
          </Button>
        </div>
      )}
      {history.read.loading && <Loading inline text="正在读取修正历史…" />}
      {history.items && <History vm={vm} blocked={blocked} />}
      <Alert text={read.error || history.read.error || request.error || correctionReasonFault(vm.reason)} />
    </div>
  );
}

function Entries({ vm, request, blocked }: PartProps) {
  // Correction renders this part after its own check of hour, which is what the non-null mark
  // relies on.
  const { entries } = vm.hour!;
  // This replaces the table alone. The parts for adding and confirming still follow, so members
  // can also be added to an hour without entries.
  if (!entries.length) {
    return <p className="zr-hall-facts-none">该结算档原始记录为空，仍有可信结算收据。</p>;
  }
  return (
    <table className="zr-hall-facts-table">
      <thead>
        <tr>
          <th>成员</th>
          <th>统计项</th>
          <th>当前状态</th>
          <th className="is-actions">调整</th>
        </tr>
      </thead>
      <tbody>
        {entries.map(({ uid, display_name, metric_key, included, overridden }) => (
          <tr key={`${uid}|${metric_key}`}>
            <td>{display_name || uid}</td>
            <td>{metricName(metric_key)}</td>
            <td className={included ? 'is-valid' : ''}>
              {included ? '计入1小时' : '不计入'}
              {overridden && '（已修正）'}
            </td>
            <td className="is-actions">
              <button
                type="button"
                className="zr-hall-facts-action"
                disabled={blocked}
                onClick={() => {
                  // The failure of an earlier attempt no longer fits once the content of the
                  // correction changes.
                  request.resetError();
                  // Nothing is written at this point; the change waits for Confirm. An overridden
                  // entry offers the return to its original record, any other one the exclusion.
                  vm.add({ uid, metric_key, action: overridden ? 'reset' : 'exclude' });
                }}
              >
                {overridden ? actionLabels.reset : actionLabels.exclude}
              </button>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * For members who are missing from the table. The fields write straight into the model through
 * vm.type, and vm.mayAdd decides whether the input can be added.
 */
function AddMember({ vm, request, blocked }: PartProps) {
  return (
    <>
      <div className="zr-hall-facts-fields">
        <Field label="补计入成员UID" value={vm.uid} disabled={blocked} onChange={(uid) => vm.type({ uid })} />
        <div className="zr-hall-settled-hour-metric">
          <span>统计项</span>
          <Select<SettledMetric>
            aria-label="补计入统计项"
            value={vm.metric}
            disabled={blocked}
            options={(['normal_mic', 'host_mic'] as const).map((value) => ({
              value,
              label: metricName(value),
            }))}
            onChange={(metric) => vm.type({ metric })}
          />
        </div>
        <Button
          disabled={blocked || !vm.mayAdd}
          onClick={({ currentTarget }) => {
            request.resetError();
            // Focus then goes to the first input under the button's parent. The uid field must
            // therefore stay ahead of the Select, which has an input of its own, and the button
            // must stay in the same container.
            vm.addMember();
            // The button waits for the next number.
            currentTarget.parentElement!.querySelector('input')!.focus();
          }}
        >
          加入本次调整
        </Button>
      </div>
      <p className="zr-hall-facts-hint">
        可补计入有本厅正式成员记录的历史成员。UID需核对正确，服务端会再次校验；原记录已排除时，请选择“恢复原始记录”。
      </p>
    </>
  );
}

/**
 * An item is identified by uid and metric together, so one member can stand here once for each
 * metric. Removing goes through keepingFocus because the clicked button disappears with its item.
 */
function Changes({ vm, blocked }: PartProps) {
  if (!vm.changes.length) return null;
  return (
    <div className="zr-hall-facts-subject">
      <p>本次调整</p>
      <ul aria-label="本次调整">
        {vm.changes.map((change) => (
          <li key={`${change.uid}|${change.metric_key}`}>
            {changeLine(change)}
            <button
              type="button"
              className="zr-hall-facts-action"
              disabled={blocked}
              onClick={() => void keepingFocus(() => vm.remove(change))}
            >
              取消此项
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The confirm button stays usable while the request is locked, unlike the reason field and the
 * history button, so an attempt with unknown outcome can be repeated. The reason is trimmed before
 * it is checked, so spaces around it do not count.
 */
function Confirm({ vm, request, blocked, onChanged }: PartProps & { onChanged?: () => void }) {
  const confirm = async () => {
    // execute supplies the request id for vm.send, and vm.key tells it which write this is.
    // Without success nothing below runs, and the reason stays for another try.
    if (!(await request.execute(vm.key, (requestId) => vm.send(requestId)))) return;
    tellCorrected();
    // The reason belongs to the correction just written and must not carry over to the next one.
    vm.reason = '';
    onChanged?.();
    // Reads the hour again, so that the entries and the revision on screen include what was just
    // written.
    vm.load();
  };
  return (
    <div className="zr-hall-facts-fields">
      <Field
        label="修正原因"
        name="小时修正原因"
        value={vm.reason}
        longest={500}
        disabled={blocked}
        onChange={(reason) => {
          request.resetError();
          vm.type({ reason });
        }}
      />
      <Button disabled={blocked || vm.history.read.loading} onClick={vm.showHistory}>
        查看修正历史
      </Button>
      <Button
        type="primary"
        disabled={request.busy || !isValidCorrectionReason(vm.reason.trim()) || !vm.changes.length}
        onClick={() => void confirm()}
      >
        {confirmLabel(request, '确认修正')}
      </Button>
    </div>
  );
}

/**
 * Correction shows this once history.items exists, so the empty message means that a read found
 * nothing, not that none was made. The revision serves as key and so must differ between items.
 * Paging is shut during a write as well as during a read.
 */
function History({ vm: { history }, blocked }: { vm: SettledHourVM; blocked: boolean }) {
  return (
    <>
      <h4>修正历史</h4>
      {!history.items?.length && <p className="zr-hall-facts-none">暂无修正历史</p>}
      <ol className="zr-hall-facts-history">
        {history.items?.map((item) => (
          <li key={item.revision}>
            {instantText(item.created_at)} · 修订 {item.revision} · {item.actor_uid}：{item.reason}
            <ul>
              {item.changes.map((change) => (
                <li key={`${change.uid}|${change.metric_key}`}>{changeLine(change)}</li>
              ))}
            </ul>
          </li>
        ))}
      </ol>
      {history.cursor && (
        <div className="zr-hall-facts-foot">
          <Button disabled={blocked || history.read.loading} onClick={() => void history.more()}>
            加载更多历史
          </Button>
        </div>
      )}
    </>
  );
}
