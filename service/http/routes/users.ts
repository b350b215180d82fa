import { SOCKET_PATH } from '../../im/Sockets.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';

export const users: Routes = (api) => {
  api.get<{ Params: { uid: string } }>('/users/:uid/im', async (request) => {
    if (request.params.uid !== request.uid) throw new Refusal('只能连接自己的账号');
    const secure = request.protocol === 'https';
    const address = `${secure ? 'wss' : 'ws'}://${request.host}${SOCKET_PATH}`;
    return secure ? { ws_addr: '', wss_addr: address } : { ws_addr: address, wss_addr: '' };
  });
};
