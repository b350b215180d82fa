import type { ChatSettings, GroupSettings } from '../../src/im/requests.ts';
import type { Group, Side } from '../store/records.ts';
import type { Fields } from './fields.ts';
import { Refusal } from './Refusal.ts';

/** As a record, since the types tell when one is missing there. */
const namesIn = <Name extends string>(record: Record<Name, true>) => Object.keys(record) as Name[];
const FLAGS = namesIn<keyof Omit<ChatSettings, 'remark'>>({
  mute: true,
  top: true,
  save: true,
  receipt: true,
  chat_pwd_on: true,
});
const GROUP_FLAGS = namesIn<keyof GroupSettings>({
  invite: true,
  forbidden: true,
  forbidden_add_friend: true,
  allow_view_history_msg: true,
});
const LONGEST_REMARK = 100;

/** The switches of one user's side of a chat. */
export function sideFields(fields: Fields<ChatSettings>): Partial<Side> {
  const side: Partial<Side> = {};
  for (const name of FLAGS) if (fields.has(name)) side[name] = fields.flag(name);
  if (fields.has('remark')) side.remark = fields.text('remark', '', LONGEST_REMARK);
  if (!Object.keys(side).length) throw new Refusal('没有可以保存的设置');
  return side;
}

/** The switches that hold for a whole group; empty when the request names none. */
export function groupFields(fields: Fields<GroupSettings>): Partial<Group> {
  const group: Partial<Group> = {};
  for (const name of GROUP_FLAGS) if (fields.has(name)) group[name] = fields.flag(name);
  return group;
}
