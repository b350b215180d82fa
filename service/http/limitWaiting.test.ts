import { connect } from 'node:net';
import { expect, it, vi } from 'vitest';
import { startTestService } from '../testing/startTestService.ts';

it('refuses whoever asks for more and more and reads none of it', async () => {
  const service = await startTestService();
  const a = await service.login('知夏');
  for (let count = 0; count < 17; count += 1) {
    service.control.sendMessage(a.uid, a.uid, 1, { type: 11, msgs: 'x'.repeat(1_000_000) });
  }
  const body = JSON.stringify({ channel_id: a.uid, channel_type: 1, limit: 20 });
  const head = `token: ${a.token}\r\ncontent-type: application/json\r\ncontent-length: ${body.length}`;
  const deaf = connect(service.port, '127.0.0.1');
  deaf.write(`POST /api/v1/message/channel/sync HTTP/1.1\r\nhost: x\r\n${head}\r\n\r\n${body}`);
  const status = async () => (await a.ask('GET', 'label')).status;
  await vi.waitFor(async () => expect(await status()).toBe(429), 20_000);
  deaf.destroy();
  await vi.waitFor(async () => expect(await status()).toBe(200), 20_000);
  await service.stop();
});
