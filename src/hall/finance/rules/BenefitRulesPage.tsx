/*
 * Shows the benefit rules of one hall in groups that fold, with a filter, an Excel export and
 * dialogs for editing, deleting and templates. BenefitRulesPage creates the BenefitRulesVM; the
 * components below it read that model while rendering and send each action back to it. Rules
 * settles which state the list is in before any group is drawn, and RuleRow takes its texts from
 * ruleTexts. Little state lives in the components themselves: a row remembers what it last found
 * missing, and the delete dialog keeps a name and the place of the focus.
 */
import { Button, Input, Tooltip } from 'antd';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { PageFrame } from '../../../base/Components/Layout/PageFrame';
import { describesDialog } from '../../../base/Components/Look/dialogTexts';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { noteFocus } from '../../../base/Utils/noteFocus';
import { saveBlob } from '../../../base/Utils/saveFile';
import { HallApiClient } from '../../core/api/HallApiClient';
import type { BenefitRule, OptionEntry } from '../../core/records/benefitRules';
import { HallDialog } from '../../core/views/HallDialog';
import { FinanceHallPicker } from '../report/FinanceHallPicker';
import { benefitOptionLabel } from '../ruleModel';
import {
  benefitRuleRows,
  calculationPendingText,
  calculationScopeLabel,
  settlementValueText,
} from '../ruleTexts';
import { buildXlsxWorkbook, XLSX_TYPE } from '../xlsx';
import { BenefitRuleEditorDialog } from './BenefitRuleEditorDialog';
import { BenefitRulesVM } from './BenefitRulesVM';
import { HallSelect } from './HallSelect';
import type { RuleGroup } from './ruleGroups';
import { TemplateDialog } from './TemplateDialog';
import './benefitRulesPage.css';

/** By which rules a hall pays its people. */
export function BenefitRulesPage({ repository }: { repository?: HallApiClient }) {
  // The client is made inside create, so a given repository replaces it without a second one being
  // built.
  return (
    <Provider
      create={() => new BenefitRulesVM(repository ?? new HallApiClient())}
      render={(vm) => <Page vm={vm} />}
    />
  );
}

function Page({ vm }: { vm: BenefitRulesVM }) {
  const { editor, ruleSet, halls, hallsRead } = vm;
  // Having no halls is certain only after a read that neither runs nor failed. Until then the
  // picker stands there disabled, and the page does not claim that there are none.
  const hasNone = halls.length === 0 && !hallsRead.loading && !hallsRead.error;
  // The editor's key joins the rule number and the draft's waiting flag. The dialog copies its
  // rule on the first render only, so a new key is what makes it start afresh for the next rule,
  // and also when a draft pauses or goes on with the same rule.
  return (
    <PageFrame
      title="福利规则配置"
      head={
        <>
          {ruleSet && !vm.canEdit && <span className="zr-benefit-chip">只读</span>}
          <div className="zr-benefit-rules-hall">
            <span>厅名称</span>
            {hasNone ? (
              <Button disabled aria-label="选择厅：暂无可用厅">
                暂无可用厅
              </Button>
            ) : (
              <FinanceHallPicker
                groups={halls}
                selectedGroupNo={vm.groupNo}
                disabled={halls.length === 0}
                onConfirm={(groupNo) => vm.selectHall(groupNo)}
              />
            )}
          </div>
          <Input
            className="zr-benefit-rules-search"
            placeholder="搜索奖励名称或关联项目名称"
            value={vm.typed.keyword}
            suffix={<Icon name="search" size={16} />}
            onChange={(event) => vm.type({ keyword: event.target.value })}
            onPressEnter={vm.applyFilter}
          />
        </>
      }
    >
      <Toolbar vm={vm} />
      <div className="zr-benefit-rules-groups">
        <Rules vm={vm} />
      </div>
      {editor && (
        <BenefitRuleEditorDialog
          key={`${editor.rule.rule_no}:${editor.completionDraft?.awaitingContinuation}`}
          initialRule={editor.rule}
          options={vm.options}
          metrics={vm.metrics}
          metricsLoading={vm.metricsRead.loading}
          metricsError={vm.metricsRead.error}
          submitting={vm.submitting}
          disabled={!vm.canEdit}
          completionDraft={editor.completionDraft}
          onReloadMetrics={() => void vm.loadMetrics()}
          onContinueCompletion={vm.continueCompletion}
          onCancel={vm.closeEditor}
          onConfirm={vm.confirmEditor}
        />
      )}
      {vm.deleting && <DeleteDialog vm={vm} rule={vm.deleting} />}
      {vm.templates.isOpen && <TemplateDialog vm={vm} />}
    </PageFrame>
  );
}

