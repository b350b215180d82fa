import { type ChangeEvent, type ReactNode, useRef } from 'react';
import { failureMessage } from '../../Service/Failure';
import { type RouteContext, RouteContextConfig } from '../../Service/Route';
import { canvasToPNG } from '../Avatar/canvasToPNG';
import { ZRAvatarEditor } from '../Avatar/ZRAvatarEditor';
import { toast } from '../Look/toast';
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
    let editor: ZRAvatarEditor | null = null;
    const finish = async () => {
      const canvas = editor?.getImageScaledToCanvas();
      if (!canvas) return;
      context.loading(true);
      try {
        await onFileUpload(await canvasToPNG(canvas, 'profilePicture.png'));
        context.pop();
      } catch (failure) {
        toast.error(failureMessage(failure));
      } finally {
        context.loading(false);
      }
    };
    context.push(
      <ZRAvatarEditor
        file={file}
        ref={(mounted) => {
          editor = mounted;
        }}
      />,
      new RouteContextConfig({ showFinishButton: true, onFinish: finish }),
    );
  };

  return (
    <>
      <ListItemIcon title={title} icon={avatar} onClick={() => chooser.current?.click()} />
      <input ref={chooser} type="file" accept="image/*" hidden onChange={edit} />
    </>
  );
}
