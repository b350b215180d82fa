import type { ReactNode } from 'react';
import { assetURL } from '../../Utils/assetURL';
import { keepFocus } from '../../Utils/keepFocus';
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
      // So it also comes back to the text from the dialog of a tool.
      onMouseDown={keepFocus}
      onClick={() => onClick?.()}
    >
      {typeof icon === 'string' ? <img src={assetURL(icon)} alt="" /> : icon}
    </button>
  );
}
