import { useState } from 'react';
import { ZRApp } from '../../base/Service/ZRApp';
import { shanghaiToday } from '../../base/Utils/calendar';
import { HallApiClient } from '../core/api/HallApiClient';
import type { DataScope } from '../core/records/dataCenter';
import type { PeriodRef } from '../core/records/finance';
import { type DataCenterSourceQuery, openDataCenterSource } from '../dataCenter/source';
import { FinanceRangeReport } from './report/FinanceRangeReport';
import type { FinanceReportViewState } from './report/FinanceReportVM';
import { SettlementPage } from './settlement/SettlementPage';

/** The report as it was left for the facts behind it, which stand on another page. */
let left: { uid: string; day: string; state?: FinanceReportViewState } | undefined;

/** Another day has another report, another account other halls. */
function takeLeft(): FinanceReportViewState | undefined {
  const known = left;
  left = undefined;
  const isCurrent = known?.uid === ZRApp.loginInfo.activeUID && known?.day === shanghaiToday();
  return isCurrent ? known?.state : undefined;
}

/** What halls pay: the report of a range, and from there each single settlement. */
export function FinanceCenter({ repository }: { repository?: HallApiClient }) {
  const [client] = useState(() => repository ?? new HallApiClient());
  const [opened, setOpened] = useState<{ period: PeriodRef; scope: DataScope }>();
  // Nothing here is drawn by it: it is what the report begins with when it comes back.
  const [report] = useState(() => ({ state: takeLeft() }));
  const openSource = (source: DataCenterSourceQuery) => {
    left = { uid: ZRApp.loginInfo.activeUID, day: shanghaiToday(), state: report.state };
    openDataCenterSource(source);
  };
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
      initialState={report.state}
      onStateChange={(state) => {
        report.state = state;
      }}
      onOpenPeriod={(period, scope) => setOpened({ period, scope })}
      onOpenSource={openSource}
    />
  );
}
