import { expectPicture } from '../../Utils/expectPicture';
import { toast } from '../Look/toast';

/** Whether a chosen file is a picture that can be shown. If not, the user has been told. */
export async function isReadablePicture(file: File): Promise<boolean> {
  if (!file.type.startsWith('image/')) {
    toast.error('请选择图片文件');
    return false;
  }
  try {
    await expectPicture(file);
    return true;
  } catch {
    toast.error('图片无法读取，请重新选择');
    return false;
  }
}
