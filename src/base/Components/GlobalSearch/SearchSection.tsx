import type { ReactNode } from 'react';

/** A titled group of hits; nothing when it has none. */
export function SearchSection({ title, children }: { title: string; children: ReactNode[] }) {
  if (children.length === 0) return null;
  return (
    <section aria-label={title}>
      <h3 className="zr-globalsearch-title">{title}</h3>
      {children}
    </section>
  );
}
