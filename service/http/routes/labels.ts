import type { Requests } from '../../../src/im/requests.ts';
import type { Label } from '../../store/records.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { DAY_MS, Tries } from '../Tries.ts';

/** Of one person in a day. All are read at once. */
const MOST_LABELS = 200;

type WithID = { Params: { id: string } };

/** Each user's named sets of people and groups. */
export const labels: Routes = (api, { store, clock }) => {
  const made = new Tries(clock, MOST_LABELS, DAY_MS);

  function mine(uid: string, id: string): Label {
    const label = store.labels.get(id);
    if (label?.uid !== uid) throw new Refusal('标签不存在');
    return label;
  }

  function nameIn(fields: Fields<Requests['label/:id']>): string {
    const name = fields.text('name', '').trim();
    if (!name || name.length > 20) throw new Refusal('标签名应为 1 到 20 个字');
    return name;
  }

  const peopleIn = (fields: Fields<Requests['label/:id']>) =>
    fields.texts('member_uids').filter((uid) => store.users.get(uid));
  /** The names of all others are nobody's business. */
  const joined = (uid: string, groups: string[]) => groups.filter((no) => store.member(no, uid));

  api.get('/label', async ({ uid }) =>
    [...store.labels.values()]
      .filter((label) => label.uid === uid)
      .map(({ id, name, members, groups, version }) => {
        const group_ids = joined(uid, groups);
        return {
          id,
          name,
          members: members.map((member) => ({ uid: member, name: store.users.get(member)?.name ?? '' })),
          groups: group_ids.map((no) => ({ group_no: no, group_name: store.groups.get(no)?.name ?? '' })),
          group_ids,
          group_count: group_ids.length,
          version,
        };
      }),
  );

  api.post('/label', async ({ uid, body }) => {
    made.count(uid);
    const fields = new Fields<Requests['label']>(body);
    const id = store.next();
    const row = {
      id,
      uid,
      name: nameIn(fields),
      members: peopleIn(fields),
      groups: joined(uid, fields.texts('group_ids')),
      version: id,
    };
    store.labels.put(String(id), row);
    return { id, version: id };
  });

  /** Another device may have changed the label since this one read it: its change stands. */
  api.put<WithID>('/label/:id', async ({ uid, params, body }) => {
    const label = mine(uid, params.id);
    const fields = new Fields<Requests['label/:id']>(body);
    if (fields.has('version') && fields.int('version') !== label.version) {
      throw new Refusal('标签已被修改', 409);
    }
    const version = store.next();
    store.labels.patch(params.id, {
      name: nameIn(fields),
      members: peopleIn(fields),
      groups: fields.has('group_ids') ? joined(uid, fields.texts('group_ids')) : label.groups,
      version,
    });
    return { version };
  });

  api.delete<WithID>('/label/:id', async ({ uid, params }) => {
    mine(uid, params.id);
    store.labels.delete(params.id);
    return {};
  });
};
