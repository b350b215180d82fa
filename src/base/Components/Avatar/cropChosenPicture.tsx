import { type ChangeEvent, createRef } from 'react';
import { pushFinishPage } from '../../Service/pushFinishPage';
import type { RouteContext } from '../../Service/Route';
import { canvasToPNG } from './canvasToPNG';
import { isReadablePicture } from './isReadablePicture';
import { ZRAvatarEditor } from './ZRAvatarEditor';

interface CropPage {
  title?: string;
  /** Of the result. */
  fileName: string;
  ofGroup?: boolean;
  /** Gets the cropped picture; the page stays until it is done. */
  save: (picture: File) => Promise<unknown>;
}

/** For `onChange` of a file field: opens the page on which the chosen picture is cropped. */
export async function cropChosenPicture(
  { target }: ChangeEvent<HTMLInputElement>,
  context: RouteContext,
  { title, fileName, ofGroup, save }: CropPage,
): Promise<void> {
  const file = target.files?.[0];
  // The same file can be chosen again.
  target.value = '';
  if (!file || !(await isReadablePicture(file))) return;
  const editor = createRef<ZRAvatarEditor>();
  const finish = async () => {
    const canvas = editor.current?.getImageScaledToCanvas();
    const picture = canvas && (await canvasToPNG(canvas, fileName).catch(() => undefined));
    if (!picture) throw new Error('头像处理失败，请重试');
    await save(picture);
  };
  pushFinishPage(context, <ZRAvatarEditor ref={editor} file={file} ofGroup={ofGroup} />, finish, title);
  // The picture can be taken as it is.
  context.disable(false);
}