/**
 * The selects and the search field write to vm.typed, and applyFilter is called by the query
 * button or by Enter in the search field. The buttons on the right depend on different rights:
 * adding and importing need canEdit, saving a template needs can_manage_templates.
 */
function Toolbar({ vm }: { vm: BenefitRulesVM }) {
  const { options, typed, submitting, ruleSet } = vm;
  // The export takes these rules, so the workbook follows the filter and not the whole rule set.
  const shown = vm.shownRules;
  // Builds one select. The added first entry has an empty value, which stands for no restriction,
  // and the key names the field of vm.typed that it reads and writes.
  const filter = (
    label: string,
    name: string,
    key: 'category' | 'method' | 'cycle',
    all: string,
    entries: readonly OptionEntry[],
  ) => (
    <div className="zr-benefit-filter">
      <span>{label}</span>
      <HallSelect
        ariaLabel={name}
        value={typed[key]}
        options={[{ value: '', label: all }, ...entries]}
        onChange={(value) => vm.type({ [key]: value })}
      />
    </div>
  );
  // The rows include the headings, and the file is named after the hall, or by a general word
  // while no hall name is known.
  const download = () => {
    const rows = benefitRuleRows(shown, options);
    const file = new Blob([buildXlsxWorkbook('福利规则', rows)], { type: XLSX_TYPE });
    saveBlob(file, `${vm.hallName || '福利规则'}-福利规则.xlsx`);
  };
  // Saving a template counts the rules of the whole set, not the filtered ones. Without a rule set
  // its permission test already disables the button, so ruleSet.rules is read only when there is a
  // set.
  return (
    <div className="zr-benefit-toolbar">
      {filter('奖励分类', '奖励分类', 'category', '全部分类', options.categories)}
      {filter('结算方式', '结算方式筛选', 'method', '全部', options.settlement_methods)}
      {filter('结算周期', '结算周期筛选', 'cycle', '全部', options.settlement_cycles)}
      <Button type="primary" onClick={vm.applyFilter}>
        查询
      </Button>
      <Button onClick={vm.resetFilter}>重置</Button>
      <div className="zr-benefit-actions">
        <Button icon={<Icon name="download" size={16} />} disabled={shown.length === 0} onClick={download}>
          导出 Excel
        </Button>
        <Button
          color="primary"
          variant="filled"
          icon={<Icon name="plus" size={16} />}
          disabled={!vm.canEdit || submitting || vm.isFull}
          onClick={() => vm.add()}
        >
          新增福利规则
        </Button>
        <Tooltip title="导入模板">
          <Button
            aria-label="导入模板"
            icon={<Icon name="import" size={16} />}
            disabled={!vm.canEdit || submitting}
            onClick={() => vm.templates.open()}
          />
        </Tooltip>
        <Button
          disabled={!ruleSet?.permissions.can_manage_templates || submitting || ruleSet.rules.length === 0}
          onClick={() => void vm.templates.save()}
        >
          保存模板
        </Button>
      </div>
    </div>
  );
}

/**
 * One frame for failures and empty lists. A failure is an alert, which screen readers announce at
 * once, while the other texts are a mere status.
 */
