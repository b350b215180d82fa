/*
 * Lets a user pick a rule template and look through its rules before they replace those of the
 * hall. One dialog has two steps, a library of cards and a preview of the selected template, and
 * templates.previewing decides which of them is shown. The components here keep no state of their
 * own: they read the view model that is handed down as vm and call its methods. Choosing a card
 * selects a source, confirming loads its preview, and confirming again applies it.
 */
import { Button } from 'antd';
import { Icon } from '../../../base/Components/Look/Icon';
import type { BenefitRule, BenefitRuleSource } from '../../core/records/benefitRules';
import { HallDialog } from '../../core/views/HallDialog';
import { benefitOptionLabel } from '../ruleModel';
import {
  calculationScopeLabel,
  calculationSummaryText,
  ruleCycleLabel,
  settlementValueText,
} from '../ruleTexts';
import type { BenefitRulesVM } from './BenefitRulesVM';
import { allSources, benefitSourceKey } from './RuleTemplates';
import { TemplatePicture } from './TemplatePicture';
import './templateDialog.css';

/**
 * Both steps share one confirm button, so its lock joins what they need: no submit running, the
 * right to edit, a library that isn't loading and a selected template. canApply is asked only in
 * the preview; in the library a selection is enough to go on.
 */
export function TemplateDialog({ vm }: { vm: BenefitRulesVM }) {
  const { templates, submitting } = vm;
  const { previewing, libraryRead, selected } = templates;
  let confirmText = previewing ? '确认替换' : '预览';
  // Has to come after the choice above, so that a running submit replaces the text of either step.
  if (submitting) confirmText = '使用中...';
  return (
    <HallDialog
      title={previewing ? '模板预览' : '选择模板'}
      size="benefit-template"
      hideClose
      confirmText={confirmText}
      confirmDisabled={
        submitting || !vm.canEdit || libraryRead.loading || !selected || (previewing && !templates.canApply)
      }
      onCancel={templates.close}
      onConfirm={() => void (previewing ? templates.apply() : templates.loadPreview())}
    >
      {previewing ? <Preview vm={vm} /> : <Library vm={vm} />}
    </HallDialog>
  );
}

/**
 * Checks its states in order: loading, then an error or nothing to show, then the cards. An error
 * wins over a library that is still held, so after a failed read the message and its retry button
 * stand in place of the cards.
 */
function Library({ vm }: { vm: BenefitRulesVM }) {
  const { libraryRead, library, loadLibrary } = vm.templates;
  if (libraryRead.loading) return <p className="zr-template-state">正在加载模板...</p>;
  // Without a library this is an empty list, which leads to the empty state below.
  const sources = library ? allSources(library) : [];
  // Only the first recent entry is kept: [A, B, C] becomes [A], and a missing list becomes [].
  const recent = library?.recent?.slice(0, 1) ?? [];
  // Without an error, both lists must be empty to end up here. With one recent entry and no
  // sources the two sections are still drawn, and the empty one shows its own text.
  if (libraryRead.error || (sources.length === 0 && recent.length === 0)) {
    return (
      <div className="zr-template-state" role={libraryRead.error ? 'alert' : 'status'}>
        <p>{libraryRead.error || '暂无可用模板'}</p>
        <Button size="small" onClick={() => void loadLibrary()}>
          {libraryRead.error ? '重新加载' : '刷新'}
        </Button>
      </div>
    );
  }
  return (
    <div className="zr-template-library">
      <Cards vm={vm} section="recent" title="最近使用" none="暂无最近使用" sources={recent} />
      <Cards vm={vm} section="all" title="全部模板" none="暂无可用模板" sources={sources} />
    </div>
  );
}

interface CardsProps {
  vm: BenefitRulesVM;
  /**
   * An identifier that goes into the card keys and to templates.select, whereas title and none are
   * texts that people read.
   */
  section: string;
  title: string;
  none: string;
  sources: BenefitRuleSource[];
}

function Cards({ vm: { templates }, section, title, none, sources }: CardsProps) {
  return (
    <section>
      <h3>{title}</h3>
      {sources.length === 0 && <p>{none}</p>}
      <div className="zr-template-cards">
        {sources.map((source) => {
          // One template can stand in both sections, so the section is part of the key: "recent:x"
          // and "all:x" are different cards. Without it, a choice in one section would also mark
          // the card in the other. selectedCard has to be built in the same form, or no card is
          // shown as pressed.
          const key = `${section}:${benefitSourceKey(source)}`;
          return (
            <BenefitTemplateCard
              key={key}
              source={source}
              selected={key === templates.selectedCard}
              onSelect={() => templates.select(section, source)}
            />
          );
        })}
      </div>
    </section>
  );
}

