import { useState } from 'react';
import { HallApiClient } from '../core/api/HallApiClient';
import type { DataScope } from '../core/records/dataCenter';
import type { PeriodRef } from '../core/records/finance';
import { openDataCenterSource } from '../dataCenter/source';
import { FinanceRangeReport } from './report/FinanceRangeReport';
import type { FinanceReportViewState } from './report/FinanceReportVM';
import { SettlementPage } from './settlement/SettlementPage';

/** What halls pay: the report of a range, and from there each single settlement. */
export function FinanceCenter({ repository }: { repository?: HallApiClient }) {
  const [client] = useState(() => repository ?? new HallApiClient());
  const [opened, setOpened] = useState<{ period: PeriodRef; scope: DataScope }>();
  const [reportState, setReportState] = useState<FinanceReportViewState>();
  if (opened) {
    return (
      <SettlementPage
        key={opened.period.key}
        repository={client}
        initialPeriod={opened.period}
        initialScope={opened.scope}
        onBackToReport={() => setOpened(undefined)}
      />
    );
  }
  return (
    <FinanceRangeReport
      repository={client}
      initialState={reportState}
      onStateChange={setReportState}
      onOpenPeriod={(period, scope) => setOpened({ period, scope })}
      onOpenSource={openDataCenterSource}
    />
  );
}
