// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Channel } from '../../../im/Channel';
import type { GlobalModalHost } from '../../Service/GlobalModalHost';
import { KitProvider } from '../Look/KitProvider';
import { joinOrgURL } from './joinOrgURL';
import { ZRBase } from './ZRBase';

// Vitest hoists this above the imports, so ZRBase gets a plain button that hands over one fixed
// channel when clicked.
vi.mock('../ConversationSelect/ConversationSelect', () => ({
  ConversationSelect({ title, onFinished }: { title: string; onFinished(channels: Channel[]): void }) {
    return (
      <button type="button" onClick={() => onFinished([new Channel('g1', 2)])}>
        {title}
      </button>
    );
  },
}));

let root: Root;
/**
 * Filled through `onContext` while the component mounts; the tests call the dialogs on it as other
 * code would.
 */
let host: GlobalModalHost;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  const take = (mounted: GlobalModalHost) => {
    host = mounted;
  };
  act(() =>
    root.render(
      <KitProvider>
        <ZRBase onContext={take} />
      </KitProvider>,
    ),
  );
});

afterEach(() => {
  // Unmounted before the body is emptied, so that React removes its own nodes, including dialogs
  // drawn outside the root.
  act(() => root.unmount());
  document.body.replaceChildren();
});

/**
 * Searches the whole document, as dialogs may be drawn outside the root. The text must match
 * exactly, and a missing button makes the test throw.
 */
const press = (label: string) =>
  act(() => [...document.querySelectorAll('button')].find((one) => one.textContent === label)!.click());

test('the picker hands over its choice once, and nothing when it is dismissed', () => {
  const finished = vi.fn();
  act(() => host.showConversationSelect(finished, '转发给'));
  act(() => document.querySelector<HTMLElement>('.ant-modal-close')!.click());
  expect(finished).not.toHaveBeenCalled();
  act(() => host.showConversationSelect(finished, '转发给'));
  press('转发给');
  // One call with one argument, a list of one channel; the dismissed opening has added none.
  expect(finished.mock.calls).toEqual([[[new Channel('g1', 2)]]]);
});

test('an alert may raise the next one, and its cancel button does nothing more', () => {
  const second = vi.fn();
  const title = () => document.querySelector('.zr-confirm-title')?.textContent;
  act(() =>
    host.showAlert({
      title: '一',
      content: '',
      // Raised while the first alert is being confirmed. If the first were closed after its
      // action, that would close this one too.
      onOk: () => host.showAlert({ title: '二', content: '', onOk: second }),
    }),
  );
  press('确定');
  expect(title()).toBe('二');
  press('取消');
  expect(second).not.toHaveBeenCalled();
});

test('the page for invitations lies beside the versioned API, with encoded values', () => {
  expect(joinOrgURL('https://im.example.com/api/v1/', { orgId: 'a b', uid: '1&2', code: '/' })).toBe(
    'https://im.example.com/api/web/join_org.html?org_id=a%20b&uid=1%262&code=%2F',
  );
});
