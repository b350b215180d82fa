import type { ReactNode } from 'react';
import { Icon, type IconName } from '../Look/Icon';
import './smallTable.css';

/** A grid of faces, each with its name below. */
export function SmallTable({ children }: { children: ReactNode }) {
  return <div className="zr-smalltable">{children}</div>;
}

interface SmallTableCellProps {
  title?: string;
  /** A picture with `data-avatar`, or an icon. */
  face: ReactNode;
  name?: string;
  onClick?: () => void;
  /** Lies over the face. */
  children?: ReactNode;
}

export function SmallTableCell({ title, face, name, onClick, children }: SmallTableCellProps) {
  const content = (
    <>
      {face}
      {name && <span className="zr-smalltable-name">{name}</span>}
      {children}
    </>
  );
  if (!onClick) {
    return (
      <span className="zr-smalltable-cell" title={title}>
        {content}
      </span>
    );
  }
  return (
    <button type="button" className="zr-smalltable-cell" title={title} onClick={onClick}>
      {content}
    </button>
  );
}

/** The face of a cell that does something; `label` is for cells without a name. */
export function SmallTableIcon({ icon, label }: { icon: IconName; label?: string }) {
  return (
    <span className="zr-smalltable-add" role="img" aria-label={label} aria-hidden={!label}>
      <Icon name={icon} size={20} />
    </span>
  );
}
