import { useCallback, useRef, useState } from 'react';
import { answeredInTime } from './answeredInTime';
import { HallApiError, hallRequestErrorText } from './api/HallApiError';
import { createHallRequestId } from './requestIds';

export interface IdempotentRequest {
  busy: boolean;
  /** The outcome of the last write is unknown: only the very same write may be sent, under its old id. */
  locked: boolean;
  /** For the line under the form. */
  error: string;
  /** `key` stands for all inputs. Gives the answer, or nothing on any failure; never rejects. */
  execute: <Answer>(key: string, send: (requestId: string) => Promise<Answer>) => Promise<Answer | undefined>;
  resetError: () => void;
}

/** Sends each write of a screen once, however often its button is pressed and whatever happens on the way. */
export function useIdempotentRequest(): IdempotentRequest {
  const held = useRef<{ key: string; id: string }>(undefined);
  const running = useRef(false);
  const [busy, setBusy] = useState(false);
  const [locked, setLocked] = useState(false);
  const [error, setError] = useState('');

  const execute = useCallback<IdempotentRequest['execute']>(async (key, send) => {
    // Two presses may come before the screen has been drawn again.
    if (running.current) return undefined;
    if (held.current && held.current.key !== key) {
      setError('上次请求结果尚未确认，请先原样重试');
      return undefined;
    }
    held.current ??= { key, id: createHallRequestId() };
    running.current = true;
    setBusy(true);
    setError('');
    try {
      const answer = await answeredInTime(send(held.current.id));
      held.current = undefined;
      setLocked(false);
      return answer;
    } catch (failure) {
      const { isOutcomeOpen: open } = HallApiError.from(failure);
      if (!open) held.current = undefined;
      setLocked(open);
      setError(
        open
          ? '请求结果尚未确认，请勿刷新或离开页面；保持此弹窗内容不变并原样重试，将复用原请求号。'
          : hallRequestErrorText(failure),
      );
      return undefined;
    } finally {
      running.current = false;
      setBusy(false);
    }
  }, []);

  const resetError = useCallback(() => {
    if (!running.current && !held.current) setError('');
  }, []);
  return { busy, locked, error, execute, resetError };
}
