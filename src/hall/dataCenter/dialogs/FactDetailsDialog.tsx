/*
 * Opens the single facts behind one row of the summary table. The query is built from the row
 * once, and then goes either to the manager, which can change facts, or to a list that only shows
 * them. Changes in the manager refresh the whole view behind the dialog. The manager also reports
 * when it is locked, and the dialog cannot be closed meanwhile.
 */
import { useEffect, useState } from 'react';
import { leaving } from '../../../base/Service/unsent';
import { useRedraw } from '../../../base/Utils/useRedraw';
import { PagedList } from '../../core/PagedList';
import type { DataCenterQuery, DataCenterRecord, DataCenterRow } from '../../core/records/dataCenter';
import { HallDialog } from '../../core/views/HallDialog';
import { FactAuditList } from '../facts/FactAuditList';
import { FactRecordManager } from '../facts/FactRecordManager';
import type { DataCenterVM } from '../view/DataCenterVM';

interface FactDetailsDialogProps {
  vm: DataCenterVM;
  of: DataCenterRow;
  manage: boolean;
}

/** The facts of a row are those of the time for which the row was summed up. */
function queryOf({ query, table }: DataCenterVM, { uid, period }: DataCenterRow): DataCenterQuery {
  // The times that came with the table win over those now chosen in the view; these only fill in
  // where the table names none.
  const { start_at: startAt = query.startAt, end_at: endAt = query.endAt } = table?.query ?? {};
  // The row already names the member, so the search word is taken out. An empty slot id becomes
  // undefined and does not narrow the query.
  return {
    ...query,
    keyword: undefined,
    targetUid: uid,
    startAt,
    endAt,
    slotId: period?.slot_id || undefined,
    periodKey: period?.key,
  };
}

export function FactDetailsDialog({ vm, of, manage }: FactDetailsDialogProps) {
  const [locked, setLocked] = useState(false);
  // Fixed at opening. A refresh behind the dialog may bring another table, and the facts must not
  // move to another time under the reader.
  const [query] = useState(() => queryOf(vm, of));
  const [leave] = useState(leaving);
  return (
    <HallDialog
      title="事实明细"
      size="records"
      hideFooter
      closeDisabled={locked}
      onCancel={() => void leave(() => vm.openRow())}
    >
      {manage ? (
        <FactRecordManager
          repository={vm.repository}
          groupNo={vm.group.group_no}
          query={query}
          onChanged={vm.refreshAll}
          onLockedChange={setLocked}
        />
      ) : (
        <Audit vm={vm} of={of} query={query} />
      )}
    </HallDialog>
  );
}

function Audit({ vm, of, query }: { vm: DataCenterVM; of: DataCenterRow; query: DataCenterQuery }) {
  const redraw = useRedraw();
  const [facts] = useState(() => new PagedList<DataCenterRecord>(({ record_id }) => record_id, redraw));
  const [includeRevoked, setIncludeRevoked] = useState(false);
  // Takes the choice as an argument, because the state still has its old value in the handler that
  // has just set it.
  const load = (include: boolean) => {
    facts.clear();
    void facts.open((cursor) => {
      const { startAt = '', endAt = '' } = query;
      // Written with a negation on purpose of the missing case: an empty time parses to NaN, each
      // comparison with NaN is false, and so it is refused like a start that is not before its
      // end. No request goes out then.
      if (!(Date.parse(startAt) < Date.parse(endAt))) throw new Error('原汇总查询时间范围无效，请刷新后重试');
      const page = { ...query, cursor, includeRevoked: include, limit: 50 };
      return vm.repository.getDataCenterRecords(vm.group.group_no, page);
    });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, at opening
  useEffect(() => {
    load(false);
    // Closing the dialog drops a read that may still be running.
    return () => facts.read.drop();
  }, []);
  return (
    <FactAuditList
      target={of}
      facts={facts}
      mayIdentify={!!vm.table?.permissions.can_view_member_identity}
      includeRevoked={includeRevoked}
      onIncludeRevokedChange={(include) => {
        setIncludeRevoked(include);
        load(include);
      }}
      onRetry={() => load(includeRevoked)}
    />
  );
}
