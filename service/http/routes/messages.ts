import { PullMode } from '../../../src/im/wire.ts';
import { hiddenUpTo } from '../../store/chats.ts';
import type { StoredMessage } from '../../store/records.ts';
import { chatIn } from '../access.ts';
import { Fields } from '../fields.ts';
import type { Routes } from '../server.ts';
import { messageView } from '../views.ts';

const LARGEST_PAGE = 200;

export const messages: Routes = (api, service) => {
  const { store } = service;

  /** One page. The start belongs to it in both directions; deleted messages come along marked, so that a page is full. */
  api.post('/message/channel/sync', async ({ uid, body }) => {
    const fields = new Fields(body);
    const channel = chatIn(store, uid, fields);
    const limit = Math.min(Math.max(1, fields.int('limit', 15)), LARGEST_PAGE);
    const start = Math.max(0, fields.int('start_message_seq', 0));
    const end = Math.max(0, fields.int('end_message_seq', 0));
    const all = store.messagesOf(channel);
    const oldest = hiddenUpTo(store, uid, channel) + 1;
    let first: number;
    let last: number;
    if (fields.int('pull_mode', PullMode.down) === PullMode.up) {
      first = Math.max(start, oldest);
      last = Math.min(all.length, first + limit - 1, end || Number.POSITIVE_INFINITY);
    } else {
      last = start ? Math.min(start, all.length) : all.length;
      first = Math.max(oldest, last - limit + 1, end);
    }
    const page: StoredMessage[] = all.slice(first - 1, Math.max(first - 1, last));
    return {
      start_message_seq: start,
      end_message_seq: end,
      messages: page.map((message) => messageView(service, uid, message)),
    };
  });
};
