import type { ReactNode } from 'react';
import './hallPage.css';

interface HallPageProps {
  title: string;
  /** Beside the title. */
  head?: ReactNode;
  /** Its cards stand closer together. */
  dense?: boolean;
  children: ReactNode;
}

/** A page about the business of halls. Its head stays, its cards scroll. */
export function HallPage({ title, head, dense = false, children }: HallPageProps) {
  return (
    <div className="zr-hall-page">
      <header className="zr-hall-page-head">
        <h1>{title}</h1>
        {head}
      </header>
      <div className={`zr-hall-page-body${dense ? ' is-dense' : ''}`}>{children}</div>
    </div>
  );
}
