/*
 * Draws a title button that opens and closes the content below it, as a card or as a group within
 * one. Both exported forms hand their props to the same Accordion, which keeps no open state: a
 * click reports the id through onToggle, and the owner has to pass a new open for the body to
 * appear or go.
 */
import { type ReactNode, useId } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import './hallAccordion.css';

interface AccordionProps<ID extends string> {
  id: ID;
  title: string;
  open: boolean;
  onToggle: (id: ID) => void;
  children?: ReactNode;
}

export interface HallAccordionProps<ID extends string = string> extends AccordionProps<ID> {
  saving?: boolean;
  error?: string;
}

/** A card of settings under a title that opens it. The closed ones stay in the page, with what was typed there. */
export function HallAccordion<ID extends string>(props: HallAccordionProps<ID>) {
  // saving and error are taken out here and turned into a status; a running save hides an earlier
  // error. The error's own text isn't shown, only that saving failed.
  const { saving = false, error, ...rest } = props;
  let status: ReactNode = null;
  if (saving) status = <span className="zr-hall-accordion-status">保存中</span>;
  else if (error) status = <span className="zr-hall-accordion-status is-failed">保存失败</span>;
  return <Accordion {...rest} className="zr-hall-accordion" status={status} />;
}

/** A group within such a card. */
export function HallSubAccordion<ID extends string>(props: AccordionProps<ID>) {
  return <Accordion {...props} className="zr-hall-sub-accordion" />;
}

function Accordion<ID extends string>(props: AccordionProps<ID> & { className: string; status?: ReactNode }) {
  const { id, title, open, onToggle, children, className, status } = props;
  // Ties the button to its body for aria-controls, and stays unique even when two accordions share
  // an id.
  const bodyId = useId();
  return (
    <section className={className} data-accordion={id}>
      <button
        type="button"
        className="zr-hall-accordion-head"
        aria-expanded={open}
        aria-controls={bodyId}
        onClick={() => onToggle(id)}
      >
        <strong>{title}</strong>
        {status}
        <Icon name={open ? 'up' : 'down'} size={16} />
      </button>
      <div id={bodyId} className="zr-hall-accordion-body" hidden={!open}>
        {children}
      </div>
    </section>
  );
}
