import type { ReactNode } from 'react';
import { assetURL } from '../../Utils/assetURL';
import './form.css';

export interface IconClickProps {
  /** An image address, or a drawing. */
  icon: ReactNode;
  /** What the button does; tooltip and name. */
  title?: string;
  onClick?: () => void;
}

/** An image as a button. */
export function IconClick({ icon, title, onClick }: IconClickProps) {
  return (
    <button
      type="button"
      className="zr-iconclick"
      title={title}
      aria-label={title}
      // The focus stays in the text, and comes back there from the dialog of a tool.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => onClick?.()}
    >
      {typeof icon === 'string' ? <img src={assetURL(icon)} alt="" /> : icon}
    </button>
  );
}