interface BenefitTemplateCardProps {
  source: BenefitRuleSource;
  selected: boolean;
  onSelect: () => void;
}

/** All cards show the same picture. */
const kinds: Record<BenefitRuleSource['source_type'], string> = {
  managed_group: '厅规则',
  personal_template: '个人模板',
  public_template: '公共模板',
};

/**
 * For assistive technology aria-label replaces the text inside the button, so the kind of template
 * is given again as its description.
 */
function BenefitTemplateCard({ source, selected, onSelect }: BenefitTemplateCardProps) {
  return (
    <button
      type="button"
      className={`source-card is-${source.source_type}`}
      aria-label={`选择${source.name}`}
      aria-description={kinds[source.source_type]}
      aria-pressed={selected}
      title={source.name}
      onClick={onSelect}
    >
      <TemplatePicture />
      <small>{kinds[source.source_type]}</small>
      <span>{source.name}</span>
    </button>
  );
}

/**
 * The warning stays in view while the read below it goes through loading, error or result. Rules
 * are drawn only if neither loading nor an error is reported, so a preview that is still held
 * never stands beside either.
 */
function Preview({ vm }: { vm: BenefitRulesVM }) {
  const { templates, submitting } = vm;
  // Despite its name, setError is no setter: it is a text, shown as an alert above the table when
  // it isn't empty.
  const { selected, preview, previewRead, setError } = templates;
  return (
    <section className="zr-template-preview" aria-label="规则预览">
      <header>
        <strong>{selected?.name}</strong>
        <Button size="small" disabled={submitting} onClick={templates.backToChoice}>
          返回选择
        </Button>
      </header>
      <p className="is-warning">
        <Icon name="alert" size={14} />
        确认后将整套替换当前厅的福利规则，不是追加；历史金额不变，新规则从下周期生效。
      </p>
      {previewRead.loading && <p role="status">正在加载完整规则...</p>}
      {previewRead.error && (
        <p className="is-error" role="alert">
          {previewRead.error}
          <Button size="small" onClick={() => void templates.loadPreview()}>
            重新预览
          </Button>
        </p>
      )}
      {preview && !previewRead.loading && !previewRead.error && (
        <>
          {preview.description && <p>{preview.description}</p>}
          <p>{`共 ${preview.rules.length} 条规则 · 金额单位：人民币元。来源与权限将在提交时由服务端再次校验。`}</p>
          {setError && <Alert text={setError} />}
          {preview.rules.length === 0 && <Alert text="模板没有规则，不能替换当前厅配置。" />}
          <table>
            <thead>
              <tr>
                <th>福利项目</th>
                <th>计算逻辑</th>
                <th>配置检查</th>
              </tr>
            </thead>
            <tbody>
              {preview.rules.map((rule) => (
                <PreviewRow key={rule.rule_no} vm={vm} rule={rule} />
              ))}
            </tbody>
          </table>
          {preview.rules.some((rule) => templates.ruleError(rule)) && (
            <Alert text="存在未配置或不适用于当前厅的规则，不能导入。请先补齐来源模板的计算配置。" />
          )}
        </>
      )}
    </section>
  );
}

const Alert = ({ text }: { text: string }) => (
  <p className="is-error" role="alert">
    {text}
  </p>
);

function PreviewRow({ vm, rule }: { vm: BenefitRulesVM; rule: BenefitRule }) {
  const { options, metrics, templates } = vm;
  // An empty text means that the rule can be used. Preview asks the same method about each rule
  // for the message under the table, so a faulty row and that message appear together.
  const error = templates.ruleError(rule);
  const requirement = rule.minimum_requirement || '未填写最低要求';
  // A missing minimum is spelled out, but a missing related requirement adds nothing: "A" and "B"
  // give "A；关联要求：B", "A" alone stays "A".
  const related = rule.related_requirement ? `；关联要求：${rule.related_requirement}` : '';
  const type = benefitOptionLabel(options.settlement_types, rule.settlement_type);
  const method = benefitOptionLabel(options.settlement_methods, rule.settlement_method);
  return (
    <tr>
      <td>
        <strong>{rule.item_name}</strong>
        <small>{`${benefitOptionLabel(options.categories, rule.category)} · ${ruleCycleLabel(rule, options)}`}</small>
      </td>
      <td>
        {`${type} · ${method} ${settlementValueText(rule)}`}
        <small>{requirement + related}</small>
        {rule.calculation && (
          <small>{`${calculationScopeLabel(rule)}；${calculationSummaryText(rule, metrics)}`}</small>
        )}
      </td>
      <td className={error ? 'is-error' : 'is-usable'}>{error || '可使用'}</td>
    </tr>
  );
}
