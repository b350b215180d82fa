// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { ConversationContext } from '../../../base/Service/ConversationContext';
import { MessageWrap } from '../../../base/Service/Model';
import { ZRApp } from '../../../base/Service/ZRApp';
import { Message } from '../../../im/Message';
import { HallEventMessageContent } from '../../core/events/HallEventMessageContent';
import { HallEventMessageCell } from './HallEventMessageCell';

// Renders the whole cell and not just the card, since the minute's redraw lives in the cell's own
// wrapper around it.
test('a card in a chat that stays open says "today" until midnight in Beijing', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // Ninety seconds before midnight in Beijing. The offset is written out, so the machine's time
  // zone doesn't matter.
  vi.useFakeTimers({ now: Date.parse('2026-11-02T23:58:30+08:00') });
  vi.spyOn(ZRApp.shared, 'avatarUser').mockReturnValue('');
  const message = new Message();
  const content = new HallEventMessageContent();
  content.decodeJSON({
    event_type: 'hall.away.changed',
    payload: {
      message_schema_version: 1,
      status: 'active',
      member_uid: 'u_1',
      member_display_name: '小满',
      started_at: '2026-11-02T23:58:00+08:00',
    },
  });
  message.content = content;
  const root = createRoot(document.body);
  // The cell's `render` reads only `message`, so an empty context will do.
  const props = { message: new MessageWrap(message), context: {} as ConversationContext };
  act(() => root.render(<HallEventMessageCell {...props} />));
  expect(document.querySelector('time')?.textContent).toBe('今天 23:58:00');
  // Two minutes on it is 00:00:30 of the next day, and the same event has to carry its date.
  // `void` keeps `act` from being handed the return value of the timer call.
  act(() => void vi.advanceTimersByTime(120_000));
  expect(document.querySelector('time')?.textContent).toBe('11/02 23:58:00');
  act(() => root.unmount());
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
