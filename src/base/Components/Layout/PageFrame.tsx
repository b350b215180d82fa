import type { ReactNode, Ref } from 'react';
import './pageFrame.css';

interface PageFrameProps {
  title: string;
  /** Beside the title. */
  head?: ReactNode;
  /** Its cards stand closer together. */
  dense?: boolean;
  /** Of the part below the head, for pages that lay it out by themselves. */
  bodyClass?: string;
  /** What scrolls. */
  bodyRef?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** A page over the whole width. Its head stays, its cards scroll. */
export function PageFrame(props: PageFrameProps) {
  const { title, head, dense = false, bodyClass = 'zr-page-cards', bodyRef, children } = props;
  return (
    <div className="zr-page">
      <header className="zr-page-head">
        <h1>{title}</h1>
        {head}
      </header>
      <div ref={bodyRef} className={`zr-page-body ${bodyClass}${dense ? ' is-dense' : ''}`}>
        {children}
      </div>
    </div>
  );
}
