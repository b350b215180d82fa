import { type ChangeEvent, createRef, type ReactNode, useRef } from 'react';
import { pushFinishPage } from '../../Service/pushFinishPage';
import type { RouteContext } from '../../Service/Route';
import { canvasToPNG } from '../Avatar/canvasToPNG';
import { ZRAvatarEditor } from '../Avatar/ZRAvatarEditor';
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

  const edit = (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0];
    // The same file can be chosen again.
    event.target.value = '';
    if (!file) return;
    const editor = createRef<ZRAvatarEditor>();
    pushFinishPage(context, <ZRAvatarEditor ref={editor} file={file} />, async () => {
      const canvas = editor.current?.getImageScaledToCanvas();
      if (!canvas) throw new Error('头像处理失败，请重试');
      await onFileUpload(await canvasToPNG(canvas, 'profilePicture.png'));
    });
    // The picture can be taken as it is.
    context.disable(false);
  };

  return (
    <>
      <ListItemIcon title={title} icon={avatar} onClick={() => chooser.current?.click()} />
      <input ref={chooser} type="file" accept="image/*" hidden onChange={edit} />
    </>
  );
}
