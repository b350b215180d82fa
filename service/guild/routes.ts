/*
 * Registers the HTTP endpoints for guild certifications and their pictures, hall profiles,
 * conversation tags and platform requests. Handlers take the uid from the request, wrap the body
 * in Fields and leave the rules to the neighbouring modules. Drafts, submissions, profile changes
 * and platform requests run inside answers.once; the picture upload doesn't. A picture can be read
 * by its uploader, or by members of a group whose guild currently has it as its logo.
 */
import type { FastifyRequest } from 'fastify';
import type {
  HallConversationMetadataItem,
  HallConversationMetadataRequest,
} from '../../src/hall/core/records/runtime.ts';
import { hallMember, invalid, missing } from '../hall/access.ts';
import { hallOf, wasHall } from '../hall/settings.ts';
import { hallState } from '../hall/views.ts';
import { Fields } from '../http/fields.ts';
import { sendFile } from '../http/routes/files.ts';
import type { Routes } from '../http/server.ts';
import { checkPicture, type FileKind, receiveFile } from '../http/uploads.ts';
import {
  certificationsOf,
  certificationView,
  guildsOf,
  guildView,
  saveDraft,
  submit,
} from './certifications.ts';
import { wishesOf, wishForPlatform, wishView } from './platforms.ts';
import { changeRoom, guildOfGroup, roomOptions, roomTags, roomView } from './rooms.ts';
import { guildRows } from './rows.ts';

type WithID = { Params: { id: string }; Querystring: { filename?: string } };
type InGroup = { Params: { no: string; id: string }; Querystring: { filename?: string } };

/** Licences lie here, too: read only through the routes below. */
export const ASSET_FOLDER = 'guilds';
const MEGABYTE = 1024 * 1024;
const limits = { logo: 3, license: 4 };

/**
 * One limit has to serve both purposes here, so it must be the greater one; check then applies the
 * exact limit. A file of 3.5 MB is 3,670,016 bytes: fine for a licence, but over the 3,145,728
 * allowed for a logo.
 */
const pictures: FileKind = {
  folder: ASSET_FOLDER,
  megabytes: limits.license,
  async check(file) {
    const { path, bytes, fields } = file;
    // Finding the value in the list also narrows its type, so that it can index limits below.
    const purpose = (['logo', 'license'] as const).find((known) => known === fields.purpose);
    if (!purpose) throw invalid('请求参数不正确');
    // Case matters, and only these two endings count: a path ending in .jpeg or .PNG is refused.
    if (!/\.(png|jpg)$/.test(path)) throw invalid('只支持 JPG 或 PNG 图片');
    if (bytes > limits[purpose] * MEGABYTE) throw invalid(`图片不能超过 ${limits[purpose]}MB`);
    await checkPicture(file);
  },
};

const MOST_GROUPS = 100;

export const guildRoutes: Routes = (api, service) => {
  const { store, answers, files } = service;
  const rows = guildRows(store);

  api.get('/hall/guilds/mine', async ({ uid }) => ({
    items: guildsOf(store, uid).map((guild) => guildView(store, guild)),
  }));
  api.get('/hall/guild-certifications/mine', async ({ uid }) => ({
    items: certificationsOf(store, uid).map(certificationView),
  }));

  api.put('/hall/guild-certifications/draft', (request) =>
    answers.once(request, () => certificationView(saveDraft(service, request.uid, new Fields(request.body)))),
  );
  // Serves both submit routes; without an id, submit gets undefined.
  const send = (request: FastifyRequest, id?: string) =>
    answers.once(request, () =>
      certificationView(submit(service, request.uid, new Fields(request.body), id)),
    );
  api.post('/hall/guild-certifications', (request) => send(request));
  api.post<WithID>('/hall/guild-certifications/:id/submit', (request) => send(request, request.params.id));

  api.post('/hall/guild/assets', async (request) => {
    // The row is put only after the file has been received, so a refused upload leaves no asset
    // behind.
    const { path } = await receiveFile(request, files, pictures);
    const asset_id = `guild_asset_${store.next()}`;
    rows.assets.put(asset_id, { asset_id, uid: request.uid, path });
    return { asset_id };
  });
  api.get<WithID>('/hall/guild/assets/:id', async (request, reply) => {
    const asset = rows.assets.get(request.params.id);
    // An unknown id and somebody else's picture get the same answer, so the reply doesn't tell
    // which ids exist.
    if (asset?.uid !== request.uid) throw missing('图片不存在');
    return sendFile(request, reply, asset.path, files.folder, false);
  });

  // How a hall presents itself

  const room = '/hall/groups/:no/profile';
  api.get<InGroup>(room, async ({ uid, params }) => roomView(store, uid, params.no));
  api.get<InGroup>(`${room}/options`, async ({ uid, params }) => {
    // The options don't depend on the group; this call is here for its membership check, and its
    // result isn't needed.
    hallMember(store, uid, params.no);
    return roomOptions(store);
  });
  api.put<InGroup>(room, (request) =>
    answers.once(request, () =>
      changeRoom(service, request.uid, request.params.no, new Fields(request.body)),
    ),
  );
  api.get<InGroup>('/hall/groups/:no/guild/assets/:id', async (request, reply) => {
    const { no, id } = request.params;
    hallMember(store, request.uid, no);
    const asset = rows.assets.get(id);
    // Being a member isn't enough: the id must be the logo that the group's guild has now. Other
    // assets in the same table, such as licences, count as not found, and so does a former logo
    // once it is replaced.
    if (!asset || guildOfGroup(store, no)?.logo_asset_id !== id) throw missing('图片不存在');
    return sendFile(request, reply, asset.path, files.folder, false);
  });

  /** For the list of conversations: what a hall is doing, and whose it is. */
  api.post('/hall/conversation-metadata/batch', async ({ uid, body }) => {
    // Numbers beyond the first hundred are cut off without an error.
    const groups = new Fields<HallConversationMetadataRequest>(body).texts('group_nos').slice(0, MOST_GROUPS);
    // Groups the caller isn't in, and those with neither a hall nor tags, are left out silently.
    // The answer can be shorter than the request, so match items by group_no and not by index.
    const items: HallConversationMetadataItem[] = groups
      .filter((no) => store.isMember(no, uid))
      .map((group_no) => ({
        group_no,
        isHall: wasHall(hallOf(store, group_no)),
        tags: roomTags(store, group_no),
      }))
      .filter(({ isHall, tags }) => isHall || tags)
      .map(({ group_no, isHall, tags }) => ({
        group_no,
        hall_state: isHall ? hallState(service, group_no) : '',
        ...tags,
      }));
    return { items };
  });

  // Platforms that are missing

  api.get('/hall/guild/platform-applications', async ({ uid }) => ({
    items: wishesOf(store, uid).map(wishView),
  }));
  api.post('/hall/guild/platform-applications', (request) =>
    answers.once(request, () => wishView(wishForPlatform(service, request.uid, new Fields(request.body)))),
  );
};
