// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ZRApp } from '../../Service/ZRApp';
import { Sex } from '../Form/Sex';
import { toast } from '../Look/toast';
import { MeInfoVM } from './MeInfoVM';

/**
 * Gets its answer in `beforeEach`, which also replaces the rejection that the last test sets.
 */
const put = vi.spyOn(ZRApp.apiClient, 'put');
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
/**
 * One instance serves all tests, as it reads the login on every access: resetting the login resets
 * the profile.
 */
const vm = new MeInfoVM();

beforeEach(() => {
  vi.clearAllMocks();
  put.mockResolvedValue({});
  Object.assign(ZRApp.loginInfo, { uid: 'me', name: '知夏', sex: Sex.Female });
});

// The columns are title, action, result, body sent (undefined for no request) and the name
// afterwards. ' 知夏 ' trims to the current name, so it succeeds without a request.
test.each<[string, () => Promise<boolean>, boolean, object | undefined, string]>([
  ['a name of blanks', () => vm.saveName('  '), false, undefined, '知夏'],
  ['the same name', () => vm.saveName(' 知夏 '), true, undefined, '知夏'],
  ['another name', () => vm.saveName(' 阿夏 '), true, { name: '阿夏' }, '阿夏'],
  ['the same sex', () => vm.saveSex(Sex.Female), true, undefined, '知夏'],
  ['another sex', () => vm.saveSex(Sex.Male), true, { sex: '1' }, '知夏'],
])('saving %s', async (_, save, result, sent, name) => {
  expect(await save()).toBe(result);
  expect(put.mock.calls).toEqual(sent ? [['user/current', sent]] : []);
  expect(vm.name).toBe(name);
});

// The login is updated after the request has succeeded, so a rejection leaves the old name.
test('what the service refuses changes nothing here', async () => {
  put.mockRejectedValue({ msg: '名字含有违禁词' });
  expect(await vm.saveName('违禁')).toBe(false);
  expect(error).toHaveBeenCalledWith('名字含有违禁词');
  expect(vm.name).toBe('知夏');
});
