import { expect } from '@playwright/test';
import { WebSocket } from 'ws';
import { SOCKET_PATH } from '../../service/im/Sockets.ts';
import { uidOf } from '../../service/seed/people.ts';
import { ConnectStatus } from '../../src/im/api.ts';
import { Channel } from '../../src/im/Channel.ts';
import { MessageText } from '../../src/im/contents/MessageText.ts';
import type { Socket } from '../../src/im/Environment.ts';
import { IMClient } from '../../src/im/IMClient.ts';
import { type Message, MessageStatus } from '../../src/im/Message.ts';
import { type Chat, coming, host, Person, staying } from './Person.ts';

/** Uses the page's connection client without its views. */
export class LightPerson extends Person {
  private readonly client = new IMClient({
    openSocket: (address) => new WebSocket(address) as unknown as Socket,
    watchNetwork: () => {},
  });
  private readonly seen: Message[] = [];
  private readonly sent: Message[] = [];
  /** Chats of which nothing may be missing, with the number of messages that were there before. */
  private readonly followed = [
    staying,
    ...this.friends.map((name): Chat => ({ name, id: uidOf(name), type: 1 })),
  ];
  private readonly earlier = new Map<Chat, number>();

  async connect(): Promise<void> {
    const { token } = await this.corvale.token(this.name);
    for (const chat of this.followed) this.earlier.set(chat, (await this.held(chat)).length);
    const { client } = this;
    Object.assign(client.config, { uid: this.uid, token });
    client.provider.connectAddrCallback = (open) =>
      open(this.corvale.address.replace('http', 'ws') + SOCKET_PATH);
    client.chatManager.addMessageListener((message) => this.seen.push(message));
    client.connectManager.connect();
    await this.connected();
  }

  disconnect(): void {
    this.client.connectManager.disconnect();
  }

  async act(): Promise<void> {
    const { dice } = this;
    const friend = dice.pick(this.friends);
    const chat = dice.pick<Chat>([staying, coming, { name: friend, id: uidOf(friend), type: 1 }]);
    const act = dice.pick(['write', 'write', 'write', 'mention', 'forward', 'revoke', 'mute', 'leave']);
    if (act === 'leave') await this.leave();
    else if (act === 'mute')
      await this.try('PUT', `groups/${staying.id}/setting`, { mute: dice.between(0, 1) });
    else if (act === 'revoke') await this.revoke();
    else if (act === 'forward') this.forward(chat);
    else this.write(chat, act === 'mention');
  }

  async check(): Promise<void> {
    await this.connected();
    await expect(async () => {
      for (const { status, channel, content } of this.sent) {
        // Whoever leaves a group right after writing may have been too fast.
        if (status === MessageStatus.Fail && channel.channelID === coming.id) continue;
        expect(status, content.conversationDigest).toBe(MessageStatus.Normal);
      }
      for (const chat of this.followed) {
        const seen = this.seen.filter(({ channel }) => channel.channelID === chat.id);
        const numbers = seen.sort((a, b) => a.messageSeq - b.messageSeq).map((one) => one.clientMsgNo);
        const held = (await this.held(chat)).slice(this.earlier.get(chat));
        expect(numbers, chat.name).toEqual(held.map(({ no }) => no));
      }
    }, `${this.name} has got all that is held`).toPass({ timeout: 40_000 });
  }

  private async connected(): Promise<void> {
    await expect
      .poll(() => this.client.connectManager.status, { timeout: 40_000 })
      .toBe(ConnectStatus.Connected);
  }

  private write({ id, type }: Chat, mentions: boolean): void {
    const content = new MessageText(this.newText());
    if (mentions && type === 2) content.mention = { all: false, uids: this.friends.map(uidOf) };
    this.send(content, id, type);
  }

  private forward({ id, type }: Chat): void {
    const others = this.seen.filter(
      ({ fromUID, content }) => fromUID !== this.uid && content instanceof MessageText,
    );
    if (others.length === 0) return;
    this.send(new MessageText((this.dice.pick(others).content as MessageText).text), id, type);
  }

  private send(content: MessageText, id: string, type: number): void {
    const message = this.client.chatManager.send(content, new Channel(id, type));
    message.acknowledged?.catch(() => {});
    this.sent.push(message);
  }

  private async revoke(): Promise<void> {
    const message = this.sent.at(-1);
    if (!message?.messageID) return;
    const { channelID, channelType } = message.channel;
    const query = `channel_id=${channelID}&channel_type=${channelType}&message_id=${message.messageID}`;
    await this.try('POST', `message/revoke?${query}`);
  }

  private async leave(): Promise<void> {
    if (this.name === host) return;
    await this.ask('POST', `groups/${coming.id}/exit`);
    await this.comeBack();
  }

  /** A request that may fail, as it may for anybody. */
  private async try(method: string, path: string, body?: unknown): Promise<void> {
    await this.corvale.request(this.name, method, path, body).catch(() => {});
  }
}
