// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../../base/Components/Look/toast';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import type { BenefitRule, BenefitRuleSet } from '../../core/records/benefitRules';
import { DEFAULT_BENEFIT_RULE_OPTIONS, newBenefitRule } from '../ruleModel';
import { BenefitRulesVM } from './BenefitRulesVM';

const rule = newBenefitRule(0);
const told: unknown[] = [];
const ids: (string | undefined)[] = [];
let version: number;
let rules: BenefitRule[];
/** How many requests are carried out from now on before the line swallows an answer. */
let untilLost: number;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(toast, 'error').mockImplementation((text) => void told.push(text));
  vi.spyOn(toast, 'success').mockReturnValue(undefined);
  told.length = 0;
  ids.length = 0;
  version = 1;
  rules = [rule];
  untilLost = Infinity;
});
afterEach(() => void vi.useRealTimers());

const ruleSet = () =>
  ({ group_no: 'g', version: String(version), permissions: { can_edit: true }, rules }) as BenefitRuleSet;

/**
 * Moves the service on by one version. The tests also call it directly for a colleague's change,
 * after which a save based on the earlier version gets a 409.
 */
function save(changed: BenefitRule[]): void {
  version += 1;
  rules = changed;
}

async function edit() {
  const answers = new Map<string | undefined, BenefitRuleSet>();
  const replaceBenefitRules: HallApiClient['replaceBenefitRules'] = async (_no, base, changed, id) => {
    ids.push(id);
    // A known id gets its stored answer again, with no version check and no second save. That is
    // what makes repeating a lost request harmless here.
    if (!answers.has(id)) {
      if (base !== String(version)) throw new HallApiError(409, '', '');
      save(changed);
      answers.set(id, ruleSet());
    }
    // The change is stored before the answer can get lost. At 0 this request hangs and the count
    // goes to -1, which is truthy, so later ones are answered; at 1 the second request hangs.
    // Infinity stays Infinity, so nothing is lost.
    return untilLost-- ? answers.get(id)! : new Promise(() => {});
  };
  const vm = new BenefitRulesVM({
    getBenefitRules: async () => ruleSet(),
    getBenefitRuleOptions: async () => DEFAULT_BENEFIT_RULE_OPTIONS,
    getDataCenterMetricDefinitions: async () => ({ items: [] }),
    replaceBenefitRules,
  } as unknown as HallApiClient);
  vm.selectHall('g');
  await vi.advanceTimersByTimeAsync(0);
  vm.edit(rule);
  const confirm = async (item_name: string) => {
    vm.confirmEditor({ ...rule, item_name });
    // A hanging request only ends through a time limit, so the fake clock has to be moved on
    // before the outcome can be checked.
    await vi.advanceTimersByTimeAsync(15_000);
  };
  return { vm, confirm };
}

const swallowed = '网络连接失败，请稍后重试';

test('a save that the line has swallowed locks nobody in, and is the same one when it is tried again', async () => {
  const { vm, confirm } = await edit();
  untilLost = 0;
  await confirm('甲');
  expect([vm.submitting, !!vm.editor, told]).toEqual([false, true, [swallowed]]);
  await confirm('甲');
  expect(vm.editor).toBeUndefined();
  expect(ids[1]).toBe(ids[0]);
});

test('however many answers are lost, only the work of others is told as theirs', async () => {
  const { vm, confirm } = await edit();
  const names = ['甲', '乙', '丙'];
  // Each press first asks how the one before has ended.
  for (const [index, name] of names.entries()) {
    // The first press sends one request, and that one is lost. Each later press sends two: the
    // repeat of the earlier save, which is answered, and its own, which is lost.
    untilLost = Math.min(index, 1);
    await confirm(name);
    expect(rules[0]!.item_name).toBe(name);
  }
  // The three saves took the version from 1 to 4, and this makes it 5. Repeating 丙 yields 4, so 丁
  // is sent on 4 and refused: a real conflict.
  save([{ ...rule, item_name: '同事' }]);
  untilLost = Infinity;
  await confirm('丁');
  expect(told).toEqual([...names.map(() => swallowed), '这条规则刚被其他管理员修改，再次确认将覆盖']);
  await confirm('丁');
  expect([vm.editor, rules[0]!.item_name]).toEqual([undefined, '丁']);
});

test("what somebody has given up after a lost answer isn't told as the work of others either", async () => {
  const { vm, confirm } = await edit();
  untilLost = 0;
  await confirm('甲');
  // The line is too slow to show what has been stored before the rule is opened again.
  vi.spyOn(vm.repository, 'getBenefitRules').mockReturnValueOnce(new Promise(() => {}));
  vm.closeEditor();
  vm.edit(rule);
  untilLost = Infinity;
  // The editor was reopened on version 1 while 甲 is stored as version 2, so this press conflicts
  // with the user's own earlier save and gets the milder text.
  await confirm('乙');
  expect(told).toEqual([swallowed, '规则已在其他设备更新，你填写的内容已保留，请再次确认']);
  await confirm('乙');
  expect([vm.editor, rules[0]!.item_name]).toEqual([undefined, '乙']);
});
