/** Four rules in a table: width and colour of name and amount. */
const rows: [name: number, amount: number, colour: string][] = [
  [38, 16, 'var(--zr-data-1)'],
  [30, 24, 'var(--zr-data-2)'],
  [44, 12, 'var(--zr-data-3)'],
  [26, 20, 'var(--zr-data-4)'],
];

/** What every template card shows, in the colours of the theme. */
export function TemplatePicture() {
  return (
    <svg viewBox="0 0 120 72" aria-hidden="true">
      <rect x="8" y="8" width="104" height="72" rx="8" fill="var(--zr-color-bg-surface)" />
      <path d="M16 8h88a8 8 0 0 1 8 8v6H8v-6a8 8 0 0 1 8-8Z" fill="var(--zr-color-bg-active)" />
      <rect x="18" y="12.5" width="26" height="5" rx="2.5" fill="var(--zr-data-1)" />
      {rows.map(([name, amount, colour], index) => (
        <g key={colour} transform={`translate(0 ${29 + 12 * index})`}>
          <rect x="18" width={name} height="5" rx="2.5" fill="var(--zr-color-border)" />
          <rect x={102 - amount} width={amount} height="5" rx="2.5" fill={colour} />
        </g>
      ))}
    </svg>
  );
}
