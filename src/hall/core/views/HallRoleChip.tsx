import './hallRoleChip.css';

/** What somebody is in the hall, beside the name. Ordinary members have none. */
export function HallRoleChip({ label, className }: { label: string; className?: string }) {
  return (
    <span className={className ? `zr-hall-role-chip ${className}` : 'zr-hall-role-chip'} data-role={label}>
      {label}
    </span>
  );
}
