/*
 * Lists the facts that a query finds and lets them be edited, revoked or traced through their
 * history. FactRecordManager makes a FactRecordsVM for its group and query, and Manager picks from
 * that model's state what to show: the correction of an hour, one selected fact, or the list. The
 * form writes through the idempotent request that Manager owns. Its error is reset when a fact is
 * opened or left by the back button, so an old failure does not follow along. After a successful
 * write the view goes back to a list read anew, and then onChanged runs.
 */
import { Button, Checkbox } from 'antd';
import { useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { leaving, useChanged, useUnsent } from '../../../base/Service/unsent';
import type { DataCenterQuery, DataCenterRecord } from '../../core/records/dataCenter';
import { type IdempotentRequest, useIdempotentRequest } from '../../core/useIdempotentRequest';
import { useNextFocus } from '../../core/views/useNextFocus';
import {
  isValidReason,
  isValidRecordValue,
  plainRecordValue,
  reasonFault,
  recordValueFault,
} from '../checks';
import { correctionTypeLabel, currentValueOf, isSettledHourFact, recordMetricLabel } from '../metrics';
import { instantText } from '../times';
import { type FactMode, FactRecordsVM, type FactRepository } from './FactRecordsVM';
import { Alert, confirmLabel, FactState, Field, tellCorrected, useReportLock } from './parts';
import { SettledHourCorrection } from './SettledHourCorrection';
import './factRecordManager.css';

export interface FactRecordManagerProps {
  repository: FactRepository;
  groupNo: string;
  query: DataCenterQuery;
  /** Something was corrected: sums have to be read again. */
  onChanged?: () => void;
  /** A write runs, or nobody knows how it ended: whoever shows this must not close it. */
  onLockedChange?: (locked: boolean) => void;
  /**
   * Leaves out the row actions and the hour correction; paging, refreshing and the filter for
   * revoked facts stay.
   */
  readOnly?: boolean;
}

/** The facts behind a sum. Owner and managers correct them here. */
export function FactRecordManager(props: FactRecordManagerProps) {
  // The key is made from the content of group and query. An equal query in a new object therefore
  // keeps the model, while a different one starts a new model without selection or typed text.
  const { repository, groupNo, query } = props;
  return (
    <Provider
      key={JSON.stringify([groupNo, query])}
      create={() => new FactRecordsVM(repository, groupNo, query)}
      render={(vm) => <Manager {...props} vm={vm} />}
    />
  );
}

interface ManagerProps extends FactRecordManagerProps {
  vm: FactRecordsVM;
}

function Manager({ vm, groupNo, query, onChanged, onLockedChange, readOnly = false }: ManagerProps) {
  // The request lives above list and form, so it outlasts the form, which unmounts as soon as
  // vm.back() clears the selection.
  const request = useIdempotentRequest();
  const blocked = request.busy || request.locked;
  useReportLock(blocked, onLockedChange);
  // vm.view names what is shown, and the buttons that lead there carry the same text in
  // data-leads-to. Both spellings have to change together.
  const place = useNextFocus(vm.view);
  // The hooks stand above this return because React needs the same hooks in each render.
  // SettledHourCorrection makes a request of its own and reports the lock of that one itself.
  if (vm.settledSlot && !readOnly) {
    return (
      <div ref={place}>
        <SettledHourCorrection
          key={vm.settledSlot}
          repository={vm.repository}
          groupNo={groupNo}
          slotId={vm.settledSlot}
          onChanged={onChanged}
          onLockedChange={onLockedChange}
          onAccessLost={vm.loseAccess}
          onBack={vm.back}
        />
      </div>
    );
  }
  // When both a read and a write have left an error, that of the read is shown.
  const alert = vm.error || request.error;
  return (
    <div ref={place} className="zr-hall-facts">
      {!readOnly && (
        <p className="zr-hall-facts-hint">
          请选择具体事实调整。仅影响 Hall 运营统计，不涉及钱包或付款；删除按撤销处理并保留历史。
        </p>
      )}
      {vm.selected ? (
        <SelectedFact vm={vm} request={request} alert={alert} onChanged={onChanged} />
      ) : (
        <>
          <FactList
            vm={vm}
            slotId={readOnly ? '' : query.slotId}
            readOnly={readOnly}
            onOpen={request.resetError}
          />
          <Alert text={alert} />
        </>
      )}
    </div>
  );
}

interface FactListProps {
  vm: FactRecordsVM;
  /** The hour that all facts belong to. */
  slotId?: string;
  /**
   * Manager also passes an empty slotId when this is set, which hides the button for the whole
   * hour.
   */
  readOnly: boolean;
  onOpen: () => void;
}

/**
 * Rows already in hand stay in the table while loading, with the loading text below them. The
 * message for an empty list needs a finished read with no items. After a failed first read items
 * is undefined, so the message stays away and the Alert in Manager tells what happened.
 */
function FactList({ vm, slotId, readOnly, onOpen }: FactListProps) {
  const { facts } = vm;
  const { loading } = facts.read;
  return (
    <>
      <div className="zr-hall-facts-bar">
        {slotId && (
          <Button
            color="primary"
            variant="filled"
            data-leads-to={slotId}
            onClick={() => vm.correctHour(slotId)}
          >
            修正该档有效小时
          </Button>
        )}
        <Checkbox checked={vm.includeRevoked} onChange={({ target }) => vm.setIncludeRevoked(target.checked)}>
          包含已撤销事实
        </Checkbox>
      </div>
      {!!facts.items?.length && (
        <table className="zr-hall-facts-table">
          <thead>
            <tr>
              <th>发生时间</th>
              <th>统计项</th>
              <th className="is-number">值</th>
              <th>状态</th>
              {!readOnly && <th className="is-actions">操作</th>}
            </tr>
          </thead>
          <tbody>
            {facts.items.map((fact) => (
              <tr key={fact.record_id} className={fact.revoked ? 'is-revoked' : ''}>
                <td>{instantText(fact.occurred_at)}</td>
                <td>{recordMetricLabel(fact)}</td>
                <td className="is-number">{currentValueOf(fact)}</td>
                <FactState revoked={fact.revoked} />
                {!readOnly && (
                  <td className="is-actions">
                    <FactActions vm={vm} fact={fact} onOpen={onOpen} />
                  </td>
                )}
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {loading && <Loading inline text="正在加载事实记录…" />}
      {!loading && facts.items?.length === 0 && <p className="zr-hall-facts-none">当前范围没有事实记录</p>}
      <div className="zr-hall-facts-foot">
        {facts.cursor && (
          <Button disabled={loading} onClick={() => void facts.more()}>
            加载更多
          </Button>
        )}
        {!loading && (
          <Button icon={<Icon name="refresh" size={14} />} onClick={() => void vm.load()}>
            刷新事实列表
          </Button>
        )}
      </div>
    </>
  );
}

function FactActions({
  vm,
  fact,
  onOpen,
}: {
  vm: FactRecordsVM;
  fact: DataCenterRecord;
  onOpen: () => void;
}) {
  // Makes the props that a button receives by spreading. For record 12 and mode 'edit',
  // data-leads-to is 'edit 12', just what vm.view returns once the fact is open.
  const opens = (mode: FactMode) => ({
    'data-leads-to': `${mode} ${fact.record_id}`,
    onClick() {
      onOpen();
      vm.open(fact, mode);
    },
  });
  // A fact of a settled hour is corrected through its slot, so it gets one button for the hour in
  // place of edit, revoke and history. The non-null mark on slot_id relies on isSettledHourFact
  // holding just for facts that have a slot.
  if (isSettledHourFact(fact)) {
    return (
      <button
        type="button"
        className="zr-hall-facts-action"
        data-leads-to={fact.slot_id}
        onClick={() => vm.correctHour(fact.slot_id!)}
      >
        修正有效小时
      </button>
    );
  }
  // A revoked fact can be neither edited nor revoked again, but its history stays open to reading.
  return (
    <>
      <button type="button" className="zr-hall-facts-action" disabled={fact.revoked} {...opens('edit')}>
        编辑
      </button>
      <button type="button" className="zr-hall-facts-action" disabled={fact.revoked} {...opens('revoke')}>
        撤销
      </button>
      <button type="button" className="zr-hall-facts-action" {...opens('history')}>
        历史
      </button>
    </>
  );
}

interface SelectedFactProps {
  vm: FactRecordsVM;
  request: IdempotentRequest;
  alert: string;
  onChanged?: () => void;
}

function SelectedFact({ vm, request, alert, onChanged }: SelectedFactProps) {
  // Manager renders this part while vm.selected is set, which is what the non-null mark relies on.
  const { fact, mode } = vm.selected!;
  const blocked = request.busy || request.locked;
  const value = currentValueOf(fact);
  // leaving is handed over uncalled: useState runs it for the first render and keeps the function
  // it returns for as long as this part is mounted.
  const [leave] = useState(leaving);
  // Handed to leave as a callback instead of being run directly by the click. The write error has
  // to be reset here because the list shows the same request.error.
  const back = () => {
    request.resetError();
    void vm.back();
  };
  return (
    <>
      <div>
        <Button icon={<Icon name="back" size={14} />} disabled={blocked} onClick={() => void leave(back)}>
          返回事实列表
        </Button>
      </div>
      <div className="zr-hall-facts-subject">
        <strong>
          {fact.display_name || fact.uid} · {recordMetricLabel(fact)} · 版本 {fact.revision}
        </strong>
        <p>
          记录 #{fact.record_id} · {instantText(fact.occurred_at)} · 当前值：{value}
        </p>
      </div>
      {mode === 'history' ? (
        <>
          <FactHistory vm={vm} />
          <Alert text={alert} />
        </>
      ) : (
        <FactForm vm={vm} request={request} alert={alert} onChanged={onChanged} />
      )}
    </>
  );
}

/**
 * Serves editing and revoking alike. A revocation shows and checks the reason alone, so the value
 * left in the model has no influence on whether it can be confirmed.
 */
function FactForm({ vm, request, alert, onChanged }: SelectedFactProps) {
  const { fact, mode } = vm.selected!;
  const { value, reason } = vm;
  // While the outcome of a write is unknown the fields stay shut. The confirm button looks at
  // request.busy alone, so the same content can be sent once more.
  const blocked = request.busy || request.locked;
  const isEdit = mode === 'edit';
  // Value and reason together count as unsent input, also when revoking.
  useUnsent(useChanged([value, reason]));
  const isText = fact.statistic_method === 'text';
  const isValid = isValidReason(reason) && (!isEdit || isValidRecordValue(value, isText));
  // One fault shows at a time, that of the value before that of the reason. The Alert below puts
  // the error of a read or write before both.
  const fault = (isEdit && recordValueFault(value, isText)) || reasonFault(reason);
  // Typing resets the write error, which makes room for the faults of the new input.
  const type = (change: { value?: string; reason?: string }) => {
    request.resetError();
    vm.type(change);
  };
  const confirm = async () => {
    // Names this exact write. Repeating it unchanged gives the same key, while another value,
    // reason, mode or revision gives a different one.
    const key = JSON.stringify([vm.groupNo, fact.record_id, fact.revision, mode, value, reason]);
    // Without success nothing here closes the form, so the typed text can be sent again. Lost
    // access is the exception: vm.send has then already dropped the selection.
    if (!(await request.execute(key, (requestId) => vm.send(requestId)))) return;
    tellCorrected();
    // The list is read before the caller hears of the change. The boolean result is not looked at,
    // so onChanged also runs when that read gave false.
    await vm.back();
    onChanged?.();
  };
  return (
    <>
      {!isEdit && <p>撤销该事实后，它不再计入汇总，原记录和历史仍然保留。</p>}
      <div className="zr-hall-facts-fields">
        {isEdit && (
          <Field
            label="调整后的值"
            value={value}
            longest={510}
            disabled={blocked}
            onChange={(text) => type({ value: plainRecordValue(text, isText) })}
          />
        )}
        <Field
          label="原因"
          name="调整原因"
          value={reason}
          longest={510}
          disabled={blocked}
          onChange={(text) => type({ reason: text })}
        />
      </div>
      <div className="zr-hall-facts-confirm">
        <Alert text={alert || fault} />
        <Button type="primary" disabled={request.busy || !isValid} onClick={() => void confirm()}>
          {confirmLabel(request, isEdit ? '确认调整' : '确认撤销')}
        </Button>
      </div>
    </>
  );
}

/**
 * The snapshots are printed as indented JSON, so whatever fields they hold appear without a label
 * for each. Entries already read stay visible while the next page loads.
 */
function FactHistory({ vm: { history } }: { vm: FactRecordsVM }) {
  const { loading } = history.read;
  return (
    <>
      {!!history.items?.length && (
        <ol className="zr-hall-facts-history">
          {history.items.map((item) => (
            <li key={item.correction_id}>
              {instantText(item.created_at)} · {item.actor_uid} · {correctionTypeLabel(item.type)}：
              {item.reason}
              <details>
                <summary>查看修改前后</summary>
                <pre>
                  {JSON.stringify({ before: item.previous_snapshot, after: item.new_snapshot }, null, 2)}
                </pre>
              </details>
            </li>
          ))}
        </ol>
      )}
      {loading && <Loading inline text="正在读取修改历史…" />}
      {!loading && history.items?.length === 0 && <p className="zr-hall-facts-none">暂无人工修改历史</p>}
      {history.cursor && (
        <div className="zr-hall-facts-foot">
          <Button disabled={loading} onClick={() => void history.more()}>
            加载更多历史
          </Button>
        </div>
      )}
    </>
  );
}
