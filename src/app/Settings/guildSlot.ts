import type { ComponentType } from 'react';

export interface GuildCertificationCenterProps {
  variant: 'settings';
  /** The user leaves the centre. */
  onExit: () => void;
  /** Called with true while a certification is being sent, with false afterwards. */
  onSubmittingChange: (submitting: boolean) => void;
}

/** The place of the certification centre in the settings. Start-up fills it once that feature exists. */
export const guildSlot: { Center?: ComponentType<GuildCertificationCenterProps> } = {};
