/*
 * Shows the facts that belong to a finance result, with the query taken over unchanged from the
 * source. The list is read only, so nothing here can change a fact. The way back forgets the
 * source and opens the data centre by its usual path.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { PageFrame } from '../../base/Components/Layout/PageFrame';
import { HallApiClient } from '../core/api/HallApiClient';
import { openDataCenter } from './DataCenterEmptyView';
import { FactRecordManager } from './facts/FactRecordManager';
import { clearDataCenterSource, type DataCenterSourceQuery } from './source';
import { instantText } from './times';
import './financeSourceView.css';

/** The facts behind a sum of the finance centre, to read only. */
export function FinanceSourceView({ source }: { source: DataCenterSourceQuery }) {
  // Made once per mount, so that redraws hand the list the same client.
  const [repository] = useState(() => new HallApiClient());
  const { groupNo, scope, startAt, endAt, targetUid, metricKeys } = source;
  return (
    <PageFrame
      title="数据汇总 · 财务来源"
      head={
        <Button
          className="zr-hall-finance-source-back"
          onClick={() => {
            // Cleared before opening: the sidebar looks for a source when it hears the event, and
            // would lead straight back here if it still found one.
            clearDataCenterSource();
            openDataCenter();
          }}
        >
          返回数据汇总
        </Button>
      }
    >
      <section className="zr-hall-finance-source">
        <p>
          厅：{groupNo} · {scope === 'mine' ? '我的数据' : '所有数据'}
        </p>
        <p>
          {instantText(startAt)} 至 {instantText(endAt)}（不含结束时刻）
        </p>
        <p className="is-hint">
          以下为周期内当前事实，不等同于历史计算快照。需要修正时，请在数据汇总选择该厅的“所有数据”；修正后由管理员重新计算财务结果。
        </p>
        <FactRecordManager
          readOnly
          repository={repository}
          groupNo={groupNo}
          query={{ scope, targetUid, startAt, endAt, metricKeys }}
        />
      </section>
    </PageFrame>
  );
}
