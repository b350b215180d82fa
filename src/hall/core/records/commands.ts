import type { HallRuntimeEvents } from './events';

/** What the service tells pages about halls. */

export interface HallNews {
  schema_version: number;
  group_no: string;
}

/** The running hall has changed; what happened is told where pages show it. */
export interface HallRuntimeNews extends HallNews {
  event_id?: string;
  event_type?: keyof HallRuntimeEvents;
  payload?: object;
}

declare module '../../../im/wire' {
  interface Commands {
    hallGroupMetadataUpdated: HallNews & { changed_sections: string[] };
    hallGroupPublicSettingsUpdated: HallNews & { version: string };
    hallGroupSettingsUpdated: HallNews & { config_version: string };
    hallHostUpdated: HallNews;
    hallQueueUpdated: HallNews;
    hallReportUpdated: HallNews;
    hallRuntimeChanged: HallRuntimeNews;
    hallRuntimeUpdated: HallNews;
    hallTaskUpdated: HallNews;
    hallTopCardUpdated: HallNews;
  }
}
