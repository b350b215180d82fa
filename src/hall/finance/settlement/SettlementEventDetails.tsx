/*
 * Unfolds the single reports of a settlement line under a button that tells how many there are.
 * The table grows in steps so that a long list isn't drawn at once, and a line without reports
 * draws nothing.
 */
import { useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { formatBeijingDateTime } from '../../../base/Utils/beijingTime';
import { trimDecimalZeros } from '../../../base/Utils/decimals';
import type { SettlementLine } from '../../core/records/finance';
import { unitLabel } from './explanation';
import './settlementEventDetails.css';

/**
 * The button for more rows spells out this number in its own text, so the two must change
 * together.
 */
const STEP = 100;

/** The single reports behind a reward that is paid for each. */
export function SettlementEventDetails({ line }: { line: SettlementLine }) {
  const [open, setOpen] = useState(false);
  // Lives outside the folded part, so closing and opening again keeps the rows already asked for.
  // With 250 reports it goes 100, 200, 250, and then the button disappears.
  const [shown, setShown] = useState(STEP);
  const details = line.event_details ?? [];
  // Must stay below the hooks: React needs them called in the same order on every draw, even when
  // the details come or go.
  if (details.length === 0) return null;
  return (
    <div className="zr-settlement-events">
      <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? '收起逐笔明细' : `查看逐笔明细（${details.length}）`}
        <Icon name={open ? 'up' : 'down'} size={12} />
      </button>
      {open && (
        <table>
          <thead>
            <tr>
              <th>报备 / 时间</th>
              <th>原值</th>
              <th>最高奖励档位</th>
              <th>基数</th>
              <th>单笔金额</th>
            </tr>
          </thead>
          <tbody>
            {details.slice(0, shown).map((detail, index) => (
              <tr key={`${detail.event_id} ${detail.record_id} ${detail.revision}`}>
                <td>
                  <strong>{`第 ${index + 1} 笔报备`}</strong>{' '}
                  {formatBeijingDateTime(new Date(detail.occurred_at))}
                </td>
                <td>{`${trimDecimalZeros(detail.raw_value)} ${unitLabel(detail.binding?.unit)}`}</td>
                <td>{`第 ${detail.tier} 档`}</td>
                <td>{detail.base_amount}</td>
                <td>{detail.amount}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {open && shown < details.length && (
        <button type="button" onClick={() => setShown(Math.min(shown + STEP, details.length))}>
          继续显示 100 条
        </button>
      )}
    </div>
  );
}
