/*
 * Puts an icon in the composer that opens a modal loaded on demand, and hands the conversation on
 * to it. One flag mounts the modal at the first click, the other shows and hides it.
 */
import { useState } from 'react';
import { IconClick } from '../../base/Components/Form/IconClick';
import { lateView } from '../../base/Components/Look/lateView';
import type { ToolbarProps } from '../../base/Components/Toolbars/ToolbarProps';

const SendFavoriteModal = lateView(
  () => import('./SendFavoriteModal').then(({ SendFavoriteModal }) => SendFavoriteModal),
  null,
);

/** The composer's tool that sends something kept. */
export function SendFavoriteToolbar({ icon, conversationContext }: ToolbarProps) {
  // Never goes back to false, so the modal stays mounted after closing and is still there to react
  // when `open` turns false.
  const [opened, setOpened] = useState(false);
  const [open, setOpen] = useState(false);
  const show = () => {
    setOpened(true);
    setOpen(true);
  };
  return (
    <>
      <IconClick icon={icon} title="发送收藏" onClick={show} />
      {opened && (
        <SendFavoriteModal
          open={open}
          conversationContext={conversationContext}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
