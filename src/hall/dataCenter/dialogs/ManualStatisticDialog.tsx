/*
 * Records a statistic by hand: who, when, which metric, what value and why. All fields live in one
 * form object, and the checks on it decide both the button and the warning. Sending goes through
 * an idempotent request, which supplies the id for the service. While it is busy or locked the
 * fields cannot be changed. After success the dialog closes and the whole view is refreshed.
 */
import { Button, Input, Select } from 'antd';
import { useEffect, useState } from 'react';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { useReading } from '../../../base/Service/useReading';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import { type HallGroupMember, loadHallGroupMembers } from '../../core/groupMembers';
import { useIdempotentRequest } from '../../core/useIdempotentRequest';
import { DateTimeField } from '../../core/views/DateTimeField';
import { HallDialog } from '../../core/views/HallDialog';
import {
  isValidReason,
  isValidRecordValue,
  plainRecordValue,
  reasonFault,
  recordValueFault,
} from '../checks';
import { confirmLabel, tellCorrected } from '../facts/parts';
import type { DataCenterVM } from '../view/DataCenterVM';
import './manualStatisticDialog.css';

/**
 * Empty strings and not undefined, so that the text fields are controlled from the start and the
 * checks can take any field as text.
 */
const blank = { uid: '', date: '', time: '', metric_key: '', value: '', reason: '' };

/** Adds what nobody has counted. */
export function ManualStatisticDialog({ vm }: { vm: DataCenterVM }) {
  const { definitions, definitionsRead, repository } = vm;
  const { group_no } = vm.group;
  const [form, setForm] = useState(blank);
  const [members, setMembers] = useState<HallGroupMember[]>([]);
  const reading = useReading();
  const request = useIdempotentRequest();
  // Wider than what stops the button: `isReady` looks at `busy` alone. A locked request can thus
  // be sent again, but with its fields unchanged.
  const blocked = request.busy || request.locked;
  const leave = useLeave(useChanged(form), () => vm.open());
  const load = () => void reading.run(() => loadHallGroupMembers(group_no), setMembers, hallRequestErrorText);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, at opening
  useEffect(load, []);

  // Builds on the form of this render. Two calls in one handler would lose the first change, so
  // what belongs together goes into one call.
  const type = (change: Partial<typeof blank>) => setForm({ ...form, ...change });
  // Undefined until a metric is chosen; the value then counts as a number, and the form is not
  // ready.
  const metric = definitions.find(({ key }) => key === form.metric_key);
  const isText = metric?.value_type === 'text';
  // Stricter than the warnings, which keep quiet about an unfinished number: "12." brings no
  // message, yet cannot be sent either.
  const isReady =
    vm.mayManage &&
    !request.busy &&
    !!(form.uid && form.date && form.time && metric) &&
    isValidReason(form.reason) &&
    isValidRecordValue(form.value, isText);
  const confirm = async () => {
    const { date, time, reason, ...rest } = form;
    // The typed clock is read as UTC+8, whatever the zone of the computer: 09:30 is sent as
    // 09:30:00+08:00, which is 01:30 UTC. The reason loses its outer blanks here, as its check
    // also ignores them.
    const fields = { ...rest, reason: reason.trim(), occurred_at: `${date}T${time}:00+08:00` };
    // Returns true so that the caller can tell success from a result without a value.
    const send = async (requestId: string) => {
      await repository.createDataCenterRecord(group_no, fields, requestId);
      return true;
    };
    // The text stands for the content of the request, hall included, so a changed field makes
    // another text. Without success the dialog stays open with all that was typed, and the error
    // is shown below.
    if (!(await request.execute(JSON.stringify([group_no, fields]), send))) return;
    tellCorrected('统计记录已新增');
    // Closed directly and not through `leave`, because the form still differs from its beginning
    // although it has been stored.
    vm.dialog = undefined;
    vm.refreshAll();
  };
  // One message at a time: the failed request first, then the value, then the reason. "12.345" is
  // reported at once, since no further digit can mend it.
  const alert = request.error || recordValueFault(form.value, isText) || reasonFault(form.reason);
  // Both fields open the same calendar with its clock.
  const moment = {
    date: form.date,
    time: form.time,
    disabled: blocked,
    // Date and time come in one call, as two would overwrite each other.
    onChange: (date: string, time: string) => type({ date, time }),
  };
  // Serves as placeholder, and while the members load also as the text of the empty list.
  const choose = reading.loading ? '正在加载群成员…' : reading.error ? '群成员加载失败' : '请选择成员';
  // Another metric empties the value, since text and numbers follow different rules. The inputs
  // count UTF-16 units but the checks count characters, so 255 characters of two units each still
  // fit into 510.
  return (
    <HallDialog
      title="数据统计添加"
      size="manual-statistic"
      hideClose
      closeDisabled={blocked}
      confirmDisabled={!isReady}
      confirmText={confirmLabel(request, '确认')}
      onCancel={leave}
      onConfirm={() => void confirm()}
    >
      <div className="zr-hall-manual-statistic">
        <div>
          <span>群成员</span>
          <Select
            aria-label="选择统计成员"
            showSearch={{ optionFilterProp: ['label', 'ownName'] }}
            placeholder={choose}
            value={form.uid || undefined}
            // Not disabled while they load: it is the first field, where the keyboard begins.
            disabled={blocked}
            loading={reading.loading}
            notFoundContent={reading.loading ? choose : undefined}
            options={members.map(({ uid, name, ownName }) => ({ value: uid, label: name, ownName }))}
            onChange={(uid) => type({ uid })}
          />
        </div>
        <div>
          <span>日期</span>
          <DateTimeField label="选择统计日期" text={form.date} placeholder="请选择日期" {...moment} />
        </div>
        <div>
          <span>时间</span>
          <DateTimeField label="选择统计时间" text={form.time} placeholder="请选择时间" {...moment} />
        </div>
        <div>
          <span>统计项</span>
          <Select
            aria-label="选择统计项"
            placeholder="请选择统计项"
            value={form.metric_key || undefined}
            disabled={blocked || definitionsRead.loading}
            options={definitions.map(({ key, name }) => ({ value: key, label: name }))}
            onChange={(metric_key) => type({ metric_key, value: '' })}
          />
        </div>
        <div>
          <span>{isText ? '内容' : '数值'}</span>
          <Input
            aria-label="统计值"
            value={form.value}
            maxLength={510}
            placeholder={isText ? '填写文字内容' : '最多两位小数，支持负数'}
            disabled={blocked}
            onChange={({ target }) => type({ value: plainRecordValue(target.value, isText) })}
          />
        </div>
        <div>
          <span>原因</span>
          <Input.TextArea
            aria-label="新增统计原因"
            rows={5}
            value={form.reason}
            maxLength={510}
            disabled={blocked}
            onChange={({ target }) => type({ reason: target.value })}
          />
        </div>
        <p>时间按北京时间记入对应小时；仅影响运营统计，不改变钱包或付款。</p>
        {alert && <p role="alert">{alert}</p>}
        {reading.error && (
          <p role="alert">
            群成员读取失败
            <Button size="small" onClick={load}>
              重试
            </Button>
          </p>
        )}
      </div>
    </HallDialog>
  );
}
