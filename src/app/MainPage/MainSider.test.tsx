// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { Icon } from '../../base/Components/Look/Icon';
import { Menus } from '../../base/Service/Menus';
import { ZRApp } from '../../base/Service/ZRApp';
import { MainSider } from './MainSider';
import { MainVM } from './MainVM';

// A spy that draws nothing: its calls tell which entries were rendered.
vi.mock('../../base/Components/Look/Icon', () => ({ Icon: vi.fn(() => null) }));

test('a new count draws its own entry and nothing else of the sidebar', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.spyOn(ZRApp.shared, 'avatarChannel').mockReturnValue('');
  const unread = { chat: 1, contacts: 2 };
  for (const id of ['chat', 'contacts'] as const) {
    // The badge is read from unread when the menus are listed, so a later change of that object
    // shows at the next listing.
    ZRApp.menus.register(id, () =>
      Object.assign(new Menus(id, `/${id}`, id, null, null), { badge: unread[id] }),
    );
  }
  const sidebar = document.createElement('div');
  act(() => createRoot(sidebar).render(<MainSider vm={new MainVM()} />));
  const badges = () => [...sidebar.querySelectorAll('.zr-badge')].map(({ textContent }) => textContent);
  expect(badges()).toEqual(['1', '2']);

  // Forgets the calls of the first render, so that only redraws count from here on.
  vi.mocked(Icon).mockClear();
  unread.contacts = 3;
  act(() => ZRApp.menus.refresh());
  expect(badges()).toEqual(['1', '3']);
  // The chat entry keeps equal props and is skipped by memo; the redraw itself belongs to
  // MenuEntries, not to the whole sidebar.
  expect(vi.mocked(Icon).mock.calls.map(([{ name }]) => name)).toEqual(['contacts']);
});
