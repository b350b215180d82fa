import { im } from '../../im';
import type { CMDContent } from '../../im/contents/CMDContent';
import { ChannelTypeGroup } from '../../im/wire';

const runtimeCommands = [
  'hallRuntimeChanged',
  'hallRuntimeUpdated',
  'hallQueueUpdated',
  'hallTaskUpdated',
  'hallReportUpdated',
  'hallTopCardUpdated',
  'hallHostUpdated',
];

export type CommandParam = Record<string, unknown>;

export function commandParam(param: unknown): CommandParam | undefined {
  return typeof param === 'object' && param !== null ? (param as CommandParam) : undefined;
}

/** Whether the command says that something in this running hall has changed. */
export function isHallRuntimeCommand(cmd: string, param: unknown, groupNo: string): boolean {
  const fields = commandParam(param);
  if (!runtimeCommands.includes(cmd) || fields?.schema_version !== 1) return false;
  if (cmd === 'hallRuntimeChanged' && !('group_no' in fields)) return true;
  return fields.group_no === groupNo;
}

/** Also settings and members, which decide what a member may do in the running hall. */
export function isHallRuntimeOrSettingsCommand(cmd: string, param: unknown, groupNo: string): boolean {
  if (isHallRuntimeCommand(cmd, param, groupNo)) return true;
  const fields = commandParam(param);
  if (fields?.group_no !== groupNo) return false;
  return cmd === 'memberUpdate' || (cmd === 'hallGroupSettingsUpdated' && fields.schema_version === 1);
}

/** Hears the commands on one group's channel, until the returned function is called. */
export function onGroupCommand(groupNo: string, listener: (cmd: string, param: unknown) => void): () => void {
  const heard: Parameters<typeof im.chatManager.addCMDListener>[0] = ({ channel, content }) => {
    if (channel.channelType !== ChannelTypeGroup || channel.channelID !== groupNo) return;
    const { cmd, param } = content as CMDContent;
    listener(cmd, param);
  };
  im.chatManager.addCMDListener(heard);
  return () => im.chatManager.removeCMDListener(heard);
}
