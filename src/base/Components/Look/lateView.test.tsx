// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lateView } from './lateView';
import { toast } from './toast';

let root: Root;
let frame: HTMLElement;

beforeEach(() => {
  // React expects this flag wherever `act` is used and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
});

afterEach(() => {
  act(() => root.unmount());
  frame.remove();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * A late view starts its fetch in a timer of its own. This one is queued after it, so it resolves
 * when that fetch has begun.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
/**
 * The first `act` mounts the view and runs its effects, the second lets the timer fire and takes
 * in the state that follows.
 */
const draw = async (view: ReactNode) => {
  await act(async () => root.render(view));
  await act(settled);
};
const Page = ({ name }: { name: string }) => <h1>{name}</h1>;
const Dialog = ({ open }: { open: boolean; onCancel: () => void }) => open && <h1>发布</h1>;

test('a failed fetch is repeated by the button and by the next drawing, not by itself', async () => {
  const fetch = vi.fn(() => Promise.reject<typeof Page>(new Error('offline')));
  const Late = lateView(fetch);
  await draw(<Late name="甲" />);
  await draw(<Late name="乙" />);
  expect(frame.textContent).toContain('页面加载失败');
  expect(fetch).toHaveBeenCalledTimes(1);

  // No module script is in this document, so the check for a newer build finds nothing and the
  // button goes back to waiting instead of reloading the page.
  await act(async () => frame.querySelector('button')!.click());
  await act(settled);
  expect(fetch).toHaveBeenCalledTimes(2);

  // Drawing nothing unmounts the view; the next one starts as waiting, not failed, and so fetches
  // again.
  await draw(null);
  fetch.mockResolvedValue(Page);
  await draw(<Late name="乙" />);
  expect(frame.innerHTML).toBe('<h1>乙</h1>');
});

test('it waits in a manner of its own, and is there at once the second time', async () => {
  let arrive!: (page: typeof Page) => void;
  const fetch = vi.fn(() => new Promise<typeof Page>((resolve) => (arrive = resolve)));
  const Late = lateView(fetch, <i />);
  // The drawing below joins this pending fetch, which is why one call is counted at the end.
  Late.load();
  await draw(<Late name="甲" />);
  expect(frame.innerHTML).toBe('<i></i>');
  await act(async () => arrive(Page));
  expect(frame.innerHTML).toBe('<h1>甲</h1>');
  await draw(null);
  // Deliberately without `settled`: the view has to be there in the very first rendering.
  act(() => root.render(<Late name="乙" />));
  expect(frame.innerHTML).toBe('<h1>乙</h1>');
  expect(fetch).toHaveBeenCalledTimes(1);
});

test('a layer shows neither waiting nor failure', async () => {
  const Late = lateView(() => Promise.reject<typeof Page>(new Error('offline')), null);
  await draw(<Late name="甲" />);
  expect(frame.innerHTML).toBe('');
});

test('a layer whose script is lost closes, says so once, and comes when it is opened again', async () => {
  const said: string[] = [];
  for (const kind of ['error', 'warning'] as const)
    vi.spyOn(toast, kind).mockImplementation((text) => void said.push(text));
  const script = document.createElement('script');
  vi.spyOn(script, 'getAttribute').mockReturnValue('index-1.js');
  vi.spyOn(document, 'querySelector').mockReturnValue(script);
  const answer = vi.fn<typeof fetch>();
  vi.stubGlobal('fetch', answer);
  // Each call makes a new error with the same words, so the failures add up as those of one
  // script.
  const load = vi.fn(() => Promise.reject<typeof Dialog>(new Error('HallReportPanel.js')));
  const Late = lateView(load, null);
  const close = vi.fn();
  const show = (open: boolean) => draw(<Late open={open} onCancel={close} />);

  // Round one is the first loss, so the build isn't asked for. From round two on it is:
  // 'index-1.js' means the same build and gives the advice to refresh, no answer or another script
  // name gives the plain text.
  for (const [page, text] of [
    [undefined, '页面加载失败'],
    // Firefox never asks for it again.
    ['index-1.js', '页面加载失败，请刷新页面后继续使用'],
    [undefined, '页面加载失败'],
    // Of an update something else tells, too.
    ['index-2.js', '页面加载失败'],
  ] as const) {
    // A response body can be read once, so each round gets its own.
    if (page) answer.mockResolvedValue(new Response(page));
    else answer.mockRejectedValue(new Error('offline'));
    await show(true);
    expect(said.splice(0)).toEqual([text]);
    expect(close).toHaveBeenCalledTimes(1);
    close.mockClear();
    // `close` is a mock and closes nothing. Only going from closed to open turns a failed layer
    // back to waiting.
    await show(false);
  }

  load.mockResolvedValue(Dialog);
  await show(true);
  expect(frame.innerHTML).toBe('<h1>发布</h1>');
});
