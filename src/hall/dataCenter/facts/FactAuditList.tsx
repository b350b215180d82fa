/*
 * Shows what one table row was summed from: its person and period on top, then a table of facts
 * with a fold-out of origin details under each. The component holds no state. The paged list in
 * facts carries rows, cursor, loading and error, and the switch for revoked facts is reported to
 * the caller. Whether rows have arrived decides how loading and failure look: in place of the
 * table at first, below the rows later.
 */
import { Button, Checkbox } from 'antd';
import { Fragment } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { PagedList } from '../../core/PagedList';
import type { DataCenterRecord, DataCenterRow } from '../../core/records/dataCenter';
import { recordMetricLabel, recordValueText, sourceTypeLabel } from '../metrics';
import { minuteText } from '../times';
import { FactState } from './parts';
import './factAuditList.css';

interface FactAuditListProps {
  target: DataCenterRow;
  facts: PagedList<DataCenterRecord>;
  mayIdentify: boolean;
  includeRevoked: boolean;
  onIncludeRevokedChange: (include: boolean) => void;
  onRetry: () => void;
}

/** The facts behind one row of the table, with where each came from. */
export function FactAuditList(props: FactAuditListProps) {
  const { target, facts, mayIdentify, includeRevoked, onIncludeRevokedChange, onRetry } = props;
  // A failed first read has no rows to keep and is retried through onRetry. A failed later page
  // leaves the rows standing and is retried with facts.more(). The load-more button is hidden
  // during an error, so that a single retry is on offer.
  const { loading, error } = facts.read;
  return (
    <div className="zr-hall-facts">
      <p className="zr-hall-fact-audit-target">
        <ZRAvatar channel={new Channel(target.uid, ChannelTypePerson)} />
        <strong>{target.display_name || target.uid}</strong>
        {mayIdentify && <small>{target.uid}</small>}
        <span>{target.period?.label}</span>
      </p>
      <div className="zr-hall-facts-bar">
        <span className="zr-hall-facts-hint">汇总数据始终排除已撤销事实</span>
        <Checkbox
          checked={includeRevoked}
          disabled={loading}
          onChange={({ target: box }) => onIncludeRevokedChange(box.checked)}
        >
          包含已撤销事实
        </Checkbox>
      </div>
      {!facts.items && loading && <Loading text="正在加载事实记录…" />}
      {!facts.items && error && <Failed message={error} onRetry={onRetry} />}
      {facts.items?.length === 0 && <p className="zr-hall-facts-none">该行汇总暂无可追溯的事实记录</p>}
      {!!facts.items?.length && <AuditTable facts={facts.items} />}
      {facts.items && error && (
        <Failed inline message={error} retryText="重试加载" onRetry={() => void facts.more()} />
      )}
      {facts.cursor && !error && (
        <div className="zr-hall-facts-foot">
          <Button disabled={loading} onClick={() => void facts.more()}>
            {loading ? '加载中…' : '加载更多事实记录'}
          </Button>
        </div>
      )}
    </div>
  );
}

/**
 * Each fact takes two table rows, so the key sits on a Fragment around both. The colSpan of the
 * second row equals the five headings and has to follow when a column is added or removed.
 * FactState stands directly in the row and therefore has to bring its own cell.
 */
function AuditTable({ facts }: { facts: DataCenterRecord[] }) {
  return (
    <table className="zr-hall-facts-table zr-hall-fact-audit">
      <thead>
        <tr>
          <th>发生时间</th>
          <th>统计项</th>
          <th className="is-number">值</th>
          <th>状态</th>
          <th>来源</th>
        </tr>
      </thead>
      <tbody>
        {facts.map((fact) => (
          <Fragment key={fact.record_id}>
            <tr className={fact.revoked ? 'is-revoked' : ''}>
              <td>{minuteText(fact.occurred_at)}</td>
              <td>{recordMetricLabel(fact)}</td>
              <td className="is-number">{recordValueText(fact)}</td>
              <FactState revoked={fact.revoked} />
              <td title={fact.source_id}>{sourceTypeLabel(fact.source_type)}</td>
            </tr>
            <tr>
              <td colSpan={5} className="is-details">
                <details>
                  <summary>查看来源与修订信息</summary>
                  <dl>
                    {termsOf(fact).map(([term, value]) => (
                      <div key={term}>
                        <dt>{term}</dt>
                        <dd title={term === '来源标识' ? value : undefined}>{value}</dd>
                      </div>
                    ))}
                  </dl>
                </details>
              </td>
            </tr>
          </Fragment>
        ))}
      </tbody>
    </table>
  );
}

/**
 * Pairs of label and value for the fold-out. AuditTable uses the label as React key, so labels
 * must differ, and it compares them with '来源标识' to give that one value a title.
 */
function termsOf(fact: DataCenterRecord): [term: string, value: string][] {
  // Undefined and the empty string both become a dash, while the text '0' is truthy and stays.
  const shown = (value?: string) => value || '—';
  // The place of a missing side stays visible: pair('', '7') gives '— / 7'.
  const pair = (one?: string, other?: string) => `${shown(one)} / ${shown(other)}`;
  // Missing hosts are dropped before joining, so a single host shows without a separator. With
  // none the joined text is empty and ends up as a dash.
  const hosts = [fact.primary_host_uid, fact.secondary_host_uid].filter(Boolean);
  const terms: [string, string][] = [
    ['原始关键字', shown(fact.original_keyword)],
    ['归一关键字', shown(fact.normalized_keyword)],
    ['原始值 / 统计方式', pair(fact.raw_value, fact.statistic_method)],
    ['排档 / 档次', pair(fact.gear_id, fact.slot_id)],
    ['业务日期 / 周期', pair(fact.business_date, fact.period_key)],
    ['主持快照', shown(hosts.join('、'))],
    ['配置 / 事实版本', pair(fact.config_version, fact.revision)],
    ['来源标识', shown(fact.source_id)],
  ];
  // A fact without a correction keeps the eight entries above; a corrected one gets a ninth.
  const last = fact.last_correction;
  if (last) {
    const { previous_revision: from, new_revision: to, created_at: at } = last;
    // One known revision is enough for the arrow: an empty from and a to of '3' give '（— → 3）'.
    // With neither, the brackets are left out.
    const revisions = from || to ? `（${shown(from)} → ${shown(to)}）` : '';
    const when = at ? ` · ${minuteText(at)}` : '';
    terms.push(['最后修订', `${last.type || '修订'}：${last.reason || '未填写原因'}${revisions}${when}`]);
  }
  return terms;
}
