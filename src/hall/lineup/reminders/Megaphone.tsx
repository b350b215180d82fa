/** Takes the colours of the theme, so it can't be a file. */
export function Megaphone() {
  // Only the two large circles read theme variables; the other shapes have fixed hex colours and
  // look the same in every theme. Later shapes paint over earlier ones, so the circles have to
  // stay first. The size equals the viewBox, so one path unit is one CSS pixel until a style
  // resizes it. Hidden from screen readers, since it holds no words of its own.
  return (
    <svg aria-hidden="true" width="198" height="132" viewBox="0 0 198 132" fill="none">
      <circle cx="99" cy="68" r="62" fill="var(--zr-color-lamp-soft)" />
      <circle cx="99" cy="68" r="44" fill="var(--zr-color-lamp-line)" />
      <g stroke="#8B5CF6" strokeWidth="7" strokeLinecap="round">
        <path d="M161 56v18" opacity="1" />
        <path d="M174 46v38" opacity=".75" />
        <path d="M187 58v14" opacity=".45" />
        <path d="M37 60v12" opacity=".7" />
        <path d="M24 50v32" opacity=".5" />
        <path d="M11 60v12" opacity=".3" />
      </g>
      <g transform="rotate(-10 99 68)">
        <path d="M70 82l7 24c1 3.5 4 5.5 7.5 5.5h3c4.5 0 7.5-4 6.5-8.5L89 82Z" fill="#B9650A" />
        <path d="M92 52 131 31c5-2.7 10 .4 10 6v62c0 5.6-5 8.7-10 6L92 86Z" fill="#F0A544" />
        <path d="M64 52h28v34H64c-7 0-12-5-12-12V64c0-7 5-12 12-12Z" fill="#7C4FE6" />
        <path d="M141 56c7 1 11 6 11 12s-4 11-11 12Z" fill="#FBDDA6" />
        <path d="M64 63v10M73 59v18M82 63v10" stroke="#fff" strokeWidth="4" strokeLinecap="round" />
      </g>
      <path
        d="m150 12 2.6 5.4 5.9.8-4.3 4.1 1 5.9-5.2-2.8-5.2 2.8 1-5.9-4.3-4.1 5.9-.8 2.6-5.4Z"
        fill="#F0A544"
      />
      <circle cx="47" cy="22" r="4" fill="#A78BFA" />
    </svg>
  );
}
