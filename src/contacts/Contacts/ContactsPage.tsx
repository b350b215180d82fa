import type { ReactNode } from 'react';
import { ZRViewQueueHeader } from '../../base/Components/ViewQueue/ZRViewQueueHeader';
import { ZRApp } from '../../base/Service/ZRApp';
import './contactsPage.css';

interface ContactsPageProps {
  title: string;
  /** Stands at the right of the title. */
  action?: ReactNode;
  children?: ReactNode;
}

/** A page that lies over the contacts until the user goes back. */
export function ContactsPage({ title, action, children }: ContactsPageProps) {
  return (
    <div className="zr-contactspage">
      <ZRViewQueueHeader title={title} action={action} onBack={() => ZRApp.routeLeft.pop()} />
      <div className="zr-contactspage-body">{children}</div>
    </div>
  );
}
