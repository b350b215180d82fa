/*
 * Sorts the commands that arrive for group channels and turns each into dropped caches, a group
 * change signal or calls to the runtime listeners. A command counts only when the group named in
 * its fields matches the channel it came through. Member changes take a detour through one timer
 * per group, so a burst ends in a single refresh.
 */
import type { CMDContent } from '../im/contents/CMDContent';
import type { Message } from '../im/Message';
import { ChannelTypeGroup } from '../im/wire';
import { commandParam, isHallRuntimeCommand } from './core/commands';
import { invalidateHallGuildSummary } from './core/conversationMetadata';
import { invalidateHallRoomProfile } from './core/roomProfiles';
import { emitHallGroupChange, hallRuntimeListeners } from './core/signals';

/** Members come and go in bursts. */
const MEMBERS_DELAY_MS = 150;
const memberTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** Hands on what the service tells about groups; the stores listen for themselves. */
export function hallCommandListener({ channel, content }: Message): void {
  if (channel.channelType !== ChannelTypeGroup) return;
  const { cmd, param } = content as CMDContent;
  const fields = commandParam(param);
  if (!fields) return;
  const groupNo = channel.channelID;
  if (isHallRuntimeCommand(cmd, param, groupNo)) {
    tellRuntimeListeners(groupNo);
  } else if (cmd === 'hallGroupMetadataUpdated') {
    if (fields.schema_version === 1 && fields.group_no === groupNo) {
      metadataChanged(groupNo, fields.changed_sections);
    }
  } else if (cmd === 'memberUpdate') {
    if (fields.group_no === groupNo) membersChanged(groupNo);
  } else if (cmd === 'channelUpdate') {
    const isGroup = fields.channel_id === groupNo && fields.channel_type === ChannelTypeGroup;
    if (isGroup) invalidateHallRoomProfile(groupNo);
  }
}

function tellRuntimeListeners(groupNo: string): void {
  // Walks a copy, so a listener that adds or removes listeners while it runs doesn't disturb this
  // round.
  for (const listener of [...hallRuntimeListeners]) {
    try {
      listener(groupNo);
    } catch {
      // One screen's trouble is not another's.
    }
  }
}

function metadataChanged(groupNo: string, changed: unknown): void {
  // Anything but an array counts as no sections: nothing is invalidated, yet the change is still
  // announced. ['guild', 7] becomes ['guild'], which drops both summary and profile.
  const sections = Array.isArray(changed) ? changed.filter((name) => typeof name === 'string') : [];
  if (sections.includes('guild')) invalidateHallGuildSummary(groupNo);
  if (sections.includes('guild') || sections.includes('room_profile')) invalidateHallRoomProfile(groupNo);
  emitHallGroupChange(groupNo, sections);
}

function membersChanged(groupNo: string): void {
  // Each change restarts the wait: changes at 0, 100 and 200 ms give one refresh at 350 ms.
  clearTimeout(memberTimers.get(groupNo));
  const timer = setTimeout(() => {
    memberTimers.delete(groupNo);
    invalidateHallRoomProfile(groupNo);
    invalidateHallGuildSummary(groupNo);
    emitHallGroupChange(groupNo, ['benefit_rules', 'permissions']);
  }, MEMBERS_DELAY_MS);
  memberTimers.set(groupNo, timer);
}
