/*
 * Shows a button that opens a menu with the actions registered for the profile in the route
 * context. The entries are asked for again on each render, so the context must carry the profile's
 * data before this renders.
 */
import { useRef, useState } from 'react';
import { EndpointID } from '../../Service/Const';
import type { MessageContextMenus } from '../../Service/contributions';
import type { RouteContext } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import { ButtonMenu } from '../ContextMenus/ButtonMenu';
import { IconButton } from '../Look/IconButton';

/** What else can be done with the person whose profile the context carries; nothing when there is nothing. */
export function UserActions({ context }: { context: RouteContext }) {
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const actions = ZRApp.endpointManager.invoke<MessageContextMenus[]>(
    EndpointID.userInfoActionMenus,
    context,
  );
  // Covers a missing list as well as an empty one. It stands after the hooks because React needs
  // the same hooks in every render.
  if (!actions?.length) return null;
  return (
    <>
      <IconButton
        ref={button}
        icon="more"
        label="更多操作"
        aria-haspopup="menu"
        aria-expanded={open}
        active={open}
        onClick={() => setOpen(!open)}
      />
      {open && <ButtonMenu anchor={button} entries={actions} onClose={() => setOpen(false)} />}
    </>
  );
}
