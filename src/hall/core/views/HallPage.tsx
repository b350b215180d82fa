import type { ReactNode, Ref } from 'react';
import './hallPage.css';

interface HallPageProps {
  title: string;
  /** Beside the title. */
  head?: ReactNode;
  /** Its cards stand closer together. */
  dense?: boolean;
  /** Some of its cards go on up to the window's edge. */
  toEdge?: boolean;
  /** What scrolls. */
  bodyRef?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** A page about the business of halls. Its head stays, its cards scroll. */
export function HallPage(props: HallPageProps) {
  const { title, head, dense = false, toEdge = false, bodyRef, children } = props;
  return (
    <div className="zr-hall-page">
      <header className="zr-hall-page-head">
        <h1>{title}</h1>
        {head}
      </header>
      <div
        ref={bodyRef}
        className={`zr-hall-page-body${dense ? ' is-dense' : ''}${toEdge ? ' is-to-edge' : ''}`}
      >
        {children}
      </div>
    </div>
  );
}
