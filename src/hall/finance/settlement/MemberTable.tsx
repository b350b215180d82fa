/*
 * Draws the members of one settlement as a table, a page at a time, with each member's lines
 * folded under their row. The settlement brings the rows and paging figures, while the view model
 * holds which member is open, whether amounts may be shown and whether a read is running. Presses
 * on the page and detail buttons go to that view model, and nothing is kept in state here. An open
 * member gets a second row, whose inner table hands the wording of each line to the explanation
 * components.
 */
import { Button } from 'antd';
import type { BenefitSettlement, SettlementLine, SettlementMember } from '../../core/records/finance';
import { shortNoText } from '../labels';
import { SettlementEventDetails } from './SettlementEventDetails';
import { SettlementLineExplanation } from './SettlementLineExplanation';
import type { SettlementVM } from './SettlementVM';
import './memberTable.css';

export function MemberTable({ vm, settlement }: { vm: SettlementVM; settlement: BenefitSettlement }) {
  const { members, pagination } = settlement;
  const { page } = pagination;
  // At least one page, so an empty settlement still has a last page to compare with. With 41
  // members and a limit of 20, 41 / 20 = 2.05 rounds up to 3.
  const pages = Math.max(1, Math.ceil(pagination.total / pagination.limit));
  // Both page buttons are held while a read runs, so a second press can't count on from a page
  // that is about to change.
  const { loading } = vm.settlementRead;
  return (
    <section className="zr-settlement-card zr-settlement-members">
      <table>
        <thead>
          <tr className="is-head">
            <th>成员</th>
            <th>计算金额（元）</th>
            <th>明细</th>
          </tr>
        </thead>
        <tbody>
          {members.map((member, index) => (
            <MemberRows key={member.uid} vm={vm} member={member} number={index + 1} />
          ))}
          {members.length === 0 && (
            <tr>
              <td colSpan={3} className="is-empty">
                {vm.hasAmounts ? '该周期没有成员计算记录' : '—'}
              </td>
            </tr>
          )}
        </tbody>
      </table>
      {pagination.total > pagination.limit && (
        <nav aria-label="成员分页">
          <Button size="small" disabled={page === 1 || loading} onClick={() => vm.goTo(page - 1)}>
            上一页
          </Button>
          <span>{`${page} / ${pages}`}</span>
          <Button size="small" disabled={page >= pages || loading} onClick={() => vm.goTo(page + 1)}>
            下一页
          </Button>
        </nav>
      )}
    </section>
  );
}

/**
 * A name that is empty or merely repeats the uid counts as not saved, and the position within the
 * shown page stands in for it. The two rows come in a fragment because they must be direct
 * children of the table body.
 */
function MemberRows({ vm, member, number }: { vm: SettlementVM; member: SettlementMember; number: number }) {
  const { uid, display_name: name, total, lines } = member;
  // The view model keeps a single uid, so opening one member folds the one that was open before.
  const open = vm.openMember === uid;
  return (
    <>
      <tr className={open ? 'is-open' : undefined}>
        <th>
          <span title={shortNoText(member.short_no)}>
            {name && name !== uid ? name : `成员 ${number}（名称未保存）`}
          </span>
        </th>
        <td>{vm.hasAmounts ? `¥ ${total}` : '—'}</td>
        <td>
          <button type="button" aria-expanded={open} onClick={() => vm.toggleMember(uid)}>
            {open ? '收起' : '查看计算明细'}
          </button>
        </td>
      </tr>
      {open && (
        <tr className="zr-settlement-lines">
          <td colSpan={3}>
            <LineTable lines={lines} />
          </td>
        </tr>
      )}
    </>
  );
}

/**
 * Lines are keyed by `rule_no`, which must therefore be unique within a member. A line of scope
 * `event` shows a dash as its base, since its bases stand with the single reports below the
 * explanation.
 */
function LineTable({ lines }: { lines: SettlementLine[] }) {
  return (
    <div className="zr-settlement-lines-frame">
      <table>
        <thead>
          <tr className="is-head">
            <th>规则</th>
            <th>命中</th>
            <th>基数</th>
            <th>金额</th>
            <th>排名</th>
            <th>原因 / 输入</th>
          </tr>
        </thead>
        <tbody>
          {lines.map((line) => (
            <tr key={line.rule_no}>
              <th>{line.item_name || '福利规则（历史名称未保存）'}</th>
              <td>
                <span className={`zr-settlement-hit${line.matched ? ' is-hit' : ''}`}>
                  {line.matched ? '命中' : '未命中'}
                </span>
              </td>
              <td>{(line.scope !== 'event' && line.base_amount) || '—'}</td>
              <td className="is-amount">{line.amount}</td>
              <td>{line.rank || '—'}</td>
              <td>
                <SettlementLineExplanation line={line} />
                {line.scope === 'event' && <SettlementEventDetails line={line} />}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
