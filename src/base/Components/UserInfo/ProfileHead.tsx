import type { ReactNode } from 'react';
import { SexMark } from './SexMark';
import './profileHead.css';

interface ProfileHeadProps {
  /** Takes the size that all profiles have. */
  picture: ReactNode;
  name: string;
  /** Left out where it isn't told. */
  sex?: unknown;
  /** Other names and numbers, one below the other. */
  lines: string[];
  /** Stands at the right. */
  children?: ReactNode;
}

/** Whom a card or page is about. */
export function ProfileHead({ picture, name, sex, lines, children }: ProfileHeadProps) {
  return (
    <div className="zr-profilehead">
      {picture}
      <div className="zr-profilehead-who">
        <div className="zr-profilehead-name">
          <h2 title={name}>{name}</h2>
          <SexMark sex={sex} />
        </div>
        {lines.map((line) => (
          <div key={line} className="zr-profilehead-line" title={line}>
            {line}
          </div>
        ))}
      </div>
      {children}
    </div>
  );
}
