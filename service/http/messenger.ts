import type { Family } from '../Family.ts';
import { channels } from './routes/channels.ts';
import { chatSettings } from './routes/chatSettings.ts';
import { common } from './routes/common.ts';
import { contacts } from './routes/contacts.ts';
import { conversations } from './routes/conversations.ts';
import { favorites } from './routes/favorites.ts';
import { files } from './routes/files.ts';
import { friends } from './routes/friends.ts';
import { groupApprovals } from './routes/groupApprovals.ts';
import { groupManagement } from './routes/groupManagement.ts';
import { groupMembers } from './routes/groupMembers.ts';
import { groups } from './routes/groups.ts';
import { labels } from './routes/labels.ts';
import { login } from './routes/login.ts';
import { messages } from './routes/messages.ts';
import { profile } from './routes/profile.ts';
import { search } from './routes/search.ts';
import { stickers } from './routes/stickers.ts';
import { users } from './routes/users.ts';
import { chatFiles } from './uploads.ts';

/** People, groups and chats: what all other families build on. */
export const messenger: Family = {
  name: 'messenger',
  routes: [
    common,
    login,
    users,
    profile,
    friends,
    contacts,
    labels,
    channels,
    chatSettings,
    conversations,
    messages,
    groups,
    groupMembers,
    groupManagement,
    groupApprovals,
    files,
    favorites,
    search,
    stickers,
  ],
  uploads: { chat: chatFiles },
};
