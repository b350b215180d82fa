import type { ReactNode } from 'react';
import { ZRViewQueueHeader } from '../../base/Components/ViewQueue/ZRViewQueueHeader';
import { ZRApp } from '../../base/Service/ZRApp';
import './contactsSubPage.css';

interface ContactsSubPageProps {
  title: string;
  /** Stands at the right of the title. */
  action?: ReactNode;
  children?: ReactNode;
}

/** A page that lies over the contacts until the user goes back. */
export function ContactsSubPage({ title, action, children }: ContactsSubPageProps) {
  return (
    <div className="zr-contactssubpage">
      <ZRViewQueueHeader title={title} action={action} onBack={() => ZRApp.routeLeft.pop()} />
      <div className="zr-contactssubpage-body">{children}</div>
    </div>
  );
}