function State({ text, failed = false, children }: { text: string; failed?: boolean; children?: ReactNode }) {
  return (
    <div className={`zr-benefit-state${failed ? ' is-failed' : ''}`} role={failed ? 'alert' : 'status'}>
      <Icon name="welfare" size={26} />
      <p>{text}</p>
      {children}
    </div>
  );
}

/**
 * The checks run from the outside in: reading, failure, no hall, no groups, then the list. Each
 * one returns, so the later ones can rely on a finished read and a chosen hall.
 */
function Rules({ vm }: { vm: BenefitRulesVM }) {
  const { rulesRead, hallsRead, ruleSet } = vm;
  if (hallsRead.loading || rulesRead.loading) return <Loading text="正在加载福利规则..." />;
  // The failure of the halls comes first, because without halls there is no choice of whose rules
  // to read.
  const error = hallsRead.error || rulesRead.error;
  if (error) {
    // Repeats the read that failed: the rules if a hall is chosen and the halls were read,
    // otherwise the halls.
    const again = () => void (vm.groupNo && !hallsRead.error ? vm.load() : vm.loadHalls());
    return (
      <State failed text={error}>
        <Button size="small" onClick={again}>
          重新加载
        </Button>
      </State>
    );
  }
  if (!vm.groupNo) return <State text="暂无可用厅" />;
  const { groups } = vm;
  if (groups.length === 0) {
    // Tells a hall without rules from a filter that matches none. Only the former offers to add a
    // first rule, and only to those who can edit.
    const isEmpty = !ruleSet?.rules.length;
    return (
      <State text={isEmpty ? '当前厅暂未配置福利规则' : '没有符合筛选条件的福利规则'}>
        {isEmpty && vm.canEdit && (
          <Button size="small" color="primary" variant="filled" onClick={() => vm.add()}>
            新增第一条规则
          </Button>
        )}
      </State>
    );
  }
  // The visible headings stand once above all groups and are hidden from screen readers, since
  // every open group has a table with a visually hidden head of its own.
  return (
    <>
      <div className="zr-benefit-columns" aria-hidden="true">
        {columns.map((column) => (
          <span key={column}>{column}</span>
        ))}
      </div>
      {groups.map((group) => (
        <Group key={group.key} vm={vm} group={group} />
      ))}
    </>
  );
}

/**
 * Used for the visible headings and for the head of each table. The cells of RuleRow must keep
 * this order and number.
 */
const columns = ['名称', '最低要求', '结算方式', '结算', '关联项目名称', '关联要求', '操作'];

/**
 * A group's button names the action it will take, while aria-expanded tells the present state. The
 * rows of a folded group are not rendered at all, so a row forgets what it last found missing when
 * its group is folded.
 */
