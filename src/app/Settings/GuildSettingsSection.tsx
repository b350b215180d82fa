/*
 * Shows the certification centre that guildSlot holds at the time of the render, or a coming-soon
 * page while it is empty.
 */
import { FeatureComingSoon } from '../../base/Components/Planned/FeatureComingSoon';
import { type GuildCertificationCenterProps, guildSlot } from './guildSlot';

export function GuildSettingsSection(props: Omit<GuildCertificationCenterProps, 'variant'>) {
  const { Center } = guildSlot;
  return Center ? <Center variant="settings" {...props} /> : <FeatureComingSoon title="公会认证" />;
}
