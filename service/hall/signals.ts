import type { HallEffectCategory } from '../../src/cydecoration/api/records.ts';
import type { HallRuntimeNews } from '../../src/hall/core/records/commands.ts';
import type {
  EventOf,
  HallChatEvents,
  HallRuntimeEvents,
  WithAppearance,
} from '../../src/hall/core/records/events.ts';
import { ContentType } from '../../src/im/wire.ts';
import { wornAppearance } from '../decorations/rows.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import { groupKey } from '../store/channels.ts';
import type { Audience } from '../store/records.ts';

/** What happened, for the effects that pages show. */
export type HallEvent = EventOf<HallRuntimeEvents, WithAppearance>;

/**
 * The running hall has changed: everybody reads it anew. Nobody gets this later, when an old reminder or effect
 * would only confuse.
 */
export function tellRuntime(service: Service, groupNo: string, event?: HallEvent): void {
  const param: HallRuntimeNews = { schema_version: 1, group_no: groupNo, ...event };
  if (event) param.event_id = event.payload.public_appearance_event?.event_id ?? newEventID(service);
  const { events } = service;
  events.live({ group: groupNo }, { channel: groupKey(groupNo), cmd: 'hallRuntimeChanged', param });
}

/** The same for changes without an effect. */
export function tell(
  { events }: Service,
  groupNo: string,
  cmd: 'hallTaskUpdated' | 'hallTopCardUpdated' | 'hallHostUpdated' | 'hallReportUpdated',
): void {
  const param = { schema_version: 1, group_no: groupNo };
  events.live({ group: groupNo }, { channel: groupKey(groupNo), cmd, param });
}

const newEventID = ({ store }: Service) => `event_${store.next()}`;

/** What all members see for a moment, drawn with what the one it is about wears. */
export function publicEvent(
  service: Service,
  category: HallEffectCategory,
  actor: string,
  subject: string,
): Required<WithAppearance> {
  const { clock, store } = service;
  const now = clock.now();
  const owner = category === 'return_reminder' ? actor : subject;
  return {
    public_appearance_event: {
      event_id: newEventID(service),
      event_type: category,
      occurred_at: new Date(now).toISOString(),
      play_until: new Date(now + 3_000).toISOString(),
      actor_uid: actor,
      subject_uid: subject,
      appearance_owner_uid: owner,
      display_name: store.users.get(owner)?.name ?? '',
      appearance: wornAppearance(service, owner, category),
    },
  };
}

export type HallMessage = EventOf<HallChatEvents> & {
  aggregate_type: string;
  aggregate_id: string;
  summary: string;
};

/** A line about the hall in the chat of its group; `by` is who did what it tells of. */
export function sendHallMessage(
  service: Service,
  groupNo: string,
  message: HallMessage,
  more: { red_dot?: 0; by?: string } = {},
): void {
  const payload = {
    type: ContentType.hallEvent,
    schema_version: 1,
    event_id: newEventID(service),
    aggregate_version: '1',
    ...message,
  };
  service.chat.post({ channel: groupKey(groupNo), from: SYSTEM_UID, payload, ...more });
}

/** Something about a hall other than its round has changed, such as "guild", "room_profile" or "benefit_rules". */
export function tellMetadata(
  { events }: Service,
  groupNo: string,
  changed_sections: string[],
  to: Audience = { group: groupNo },
): void {
  const param = { schema_version: 1, group_no: groupNo, changed_sections };
  events.command(to, { channel: groupKey(groupNo), cmd: 'hallGroupMetadataUpdated', param });
}
