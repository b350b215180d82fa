// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { Channel } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { toast } from '../Components/Look/toast';
import { ChannelSettingManager } from './ChannelSettingManager';
import type { ChannelDataSourceAPI } from './DataSource/DataSource';
import { ZRApp } from './ZRApp';

// The stub stands in for the data source alone, so the calls it records are exactly the field
// objects that the manager builds. Each holds one field, with booleans turned into 1 or 0.
test('each setting is written by itself; a refusal is shown and then over', async () => {
  const group = new Channel('g1', ChannelTypeGroup);
  const updateSetting = vi.fn<ChannelDataSourceAPI['updateSetting']>(async () => ({}));
  ZRApp.dataSource.channelDataSource = { updateSetting } as Partial<ChannelDataSourceAPI> as never;
  const settings = ChannelSettingManager.shared;
  await settings.saveToContacts(true, group);
  await settings.forbiddenAddFriend(false, group);
  // An empty remark is passed on as it is, which lets a user clear one.
  await settings.remark('', group);
  expect(updateSetting.mock.calls).toEqual([
    [{ save: 1 }, group],
    [{ forbidden_add_friend: 0 }, group],
    [{ remark: '' }, group],
  ]);

  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  updateSetting.mockRejectedValue({ msg: '只有群主和管理员可以操作' });
  // Were the rejection not caught inside the manager, this await would throw and the test would
  // end before looking at the toast.
  await settings.invite(true, group);
  expect(error).toHaveBeenCalledExactlyOnceWith('只有群主和管理员可以操作');
});
