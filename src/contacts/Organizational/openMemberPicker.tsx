import { createRoot } from 'react-dom/client';
import { KitProvider } from '../../base/Components/Look/KitProvider';
import type { Channel } from '../../im/Channel';
import { OrganizationalGroupNewAction } from './MemberPickerVM';
import { OrganizationalGroupNew } from './OrganizationalGroupNew';

/** Opens the picker for a new group over the page, in a root of its own that goes with it. */
export function openMemberPicker(channel: Channel): void {
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  const remove = () => {
    element.remove();
    // The kit calls this while it draws.
    setTimeout(() => root.unmount());
  };
  root.render(
    <KitProvider>
      <OrganizationalGroupNew
        channel={channel}
        action={OrganizationalGroupNewAction.createGroup}
        remove={remove}
      />
    </KitProvider>,
  );
}
