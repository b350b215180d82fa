/** The conversation view of the product, over messages that are already here. */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { Conversation as ConversationView } from '../../src/base/Components/Conversation/Conversation';
import { KitProvider } from '../../src/base/Components/Look/KitProvider';
import { registerContents } from '../../src/base/Messages/Contents/registerContents';
import { cellForType } from '../../src/base/Messages/cellForType';
import { ElementID } from '../../src/base/Messages/styleNames';
import { registerChatToolbars } from '../../src/base/Registrations/chatToolbars';
import { Convert } from '../../src/base/Service/Convert';
import type {
  ChannelDataSourceAPI,
  CommonDataSourceAPI,
  ConversationProviderAPI,
} from '../../src/base/Service/DataSource/DataSource';
import { registerDecorationAppearanceProvider } from '../../src/base/Service/DecorationAppearance';
import { ZRApp } from '../../src/base/Service/ZRApp';
import { DecorationAppearanceService } from '../../src/cydecoration/appearance/AppearanceService';
import { renderBubble } from '../../src/cydecoration/appearance/install';
import type { DecorationRelease } from '../../src/cydecoration/release/types';
import { HallSenderRoleTag } from '../../src/hall/guild/members/HallSenderRoleTag';
import { im } from '../../src/im';
import { Channel, ChannelInfo, Subscriber } from '../../src/im/Channel';
import { Conversation } from '../../src/im/Conversation';
import type { Message } from '../../src/im/Message';
import { ChannelTypeGroup, ChannelTypePerson, type WireMessage } from '../../src/im/wire';
import { avatars, type Line, lines, names } from './lines';

/**
 * Messages, members and cached channel infos all take their ids from these two functions, so that
 * a sender in a message matches the member and the person channel registered below.
 */
const uidOf = (sender: number) => `u_${sender}`;
const groupOf = (seed: number) => new Channel(`g_${seed}`, ChannelTypeGroup);

/** A line as the service would send it. */
function wireOf({ id, sender, text, link }: Line): WireMessage {
  // Id "2-7" gives seed 2 and index 7, hence message_id "2000008" and message_seq 8. A million ids
  // per seed keep the conversations apart as long as an index stays below a million.
  const [seed, index] = id.split('-').map(Number) as [number, number];
  return {
    message_id: String(seed * 1_000_000 + index + 1),
    message_seq: index + 1,
    client_msg_no: id,
    client_seq: 1,
    from_uid: uidOf(sender),
    channel_id: groupOf(seed).channelID,
    channel_type: ChannelTypeGroup,
    timestamp: 1_800_000_000 + index * 60,
    setting: 0,
    header: { red_dot: 1, no_persist: 0 },
    payload: { type: 1, content: link ? `${text} ${link}` : text },
  };
}

function know(channel: Channel, title: string, logo: string): void {
  const info = Object.assign(new ChannelInfo(), { channel, title, logo, orgData: { displayName: title } });
  im.channelManager.setChannleInfoForCache(info);
}

/**
 * Shared by prepare, which replaces the array, and the two callbacks below, which read the
 * variable when they are called. syncMessages hands out the whole of it, whatever range is asked
 * for.
 */
let page: Message[] = [];
// These three objects carry just the calls named here. The casts hide that from the type checker,
// so using another member shows up as an error at run time.
ZRApp.conversationProvider = {
  syncMessages: async () => page,
  markConversationUnread: async () => undefined,
} as Partial<ConversationProviderAPI> as ConversationProviderAPI;
ZRApp.dataSource.channelDataSource = {
  conversationExtraUpdate: async () => undefined,
} as Partial<ChannelDataSourceAPI> as ChannelDataSourceAPI;
ZRApp.dataSource.commonDataSource = {
  // The pictures are part of their addresses, where a version has no place.
  getImageURL: (path: string) => path.replace(/\?v=.*/, ''),
} as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
// The list holds one conversation, described by the last message of page. An empty page makes the
// destructuring throw and the sync reject, so page has to be filled first.
im.provider.syncConversationsCallback = async () => {
  const last = page.at(-1)!;
  const { channel, messageSeq: newestSeq, timestamp } = last;
  return [Object.assign(new Conversation(channel), { lastMessage: last, newestSeq, timestamp })];
};

// Sender 0 is the user, in step with lines, which sets own for that sender.
im.config.uid = uidOf(0);
ZRApp.loginInfo.uid = uidOf(0);
ZRApp.shared.deviceId = 'bench';

