// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { toast } from '../../base/Components/Look/toast';
import type { LabelService } from './LabelService';
import { UserLabelsVM } from './UserLabelsVM';
import { normalizeUserLabels, type UserLabel } from './userLabels';

/**
 * The friend under test, "a", is in label 1 and not in label 2.
 */
const labels = normalizeUserLabels([
  { id: 1, name: '主持', members: [{ uid: 'a' }] },
  { id: 2, name: '歌手', members: [{ uid: 'b' }] },
]);
const list = vi.fn<LabelService['list']>();
const setUserLabels = vi.fn<LabelService['setUserLabels']>();
/**
 * The view model is not mounted here, so the first reading is the one that `show` starts.
 */
const vmOf = () => new UserLabelsVM('a', { list, setUserLabels } as Partial<LabelService> as LabelService);

test('of two quick openings only the second one’s reply counts', async () => {
  const answers: ((reply: UserLabel[]) => void)[] = [];
  list.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const vm = vmOf();
  const first = vm.show();
  vm.hide();
  const second = vm.show();
  // The reply to the dropped first reading comes while the second is still waiting. It must
  // neither fill the labels nor end the loading state.
  answers[0]!(labels);
  await first;
  expect([vm.reading.loading, vm.labels]).toEqual([true, []]);
  answers[1]!(labels.slice(0, 1));
  await second;
  expect([vm.reading.loading, vm.names, vm.selectedIDs]).toEqual([false, ['主持'], [1]]);
});

test('a choice is saved once, cannot be closed meanwhile, and stays when it is refused', async () => {
  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  list.mockResolvedValue(labels);
  const vm = vmOf();
  await vm.show();
  vm.toggle(2);
  vm.toggle(1);
  // Holds the save open until `refuse` is called, so that the calls in between meet a view model
  // that is saving.
  let refuse = () => {};
  setUserLabels.mockReturnValueOnce(new Promise((_, reject) => (refuse = () => reject({ msg: '已更新' }))));
  const saved = vm.confirm();
  vm.confirm();
  vm.hide();
  // The ticks went from [1] to [1, 2] to [2]. The second `confirm` sent nothing, and `hide` left
  // the popover open.
  expect([vm.open, setUserLabels.mock.calls]).toEqual([true, [['a', [2], [1]]]]);
  refuse();
  await saved;
  expect([vm.open, vm.selectedIDs, error.mock.calls]).toEqual([true, [2], [['已更新']]]);
  // The refused choice is still ticked, so confirming again is enough.
  setUserLabels.mockResolvedValueOnce();
  await vm.confirm();
  expect(vm.open).toBe(false);
});
