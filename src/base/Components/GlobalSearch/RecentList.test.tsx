// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { CommonDataSourceAPI } from '../../Service/DataSource/DataSource';
import { ZRApp } from '../../Service/ZRApp';
import { GlobalSearch } from './GlobalSearch';
import { saveRecentSearch } from './recentSearchHistory';

// React expects this flag wherever act is used and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

test('without anything else to show, the panel offers what was chosen lately', async () => {
  // An answer without items gives an empty favourites preview.
  const source = { getImageURL: (path: string) => path, getFavorites: async () => ({}) };
  ZRApp.dataSource.commonDataSource = source as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  const post = vi.spyOn(ZRApp.apiClient, 'post').mockResolvedValue({});
  // The history is kept per user, so this must be the uid that the entries are saved under.
  ZRApp.loginInfo.uid = 'u1';
  saveRecentSearch('u1', { keyword: '约定', type: 'message', targetId: '18', title: '白榆' });
  saveRecentSearch('u1', { keyword: '夜', type: 'group', targetId: 'g1', title: '深夜场' });

  const onClick = vi.fn();
  const panel = document.body.appendChild(document.createElement('div'));
  const root = createRoot(panel);
  await act(async () => root.render(<GlobalSearch compact onClick={onClick} />));
  const press = (text: string) =>
    act(async () =>
      [...panel.querySelectorAll('button')].find((one) => one.textContent?.includes(text))?.click(),
    );

  // A group is handed to the host straight away, rebuilt from the stored id and title.
  await press('深夜场');
  expect(onClick).toHaveBeenCalledExactlyOnceWith(
    { channel_id: 'g1', channel_type: 2, channel_name: '深夜场' },
    'group',
  );
  await press('白榆');
  expect(panel.querySelector('input')?.value).toBe('约定');
  // Counts from the start of the test: neither opening the panel nor choosing the group may have
  // sent a request.
  expect(post).toHaveBeenCalledExactlyOnceWith(
    'search/global',
    expect.objectContaining({ keyword: '约定', page: 1 }),
  );

  // Emptying the field brings the recent list back, and with it the button that clears the
  // history.
  await act(async () => panel.querySelector<HTMLElement>('[aria-label="清空"]')?.click());
  await press('清除');
  expect(panel.textContent).toContain('输入关键词搜索联系人、群聊、聊天记录和收藏');
  act(() => root.unmount());
});
