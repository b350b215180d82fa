import type { Ref } from 'react';
import { IconButton } from '../Look/IconButton';
import './pageBar.css';

interface PageBarProps {
  title: string;
  /** Says where the way back leads. */
  backLabel: string;
  backButton?: Ref<HTMLButtonElement>;
  onBack: () => void;
}

/** The head of a page in the right pane that another one has led to. */
export function PageBar({ title, backLabel, backButton, onBack }: PageBarProps) {
  return (
    <header className="zr-pagebar">
      <IconButton ref={backButton} icon="left" label={backLabel} onClick={onBack} />
      <h1>{title}</h1>
    </header>
  );
}
