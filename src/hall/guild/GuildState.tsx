import './guildState.css';

/** What has become of an application. */
export function GuildState({ status, label }: { status: string; label?: string }) {
  return label ? <span className={`zr-guild-state is-${status.toLowerCase()}`}>{label}</span> : null;
}