/** By the address: everybody has a role and wears a bubble, or nobody does. */
const worn: DecorationRelease | undefined = location.search
  ? await (await fetch('bubble.json')).json()
  : undefined;
/**
 * Stays undefined when nothing is worn, which the answer below turns into null. Its ids and hash
 * come from the same release that getRelease returns, so the two agree.
 */
const appearance = worn && {
  renderer: worn.manifest.renderer,
  item_id: worn.item_id,
  release_id: worn.release_id,
  appearance_version: '1',
  release_version: worn.version,
  manifest_hash: worn.manifest_hash,
};
/**
 * A function and not a constant, so that the minute of validity starts with the answer and not
 * with the loading of the page.
 */
const inAMinute = () => ({
  server_time: new Date().toISOString(),
  cache_valid_until: new Date(Date.now() + 60_000).toISOString(),
});
registerDecorationAppearanceProvider(
  new DecorationAppearanceService({
    getAccountUID: () => uidOf(0),
    client: {
      // Gives one item per proof, under the message id that was asked about. Who sent the message
      // makes no difference: state and appearance depend on worn alone and change together.
      resolveAppearances: async (proofs) => ({
        ...inAMinute(),
        items: proofs.map(({ messageID }) => ({
          message_id: messageID,
          category: 'chat_bubble',
          state: worn ? 'available' : 'none',
          appearance: appearance ?? null,
          owner_uid: uidOf(1),
          equipped_version: '0',
        })),
      }),
      getRevisions: async () => ({ next_cursor: '1', items: [], has_more: false }),
      getEquipped: async () => ({ ...inAMinute(), state_version: '0', items: [] }),
      getRelease: () => (worn ? Promise.resolve(worn) : Promise.reject(new Error('Nothing is worn'))),
    },
    renderBubble,
  }),
);
registerContents();
registerChatToolbars();
ZRApp.messageManager.registerMessageFactor(cellForType);
// A place in names is also the sender number and the place in avatars, which is built from names.
for (const [sender, name] of names.entries()) {
  know(new Channel(uidOf(sender), ChannelTypePerson), name, avatars[sender]!);
}
// The seeds measure.ts opens: 1 for the first opening, 2 for the later one and the messages
// appended to it. Another seed would have no cached title or members.
for (const seed of [1, 2]) {
  know(groupOf(seed), `群 ${seed}`, avatars[0]!);
  // With a release everyone gets role 2. Without one, senders 0 to 5 get 0, 1, 2, 0, 0 and 0.
  const members = names.map((name, sender) =>
    Object.assign(new Subscriber(), {
      uid: uidOf(sender),
      name,
      role: worn ? 2 : sender < 3 ? [0, 1, 2][sender] : 0,
    }),
  );
  im.channelManager.setSubscribesForCache(groupOf(seed), members);
}
ZRApp.endpoints.registerMessageSenderAccessory(
  'hall.message.sender-role',
  ({ channel, uid }) => <HallSenderRoleTag groupNo={channel.channelID} uid={uid} />,
  100,
);

/**
 * Assigned while App renders, so open can be called only after the first render.
 */
let show: (seed: number) => void;

function App() {
  const [seed, setSeed] = useState(0);
  show = setSeed;
  // Seed 0 draws nothing. The key makes React build a new view for another seed instead of
  // carrying the state of the old one over.
  return seed > 0 && <ConversationView key={seed} channel={groupOf(seed)} />;
}

createRoot(document.getElementById('root')!).render(
  <KitProvider>
    <App />
  </KitProvider>,
);

window.bench = {
  // The measuring code awaits this before it starts its clock, so converting and syncing aren't
  // counted. The order matters: the sync reads its newest message from page.
  async prepare(count, seed) {
    // All that are asked for stand for rows that are loaded.
    ZRApp.config.pageSizeOfMessage = count;
    page = lines(count, seed).map((line) => Convert.toMessage(wireOf(line)));
    await im.conversationManager.sync();
  },
  // A count of 0 gives 0 and closes the conversation, while open(30, 1) gives 1. How many messages
  // there are was settled by prepare.
  open: (count, seed) => show(count && seed),
  // Goes in as an arriving message and leaves page as it was.
  append: (line) => im.chatManager.arrived(wireOf(line)),
  scroller: () => document.getElementById(ElementID.messages)!,
};
