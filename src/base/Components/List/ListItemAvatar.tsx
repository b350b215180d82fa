import { type ChangeEvent, type ReactNode, useRef } from 'react';
import type { RouteContext } from '../../Service/Route';
import { cropChosenPicture } from '../Avatar/cropChosenPicture';
import { ListItemIcon } from './ListItemIcon';

export interface ListItemAvatarProps {
  title?: ReactNode;
  avatar?: ReactNode;
  context: RouteContext;
  /** Gets the cropped picture; the page stays until it is done. */
  onFileUpload: (file: File) => Promise<unknown>;
}

/** A row whose picture the user can replace. */
export function ListItemAvatar({ title, avatar, context, onFileUpload }: ListItemAvatarProps) {
  const chooser = useRef<HTMLInputElement>(null);

  const edit = (event: ChangeEvent<HTMLInputElement>) =>
    cropChosenPicture(event, context, { fileName: 'profilePicture.png', save: onFileUpload });

  return (
    <>
      <ListItemIcon title={title} icon={avatar} onClick={() => chooser.current?.click()} />
      <input ref={chooser} type="file" accept="image/*" hidden onChange={edit} />
    </>
  );
}