function Group({ vm, group }: { vm: BenefitRulesVM; group: RuleGroup }) {
  // The model stores the folded groups, so a group whose key it does not know starts open.
  const open = !vm.collapsed.has(group.key);
  return (
    <section>
      <button
        type="button"
        className="zr-benefit-group"
        aria-label={`${open ? '收起' : '展开'}${group.title}`}
        aria-expanded={open}
        onClick={() => vm.toggleGroup(group.key)}
      >
        <Icon name={open ? 'down' : 'right'} size={14} />
        <strong>{group.title}</strong>
        <span className={`zr-benefit-chip${group.isWeekly ? ' is-weekly' : ''}`}>{group.cycle}</span>
        <span>{group.type}</span>
      </button>
      {open && (
        <table aria-label={group.title}>
          <thead className="zr-visually-hidden">
            <tr>
              {columns.map((column) => (
                <th key={column}>{column}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {group.rules.map((rule) => (
              <RuleRow key={rule.rule_no} vm={vm} rule={rule} />
            ))}
          </tbody>
        </table>
      )}
    </section>
  );
}

/**
 * One rule with its scope, what it still lacks, and its actions. Empty related fields show a dash,
 * so that a blank cell is not taken for a loading one.
 */
function RuleRow({ vm, rule }: { vm: BenefitRulesVM; rule: BenefitRule }) {
  const scope = calculationScopeLabel(rule);
  const pending = calculationPendingText(
    rule,
    vm.metrics,
    vm.metricsRead.loading,
    vm.metricsRead.error !== '',
  );
  // A rule without a calculation lacks it whatever the catalogue says, so its answer is settled
  // even during a read.
  const isReading = !!rule.calculation && vm.metricsRead.loading;
  // Stands while the catalogue is read again, also if nothing was missing: the row would change its height for a moment.
  const found = useRef<{ missing?: string }>(undefined);
  // The answer is wrapped in an object to tell two cases apart: no object means nothing is known
  // yet, an object with an undefined missing means that nothing is lacking.
  if (!isReading) found.current = { missing: pending };
  // On a first read found is empty, so the row shows that the catalogue is unavailable, in its
  // loading look. If that read finds the rule complete, the notice goes, and a second read keeps
  // it away: found.current then holds undefined, which must not fall back to pending.
  const missing = found.current ? found.current.missing : pending;
  // Editing and deleting are locked together, both for readers without the right and while a
  // change is being sent.
  const locked = !vm.canEdit || vm.submitting;
  return (
    <tr className="zr-benefit-rule">
      <td>
        <span title={rule.item_name}>{rule.item_name}</span>
        {scope && <span className="zr-benefit-chip">{scope}</span>}
        {missing && (
          <span className={`zr-benefit-pending${found.current ? '' : ' is-loading'}`}>
            <Icon name="alert" size={13} />
            {missing}
          </span>
        )}
      </td>
      <td title={rule.minimum_requirement}>{rule.minimum_requirement}</td>
      <td>{benefitOptionLabel(vm.options.settlement_methods, rule.settlement_method)}</td>
      <td className="is-value" title={rule.settlement_value}>
        {settlementValueText(rule) || '-'}
      </td>
      <td title={rule.related_project_name}>{rule.related_project_name || '-'}</td>
      <td title={rule.related_requirement}>{rule.related_requirement || '-'}</td>
      <td>
        <IconButton
          small
          icon="edit"
          label={`编辑${rule.item_name}`}
          disabled={locked}
          onClick={() => vm.edit(rule)}
        />
        <IconButton
          small
          icon="trash"
          label={`删除${rule.item_name}`}
          disabled={locked}
          onClick={() => vm.askToDelete(rule)}
        />
      </td>
    </tr>
  );
}

/**
 * Stands while vm.deleting holds a rule. Cancelling calls askToDelete without one, and confirming
 * is left to the model, whose submitting flag changes the button's text and locks it.
 */
function DeleteDialog({ vm, rule }: { vm: BenefitRulesVM; rule: BenefitRule }) {
  // Its name stays in the dialog while the rule goes.
  const [name] = useState(rule.item_name);
  // The button that opened this goes with the rule: the next one gets the focus.
  const [refocus] = useState(noteFocus);
  // The noted function is returned as the cleanup of the effect, so it runs when the dialog is
  // taken away and not when it opens. noteFocus itself ran during the first render, before the
  // dialog could take the focus.
  useEffect(() => refocus, [refocus]);
  return (
    <HallDialog
      title="温馨提示"
      size="benefit-delete"
      hideHeader
      hideClose
      danger
      confirmText={vm.submitting ? '删除中...' : '确认'}
      confirmDisabled={vm.submitting || !vm.canEdit}
      onCancel={() => vm.askToDelete()}
      onConfirm={vm.delete}
    >
      <div className="zr-benefit-delete">
        <span className="is-mark">
          <Icon name="shield" size={22} />
        </span>
        <strong>温馨提示</strong>
        <p ref={describesDialog}>
          您确认要删除“
          <span className="is-name" title={name}>
            {name}
          </span>
          ”规则吗？
        </p>
      </div>
    </HallDialog>
  );
}
