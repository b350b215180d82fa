// @vitest-environment happy-dom
import { act, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KitProvider } from '../../base/Components/Look/KitProvider';
import { toast } from '../../base/Components/Look/toast';
import { hasUnsent } from '../../base/Service/unsent';
import { ZRApp } from '../../base/Service/ZRApp';
import { MomentsApiError } from '../api/MomentsApiError';
import { sharedMomentsRepository as repository } from '../api/MomentsRepository';
import { type MomentRecord, normalizeMoment } from '../model/records';
import { MomentCard } from './MomentCard';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
const warning = vi.spyOn(toast, 'warning').mockImplementation(() => {});
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
vi.spyOn(toast, 'success').mockImplementation(() => {});
const like = vi.spyOn(repository, 'like').mockResolvedValue({});
const detail = vi.spyOn(repository, 'detail');
const createComment = vi.spyOn(repository, 'createComment');
const deleted = vi.fn();

let root: Root;
let box: HTMLElement;
beforeEach(async () => {
  // Forgets the calls but keeps the implementations, so the stubs above still answer. An answer
  // that one test sets for detail lasts into the next one unless that sets its own.
  vi.clearAllMocks();
  // The user is 'me' while the moment is by 'u1', so the card is drawn as somebody else's, without
  // its delete button.
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 't', name: '知夏' });
  ZRApp.dataSource.commonDataSource = { getImageURL: (path: string) => path } as never;
  box = document.body.appendChild(document.createElement('div'));
  root = createRoot(box);
  await act(() => root.render(<Shown />));
});
afterEach(async () => {
  await act(() => root.unmount());
  document.body.replaceChildren();
});

const moment = normalizeMoment({ moment_no: 'm1', publisher: 'u1', publisher_name: '顾北', text: '你好' });

/**
 * Plays the list's part: what onChanged reports comes back as the moment prop, which is how a like
 * or a new comment gets onto the card.
 */
function Shown() {
  const [shown, setShown] = useState<MomentRecord>(moment);
  return (
    <KitProvider>
      <MomentCard moment={shown} onChanged={setShown} onDeleted={deleted} />
    </KitProvider>
  );
}

const button = (name: string) =>
  [...box.querySelectorAll('button')].find((one) => one.textContent === name || one.title === name)!;
const press = (name: string) => act(async () => button(name).click());
const write = (text: string) =>
  act(async () => {
    const field = box.querySelector('textarea')!;
    // React tracks the value through a setter on the field itself. Setting it there would make the
    // input event look like no change, and onChange would not run, so the prototype's setter is
    // used.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });

test('a like that the service has stays, though the moment can’t be read again', async () => {
  detail.mockRejectedValue(new MomentsApiError('', '', 500));
  // The second click comes before the first is answered, and must not send another like.
  await act(async () => {
    button('赞').click();
    button('赞').click();
  });
  expect(like).toHaveBeenCalledOnce();
  expect(box.textContent).toContain('知夏 赞了');
  expect(warning).toHaveBeenCalledExactlyOnceWith('操作已成功，最新互动将在下次刷新时同步');
  expect(deleted).not.toHaveBeenCalled();
});

test('a moment that is gone by then leaves the list', async () => {
  // Status 404 tells that the moment is gone, unlike the 500 above, after which the card stays.
  detail.mockRejectedValue(new MomentsApiError('', '', 404));
  await press('赞');
  expect(deleted).toHaveBeenCalledExactlyOnceWith('m1');
});

test('a comment that is refused stays, with the reason', async () => {
  createComment.mockRejectedValueOnce(new MomentsApiError('对方关闭了评论', '', 403));
  await press('评论');
  await write('好看');
  await press('发送');
  expect(error).toHaveBeenCalledExactlyOnceWith('对方关闭了评论');
  expect(deleted).not.toHaveBeenCalled();
  expect(box.querySelector('textarea')?.value).toBe('好看');
});

test('a comment on its way holds nobody, and whoever has gone on hears that it was refused', async () => {
  let refuse = (_failure: Error) => {};
  // Keeps reject for later, so that the refusal can come after the card has gone.
  createComment.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));
  await press('评论');
  await write('好看');
  expect(hasUnsent()).toBe(true);
  await press('发送');
  // The draft is now the one on its way, so it doesn't count as unsent; the next write makes
  // another record, which does.
  expect(hasUnsent()).toBe(false);
  await write('好看吗');
  expect(hasUnsent()).toBe(true);
  // With the card gone there is no box to show what was refused, so the message below has to name
  // the comment itself.
  await act(() => root.render(null));
  await act(async () => refuse(new MomentsApiError('对方关闭了评论', '', 403)));
  expect(error).toHaveBeenCalledExactlyOnceWith('评论：对方关闭了评论');
});

test('a comment whose answer got lost is not said twice', async () => {
  const failure = new MomentsApiError('未知错误', '');
  const comments = [{ id: 'c1', uid: 'me', name: '知夏', content: '好看', replyUID: '', replyName: '' }];
  const there = { ...moment, comments: comments.map((one) => ({ ...one, createdAt: '' })) };
  createComment.mockRejectedValue(failure);
  // The connection is gone for the next question, too.
  detail.mockRejectedValueOnce(failure).mockResolvedValue(there);
  await press('评论');
  await write('好看');
  await press('发送');
  expect(error).toHaveBeenCalledExactlyOnceWith('未知错误');
  expect(box.querySelector('textarea')?.value).toBe('好看');
  // This time detail answers with c1, by the same user and with the same text, so the comment
  // counts as arrived: it isn't created again, and the box closes.
  await press('发送');
  expect(createComment).toHaveBeenCalledOnce();
  expect(box.querySelector('textarea')).toBeNull();
  expect(box.textContent).toContain('知夏：好看');
  // Said once more on purpose.
  await press('评论');
  await write('好看');
  await press('发送');
  expect(createComment).toHaveBeenCalledTimes(2);
});

test('what is written while a comment is sent stays, and too long a one is not sent', async () => {
  let answer = (_id: string) => {};
  createComment.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  detail.mockResolvedValue(moment);
  await press('评论');
  // 34 characters of three bytes each are 102 bytes in UTF-8, over the limit though far below the
  // field's 100 characters.
  await write('好'.repeat(34));
  await press('发送');
  expect(warning).toHaveBeenCalledExactlyOnceWith('评论内容过长（中文最多约 33 个字）');
  await write('一');
  // Closed by mistake, the box comes back with what was in it.
  await press('评论');
  await press('评论');
  await press('发送');
  // Written while '一' is on its way. The answer may clear only the draft that was sent, so '一二'
  // stays in the box.
  await write('一二');
  await act(async () => answer('c1'));
  expect(createComment.mock.calls.map(([, { content }]) => content)).toEqual(['一']);
  expect(box.querySelector('textarea')?.value).toBe('一二');
});
